#pragma once

#include "mapdb/geometry/BinRectangle.h"

namespace Qz::MapDb::Searcher {

// For queries by rectangle that are to look everywhere.
inline BinRectangle GetWorldBox() {
  return {-BinPoint::MaxX, -BinPoint::MaxY, BinPoint::MaxX, BinPoint::MaxY};
}

}  // namespace Qz::MapDb::Searcher
