#pragma once

#include "mapdb/geometry/BinRectangle.h"

namespace Qz::MapDb::Searcher {

// For queries by rectangle that are to look everywhere.
inline BinRectangle GetWorldBox() {
  return {-BinPoint::maxX, -BinPoint::maxY, BinPoint::maxX, BinPoint::maxY};
}

}  // namespace Qz::MapDb::Searcher
