/*
 * Reads three encodings of a polyline into the count and points that StoredPolyline hands out.
 * PolylineStd takes its points at once in Walk, whereas PolylineV2 and PolylineV3 only keep where
 * their groups lie and decode points when ReadPoints asks. Both pass their fields through
 * OldTables::Pass, whose argument outer says how many points lie outside the groups. PolylineV2
 * may lack its end points and then looks for them with the roads that meet it.
 */
#include <memory>
#include <optional>

#include "mapdb/attributes/RouteAttrsValue.h"
#include "mapdb/plomb/PlombGeometry.h"
#include "mapdb/plugins/geometry/Families.h"
#include "mapdb/plugins/geometry/OwnAttr.h"
#include "mapdb/plugins/geometry/StoredPolyline.h"

// The polylines of earlier releases.
namespace Qz::MapDb {
namespace {

// A count, then the points.
class PolylineStd : public AttrValueOf<PolylineStd, StoredPolyline> {
 public:
  static constexpr AttrEncoding attrEncoding{"Polyline", 0x3000000, "polyline", true};

  static bool Walk(const Context&, BitSpan& bits, PolylineStd* value) {
    const uint32_t count = bits.read(32);
    // Dividing what is left avoids an overflow in the product, and the resize below cannot ask for
    // more points than the field has bits for.
    if (count > bits.left() / pointBits) return false;
    const uint8_t* from = bits.bytes(size_t{count} * pointBits / 8);
    if (!value || !from) return true;
    value->count_ = count;
    std::vector<BinPoint>& points = value->range_.TakeAll();
    points.resize(count);
    for (BinPoint& point : points) {
      point = {LoadLittle<int32_t>(from), LoadLittle<int32_t>(from + 4)};
      from += pointBits / 8;
    }
    return true;
  }

  int32_t ToOrvik(OutputStream* out) override {
    const BinPolyline* const line = GetPolyline();
    if (!out || !line) return -1;
    std::string bytes;
    AppendLittle(bytes, line->count);
    for (uint32_t i = 0; i < line->count; ++i) {
      AppendLittle(bytes, line->points[i].x);
      AppendLittle(bytes, line->points[i].y);
    }
    return WriteAligned(*out, bytes);
  }

  bool FromPlomb(const char* text, size_t length) override {
    PlombLineString line;
    if (!text || length == 0 || !line.FromString({text, length})) return false;
    // The text has been parsed by now, so one that fails leaves the old shape in place.
    std::vector<BinPoint>& points = range_.TakeAll();
    points.clear();
    for (size_t i = 0; i < line.GetPointCount(); ++i) {
      const PlombPoint& point = *line.GetPoint(i);
      points.push_back(BinPoint::FromLatLon(point.GetLatitude(), point.GetLongitude()));
    }
    count_ = static_cast<uint32_t>(points.size());
    return true;
  }

 private:
  static constexpr size_t pointBits = 64;

  bool ReadPoints(uint32_t, uint32_t, BinPoint*) override { return false; }  // all are there
};

constexpr uint32_t perGroup = 10;
constexpr unsigned groupSizeBits = 16;

struct OldTables : GroupTables {
  GroupDecoder count, dx, dy;

  PointSteps Steps() const { return {dx, dy}; }

  // Passes the point count, the sizes of the groups and the groups of a polyline, of which so many
  // points lie out of the groups. Only the size of the last group is not stored: it is read.
  bool Pass(BitSpan& bits, uint32_t outer, uint32_t& points, PointGroups* groups) const {
    int32_t coded = 0;
    // At least one point must remain for the groups, or the subtractions below would wrap around:
    // PolylineV2, with one outer point, needs two points, PolylineV3 needs one.
    if (!count.FromBits(bits, coded) || coded <= static_cast<int32_t>(outer)) return false;
    points = static_cast<uint32_t>(coded);
    // With 25 points and none outside, 24 follow the first: 24 / 10 gives 2 groups whose sizes are
    // stored, and 24 % 10 leaves 4 steps after the start of the last group. With one point
    // outside, 23 give 2 such groups and 3 steps.
    const uint32_t inLast = (points - 1 - outer) % perGroup;
    const uint32_t groupCount = (points - 1 - outer) / perGroup;
    size_t size = 0;
    if (!PointGroups::PassSizes(bits, groupCount, groupSizeBits, 0, size, groups)) return false;
    BitSpan data = bits;
    // The first group of a PolylineV2 starts at the end point that is kept apart. When it is also
    // the last group, there is no start of 64 bits to pass; a later group has its own.
    const bool hasStart = outer == 0 || groupCount > 0;
    if (!bits.skip(size) || !bits.skip(hasStart ? 64 : 0) || !Steps().Skip(bits, inLast))
      return false;
    // By now bits stands behind the last group, so the difference of the positions is the length
    // of all groups, which are kept undecoded.
    if (groups) groups->Keep(data.sub(bits.position() - data.position()));
    return true;
  }
};

struct TablesV3 : OldTables {
  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    std::vector<uint32_t> sizes(3);
    for (uint32_t& size : sizes) size = in.read<uint32_t>();
    if (!GroupTables::Load(in, sizes, {&count, &dx, &dy})) return -1;
    return static_cast<int32_t>(in.position() - offset);
  }
};

// All points in groups.
class PolylineV3 : public AttrValueOf<PolylineV3, StoredPolyline, TablesV3> {
 public:
  static constexpr AttrEncoding attrEncoding{"Polyline", 0x3020000, "polyline"};

  static bool Walk(const Context& context, BitSpan& bits, PolylineV3* value) {
    uint32_t count = 0;
    if (!context.common.Pass(bits, 0, count, value ? &value->groups_ : nullptr)) return false;
    if (value) value->count_ = count;
    return true;
  }
  uint32_t FromFeature(const FeatureId& id) override {
    SetId(id);
    return CopyShape(ReadAttr<AttrPolyline>(Reader(), id, PlombSymbol::SHAPE_LINE));
  }

 private:
  bool ReadPoints(uint32_t first, uint32_t last, BinPoint* out) override {
    const auto groupStart = [](BitSpan& in, uint32_t) { return ReadPoint(in); };
    return groups_.Read<perGroup>(first, last, GetCommon().Steps(), groupStart, out);
  }

  PointGroups groups_;
};

struct TablesV2 : OldTables {
  std::vector<uint8_t> tables[3];

  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    GroupDecoder* const decoders[] = {&count, &dx, &dy};
    for (int i = 0; i < 3; ++i) {
      tables[i] = in.bytes(in.read<uint32_t>());
      if (in.failed() || !decoders[i]->Init(tables[i].data(), tables[i].size())) return -1;
    }
    return static_cast<int32_t>(in.position() - offset);
  }
};

// Each end point is stored with at least one of the roads that meet there.
class PolylineV2 : public AttrValueOf<PolylineV2, PolylineWithoutEnds<perGroup>, TablesV2> {
 public:
  static constexpr AttrEncoding attrEncoding{"Polyline", 0x3010000, "polyline"};

  static bool Walk(const Context& context, BitSpan& bits, PolylineV2* value) {
    // The flags come in the order first, last, and so do the points that are stored. The braces
    // guarantee that the two bits are read from left to right.
    const bool isStored[] = {bits.read(1) != 0, bits.read(1) != 0};
    std::optional<BinPoint> ends[2];
    for (const bool last : {false, true})
      if (isStored[last]) ends[last] = ReadPoint(bits);
    uint32_t count = 0;
    if (!context.common.Pass(bits, 1, count, value ? &value->groups_ : nullptr)) return false;
    if (!value) return true;
    value->count_ = count;
    std::copy(ends, ends + 2, value->ends_);
    return true;
  }
  uint32_t FromFeature(const FeatureId& id) override {
    SetId(id);
    // This CopyShape also sets both ends, so that ReadEnd finds them without going round a node.
    return CopyShape(ReadAttr<AttrPolyline>(Reader(), id, PlombSymbol::SHAPE_LINE));
  }

 private:
  struct Neighbours {
    explicit Neighbours(OrvikReader* reader)
        : roads(reader, PlombSymbol::ATTRNAME_RA), shapes(reader, PlombSymbol::SHAPE_LINE) {}
    OwnAttr<RouteAttrsValue> roads;
    OwnAttr<PolylineV2> shapes;
  };

  PointSteps Steps() const override { return GetCommon().Steps(); }

  // Goes round the node until a road has its point.
  bool FindEnd(bool last, BinPoint& point) override {
    // Say the last point is missing here and the next road round the node begins there: edge turns
    // from this road with direction 1 into that road with direction 0, and its ends_[0] is tried.
    // The member is looked at directly, since ReadEnd would set out on a round of its own.
    const PolylineV2* shape = this;
    DirectedEdgeId edge{Id(), last};
    for (int i = 0; shape && !shape->ends_[edge.direction]; ++i) {
      // The limit ends the walk where the links form a ring in which no road has the point.
      if (i == maxRoadsOfNode || !Reader()) return false;
      if (!neighbours_) neighbours_ = std::make_unique<Neighbours>(Reader());
      const RouteAttrsValue* const road = neighbours_->roads.Read(edge.id);
      if (!road || !road->GetConnectedDirEdge(edge, edge.direction != 0)) return false;
      edge.direction = edge.direction != 0;
      shape = neighbours_->shapes.Read(edge.id);
    }
    if (shape) point = *shape->ends_[edge.direction];
    return shape;
  }

  std::unique_ptr<Neighbours> neighbours_;
};

}  // namespace

// The three share the name Polyline and are told apart by the number of their encoding.
std::vector<RegisterAttrImpl> PolylinePlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<PolylineStd>>(),
          RegisterAttrImpl::Of<AttrImpl<PolylineV2>>(),
          RegisterAttrImpl::Of<AttrImpl<PolylineV3>>()};
}

}  // namespace Qz::MapDb
