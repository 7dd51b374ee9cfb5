#include "region/Filing.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "mapdb/index/SpatialKeyGenerator.h"

namespace region {
namespace {

constexpr int32_t DeepestLevel = 13;
constexpr float DeepMargin = 0.25f;  // of a cell, by which it reaches over its edges

bool holds(const Box& cell, const Box& box) {
  return cell.west <= box.west && box.east <= cell.east && cell.south <= box.south &&
         box.north <= cell.north;
}

// The quarters from the north-west against the clock, then the whole.
uint32_t quarterKey(const KeyBox& all, const Box& box) {
  const Point& m = all.middle;
  const Box quarters[] = {{all.west, m.y, m.x, all.north},
                          {all.west, all.south, m.x, m.y},
                          {m.x, all.south, all.east, m.y},
                          {m.x, m.y, all.east, all.north}};
  uint32_t key = 4;
  for (uint32_t i = 0; i < 4; ++i)
    if (holds(quarters[i], box)) key = i;
  return key;
}

}  // namespace

KeyBox::KeyBox(const Box& content) {
  const Point centre = content.centre();
  const double scale = std::cos(centre.y * M_PI / 180e6);
  const double half = 1000 + 1.1 * std::max((content.north - content.south) / 2.0,
                                            (content.east - content.west) / 2.0 * scale);
  const auto halfHeight = static_cast<int32_t>(half);
  const auto halfWidth = static_cast<int32_t>(half / scale) - 2;  // never wider than high
  static_cast<Box&>(*this) = {centre.x - halfWidth, centre.y - halfHeight, centre.x + halfWidth,
                              centre.y + halfHeight};
  const int32_t reference = (north + south) / 2;
  const double width = std::floor((north - south) / std::cos(reference * M_PI / 180e6) + 0.5);
  middle = {west + static_cast<int32_t>(width) / 2, north / 2 + south / 2};
}

Filing::Filing(Index kind, const KeyBox& keyBox, const std::vector<Box>& boxes)
    : kind_(kind), items_(boxes.size()), indexes_(boxes.size()), keys_(boxes.size()) {
  std::vector<uint32_t> keys(boxes.size());
  if (kind == Index::Quarters) {
    for (size_t i = 0; i < boxes.size(); ++i) keys[i] = quarterKey(keyBox, boxes[i]);
  } else if (kind != Index::Flat) {
    using namespace Qz::MapDb;
    const KeyLib::Box box{{keyBox.south, keyBox.west}, {keyBox.north, keyBox.east}};
    const SpatialKeyGenerator generator(box, 0, DeepestLevel, DeepMargin, 1);
    for (size_t i = 0; i < boxes.size(); ++i) {
      const Box& b = boxes[i];
      keys[i] = static_cast<uint32_t>(
          generator.IndexKey(BinRectangle(BinPoint(b.west, b.south), BinPoint(b.east, b.north))));
    }
  }
  std::iota(items_.begin(), items_.end(), 0);
  std::stable_sort(items_.begin(), items_.end(),
                   [&](uint32_t a, uint32_t b) { return keys[a] < keys[b]; });
  for (uint32_t index = 0; index < size(); ++index) {
    indexes_[items_[index]] = index;
    keys_[index] = keys[items_[index]];
  }
}

int32_t Filing::deepestLevel() const {
  return kind_ == Index::Flat ? 0 : kind_ == Index::Quarters ? 1 : DeepestLevel;
}

float Filing::marginFactor() const {
  return kind_ == Index::Flat || kind_ == Index::Quarters ? 0 : DeepMargin;
}

}  // namespace region
