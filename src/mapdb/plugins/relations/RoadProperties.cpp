/*
 * Decodes single properties of a road, such as its angles, length, type, speed limits and lanes.
 * The Walk methods here read one value, or just pass over its bits when value is null, and the
 * getters answer from the stored fields. RoadDistance and DirectedEdge can also be written as bits
 * and converted to and from text, and RoadDistance can be worked out from the road's shape.
 */
#include <algorithm>
#include <cmath>

#include "mapdb/attributes/AttrGeometry.h"
#include "mapdb/attributes/AttrRoad.h"
#include "mapdb/plomb/PlombFeatureIds.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/PlainValues.h"
#include "mapdb/plugins/relations/Families.h"

namespace Qz::MapDb {
namespace {

class RoadAngle : public AttrValueOf<RoadAngle, AttrRoadAngle> {
 public:
  static constexpr AttrEncoding attrEncoding{"RoadAngle", 0x3000000, "Road Angle"};
  static bool Walk(const Context&, BitSpan& bits, RoadAngle* value) {
    const uint32_t forward = bits.read(8), backward = bits.read(8);
    if (!value) return true;
    // The byte counts steps of 2, so a stored 45 gives 90 and the largest, 255, gives 510.
    value->forward_ = static_cast<int32_t>(2 * forward);
    value->backward_ = static_cast<int32_t>(2 * backward);
    return true;
  }
  void Clear() { forward_ = backward_ = 0; }
  int32_t GetForwardAngle() const override { return forward_; }
  int32_t GetBackwardAngle() const override { return backward_; }

 private:
  int32_t forward_ = 0;
  int32_t backward_ = 0;
};

class RoadDistance : public AttrValueOf<RoadDistance, AttrRoadDistance> {
 public:
  static constexpr AttrEncoding attrEncoding{"RoadDistance", 0x3000000, "Distance"};
  static bool Walk(const Context&, BitSpan& bits, RoadDistance* value) {
    const uint32_t distance = bits.read(32);
    if (value) value->distance_ = distance;
    return true;
  }
  void Clear() { distance_ = 0; }
  uint32_t GetDistance() const override { return distance_; }

  // The result is the number of bits written, not bytes, or -1. A distance of 1000 goes out as E8
  // 03 00 00, lowest byte first.
  int32_t ToOrvik(OutputStream* out) override {
    uint8_t bytes[4];
    StoreLittle(bytes, distance_);
    return out && out->WriteBits(bytes, 32) ? 32 : -1;
  }
  bool ToPlomb(OutputStream* out) override {
    // Written as a signed number, so 4294967295 becomes "-1"; the cast in FromPlomb turns -1 back
    // into 4294967295.
    return WriteText(out, std::to_string(static_cast<int32_t>(distance_)));
  }
  bool FromPlomb(const char* text, size_t length) override {
    if (!text || length == 0) return false;
    distance_ = static_cast<uint32_t>(ReadPlombInt({text, length}));
    // A distance of 0 counts as no distance and fails the read.
    return distance_ != 0;
  }
  uint32_t FromFeature(const FeatureId& id) override;

 private:
  uint32_t distance_ = 0;
};

// Adds up the lengths of the road's segments.
uint32_t RoadDistance::FromFeature(const FeatureId& id) {
  constexpr uint32_t noShape = 1;
  distance_ = 0;
  AttrPolyline* shape = nullptr;
  // The result is not passed on as it is: 1 becomes unreadable, and another failure becomes 1.
  if (const uint32_t result = FindAttribute(Reader(), id, PlombSymbol::SHAPE_LINE, shape))
    return result == noShape ? ResultCode::unreadable : noShape;
  const BinPolyline* const line = shape->GetPolyline();
  if (!line || line->count < 2) return ResultCode::unreadable;
  double sum = 0;
  for (uint32_t i = 1; i < line->count; ++i)
    sum += BinSegment{line->points[i - 1], line->points[i]}.EarthDist();
  // Rounds to the nearest whole number, 12.5 to 13. The lower limit turns a length of 0.3 into 1,
  // as 0 stands for no distance, and the upper one keeps the cast within range.
  distance_ = static_cast<uint32_t>(std::clamp(std::floor(sum + 0.5), 1.0, double{UINT32_MAX}));
  return ResultCode::success;
}

class DirectedEdge : public AttrValueOf<DirectedEdge, AttrDirectedEdge> {
 public:
  static constexpr AttrEncoding attrEncoding{"DirectedEdge", 0x3000000, "directed edge"};
  static bool Walk(const Context&, BitSpan& bits, DirectedEdge* value) {
    uint8_t stored[DirectedEdgeId::storedSize];
    if (bits.copy(stored, sizeof stored) && value) value->edge_ = DirectedEdgeId::Load(stored);
    return true;
  }
  void Clear() { edge_ = {}; }
  const DirectedEdgeId& GetDirectedEdgeId() const override { return edge_; }

  int32_t ToOrvik(OutputStream* out) override {
    uint8_t stored[DirectedEdgeId::storedSize];
    constexpr int32_t bitCount = 8 * sizeof stored;
    edge_.Store(stored);
    return out && out->WriteBits(stored, bitCount) ? bitCount : -1;
  }
  bool ToPlomb(OutputStream* out) override {
    // The text knows two directions: anything but 0 is written as the same one, so a stored 2
    // comes back as 1.
    return WriteText(out, PlombDirectedEdge(edge_.id, edge_.direction != 0).ToString());
  }
  bool FromPlomb(const char* text, size_t length) override {
    PlombDirectedEdge edge;
    if (!text || length == 0 || !edge.FromString({text, length})) return false;
    edge_ = {edge.GetFeatureId().Get(), edge.IsDirSameAsShapePoint()};
    return true;
  }

 private:
  DirectedEdgeId edge_;
};

class AttrRoadTypeStd : public AttrValueOf<AttrRoadTypeStd, AttrRoadType> {
 public:
  static constexpr AttrEncoding attrEncoding{"RT", 0x3000000, "RT"};
  static bool Walk(const Context&, BitSpan& bits, AttrRoadTypeStd* value) {
    const uint32_t type = bits.read(8);
    char country[countrySize] = {};
    bits.copy(country, sizeof country);
    if (!value) return true;
    value->type_ = static_cast<uint8_t>(type);
    std::copy(country, country + countrySize, value->country_);
    return true;
  }
  void Clear() {
    type_ = 0;
    // Ending the text at its first character is enough for GetCountry to give null.
    country_[0] = '\0';
  }
  uint8_t GetType() const override { return type_; }
  const char* GetCountry() const override { return country_[0] != '\0' ? country_ : nullptr; }

 private:
  static constexpr size_t countrySize = 3;

  uint8_t type_ = 0;
  // One byte more than is stored. Walk copies 3 bytes and leaves the last one at zero, so a full
  // code such as "USA" still ends.
  char country_[countrySize + 1] = {};
};

class TrafficFlowStd : public AttrValueOf<TrafficFlowStd, AttrDF> {
 public:
  static constexpr AttrEncoding attrEncoding{"DF", 0x3000100, "DF"};
  static bool Walk(const Context&, BitSpan& bits, TrafficFlowStd* value) {
    const uint32_t word = bits.read(8);
    if (value) value->word_ = word;
    return true;
  }
  void Clear() { word_ = 0; }
  // Bits 0 and 1 are the direction, bit 2 is through traffic and bit 3 is HOV. A word of 13,
  // binary 1101, gives direction 1 with both flags set.
  uint32_t GetDirection() const override { return word_ & 3; }
  bool IsThroughTraffic() const override { return word_ >> 2 & 1; }
  bool IsHov() const override { return word_ >> 3 & 1; }

 private:
  uint32_t word_ = 0;
};

class SpeedLimitStd : public AttrValueOf<SpeedLimitStd, AttrSpeedLimit> {
 public:
  static constexpr AttrEncoding attrEncoding{"SpeedLimit", 0x3000000, "Speed Limit"};
  static bool Walk(const Context&, BitSpan& bits, SpeedLimitStd* value) {
    const uint32_t count = bits.read(8);
    // A limit takes 8 bits for itself and 8 for its direction, so 3 limits are 48 bits.
    if (!value) return bits.skip(size_t{16} * count);
    value->limits_.resize(count);
    for (SpeedLimit& limit : value->limits_) {
      limit.limit = static_cast<uint8_t>(bits.read(8));
      limit.direction = static_cast<uint8_t>(bits.read(8));
    }
    return true;
  }
  void Clear() { limits_.clear(); }
  uint32_t GetSpeedLimits(const SpeedLimit** limits) const override {
    return GiveAll(limits_, limits);
  }

 private:
  std::vector<SpeedLimit> limits_;
};

class LaneInfoStd : public AttrValueOf<LaneInfoStd, AttrLaneInfo> {
 public:
  static constexpr AttrEncoding attrEncoding{"LaneInfo", 0x3000000, "Lane Info"};
  static bool Walk(const Context&, BitSpan& bits, LaneInfoStd* value);
  void Clear() {
    count_ = unknown;
    lanes_.clear();
    dividers_.clear();
  }
  int32_t LaneCount() const override { return count_; }
  uint32_t GetLaneInformation(const LaneInformation** lanes) const override {
    return GiveAll(lanes_, lanes);
  }
  uint32_t GetLaneDivider(const uint8_t** dividers) const override {
    return GiveAll(dividers_, dividers);
  }

 private:
  // Tells a road of unknown lanes from one with 0 lanes; it is also the lowest count that Walk
  // accepts.
  static constexpr int32_t unknown = -1;

  int32_t count_ = unknown;
  std::vector<LaneInformation> lanes_;
  std::vector<uint8_t> dividers_;
};

// The number of lanes, whether no more is known of them, then a word for each.
bool LaneInfoStd::Walk(const Context&, BitSpan& bits, LaneInfoStd* value) {
  const int32_t count = bits.readSigned(8);
  if (count < unknown) return false;
  if (value) value->count_ = count;
  // For -1 and 0 the value ends with the count; no flag follows.
  if (count <= 0) return true;
  const auto lanes = static_cast<size_t>(count);
  const bool isCountOnly = bits.read(1);
  // A lane's word is 6 + 18 + 6 + 2 = 32 bits, so 4 lanes take 128.
  if (!value) return isCountOnly || bits.skip(32 * lanes);
  value->lanes_.resize(lanes);
  // Dividers lie between lanes, so there is one fewer, and count is at least 1 here. The lists are
  // sized even when just the count is known, and their new entries then stay at defaults.
  value->dividers_.resize(lanes - 1);
  if (isCountOnly) return true;
  for (size_t i = 0; i < lanes; ++i) {
    const auto divider = static_cast<uint8_t>(bits.read(6));
    // The last lane has these 6 bits too. They must be read to keep the place, but are dropped.
    if (i + 1 < lanes) value->dividers_[i] = divider;
    LaneInformation& lane = value->lanes_[i];
    lane.turns = bits.read(18);
    lane.kind = static_cast<uint8_t>(bits.read(6));
    lane.direction = static_cast<uint8_t>(bits.read(2));
  }
  return true;
}

class EdgeID : public ZeroEndedText<EdgeID, AttrEdgeID> {
 public:
  static constexpr AttrEncoding attrEncoding{"EdgeId", 0x3000000, "Edge Id", true};
  // An empty id is given as an empty string, not as null.
  const char* GetID() const override { return text_.c_str(); }
};

}  // namespace

std::vector<RegisterAttrImpl> RoadPropertyPlugins() {
  return {
      RegisterAttrImpl::Of<AttrImpl<DirectedEdge>>(),
      RegisterAttrImpl::Of<AttrImpl<RoadAngle>>(),
      RegisterAttrImpl::Of<AttrImpl<RoadDistance>>(),
      RegisterAttrImpl::Of<AttrImpl<EdgeID>>(),
      RegisterAttrImpl::Of<AttrImpl<AttrRoadTypeStd>>(),
      RegisterAttrImpl::Of<AttrImpl<SpeedLimitStd>>(),
      RegisterAttrImpl::Of<AttrImpl<TrafficFlowStd>>(),
      RegisterAttrImpl::Of<AttrImpl<LaneInfoStd>>(),
  };
}

}  // namespace Qz::MapDb
