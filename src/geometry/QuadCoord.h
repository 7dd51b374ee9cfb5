#pragma once

#include <cassert>
#include <compare>
#include <cstdint>
#include <ostream>
#include <tuple>

namespace Qz::math {

// Which child of a tile.
enum eQuadrant : int32_t {
  eQuadrantMinXMinY = 1,
  eQuadrantMaxXMinY = 2,
  eQuadrantMinXMaxY = 3,
  eQuadrantMaxXMaxY = 4,
};

constexpr uint32_t GetHorizontalCoord(eQuadrant q) {
  return q == eQuadrantMaxXMinY || q == eQuadrantMaxXMaxY;
}
constexpr uint32_t GetVerticalCoord(eQuadrant q) {
  return q == eQuadrantMinXMaxY || q == eQuadrantMaxXMaxY;
}

// A tile of the quad tree over the world: level 0 is the whole, and rows count northwards.
struct QuadCoord {
  constexpr QuadCoord() = default;
  constexpr QuadCoord(uint32_t column, uint32_t row, uint32_t depth)
      : x(column), y(row), level(depth), span(depth < 32 ? 1u << depth : 0) {}
  constexpr QuadCoord(const QuadCoord& parent, eQuadrant quadrant)
      : QuadCoord(2 * parent.x + GetHorizontalCoord(quadrant),
                  2 * parent.y + GetVerticalCoord(quadrant), parent.level + 1) {
    assert(parent.level < 32);
  }

  constexpr std::strong_ordering operator<=>(const QuadCoord& other) const {
    return std::tie(level, y, x) <=> std::tie(other.level, other.y, other.x);
  }  // NOLINTNEXTLINE(modernize-use-nullptr): it is no pointer
  constexpr bool operator==(const QuadCoord& other) const { return (*this <=> other) == 0; }

  uint32_t x = 0;
  uint32_t y = 0;
  uint32_t level = 0;
  uint32_t span = 1;  // columns at this level
};

// The world is its own parent.
constexpr QuadCoord getParent(const QuadCoord& c) {
  return c.level == 0 ? c : QuadCoord(c.x >> 1, c.y >> 1, c.level - 1);
}

inline std::ostream& operator<<(std::ostream& stream, const QuadCoord& c) {
  return stream << "(X:" << c.x << ", Y:" << c.y << ", Level:" << c.level << ", Span:" << c.span
                << ")";
}

}  // namespace Qz::math
