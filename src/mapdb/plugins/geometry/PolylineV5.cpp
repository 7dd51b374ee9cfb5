/*
 * Decodes road shapes whose end points may be left out and looked up through RoadNodes. Walk cuts
 * the field to its stated length and Open reads the flags, the stored ends, the point count and
 * the group sizes, while the points between the ends stay packed. A head-only value stops after
 * the flags.
 */
#include "mapdb/plugins/geometry/PolylineV5.h"

#include <bit>

#include "mapdb/plugins/geometry/Families.h"

namespace Qz::MapDb {

int32_t PolylineV5Tables::Load(InputStream& stream, uint32_t offset) {
  StreamCursor in(stream, offset);
  // Group sizes are stored less the least one: from 200 to 1000 the difference of 800 takes 10
  // bits. The width is at least 1 because PassSizes divides by it.
  const auto largest = in.read<uint32_t>();
  leastGroupBits = in.read<uint32_t>();
  // Where no line has groups, the largest may lie below the least: the difference wraps round.
  groupSizeBits = std::max(1u, static_cast<unsigned>(std::bit_width(largest - leastGroupBits)));
  std::vector<uint32_t> sizes(3);
  for (uint32_t& size : sizes) size = in.read<uint32_t>();
  if (!GroupTables::Load(in, sizes, {&count, &delta, &length})) return -1;
  return static_cast<int32_t>(in.position() - offset);
}

bool PolylineV5::Walk(const Context& context, BitSpan& bits, PolylineV5* value) {
  int32_t length = 0;
  if (!context.common.length.FromBits(bits, length) || length < 0) return false;
  // The length comes first, so a null value needs neither nodes nor counts.
  BitSpan body = bits.sub(static_cast<size_t>(length));
  return !value || (!bits.failed() && value->Open(body));
}

bool PolylineV5::Open(BitSpan& body) {
  // Kept before the flags are read, since StoredEnds skips them itself.
  if (isHeadOnly_) head_.Keep(body);
  storedEnds_ = body.read(flagBits);
  if (isHeadOnly_) return !body.failed();

  if (storedEnds_ != 0 && (!Nodes() || !Nodes()->ReadEnds(Id(), storedEnds_, body, ends_)))
    return false;
  int32_t count = 0;
  size_t size = 0;
  // The count includes both ends, and the last group has no size: 45 points leave 43 between, so 2
  // sizes and 3 groups.
  if (!GetCommon().count.FromBits(body, count) || count < 2 ||
      !PointGroups::PassSizes(body, static_cast<uint32_t>(count - 2) / 20,
                              GetCommon().groupSizeBits, GetCommon().leastGroupBits, size,
                              &groups_))
    return false;
  count_ = static_cast<uint32_t>(count);
  if (count > 2) groups_.Keep(body);
  return true;
}

uint32_t PolylineV5::FromFeature(const FeatureId& id) {
  SetId(id);
  return CopyShape(ReadAttr<AttrPolyline>(Reader(), id, PlombSymbol::SHAPE_LINE));
}

bool PolylineV5::FindEnd(bool last, BinPoint& point) {
  return Nodes() && Nodes()->Find({Id(), last}, point);
}

RoadNodes* PolylineV5::Nodes() {
  if (nodes_ || !Reader()) return nodes_;
  const uint16_t featSet = Id().featSet;
  const FeatSetBase* const set = Reader()->GetFeatSet(featSet);
  // Null if the reader's value has another encoding; this value then owns its nodes.
  auto* const shared = dynamic_cast<PolylineV5*>(
      set ? Reader()->GetAttrValue(featSet, set->GetAttrId(PlombSymbol::SHAPE_LINE)) : nullptr);
  std::unique_ptr<RoadNodes>& owned = (shared ? shared : this)->ownNodes_;
  if (!owned) owned = std::make_unique<RoadNodes>(Reader());
  // Not owned here when shared, so the reader's value must outlive this one.
  nodes_ = owned.get();
  return nodes_;
}

std::vector<RegisterAttrImpl> SharedNodePolylinePlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<PolylineV5>>()};
}

}  // namespace Qz::MapDb
