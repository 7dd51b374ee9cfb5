#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace com::quilfex::proto {
class VectorMapTile;
}

// The events that carry vector map tiles inside the core. Plain values: the bus copies them whole,
// and copies of a TileData share the tile, which nobody changes any more.
namespace Qz::Events::Internal {

// Asks for tiles, all of one zoom level. A tile's id holds its column in bits 24 to 47 and its row
// in bits 0 to 23, never its zoom level.
class GetMapTile {
 public:
  std::vector<long long> tileIds;
  int zoom = 0;
  bool isForDrive = false;  // no cancel withdraws it
};

// Withdraws tiles that were asked for to be drawn.
class CancelMapTile {
 public:
  std::vector<long long> tileIds;
  int zoom = 0;
};

class TileData {
 public:
  long long tileId = 0;
  std::shared_ptr<const com::quilfex::proto::VectorMapTile> tile;
  // Name of the map data on the device that the tile was made from; empty for a tile of the server.
  // It alone tells how the tile gives its points (messages/map/map.vector.proto): as positions when
  // there is a name, else as steps.
  std::string dataSet;
};

// Delivers at least one tile. It names no request: who waits for a tile knows its id and zoom.
class MapTileResponse {
 public:
  int zoom = 0;
  std::vector<TileData> tiles;
};

// The tiles of a request that failed: all of them, or some while others are delivered.
class GetMapTileError {
 public:
  int errorCode = 1;
  GetMapTile request;
};

// Where a tile is kept under one number, this key joins its id and its zoom level (0 to 255).
constexpr std::int64_t tileKey(std::int64_t tileId, int zoom) { return (tileId << 8) | zoom; }
constexpr std::int64_t tileIdOfKey(std::int64_t key) { return key >> 8; }
constexpr int zoomOfKey(std::int64_t key) { return static_cast<int>(key & 0xff); }

}  // namespace Qz::Events::Internal
