#pragma once

#include <cstdint>

#include "renderer/config/QzMapEnums.h"

// A view as it stood at the end of one frame. Angles are in degrees.
struct QzMapEngineState {
  double cameraLatitude = 0;  // of the point looked at
  double cameraLongitude = 0;
  float cameraHeading = 0;
  float cameraHeight = 0;  // in metres
  float fieldOfView = 0;
  float declination = 0;
  double vehicleLatitude = 0;
  double vehicleLongitude = 0;
  float vehicleHeading = 0;
  float cameraZoom = 0;
  uint32_t zoomLevel = 0;  // of the tiles
  eInteractionMode interactionMode{};
  eRenderingMode renderingMode{};
  bool animating = false;
  uint64_t gpuFootprint = 0;  // in bytes, of the whole process
  uint64_t gpuTextureFootprint = 0;
  uint64_t gpuBufferFootprint = 0;
  bool valid = false;  // false before the first frame
  bool optimalTileSet = false;
  bool sceneComplete = false;
  bool trafficComplete = false;
};

inline constexpr const char* qzMapEngineVersion = "2.3 Rel";
