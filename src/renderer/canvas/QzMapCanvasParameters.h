#pragma once

#include <array>
#include <memory>
#include <utility>
#include <vector>

#include "renderer/config/QzMapEnums.h"
#include "renderer/config/QzMapParam.h"

class QzMapCameraManager;
class QzMapConf;

// A view's settings under the numbers that a host knows them by. Any thread may call it. A number
// outside its enumeration, and a key that is missing, give false and change nothing.
class QzMapCanvasParameters {
 public:
  using DoubleArray = std::vector<std::pair<int32_t, double>>;  // index and value

  QzMapCanvasParameters(std::shared_ptr<QzMapConf> conf,
                        std::shared_ptr<QzMapCameraManager> cameraManager);

  bool GetBool(eParameterBool parameter, bool& value) const;
  bool GetDouble(eParameterDouble parameter, double& value) const;
  // Appends, and answers whether the list then holds anything.
  bool GetDoubleArray(eParameterDouble parameter, DoubleArray& elements) const;

  bool SetBool(eParameterBool parameter, bool value);
  // A single value for the 3D declination fixes the tilt until the zoom changes.
  bool SetDouble(eParameterDouble parameter, double value);
  // So does one with a negative index. Answers as its last write, and stops at one that fails.
  bool SetDoubleArray(eParameterDouble parameter, const DoubleArray& elements);
  void SetTransitionTime(float seconds);
  // Switches on what this type shows, and off what only others do.
  void ShowRasterType(eRasterEnable type);

  // These need a number of the enumeration.
  const QzMapParam<bool>& operator[](eParameterBool parameter) const { return bools_[parameter]; }
  const QzMapParam<double>& operator[](eParameterDouble parameter) const {
    return doubles_[parameter];
  }

 private:
  static constexpr uint32_t boolCount = eParameterBool_ShowBillboardLabelAnnotations + 1;
  static constexpr uint32_t doubleCount = eParameterDouble_LandmarkAlpha + 1;

  void FixDeclination(double degrees);

  const std::shared_ptr<QzMapConf> conf_;
  const std::shared_ptr<QzMapCameraManager> cameraManager_;
  std::array<QzMapParam<bool>, boolCount> bools_;
  std::array<QzMapParam<double>, doubleCount> doubles_;
};
