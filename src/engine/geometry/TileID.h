#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <functional>

#include "engine/geometry/BaseLatLon.h"

namespace micro {

// Names a vector map tile. Level 0 is the finest; each level doubles the side.
struct TileID {
  int32_t x = -1, y = -1, level = -1;

  TileID() = default;
  TileID(int32_t column, int32_t row, int32_t zoom) : x(column), y(row), level(zoom) {}
  // The tile that holds the position; the level is 0 to 17.
  TileID(const BaseIntLatLon& position, int zoom);
  TileID(const BaseDoubleLatLon& position, int zoom);
  auto operator<=>(const TileID&) const = default;

  // Whether the grid has this tile.
  bool IsValid() const;

  // With a margin of one pixel wherever the world goes on. Only for a valid tile.
  void GetBox(BaseIntLatLon& min, BaseIntLatLon& max) const;
  void GetBox(BaseDoubleLatLon& min, BaseDoubleLatLon& max) const;
};

}  // namespace micro

template <>
struct std::hash<micro::TileID> {
  size_t operator()(const ::micro::TileID& id) const {
    const auto bits = [](int32_t number) { return static_cast<size_t>(number); };
    return (bits(id.x) * 131101 + bits(id.y)) * 31 + bits(id.level);
  }
};
