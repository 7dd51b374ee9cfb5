/*
 * Decodes polygons of one or more rings and hands out their points, ring ends and boundary. Walk
 * fills boundary_ and ends_; PolygonStd also reads all points at once into range_, while PolygonV4
 * keeps them packed in groups_. Getters that need points go through Give, which asks range_ and,
 * if the points are not held there, unpacks them with ReadPoints. A query passed to PolygonV4's
 * PreCheck serves the next FromOrvik alone and lets it stop early when the boundary lies outside.
 */
#include <algorithm>
#include <optional>

#include "mapdb/attributes/AttrGeometry.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/codecs/VString.h"
#include "mapdb/plomb/PlombGeometry.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/geometry/Families.h"
#include "mapdb/plugins/geometry/PointGroups.h"
#include "mapdb/plugins/geometry/Stored.h"

namespace Qz::MapDb {
namespace {

// The getters of both encodings. The rings lie one behind the other in one list of points.
class StoredPolygon : public AttrPolygon {
 public:
  uint32_t GetNumberOfRings() final { return static_cast<uint32_t>(ends_.size()); }
  // With ends_ of 4 and 9, ring 1 is points 4 to 8 and the result is 5. The pointer leads into
  // range_, so a later request for other points may overwrite or move what it shows.
  uint32_t GetPointsInRing(uint32_t ring, const BinPoint** points) final {
    if (ring < ends_.size()) return Give(StartOf(ring), ends_[ring], points);
    *points = nullptr;
    return 0;
  }
  uint32_t GetPoints(const BinPoint** points) final { return Give(0, PointCount(), points); }
  uint32_t GetRangePoints(uint32_t first, uint32_t last, BinPoint* buffer) final;
  const BinRectangle* GetBoundary() final { return &boundary_; }
  uint32_t GetRings(const uint32_t** ends) final {
    *ends = ends_.data();
    return GetNumberOfRings();
  }
  bool ToPlomb(OutputStream* out) final;

  void Clear() {
    boundary_ = {};
    ends_.clear();
    range_.Clear();
  }

 protected:
  // Writes last - first + 1 points, both ends included. When it returns false, range_ is emptied
  // and the getter gives null and 0.
  virtual bool ReadPoints(uint32_t first, uint32_t last, BinPoint* out) = 0;

  // The ends count from the start of the whole list, so the last one is the total.
  uint32_t PointCount() const { return ends_.empty() ? 0 : ends_.back(); }

  BinRectangle boundary_;
  std::vector<uint32_t> ends_;  // of the rings, in rising order; a ring may be empty
  PointRange range_;

 private:
  uint32_t StartOf(size_t ring) const { return ring == 0 ? 0 : ends_[ring - 1]; }
  // The points from start to before end; their number, 0 when they cannot be read.
  uint32_t Give(uint32_t start, uint32_t end, const BinPoint** points) {
    // Give excludes its end but range_ includes its last, hence end - 1. The test of start < end
    // comes before the call, so an end of 0 never wraps round.
    const auto read = [&](BinPoint* out) { return ReadPoints(start, end - 1, out); };
    *points = start < end ? range_.Get(start, end - 1, read) : nullptr;
    return *points ? end - start : 0;
  }
};

uint32_t StoredPolygon::GetRangePoints(uint32_t first, uint32_t last, BinPoint* buffer) {
  // Finds the first ring that ends beyond the point, which also steps over empty rings: with ends
  // 4, 4 and 9, point 4 belongs to ring 2.
  const auto ring =
      static_cast<size_t>(std::upper_bound(ends_.begin(), ends_.end(), first) - ends_.begin());
  if (ring == ends_.size() || last >= PointCount()) return 0;
  struct Run {
    uint32_t start, end;
  };
  // Around the end of the ring, in two runs.
  const bool isWrapping = first >= last;
  // A run round the end has to finish in the ring where it began.
  if (isWrapping && last < StartOf(ring)) return 0;
  // In a ring of points 4 to 8, first 7 and last 5 give the runs 7 to 8 and 4 to 5, four points.
  // When first equals last, the run goes once round and that point comes at both ends.
  const Run runs[] = {{first, isWrapping ? ends_[ring] : last + 1}, {StartOf(ring), last + 1}};
  uint32_t count = 0;
  // The flag counts as 0 or 1, so the second run is used only when wrapping.
  for (int i = 0; i <= isWrapping; ++i) {
    const auto [start, end] = runs[i];
    // Without a buffer the points are only counted and nothing is unpacked.
    if (buffer) {
      const BinPoint* points = nullptr;
      if (Give(start, end, &points) == 0) return 0;
      // Copied before the next run is fetched, since that fetch may replace the points in range_.
      // If the second run fails, the result is 0 though the buffer already holds the first.
      std::copy(points, points + (end - start), buffer + count);
    }
    count += end - start;
  }
  return count;
}

bool StoredPolygon::ToPlomb(OutputStream* out) {
  const BinPoint* points = nullptr;
  if (!out || GetPoints(&points) == 0) return false;
  PlombPolygon polygon;
  for (size_t ring = 0; ring < ends_.size(); ++ring) {
    PlombMultiPoints text;
    for (uint32_t i = StartOf(ring); i < ends_[ring]; ++i)
      text.AddPoint({points[i].GetLatitude(), points[i].GetLongitude()});
    polygon.AddLinearRing(text);
  }
  std::string text = polygon.ToString();
  PlombPreCoder::Encode(text);
  return WriteText(out, text);
}

// The boundary, a count of rings and their ends, then the points.
class PolygonStd : public AttrValueOf<PolygonStd, StoredPolygon> {
 public:
  static constexpr AttrEncoding attrEncoding{"Polygon", 0x3000000, "polygon", true};

  static bool Walk(const Context&, BitSpan& bits, PolygonStd* value) {
    const BinPoint lower = ReadPoint(bits), upper = ReadPoint(bits);
    const uint32_t rings = bits.read(32);
    // Each ring takes 32 bits for its end, so a count that the field cannot hold is turned down
    // before memory is reserved for it.
    if (rings == 0 || rings > bits.left() / 32) return false;
    if (value) value->ends_.reserve(rings);
    uint32_t count = 0;
    for (uint32_t i = 0; i < rings; ++i) {
      const uint32_t end = bits.read(32);
      // An end equal to the one before is an empty ring; a smaller one would break the rising
      // order that StartOf and the search in GetRangePoints rely on.
      if (end < count) return false;
      count = end;
      if (value) value->ends_.push_back(end);
    }
    if (count > bits.left() / pointBits) return false;
    if (!value) return bits.skip(pointBits * count);
    value->boundary_ = {lower, upper};
    // TakeAll sets the range to begin at point 0, so later requests are met from this list.
    std::vector<BinPoint>& points = value->range_.TakeAll();
    points.resize(count);
    for (BinPoint& point : points) point = ReadPoint(bits);
    return true;
  }

  int32_t ToOrvik(OutputStream* out) override {
    const BinPoint* points = nullptr;
    const uint32_t count = GetPoints(&points);
    // A polygon without points is not written, even if it has empty rings.
    if (!out || count == 0) return -1;
    std::string bytes;
    const auto append = [&bytes](const BinPoint& point) {
      AppendLittle(bytes, point.x);
      AppendLittle(bytes, point.y);
    };
    append(boundary_.min);
    append(boundary_.max);
    AppendLittle(bytes, GetNumberOfRings());
    // Same order as Walk reads: boundary, ring count, ends, points. The ends are running totals,
    // not sizes.
    for (const uint32_t end : ends_) AppendLittle(bytes, end);
    std::for_each(points, points + count, append);
    return WriteAligned(*out, bytes);
  }

  bool FromPlomb(const char* text, size_t length) override {
    PlombPolygon polygon;
    if (!text || length == 0 || !polygon.FromString({text, length})) return false;
    // Cleared only after the text has parsed, so a failure keeps the old polygon.
    Clear();
    std::vector<BinPoint>& points = range_.TakeAll();
    for (size_t ring = 0; ring < polygon.GetLinearRingCount(); ++ring) {
      const PlombLinearRing& from = polygon.GetLinearRing(ring);
      for (size_t i = 0; i < from.GetPointCount(); ++i)
        points.push_back(BinPoint::FromLatLon(from.GetPoint(i)->GetLatitude(),
                                              from.GetPoint(i)->GetLongitude()));
      // Rings of 4 and 5 points give the ends 4 and 9.
      ends_.push_back(static_cast<uint32_t>(points.size()));
    }
    boundary_.Union(points.data(), points.size());
    return true;
  }

 private:
  static constexpr size_t pointBits = 64;

  // Matters if ends_ is set while range_ is empty, as when Walk stops early: false then makes Give
  // return null and 0.
  bool ReadPoints(uint32_t, uint32_t, BinPoint*) override { return false; }  // all are there
};

struct PolygonV4Tables : GroupTables {
  GroupDecoder ringCount, ringSize, dx, dy;

  // The four sizes come first, in the order of the decoders listed below. Returns how far the
  // cursor moved from offset, or -1 on failure.
  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    std::vector<uint32_t> sizes(4);
    for (uint32_t& size : sizes) size = in.read<uint32_t>();
    if (!GroupTables::Load(in, sizes, {&ringCount, &ringSize, &dx, &dy})) return -1;
    return static_cast<int32_t>(in.position() - offset);
  }
};

// The boundary, the sizes of the rings, then the points in groups. A group's first point counts
// from the boundary's lower left.
class PolygonV4 : public AttrValueOf<PolygonV4, StoredPolygon, PolygonV4Tables> {
 public:
  static constexpr AttrEncoding attrEncoding{"Polygon", 0x3010000, "polygon"};

  static bool Walk(const Context& context, BitSpan& bits, PolygonV4* value) {
    const BinPoint lower = ReadPoint(bits);
    BinPoint upper;
    if (!ReadFrom(bits, lower, upper)) return false;
    if (value) {
      value->boundary_ = {lower, upper};
      value->isApart_ = value->query_ &&
                        value->query_->GetRelationship(value->boundary_) == BinRectangle::Disjoint;
      // The rest of the field stays unread, so no ring ends or groups are taken from it; FromOrvik
      // reports this case as 0.
      if (value->isApart_) return true;
    }

    const PolygonV4Tables& tables = context.common;
    int32_t rings = 0;
    if (!tables.ringCount.FromBits(bits, rings)) return false;
    // What the sizes of the groups leave room for.
    const size_t limit = bits.left() / groupSizeBits * perGroup;
    // With 48 bits left there is room for 3 group sizes, so at most 300 points and, as rings may
    // be empty, up to 400 rings. Testing for less than 1 first keeps a negative count out of the
    // cast.
    if (rings < 1 || static_cast<size_t>(rings) > limit + perGroup) return false;
    size_t count = 0;
    for (int32_t i = 0; i < rings; ++i) {
      int32_t size = 0;
      if (!tables.ringSize.FromBits(bits, size) || size < 0) return false;
      count += static_cast<size_t>(size);
      if (count > limit) return false;
      if (value) value->ends_.push_back(static_cast<uint32_t>(count));
    }

    size_t size = 0;
    // Rounds up, as the last group may be part full: 250 points make 3 groups.
    const auto groupCount = static_cast<uint32_t>((count + perGroup - 1) / perGroup);
    if (!PointGroups::PassSizes(bits, groupCount, groupSizeBits, 0, size,
                                value ? &value->groups_ : nullptr))
      return false;
    const BitSpan data = bits.sub(size);
    // The groups are copied still packed; ReadPoints decodes them when points are asked for.
    if (value) value->groups_.Keep(data);
    return true;
  }

  // Leaves query_ alone; FromOrvik drops it once the decode is done.
  void Clear() {
    StoredPolygon::Clear();
    isApart_ = false;
  }

  int32_t FromOrvik(const FeatureId& id, BitSpan field) override {
    const int32_t bits = AttrValueOf::FromOrvik(id, field);
    // Dropped whatever the outcome, so that the query cannot reject a later feature.
    query_.reset();
    return isApart_ ? 0 : bits;
  }
  void PreCheck(const BinRectangle& query) override { query_ = query; }

  uint32_t FromFeature(const FeatureId& id) override {
    auto* const other = ReadAttr<AttrPolygon>(Reader(), id, PlombSymbol::SHAPE_RING);
    if (!other) return noShape;
    const uint32_t* rings = nullptr;
    const BinPoint* points = nullptr;
    const uint32_t ringCount = other->GetRings(&rings), count = other->GetPoints(&points);
    if (ringCount == 0 || count == 0) return ResultCode::unreadable;
    // Everything is copied before the first member changes, so this works even if other is this
    // very value.
    const BinRectangle boundary = *other->GetBoundary();
    std::vector<uint32_t> ends(rings, rings + ringCount);
    std::vector<BinPoint> all(points, points + count);
    boundary_ = boundary;
    ends_ = std::move(ends);
    range_.TakeAll() = std::move(all);
    return ResultCode::success;
  }

 private:
  static constexpr uint32_t perGroup = 100;
  static constexpr unsigned groupSizeBits = 16;

  // Reads a point as its distance from another one to the north-east.
  static bool ReadFrom(BitSpan& bits, const BinPoint& from, BinPoint& point) {
    VarUInt32 x, y;
    if (!x.FromBits(bits) || !y.FromBits(bits)) return false;
    // The distance is unsigned and added without sign, so damaged data wraps round and does not
    // overflow.
    point.x = static_cast<int32_t>(static_cast<uint32_t>(from.x) + x.GetValue());
    point.y = static_cast<int32_t>(static_cast<uint32_t>(from.y) + y.GetValue());
    return true;
  }

  // Decoding starts at the group that holds first: for point 250 it begins at point 200 and drops
  // the 50 before it.
  bool ReadPoints(uint32_t first, uint32_t last, BinPoint* out) override {
    const auto groupStart = [this](BitSpan& in, uint32_t) {
      BinPoint point;
      ReadFrom(in, boundary_.min, point);
      return point;
    };
    return groups_.Read<perGroup>(first, last, {GetCommon().dx, GetCommon().dy}, groupStart, out);
  }

  PointGroups groups_;
  std::optional<BinRectangle> query_;  // of the next decode
  bool isApart_ = false;
};

}  // namespace

std::vector<RegisterAttrImpl> PolygonPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<PolygonStd>>(),
          RegisterAttrImpl::Of<AttrImpl<PolygonV4>>()};
}

}  // namespace Qz::MapDb
