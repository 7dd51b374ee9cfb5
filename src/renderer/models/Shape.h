#pragma once

#include <cstdint>
#include <deque>
#include <string>

#include "renderer/config/QzMapColor.h"
#include "renderer/proxies/QzMapResource.h"

// What a client assembles a model from.
namespace Qz::openGLMap {

// In degrees.
struct LatLonAlt {
  double latitude = 0, longitude = 0, altitude = 0;
};
struct LatLonDelta {
  double latitude = 0, longitude = 0, altitude = 0;
};
struct XYZMetered {
  double x = 0, y = 0, z = 0;
};

enum eCoordType : int32_t {
  eCoordType_LatLonAlt = 1,
  eCoordType_LatLonDelta = 2,
  eCoordType_XYZMetered = 3,
  eCoordType_None = 4,
};

enum eShapeType : int32_t {
  eShapeType_Polyline,
  eShapeType_Polygon,
  eShapeType_TexturedQuad,  // two opposite corners, or all four
};

struct ShapeAttributes {
  // Whether the texture repeats along a polyline.
  bool IsPatterned() const { return textureType == "pattern_texture"; }
  void SetAlpha(uint8_t alpha) {
    color.alpha = alpha;
    useColor = true;
  }

  std::string textureType{};
  QzMapColor color{};
  bool useColor = false;  // tints the textured shapes too
  float width = 0;        // half that of a polyline, in global units at zoom 0
  std::string textureName{};
  uint32_t textureWidth = 0;
  uint32_t textureHeight = 0;
  float textureStretchFactor = 1;
  // Four bytes a pixel, which must not change any more. They go before the name.
  QzMapBytes imageData{};
  uint32_t imageWidth = 0;
  uint32_t imageHeight = 0;
};

template <class Point>
struct Shape {
  eShapeType type = eShapeType_Polyline;
  std::deque<Point> points{};
  ShapeAttributes attributes{};
};

}  // namespace Qz::openGLMap
