/*
 * Reads single points and bounding boxes from packed bit fields. Each Walk reads its field from
 * the span and, when given a value, fills it; with a null value it only passes the bits. PointStd
 * and BoundingBox hold full coordinates and can also be written out or set from text. PointV1 and
 * PointV2 hold only steps from the corner of the feature's cell, so filling one needs the reader
 * and the feature's id from the context.
 */
#include "mapdb/attributes/AttrGeometry.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/codecs/VString.h"
#include "mapdb/plomb/PlombGeometry.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/geometry/Families.h"
#include "mapdb/plugins/geometry/Stored.h"

namespace Qz::MapDb {
namespace {

// The getters convert point_ to degrees at each call, so a derived class only has to set point_.
template <typename Value, typename Common = NoCommonData>
class PointValue : public AttrValueOf<Value, AttrPoint, Common> {
 public:
  void Clear() { point_ = {}; }
  double GetLongitude() override { return point_.GetLongitude(); }
  double GetLatitude() override { return point_.GetLatitude(); }

 protected:
  BinPoint point_;
};

// Longitude and latitude.
class PointStd : public PointValue<PointStd> {
 public:
  static constexpr AttrEncoding attrEncoding{"Point", 0x3010000, "point"};

  static bool Walk(const Context&, BitSpan& bits, PointStd* value) {
    const BinPoint point = ReadPoint(bits);
    if (value) value->point_ = point;
    return true;
  }
  int32_t ToOrvik(OutputStream* out) override { return WriteNumbers(out, {point_.x, point_.y}); }
  bool ToPlomb(OutputStream* out) override {
    // PlombPoint takes the latitude first, while the stored pair begins with x, the longitude.
    return WriteText(out, PlombPoint(GetLatitude(), GetLongitude()).ToString());
  }
  bool FromPlomb(const char* text, size_t length) override {
    PlombPoint point;
    // Text that cannot be parsed leaves point_ as it was.
    if (!text || length == 0 || !point.FromString({text, length})) return false;
    point_ = BinPoint::FromLatLon(point.GetLatitude(), point.GetLongitude());
    return true;
  }
};

// The one key under which all points are filed.
struct SameKey : NoCommonData {
  // Both methods below must add this same key, or a query would miss the points filed under it.
  static constexpr uint32_t key = 1;
  bool KeysForQuery(const char*, AttrKeys& keys) const { return keys.add(key); }
  bool KeysForAttribute(OrvikReader*, const FeatureId&, AttrKeys& keys) const {
    return keys.add(key);
  }
};

// The south-west corner of the feature's cell in the spatial index.
bool findCorner(OrvikReader* reader, const FeatureId& id, BinPoint& corner) {
  // The call wants room for the other corner and the level, which are dropped here.
  BinPoint northEast;
  unsigned level = 0;
  return reader && reader->QuadCell(id, corner, northEast, level, false, INT32_MAX);
}

// Steps from the corner of the cell, in a byte each.
class PointV1 : public PointValue<PointV1, SameKey> {
 public:
  static constexpr AttrEncoding attrEncoding{"Point", 0x3020000, "point"};

  static bool Walk(const Context& context, BitSpan& bits, PointV1* value) {
    const auto dx = static_cast<int32_t>(bits.read(8)), dy = static_cast<int32_t>(bits.read(8));
    BinPoint corner;
    // Both bytes are read by now, so a field can be passed without a reader or a cell lookup.
    if (!value) return true;
    if (!findCorner(context.reader, context.id, corner)) return false;
    // For a corner x of 25, RoundQuadCell gives (25 - 9) / 10 * 10 = 10, not 20; a dx of 3 then
    // leads to 10 + 20 * 3 = 70.
    value->point_ = {RoundQuadCell(corner.x) + cellStep * dx,
                     RoundQuadCell(corner.y) + cellStep * dy};
    return true;
  }

  // Takes the feature's point through the AttrPoint interface, whatever its encoding. A nonzero
  // result is handed on before point_ or the id changes.
  uint32_t FromFeature(const FeatureId& id) override {
    AttrPoint* point = nullptr;
    if (const uint32_t result = FindAttribute(Reader(), id, PlombSymbol::SHAPE_POINT, point))
      return result;
    point_ = BinPoint::FromLatLon(point->GetLatitude(), point->GetLongitude());
    SetId(id);
    return ResultCode::success;
  }

 private:
  // A byte holds 0 to 255, so a point lies at most 5100 units beyond the rounded corner, and never
  // before it.
  static constexpr int32_t cellStep = 20;

  // Not the next multiple of ten below: writers count from here.
  static int32_t RoundQuadCell(int32_t coordinate) { return (coordinate - 9) / 10 * 10; }
};

// Steps from the corner of the cell, as signed numbers.
class PointV2 : public PointValue<PointV2, SameKey> {
 public:
  static constexpr AttrEncoding attrEncoding{"Point", 0x3000001, "point"};

  static bool Walk(const Context& context, BitSpan& bits, PointV2* value) {
    VInt32 dx, dy;
    if (!dx.FromBits(bits) || !dy.FromBits(bits)) return false;
    BinPoint corner;
    if (!value) return true;
    if (!findCorner(context.reader, context.id, corner)) return false;
    // A step is two units and may be negative: from 100, -3 steps lead to 94.
    value->point_ = {Step(corner.x, dx.value), Step(corner.y, dy.value)};
    return true;
  }

 private:
  static int32_t Step(int32_t from, int32_t steps) {  // wraps in damaged data
    return static_cast<int32_t>(static_cast<uint32_t>(from) + 2 * static_cast<uint32_t>(steps));
  }
};

class BoundingBox : public AttrValueOf<BoundingBox, AttrBoundingBox> {
 public:
  static constexpr AttrEncoding attrEncoding{"BoundingBox", 0x3000000, "BoudingBox"};

  static bool Walk(const Context&, BitSpan& bits, BoundingBox* value) {
    // The two are initialised in the order written, so the south-west corner is read first.
    const BinPoint southWest = ReadPoint(bits), northEast = ReadPoint(bits);
    if (value) value->box_ = {southWest, northEast};
    return true;
  }
  void Clear() { box_ = {}; }
  const BinRectangle* GetBoundingBox() override { return &box_; }

  int32_t ToOrvik(OutputStream* out) override {
    return WriteNumbers(out, {box_.min.x, box_.min.y, box_.max.x, box_.max.y});
  }
  bool ToPlomb(OutputStream* out) override { return WriteText(out, ToPlombBox(box_).ToString()); }
  bool FromPlomb(const char* text, size_t length) override {
    PlombBoundingBox box;
    if (!text || length == 0 || !box.FromString({text, length})) return false;
    box_ = FromPlombBox(box);
    return true;
  }

 private:
  BinRectangle box_;
};

}  // namespace

// Three of the entries share the name Point and differ in the number beside it.
std::vector<RegisterAttrImpl> PointPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<BoundingBox>>(), RegisterAttrImpl::Of<AttrImpl<PointStd>>(),
          RegisterAttrImpl::Of<AttrImpl<PointV1>>(), RegisterAttrImpl::Of<AttrImpl<PointV2>>()};
}

}  // namespace Qz::MapDb
