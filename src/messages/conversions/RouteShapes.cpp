/*
 * Decodes the binary shapes, edge records and id lists of route replies. Reader takes numbers
 * without checking, so the decoders first test how many bytes are left; only takeStep tests for
 * itself. EdgeRecordReader::next reads a record's head, leaves its shape to takePoints, and moves
 * on only when the whole record fits.
 */
#include "messages/conversions/RouteShapes.h"

#include <algorithm>
#include <cstddef>

#include "messages/server/ProtoMapSection.pb.h"

namespace Qz::Messages {

namespace {

// Reads numbers off the front of a text. Who takes one has made sure that its bytes are there.
class Reader {
 public:
  explicit Reader(std::string_view bytes)
      : at_(reinterpret_cast<const unsigned char*>(bytes.data())), end_(at_ + bytes.size()) {}

  std::size_t left() const { return static_cast<std::size_t>(end_ - at_); }
  void skip(int bytes) { at_ += bytes; }

  // A signed number of 1 to 4 bytes.
  std::int32_t take(int width) {
    std::uint32_t value = 0;
    for (int i = 0; i < width; ++i) value |= std::uint32_t{at_[i]} << (8 * i);
    at_ += width;
    // Moving the top byte up to bit 31 and back extends its sign: the single byte 0xFE becomes
    // 0xFE000000 and then -2.
    const int unused = 32 - 8 * width;
    return static_cast<std::int32_t>(value << unused) >> unused;
  }

  // A step of an edge's shape: the low bits of its first byte tell its width. False when it runs
  // past the end.
  bool takeStep(std::int32_t& step) {
    if (at_ == end_) return false;
    // An even first byte is a step of 7 bits, from -64 to 63. Low bits 01 mean two bytes with 14
    // bits of value, 11 three bytes with 22. The bytes FD FF read as -3, and the shift drops the
    // two marker bits and leaves -1.
    if ((*at_ & 1) == 0) {
      step = take(1) >> 1;
      return true;
    }
    const int width = (*at_ & 2) == 0 ? 2 : 3;
    if (left() < static_cast<std::size_t>(width)) return false;
    step = take(width) >> 2;
    return true;
  }

 private:
  const unsigned char* at_;
  const unsigned char* end_;
};

// False when the point leaves the numbers that a point can hold.
bool moveBy(RoutePoint& point, std::int64_t latitudeStep, std::int64_t longitudeStep) {
  // The sums are made in 64 bits; a value that 32 bits can't hold changes in the cast, which the
  // comparison then notices.
  const std::int64_t latitude = point.latitude + latitudeStep;
  const std::int64_t longitude = point.longitude + longitudeStep;
  point = {static_cast<std::int32_t>(latitude), static_cast<std::int32_t>(longitude)};
  return point.latitude == latitude && point.longitude == longitude;
}

// The caller has made sure of the 8 bytes of the first point.
bool takePoints(Reader& bytes, std::int32_t steps, std::vector<RoutePoint>& points) {
  RoutePoint point;
  point.latitude = bytes.take(4);
  point.longitude = bytes.take(4);
  const auto count = static_cast<std::size_t>(steps);
  // Tested before the resize, so that a false count can't demand memory out of proportion to the
  // bytes.
  if (steps < 0 || count > bytes.left() / 2) return false;  // a pair has two bytes at least
  points.resize(count + 1);
  points[0] = point;
  for (std::size_t i = 1; i <= count; ++i) {
    std::int32_t latitudeStep = 0;
    std::int32_t longitudeStep = 0;
    if (!bytes.takeStep(latitudeStep) || !bytes.takeStep(longitudeStep)) return false;
    if (!moveBy(point, latitudeStep, longitudeStep)) return false;
    points[i] = point;
  }
  return true;
}

}  // namespace

std::vector<RoutePoint> decodeRouteShape(std::string_view routeBin) {
  constexpr std::size_t headSize = 10;
  std::vector<RoutePoint> points;
  if (routeBin.size() < headSize) return points;
  // After 10 bytes of head each pair of bytes is a point: 14 bytes give 14 / 2 - 4 = 3, the first
  // point and two steps.
  points.reserve(routeBin.size() / 2 - 4);
  Reader bytes(routeBin);
  RoutePoint point;
  point.latitude = bytes.take(4);
  point.longitude = bytes.take(4);
  const std::int64_t scale = bytes.take(2);
  points.push_back(point);
  // An odd last byte is ignored, and a step out of range ends the shape with the points read so
  // far.
  while (bytes.left() >= 2) {
    const std::int64_t latitudeStep = scale * bytes.take(1);
    const std::int64_t longitudeStep = scale * bytes.take(1);
    if (!moveBy(point, latitudeStep, longitudeStep)) break;
    points.push_back(point);
  }
  return points;
}

EdgeRecordReader::EdgeRecordReader(std::string_view mapEdges) : rest_(mapEdges) {}

bool EdgeRecordReader::next(EdgeRecord& record) {
  if (rest_.empty()) return false;
  Reader bytes(rest_);
  const int widths = bytes.take(1);
  // Two bits for each width, less one: 0x1B gives 1, 2, 3 and 4 bytes, and a head of 18 + 10 = 28.
  const int edgeIdWidth = (widths >> 6 & 3) + 1;
  const int nameIdWidth = (widths >> 4 & 3) + 1;
  const int unusedWidth = (widths >> 2 & 3) + 1;
  const int countWidth = (widths & 3) + 1;
  // The 18 are the fixed bytes: 1 + 4 + 4 + 1 skipped or read below, and 8 for the first point.
  const int headSize = 18 + edgeIdWidth + nameIdWidth + unusedWidth + countWidth;
  if (bytes.left() >= static_cast<std::size_t>(headSize)) {
    record.edgeId = bytes.take(edgeIdWidth);
    record.streetNameId = bytes.take(nameIdWidth);
    bytes.skip(unusedWidth + 1);
    record.speedLimitInKMH = bytes.take(4);
    bytes.skip(4);
    record.roadType = static_cast<std::uint8_t>(bytes.take(1));
    const std::int32_t steps = bytes.take(countWidth);
    if (takePoints(bytes, steps, record.points)) {
      rest_.remove_prefix(rest_.size() - bytes.left());
      return true;
    }
  }
  // Where the next record starts is known only after decoding this one, so the rest is dropped and
  // later calls return false too.
  rest_ = {};
  return false;
}

std::vector<std::int32_t> decodeIds(std::string_view ids) {
  std::vector<std::int32_t> result(ids.size() / 4);
  Reader bytes(ids);
  for (std::int32_t& id : result) id = bytes.take(4);
  return result;
}

std::unordered_map<std::int32_t, std::string_view> streetNames(
    const com::quilfex::framework::protocol::ProtoMapSection& section) {
  const std::vector<std::int32_t> ids = decodeIds(section.routestreetids());
  // Ids and names are paired by position, up to the end of the shorter list. Of a repeated id the
  // first name stays.
  const int count = std::min(static_cast<int>(ids.size()), section.routestreets_size());
  std::unordered_map<std::int32_t, std::string_view> names;
  names.reserve(static_cast<std::size_t>(count));
  for (int i = 0; i < count; ++i)
    names.emplace(ids[static_cast<std::size_t>(i)], section.routestreets(i));
  return names;
}

}  // namespace Qz::Messages
