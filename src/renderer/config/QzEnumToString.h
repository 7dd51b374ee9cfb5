#pragma once

#include "renderer/config/QzMapEnums.h"

// The texts of the engine's enumerations. A value outside its enumeration gives an error text.
struct QzEnumToString {
  // A parameter's key in a view's settings.
  static const char* toJSONLocation(eParameterBool value);
  static const char* toJSONLocation(eParameterDouble value);
  static const char* toJSONLocation(eParameterString) { return noKey; }
  static const char* toJSONLocation(eParameterBinary) { return noKey; }

  // For log lines and the statistics overlay.
  static const char* toString(eTileDataType value);
  static const char* toString(eRasterEnable value);
  static const char* toString(eOrientation value);
  static const char* toString(eRenderingMode value);
  static const char* toString(eInteractionMode value);
  static const char* toString(eParameterBool) { return noText; }
  static const char* toString(eParameterDouble) { return noText; }
  static const char* toString(eParameterString) { return noText; }
  static const char* toString(eParameterBinary) { return noText; }
  static const char* toString(eEvent) { return noText; }
  static const char* toString(eTouchEvent) { return noText; }

 private:
  static constexpr const char* noKey = "toJSONLocation() unimplemented";
  static constexpr const char* noText = "toString() unimplemented";
};
