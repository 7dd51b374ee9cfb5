/*
 * Loads state outlines from a binary file and finds the states that hold a position. Initialize
 * checks the header and then makes three passes over all records, one each for names, boxes and
 * outlines. The states are kept only when every pass succeeds. GetRegionByLatLon tests a state's
 * box before its outline.
 */
#include "engine/regions/StateBoundary.h"

#include <algorithm>

#include "engine/geometry/BaseLatLon.h"
#include "engine/regions/RegionFiles.h"

namespace micro {
namespace {

using Qz::MapDb::BinPoint;

constexpr size_t headerSize = 88, basicInfoSize = 12, boxSize = 24, countSize = 4, pointSize = 8;

// The caller has seen that the bytes reach so far.
template <typename Number>
Number numberAt(std::string_view bytes, size_t at) {
  // The bytes are little-endian, so the last one goes in first and ends up highest. FF FF becomes
  // 65535, which the cast to int16_t turns into -1.
  uint32_t value = 0;
  for (size_t i = sizeof(Number); i-- > 0;)
    value = value << 8 | static_cast<uint8_t>(bytes[at + i]);
  return static_cast<Number>(value);
}

BinPoint pointAt(std::string_view bytes, size_t at) {
  return toBinPoint({numberAt<int32_t>(bytes, at), numberAt<int32_t>(bytes, at + 4)});
}

}  // namespace

size_t StateRecord::ReadBasicInfo(std::string_view bytes) {
  if (bytes.size() < basicInfoSize) return 0;
  // The two name lengths sit in the fixed part, and the names follow it back to back. Lengths of 5
  // and 3 make a record of 20 bytes.
  const size_t first = numberAt<uint8_t>(bytes, 2), second = numberAt<uint8_t>(bytes, 3);
  if (bytes.size() < basicInfoSize + first + second) return 0;
  id = numberAt<int16_t>(bytes, 0);
  name = bytes.substr(basicInfoSize, first);
  secondName = bytes.substr(basicInfoSize + first, second);
  return basicInfoSize + first + second;
}

size_t StateRecord::ReadBoundingBox(std::string_view bytes) {
  if (bytes.size() < boxSize) return 0;
  box = {pointAt(bytes, 0), pointAt(bytes, pointSize)};
  return boxSize;
}

size_t StateRecord::ReadShapePoints(std::string_view bytes) {
  if (bytes.size() < countSize) return 0;
  const size_t count = numberAt<uint32_t>(bytes, 0);
  // Dividing the bytes that are left, instead of multiplying the count, cannot overflow. A count
  // too large for the file is refused before resize allocates for it.
  if (count > (bytes.size() - countSize) / pointSize) return 0;
  points.resize(count);
  for (size_t i = 0; i < count; ++i) points[i] = pointAt(bytes, countSize + i * pointSize);
  return countSize + count * pointSize;
}

// Counts the edges that cross east of the point. Of an edge's ends only the lower counts, so that a
// corner at the point's latitude is one crossing and not two.
bool StateRecord::IsPtInPolygon(const BinPoint& point) const {
  bool isInside = false;
  for (size_t i = 0; i < points.size(); ++i) {
    const BinPoint &a = points[i], &b = points[(i + 1) % points.size()];
    if ((a.y > point.y) == (b.y > point.y)) continue;
    // An edge from 0, 0 to 10, 10 and a point at x 2, y 4 give 4, which lies east and flips the
    // answer. Level edges were skipped above, so the divisor is not zero.
    const double crossing = (1.0 * point.y - a.y) * (1.0 * b.x - a.x) / (1.0 * b.y - a.y) + a.x;
    if (crossing > point.x) isInside = !isInside;
  }
  return isInside;
}

int StateBoundary::Initialize(const std::string& path) {
  states_.clear();
  const std::string content = readWholeFile(path).value_or("");
  const std::string_view file = content;
  if (file.size() < headerSize || !file.starts_with("BD")) return 0;
  const int16_t count = numberAt<int16_t>(file, 2);
  if (count < 0) return 0;

  std::vector<StateRecord> states(count);
  const auto readSection = [&](size_t offset, size_t (StateRecord::*read)(std::string_view)) {
    return std::ranges::all_of(states, [&](StateRecord& state) {
      // Each record begins where the one before it ended. An offset past the end counts as a
      // failed read, because substr would throw there.
      const size_t size = offset <= file.size() ? (state.*read)(file.substr(offset)) : 0;
      offset += size;
      return size > 0;
    });
  };
  if (!readSection(headerSize, &StateRecord::ReadBasicInfo) ||
      !readSection(numberAt<uint32_t>(file, 8), &StateRecord::ReadBoundingBox) ||
      !readSection(numberAt<uint32_t>(file, 16), &StateRecord::ReadShapePoints))
    return 0;
  states_ = std::move(states);
  return 1;
}

bool StateBoundary::GetRegionByLatLon(double lat, double lon,
                                      std::vector<const StateRecord*>& states) const {
  // The results point into states_, so the next Initialize makes them invalid.
  states.clear();
  const BinPoint point = BinPoint::FromLatLon(lat, lon);
  for (const StateRecord& state : states_)
    if (state.IsPtInBoundingBox(point) && state.IsPtInPolygon(point)) states.push_back(&state);
  return !states.empty();
}

}  // namespace micro
