#pragma once

#include <cstdint>
#include <memory>

#include "mapdb/plugins/geometry/RoadNodes.h"
#include "mapdb/plugins/geometry/StoredPolyline.h"

namespace Qz::MapDb {

struct PolylineV5Tables : GroupTables {
  GroupDecoder count, delta, length;
  uint32_t leastGroupBits = 0;
  unsigned groupSizeBits = 1;

  int32_t Load(InputStream& stream, uint32_t offset);
};

// The shape of a road. Its length in bits comes first; then two flags that tell which ends it
// stores, these ends, the number of points and the groups. See RoadNodes about the other ends.
class PolylineV5 : public AttrValueOf<PolylineV5, PolylineWithoutEnds<20>, PolylineV5Tables> {
 public:
  static constexpr AttrEncoding attrEncoding{"Polyline", 0x3030001, "polyline"};
  static bool Walk(const Context& context, BitSpan& bits, PolylineV5* value);

  uint32_t FromFeature(const FeatureId& id) override;

  // For RoadNodes: a value that only looks at the ends.
  void KeepHeadOnly() { isHeadOnly_ = true; }
  bool Stores(bool last) const { return storedEnds_ >> last & 1; }
  BitSpan StoredEnds() const { return head_.From(flagBits); }

 private:
  static constexpr unsigned flagBits = 2;

  bool Open(BitSpan& body);
  bool FindEnd(bool last, BinPoint& point) override;
  PointSteps Steps() const override { return {GetCommon().delta, GetCommon().delta, 10}; }
  RoadNodes* Nodes();

  uint32_t storedEnds_ = 0;
  bool isHeadOnly_ = false;
  KeptBits head_;
  RoadNodes* nodes_ = nullptr;  // that of the reader's own value
  std::unique_ptr<RoadNodes> ownNodes_;
};

}  // namespace Qz::MapDb
