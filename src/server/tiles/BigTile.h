#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace Qz::Offboard {

// A big tile holds a square of 2^power tiles a side: the power in one byte, an offset for each
// tile, row by row and -1 where it is missing, then the tiles.
inline constexpr int largestBigTilePower = 8;

// The bytes of the tile in that column and row of the whole map; nothing when the big tile lacks it
// or is damaged.
std::optional<std::string_view> cutTile(std::string_view bigTile, uint32_t x, uint32_t y);

}  // namespace Qz::Offboard
