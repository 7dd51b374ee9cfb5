#pragma once

#include <memory>

#include "engine/geometry/TileID.h"

namespace com::quilfex::proto {
class VectorMapTile;
}

namespace micro {

namespace TileResult {
inline constexpr int success = 0;
inline constexpr int aborted = 1;
inline constexpr int unanswered = -1;
inline constexpr int noReader = -2;
inline constexpr int empty = -5;
inline constexpr int noMemory = -6;
inline constexpr int noSuchLevel = -8;
inline constexpr int outsideRegion = -10;  // it shows a state of which the map has only the edge
}  // namespace TileResult

// The answer for one tile. Its points are positions in 1e-5 degree, latitude first.
struct ServiceMapTileResp {
  TileID id;
  int result = TileResult::unanswered;
  // As far as it was read. The cache shares it.
  std::shared_ptr<const com::quilfex::proto::VectorMapTile> tile;

  // Whether the tile is one to show; a tile without features is.
  bool hasTile() const { return result == TileResult::success || result == TileResult::empty; }
  // Whether asking again would give the same.
  bool isFinal() const { return hasTile() || result == TileResult::outsideRegion; }
};

}  // namespace micro
