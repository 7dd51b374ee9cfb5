/*
 * Supplies simple attribute encodings and the environment that registers them, so that tests can
 * write fields by hand and read them back through the reader. Each encoding has a Walk that moves
 * over its bits and stores what it reads only when it is given a value, so both uses must consume
 * the same bits. The getters then serve the stored result. Environment registers the encodings
 * when it is built, and u8 and u16 make matching field bytes.
 */
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "mapdb/attributes/AttrGeometry.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/files/OrvikEnv.h"
#include "mapdb/query/OrvikReader.h"

// Plain encodings for small databases: numbers of 16 bits, lists with a count of 8 bits in front.
namespace test_plugins {

using namespace Qz::MapDb;

class NumberFamily : public AttrValue {
 public:
  const char* TypeName() const override { return "number"; }
  virtual uint32_t GetNumber() const = 0;
};

class Number : public AttrValueOf<Number, NumberFamily> {
 public:
  static constexpr AttrEncoding attrEncoding{"TestNumber", 0x3000001, "number"};
  static bool Walk(const Context&, BitSpan& bits, Number* value) {
    const uint32_t number = bits.read(16);
    if (value) value->number_ = number;
    return true;
  }
  void Clear() { number_ = 0; }
  uint32_t GetNumber() const override { return number_; }
  bool ToPlomb(OutputStream* out) override { return WriteText(out, std::to_string(number_)); }

 private:
  uint32_t number_ = 0;
};

// Three bits, so that what follows begins inside a byte.
class Bits : public AttrValueOf<Bits, NumberFamily> {
 public:
  static constexpr AttrEncoding attrEncoding{"TestBits", 0x3000000, "bits"};
  static bool Walk(const Context&, BitSpan& bits, Bits* value) {
    const uint32_t number = bits.read(3);
    if (value) value->number_ = number;
    return true;
  }
  void Clear() { number_ = 0; }
  uint32_t GetNumber() const override { return number_; }

 private:
  uint32_t number_ = 0;
};

// The index of another feature of the set; its value is that feature's "Number" plus its own last
// 16 bits, which it reads afterwards.
class Linked : public AttrValueOf<Linked, NumberFamily> {
 public:
  static constexpr AttrEncoding attrEncoding{"TestLinked", 0x3000000, "linked", true};
  // Between its two reads this fetches an attribute of another feature through the same reader, so
  // its own position in the bits must survive that. If the other feature's number is 40 and its
  // own is 2, the value is 42.
  static bool Walk(const Context& context, BitSpan& bits, Linked* value) {
    const FeatureId other{context.id.featSet, bits.read(32)};
    uint32_t sum = 0;
    // The other feature is needed only for a value. Skipping just takes the 32 and 16 bits.
    if (value) {
      const uint32_t attr = context.reader->GetAttrId(context.reader->GetFeatType(other), "Number");
      AttrValue* const number = context.reader->GetFeatureAttribute(other, attr);
      // Without the other feature's number there is no sum, so the field as a whole fails.
      if (!number) return false;
      // The cast is unchecked, so a column called "Number" must use the encoding of Number.
      sum = static_cast<Number*>(number)->GetNumber();
    }
    sum += bits.read(16);
    if (value) value->sum_ = sum;
    return true;
  }
  void Clear() { sum_ = 0; }
  uint32_t GetNumber() const override { return sum_; }

 private:
  uint32_t sum_ = 0;
};

// How lists and points are stored, and under which names.
struct Small {
  static constexpr unsigned countBits = 8, coordinateBits = 16;
  static constexpr AttrEncoding pointEncoding{"TestPoint", 0x3000000, "point"};
  static constexpr AttrEncoding boxEncoding{"TestBox", 0x3000000, "box"};
  static constexpr AttrEncoding lineEncoding{"TestLine", 0x3000000, "polyline"};
  static constexpr AttrEncoding areaEncoding{"TestArea", 0x3000000, "polygon"};
  // The count of points has its own 8 bits here. The ends of the rings are offered too, but this
  // format does not need them.
  static uint32_t pointCount(BitSpan& bits, const std::vector<uint32_t>&) { return bits.read(8); }
};

template <typename Format = Small>
BinPoint readPoint(BitSpan& bits) {
  // x is read in a statement of its own, because it comes before y in the bits. Both are signed,
  // from -32768 to 32767 with 16 bits.
  const int32_t x = bits.readSigned(Format::coordinateBits);
  return {x, bits.readSigned(Format::coordinateBits)};
}

// A null list still moves over the elements. It has to be a typed null pointer, as in the
// conditional expressions of the callers, since Element is deduced from it.
template <typename Format = Small, typename Element, typename Read>
void readList(BitSpan& bits, std::vector<Element>* list, Read read) {
  // The check for failure ends the loop early when the count promises more elements than the bits
  // hold.
  for (uint32_t left = bits.read(Format::countBits); left > 0 && !bits.failed(); --left) {
    const Element element = read(bits);
    if (list) list->push_back(element);
  }
}

template <typename Format>
class PointOf : public AttrValueOf<PointOf<Format>, AttrPoint> {
 public:
  static constexpr AttrEncoding attrEncoding = Format::pointEncoding;
  static bool Walk(const AttrContext<NoCommonData>&, BitSpan& bits, PointOf* value) {
    const BinPoint point = readPoint<Format>(bits);
    if (value) value->point_ = point;
    return true;
  }
  void Clear() { point_ = {}; }
  double GetLongitude() override { return point_.GetLongitude(); }
  double GetLatitude() override { return point_.GetLatitude(); }

 private:
  BinPoint point_;
};
using Point = PointOf<Small>;

template <typename Format>
class BoxOf : public AttrValueOf<BoxOf<Format>, AttrBoundingBox> {
 public:
  static constexpr AttrEncoding attrEncoding = Format::boxEncoding;
  static bool Walk(const AttrContext<NoCommonData>&, BitSpan& bits, BoxOf* value) {
    // The two declarators are initialized from left to right, so the lower corner is read first.
    const BinPoint min = readPoint<Format>(bits), max = readPoint<Format>(bits);
    if (value) value->box_ = {min, max};
    return true;
  }
  void Clear() { box_ = {}; }
  const BinRectangle* GetBoundingBox() override { return &box_; }

 private:
  BinRectangle box_;
};
using Box = BoxOf<Small>;

template <typename Format>
class LineOf : public AttrValueOf<LineOf<Format>, AttrPolyline> {
 public:
  static constexpr AttrEncoding attrEncoding = Format::lineEncoding;
  static bool Walk(const AttrContext<NoCommonData>&, BitSpan& bits, LineOf* value) {
    readList<Format>(bits, value ? &value->points_ : nullptr, readPoint<Format>);
    return true;
  }
  void Clear() { points_.clear(); }
  // Both ends are included: with 4 points, 1 to 3 is valid and 1 to 4 gives null. The pointer
  // leads into points_ and ends with the next change of the line.
  const BinPoint* GetPoints(uint32_t first, uint32_t last) override {
    return first <= last && last < points_.size() ? &points_[first] : nullptr;
  }
  const BinPolyline* GetPolyline() override {
    // The view is made anew on each call, because points_ may have grown or moved since the last
    // one.
    line_ = {GetNumberOfPoints(), points_.data()};
    return &line_;
  }
  uint32_t GetNumberOfPoints() override { return static_cast<uint32_t>(points_.size()); }
  // This and GetLastPoint need a line with at least one point.
  BinPoint GetFirstPoint() override { return points_.front(); }
  BinPoint GetLastPoint() override { return points_.back(); }

 private:
  std::vector<BinPoint> points_;
  BinPolyline line_;
};
using Line = LineOf<Small>;

class LinePart : public AttrValueOf<LinePart, AttrPartialPolyline> {
 public:
  static constexpr AttrEncoding attrEncoding{"TestLinePart", 0x3000000, "line part"};
  // Three bytes in a fixed order: the reference, the first point and the last point.
  static bool Walk(const Context&, BitSpan& bits, LinePart* value) {
    for (int i = 0; i < 3; ++i) {
      const uint32_t number = bits.read(8);
      if (value) value->numbers_[i] = number;
    }
    return true;
  }
  void Clear() { numbers_[0] = numbers_[1] = numbers_[2] = 0; }
  uint32_t GetReferenceId() override { return numbers_[0]; }
  uint32_t GetBeginPointIdx() override { return numbers_[1]; }
  uint32_t GetEndPointIdx() override { return numbers_[2]; }

 private:
  uint32_t numbers_[3] = {};
};

template <typename Format>
class AreaOf : public AttrValueOf<AreaOf<Format>, AttrPolygon> {
 public:
  static constexpr AttrEncoding attrEncoding = Format::areaEncoding;
  static bool Walk(const AttrContext<NoCommonData>&, BitSpan& bits, AreaOf* value) {
    if (attrEncoding.byteAligned) bits.skip(128);  // the box
    // The ends are read even when nothing is stored, because the count and the checks below depend
    // on them.
    std::vector<uint32_t> ends;
    readList<Format>(bits, &ends, [](BitSpan& b) { return b.read(Format::countBits); });
    const uint32_t count = Format::pointCount(bits, ends);
    // Each end is the index one past a ring's last point, so the ends may not fall or go beyond
    // the points. GetPointsInRing and GetRangePoints index with them unchecked.
    if (ends.empty() || !std::is_sorted(ends.begin(), ends.end()) || ends.back() > count)
      return false;
    for (uint32_t i = 0; i < count && !bits.failed(); ++i) {
      const BinPoint point = readPoint<Format>(bits);
      // Points are added to what is there, and the box grows by union, so the value must have been
      // cleared first.
      if (value) value->points_.push_back(point);
    }
    if (!value) return true;
    value->ends_ = ends;
    value->box_.Union(value->points_.data(), value->points_.size());
    return true;
  }
  void Clear() {
    ends_.clear();
    points_.clear();
    box_ = {};
  }
  // After PreCheck, an area whose box has the relationship 1 to the query is reported with size 0,
  // although it has been read completely. The flag is dropped in either case, so one PreCheck
  // serves one field.
  int32_t FromOrvik(const FeatureId& id, BitSpan field) override {
    const int32_t size = AttrValueOf<AreaOf, AttrPolygon>::FromOrvik(id, field);
    const bool apart = checked_ && size > 0 && box_.GetRelationship(BinRectangle(query_)) == 1;
    checked_ = false;
    return apart ? 0 : size;
  }
  void PreCheck(const BinRectangle& query) override {
    query_ = query;
    checked_ = true;
  }
  uint32_t GetNumberOfRings() override { return static_cast<uint32_t>(ends_.size()); }
  uint32_t GetPointsInRing(uint32_t ring, const BinPoint** points) override {
    // With ends of 4 and 7, ring 1 starts at point 4 and has 7 - 4 = 3 points.
    const uint32_t first = ring == 0 ? 0 : ends_[ring - 1];
    *points = &points_[first];
    return ends_[ring] - first;
  }
  // Copies the points from first to last along their ring, passing from its end back to its start.
  // With ends of 4 and 7, going from 6 to 5 gives 6, 4, 5. Without a buffer it only counts. Both
  // points must lie in the same ring, or the walk never meets last.
  uint32_t GetRangePoints(uint32_t first, uint32_t last, BinPoint* buffer) override {
    uint32_t begin = 0, end = 0;
    // Stops at the first ring that ends after first, which leaves its bounds in begin and end.
    for (const uint32_t ringEnd : ends_) {
      begin = end;
      end = ringEnd;
      if (first < end) break;
    }
    uint32_t count = 0;
    for (uint32_t i = first;; i = i + 1 == end ? begin : i + 1) {
      if (buffer) buffer[count] = points_[i];
      ++count;
      // When first and last are the same, the walk goes once around and repeats the point: from 5
      // to 5 it gives 5, 6, 4, 5 and a count of 4.
      if (i == last && (count > 1 || first != last)) return count;
    }
  }
  uint32_t GetPoints(const BinPoint** points) override {
    *points = points_.data();
    return static_cast<uint32_t>(points_.size());
  }
  const BinRectangle* GetBoundary() override { return &box_; }
  uint32_t GetRings(const uint32_t** ends) override {
    *ends = ends_.data();
    return GetNumberOfRings();
  }

 private:
  std::vector<uint32_t> ends_;
  std::vector<BinPoint> points_;
  BinRectangle box_, query_;
  bool checked_ = false;
};
using Area = AreaOf<Small>;

class AreaPart : public AttrValueOf<AreaPart, AttrPartialPolygon> {
 public:
  static constexpr AttrEncoding attrEncoding{"TestAreaPart", 0x3000000, "area part"};
  static bool Walk(const Context&, BitSpan& bits, AreaPart* value) {
    const uint32_t reference = bits.read(8);
    const uint8_t type = static_cast<uint8_t>(bits.read(8));
    // The cell's corners follow the two bytes, then come the two lists.
    const BinPoint min = readPoint(bits), max = readPoint(bits);
    if (value) {
      value->reference_ = reference;
      value->type_ = type;
      value->cell_ = {min, max};
    }
    readList(bits, value ? &value->holes_ : nullptr, [](BitSpan& b) { return b.read(8); });
    readList(bits, value ? &value->pairs_ : nullptr, [](BitSpan& b) {
      // The entry is read first into a variable, because it comes before the exit in the bits.
      const uint32_t entry = b.read(8);
      return EntryExitPair{entry, b.read(8)};
    });
    return true;
  }
  // The other members need no reset here, since Walk overwrites them whenever it has a value. The
  // lists would otherwise grow with each reading.
  void Clear() {
    holes_.clear();
    pairs_.clear();
  }
  uint32_t GetReferenceId() override { return reference_; }
  uint8_t GetQuadCellType() override { return type_; }
  BinPoint GetLowerBoundary() override { return cell_.min; }
  BinPoint GetUpperBoundary() override { return cell_.max; }
  // An empty list gives a null pointer together with the count 0.
  uint32_t GetHoleIndexes(const uint32_t** rings) override {
    *rings = holes_.empty() ? nullptr : holes_.data();
    return static_cast<uint32_t>(holes_.size());
  }
  uint32_t GetEntryExitPairs(const EntryExitPair** pairs) override {
    *pairs = pairs_.empty() ? nullptr : pairs_.data();
    return static_cast<uint32_t>(pairs_.size());
  }

 private:
  uint32_t reference_ = 0;
  uint8_t type_ = 0;
  BinRectangle cell_;
  std::vector<uint32_t> holes_;
  std::vector<EntryExitPair> pairs_;
};

// An environment with all of them, which goes away with its owner.
class Environment {
 public:
  Environment() : env_(OrvikEnv::CreateInstance()) {
    add<Number, Bits, Linked, Point, Box>();
    add<Line, LinePart, Area, AreaPart>();
  }
  // Releases the environment made in the constructor. Readers built on it must be gone by then, so
  // declare them after it.
  ~Environment() { env_->Release(); }
  // A copy would release the same environment a second time.
  Environment(const Environment&) = delete;
  Environment& operator=(const Environment&) = delete;
  // Lets an Environment be passed wherever an OrvikEnv pointer is wanted. The environment still
  // belongs to this object.
  operator OrvikEnv*() const { return env_; }

  // Registers the types in the order given, by way of the overload below. Tests can add encodings
  // of their own after construction.
  template <typename... Values>
  void add() {
    (add(RegisterAttrImpl::Of<AttrImpl<Values>>()), ...);
  }
  void add(const RegisterAttrImpl& record) { env_->GetAttrMgr().Register(&record); }

 private:
  OrvikEnv* env_;
};
// Fields as these plugins read them.
inline std::string u8(std::initializer_list<int> numbers) {
  std::string bytes;
  for (const int number : numbers) bytes += static_cast<char>(number);
  return bytes;
}
// The low byte comes first: 258 becomes 02 01, and -5 becomes FB FF, which a signed read of 16
// bits turns back into -5.
inline std::string u16(std::initializer_list<int> numbers) {
  std::string bytes;
  for (const int number : numbers) AppendLittle(bytes, static_cast<uint16_t>(number));
  return bytes;
}

}  // namespace test_plugins
