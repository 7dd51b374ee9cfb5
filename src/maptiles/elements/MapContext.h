#pragma once

#include <atomic>

#include "engine/geometry/BaseLatLon.h"
#include "mapdb/geometry/BinRectangle.h"
#include "maptiles/config/MapConfig.h"

namespace Qz::MapDb {
class OrvikReader;
}

namespace micro {

// All that the reading of one tile needs.
struct MapContext {
  Qz::MapDb::OrvikReader& reader;
  const MapConfig& config;
  const std::atomic<bool>& isAborted;
  int level = -1;
  Qz::MapDb::BinRectangle rectangle = {};

  // Takes the nearest level that there is, and a rectangle with an extent between the corners.
  void SetCamera(int zoom, const BaseIntLatLon& corner1, const BaseIntLatLon& corner2);

  const Qz::MapDb::FeatType& FeatureType(MapConfig::Kind kind) const {
    return config.FeatureType(kind, level);
  }
};

}  // namespace micro
