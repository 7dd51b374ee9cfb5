#pragma once

#include <cstdint>

#include "mapdb/geometry/BinPoint.h"

namespace Qz::MapDb {

// An open chain of points that somebody else owns.
struct BinPolyline {
  uint32_t count = 0;
  const BinPoint* points = nullptr;
};

}  // namespace Qz::MapDb
