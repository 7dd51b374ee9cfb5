#include "mapdb/plugins/geometry/PolylineV5.h"

#include <bit>

#include "mapdb/plugins/geometry/Families.h"

namespace Qz::MapDb {

int32_t PolylineV5Tables::Load(InputStream& stream, uint32_t offset) {
  StreamCursor in(stream, offset);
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
  BitSpan body = bits.sub(static_cast<size_t>(length));
  return !value || (!bits.failed() && value->open(body));
}

bool PolylineV5::open(BitSpan& body) {
  if (isHeadOnly_) head_.Keep(body);
  storedEnds_ = body.read(flagBits);
  if (isHeadOnly_) return !body.failed();

  if (storedEnds_ != 0 && (!nodes() || !nodes()->ReadEnds(id(), storedEnds_, body, ends_)))
    return false;
  int32_t count = 0;
  size_t size = 0;
  if (!common().count.FromBits(body, count) || count < 2 ||
      !PointGroups::PassSizes(body, static_cast<uint32_t>(count - 2) / 20, common().groupSizeBits,
                              common().leastGroupBits, size, &groups_))
    return false;
  count_ = static_cast<uint32_t>(count);
  if (count > 2) groups_.Keep(body);
  return true;
}

uint32_t PolylineV5::FromFeature(const FeatureId& id) {
  setId(id);
  return copyShape(ReadAttr<AttrPolyline>(reader(), id, PlombSymbol::SHAPE_LINE));
}

bool PolylineV5::findEnd(bool last, BinPoint& point) {
  return nodes() && nodes()->Find({id(), last}, point);
}

RoadNodes* PolylineV5::nodes() {
  if (nodes_ || !reader()) return nodes_;
  const uint16_t featSet = id().featSet;
  const FeatSetBase* const set = reader()->GetFeatSet(featSet);
  auto* const shared = dynamic_cast<PolylineV5*>(
      set ? reader()->GetAttrValue(featSet, set->GetAttrId(PlombSymbol::SHAPE_LINE)) : nullptr);
  std::unique_ptr<RoadNodes>& owned = (shared ? shared : this)->ownNodes_;
  if (!owned) owned = std::make_unique<RoadNodes>(reader());
  nodes_ = owned.get();
  return nodes_;
}

std::vector<RegisterAttrImpl> SharedNodePolylinePlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<PolylineV5>>()};
}

}  // namespace Qz::MapDb
