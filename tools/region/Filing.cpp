/*
 * Decides under which spatial key each feature is filed and in which order features are stored. A
 * KeyBox is laid around the content and turns the boxes of features into keys; a Filing then sorts
 * the features by these keys and keeps the way from item to index and back. Level and margin are
 * reported from the same constants that made the keys, so both must change together.
 */
#include "region/Filing.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace region {
namespace {

constexpr int32_t deepLevels = 13;
constexpr float deepMargin = 0.25f;  // of a cell, by which it reaches over its edges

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
  // 4 stands for a box that no quarter holds whole. Edges belong to both neighbours and the last
  // match wins, so a point exactly in the middle gets 3.
  uint32_t key = 4;
  for (uint32_t i = 0; i < 4; ++i)
    if (holds(quarters[i], box)) key = i;
  return key;
}

}  // namespace

KeyBox::KeyBox(const Box& content) {
  const Point centre = content.centre();
  const double scale = std::cos(centre.y * M_PI / 180e6);
  constexpr double reach = 500000;  // 55 km, where the world does not end before
  const double tight = 1000 + 1.1 * std::max((content.north - content.south) / 2.0,
                                             (content.east - content.west) / 2.0 * scale);
  const double room = std::min((180e6 - std::abs(centre.x)) * scale, 90e6 - std::abs(centre.y));
  // The box grows by the reach as far as the world has room, but never below the tight size, so
  // the content always fits. At 60 degrees north, content 200000 wide and 80000 high gives a tight
  // size of 56000 and a half height of 556000; the half width is about twice that, as the cosine
  // is 0.5.
  const double half = std::max(tight, std::min(tight + reach, room));
  const auto halfHeight = static_cast<int32_t>(half);
  const auto halfWidth = static_cast<int32_t>(half / scale) - 2;  // never wider than high
  static_cast<Box&>(*this) = {centre.x - halfWidth, centre.y - halfHeight, centre.x + halfWidth,
                              centre.y + halfHeight};
  const int32_t reference = (north + south) / 2;
  // The middle comes from a width worked out anew from the height, not from west and east. As the
  // half width was cut by 2, it can lie slightly east of the box's own centre.
  const double width = std::floor((north - south) / std::cos(reference * M_PI / 180e6) + 0.5);
  middle = {west + static_cast<int32_t>(width) / 2, north / 2 + south / 2};
}

Qz::MapDb::SpatialKeyGenerator KeyBox::deepKeys() const {
  return {{{south, west}, {north, east}}, 0, deepLevels, deepMargin, 1};
}

std::vector<uint32_t> KeyBox::keys(Index kind, const std::vector<Box>& boxes) const {
  // Flat leaves all keys at 0.
  std::vector<uint32_t> keys(boxes.size());
  if (kind == Index::Quarters) {
    for (size_t i = 0; i < boxes.size(); ++i) keys[i] = quarterKey(*this, boxes[i]);
  } else if (kind != Index::Flat) {
    const Qz::MapDb::SpatialKeyGenerator generator = deepKeys();
    for (size_t i = 0; i < boxes.size(); ++i) {
      const Qz::MapDb::BinRectangle box(boxes[i].west, boxes[i].south, boxes[i].east,
                                        boxes[i].north);
      keys[i] = static_cast<uint32_t>(generator.IndexKey(box));
    }
  }
  return keys;
}

Filing::Filing(Index kind, const std::vector<uint32_t>& keys, std::vector<bool> second)
    : kind_(kind), items_(keys.size()), indexes_(keys.size()), isInSecond_(std::move(second)) {
  std::iota(items_.begin(), items_.end(), 0);
  // Features with equal keys keep the order of the model. Keys 2, 0, 2, 1 give the items 1, 3, 0,
  // 2 and so the indexes 2, 0, 3, 1. With two sets, each counts its own from 0.
  std::ranges::stable_sort(items_, {}, [&](uint32_t item) { return keys[item]; });
  uint32_t counts[2] = {};
  for (const uint32_t item : items_) {
    indexes_[item] = counts[isInSecond(item)]++;
    keys_.push_back(keys[item]);
  }
}

Filing Filing::only(bool second) const {
  Filing part;
  part.kind_ = kind_;
  // The indexes are copied whole, so index() still answers for items of either set, each within
  // its own. The flags are not copied: isInSecond() is false for every item of the part.
  part.indexes_ = indexes_;
  for (uint32_t i = 0; i < size(); ++i) {
    if (isInSecond(items_[i]) != second) continue;
    part.items_.push_back(items_[i]);
    part.keys_.push_back(keys_[i]);
  }
  return part;
}

int32_t Filing::deepestLevel() const {
  return kind_ == Index::Flat ? 0 : kind_ == Index::Quarters ? 1 : deepLevels;
}

float Filing::marginFactor() const {
  return kind_ == Index::Flat || kind_ == Index::Quarters ? 0 : deepMargin;
}

}  // namespace region
