/*
 * Reads, writes and converts values that describe a part of a larger shape: a stretch of a
 * polyline between two point indexes, or a polygon's piece in one cell, with its holes and its
 * entry and exit pairs. Walk decodes into a value, or only moves the span past the field when the
 * value is null. Both polygon encodings fill the same base members, so they share getters and text
 * output. They differ in where the cell comes from: one stores it, the other asks the reader for
 * the cell of the feature.
 */
#include "mapdb/attributes/AttrGeometry.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/codecs/VString.h"
#include "mapdb/plomb/PlombGeometry.h"
#include "mapdb/plugins/geometry/Families.h"
#include "mapdb/plugins/geometry/Stored.h"
#include "mapdb/query/QueryParam.h"

namespace Qz::MapDb {
namespace {

class PartialPolylineStd : public AttrValueOf<PartialPolylineStd, AttrPartialPolyline> {
 public:
  static constexpr AttrEncoding attrEncoding{"PartialPolyline", 0x3000000, "partial polyline"};

  static bool Walk(const Context&, BitSpan& bits, PartialPolylineStd* value) {
    // The declarators are evaluated from left to right, which fixes the order of the three words.
    // As arguments of one call, the reads could happen in another order.
    const uint32_t reference = bits.read(32), begin = bits.read(32), end = bits.read(32);
    if (value) value->part_ = {reference, begin, end};
    return true;
  }
  void Clear() { part_ = {}; }
  uint32_t GetReferenceId() override { return part_.GetReferenceIndex(); }
  uint32_t GetBeginPointIdx() override { return part_.GetBeginPointIndex(); }
  uint32_t GetEndPointIdx() override { return part_.GetEndPointIndex(); }

  int32_t ToOrvik(OutputStream* out) override {
    // The cast only changes the type for WriteNumbers; the 32 bits that Walk reads back as
    // unsigned stay the same.
    const auto word = [](uint32_t number) { return static_cast<int32_t>(number); };
    return WriteNumbers(out,
                        {word(GetReferenceId()), word(GetBeginPointIdx()), word(GetEndPointIdx())});
  }
  bool ToPlomb(OutputStream* out) override { return WriteText(out, part_.ToString()); }
  bool FromPlomb(const char* text, size_t length) override {
    return text && length > 0 && part_.FromString({text, length});
  }

 private:
  PlombPartialPolyline part_;
};

// The getters and the text form of both encodings.
class StoredPartialPolygon : public AttrPartialPolygon {
 public:
  uint32_t GetReferenceId() final { return reference_; }
  uint8_t GetQuadCellType() final { return cellType_; }
  BinPoint GetLowerBoundary() final { return cell_.min; }
  BinPoint GetUpperBoundary() final { return cell_.max; }
  // The pointer leads into this value's own vector, so it holds only until the value is cleared or
  // filled again. An empty list gives 0 and a null pointer; the same goes for the pairs.
  uint32_t GetHoleIndexes(const uint32_t** rings) final { return GiveAll(holes_, rings); }
  uint32_t GetEntryExitPairs(const EntryExitPair** pairs) final { return GiveAll(pairs_, pairs); }

  bool ToPlomb(OutputStream* out) final {
    PlombPartialPolygon part;
    part.SetReferenceIdx(reference_);
    part.SetCellType(cellType_);
    part.SetBoundingBox(ToPlombBox(cell_));
    for (const uint32_t hole : holes_) part.AddHoleIndex(hole);
    for (const EntryExitPair& pair : pairs_) part.AddEntryExitPair(pair);
    return WriteText(out, part.ToString());
  }

  // Has to run before PartialPolygonV2::Walk fills a used value, because that walk appends to the
  // lists and would otherwise add to the old items.
  void Clear() {
    reference_ = noFeatIndex;
    cellType_ = 0;
    cell_ = {};
    holes_.clear();
    pairs_.clear();
  }

 protected:
  uint32_t reference_ = noFeatIndex;
  uint8_t cellType_ = 0;
  BinRectangle cell_;
  std::vector<uint32_t> holes_;
  std::vector<EntryExitPair> pairs_;
};

// A fixed head of 232 bits (reference, cell type, two corners, two counts) is followed by 32 bits
// for each hole and 64 for each pair. Two holes and one pair thus add 128 bits.
class PartialPolygonStd : public AttrValueOf<PartialPolygonStd, StoredPartialPolygon> {
 public:
  static constexpr AttrEncoding attrEncoding{"PartialPolygon", 0x3000000, "partial polygon", true};

  static bool Walk(const Context&, BitSpan& bits, PartialPolygonStd* value) {
    const uint32_t reference = bits.read(32);
    const auto cellType = static_cast<uint8_t>(bits.read(8));
    const BinPoint lower = ReadPoint(bits), upper = ReadPoint(bits);
    const uint32_t holes = bits.read(32), pairs = bits.read(32);
    // Computed in 64 bits, where two 32-bit counts cannot overflow, and compared with the bits
    // left before the vectors are resized, so a damaged count cannot cause a huge allocation.
    const uint64_t size = uint64_t{holes} * 32 + uint64_t{pairs} * 64;
    if (size > bits.left()) return false;
    if (!value) return bits.skip(static_cast<size_t>(size));
    value->reference_ = reference;
    value->cellType_ = cellType;
    value->cell_ = {lower, upper};
    value->holes_.resize(holes);
    for (uint32_t& hole : value->holes_) hole = bits.read(32);
    value->pairs_.resize(pairs);
    for (EntryExitPair& pair : value->pairs_) {
      pair.entry = bits.read(32);
      pair.exit = bits.read(32);
    }
    return true;
  }

  // Mirrors Walk field by field, with the cell type as one byte and both counts ahead of the
  // lists. A change of order or width here needs the same change there.
  int32_t ToOrvik(OutputStream* out) override {
    if (!out) return -1;
    std::string bytes;
    AppendLittle(bytes, reference_);
    AppendLittle(bytes, cellType_);
    for (const int32_t number : {cell_.min.x, cell_.min.y, cell_.max.x, cell_.max.y})
      AppendLittle(bytes, number);
    AppendLittle(bytes, static_cast<uint32_t>(holes_.size()));
    AppendLittle(bytes, static_cast<uint32_t>(pairs_.size()));
    for (const uint32_t hole : holes_) AppendLittle(bytes, hole);
    for (const EntryExitPair& pair : pairs_) {
      AppendLittle(bytes, pair.entry);
      AppendLittle(bytes, pair.exit);
    }
    return WriteAligned(*out, bytes);
  }

  bool FromPlomb(const char* text, size_t length) override {
    PlombPartialPolygon part;
    // Clearing comes before the checks, so text that cannot be read leaves an empty value, not the
    // previous one.
    Clear();
    if (!text || length == 0 || !part.FromString({text, length})) return false;
    reference_ = part.GetReferenceIndex();
    cellType_ = part.GetQuadCellType();
    cell_ = FromPlombBox(part.GetBoundingBox());
    for (size_t i = 0; i < part.GetHoleIndexCount(); ++i) holes_.push_back(part.GetHoleIndex(i));
    for (size_t i = 0; i < part.GetEntryExitPairCount(); ++i)
      pairs_.push_back(part.GetEntryExitPair(i));
    return true;
  }
};

struct PartialPolygonTables : GroupTables {
  GroupDecoder holeCount, pairCount, reference;

  // Returns the bytes that the block takes, counting the size word itself: a size of 100 gives
  // 104. A size of 0 is valid, gives 4 and leaves the tables unloaded; -1 means failure.
  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    const auto size = in.read<uint32_t>();
    if (in.failed()) return -1;
    if (size == 0) return 4;
    const auto ofReference = in.read<uint32_t>(), ofHoles = in.read<uint32_t>();
    const auto ofPairs = in.read<uint32_t>();
    // The offsets are stored as reference, holes, pairs but passed as holes, pairs, reference;
    // what matters is that the offsets and the decoders stand in the same order. The tables must
    // also end within the declared size, and the sum is formed in 64 bits so that it cannot wrap.
    if (!GroupTables::Load(in, {ofHoles, ofPairs, ofReference},
                           {&holeCount, &pairCount, &reference}) ||
        in.position() - offset > uint64_t{size} + 4)
      return -1;
    return static_cast<int32_t>(size + 4);
  }
};

// The cell is the feature's own in the spatial index. One that crosses the 180th meridian is cut
// there, and a bit tells which side this is.
class PartialPolygonV2
    : public AttrValueOf<PartialPolygonV2, StoredPartialPolygon, PartialPolygonTables> {
 public:
  static constexpr AttrEncoding attrEncoding{"PartialPolygon", 0x3010101, "partial polygon"};

  // The pairs come before the holes here, unlike in PartialPolygonStd. As the pairs have variable
  // length, the hole count can only be found by decoding them, even when there is no value to
  // fill.
  static bool Walk(const Context& context, BitSpan& bits, PartialPolygonV2* value) {
    int32_t reference = 0, pairs = 0, holes = 0;
    if (!context.common.reference.FromBits(bits, reference)) return false;
    const auto cellType = static_cast<uint8_t>(bits.read(2));

    // Each of the two numbers in a pair takes at least 8 bits, so the count can be bounded before
    // the loop. With 100 bits left, at most 6 pairs are accepted.
    constexpr size_t leastPairBits = 16;
    if (!context.common.pairCount.FromBits(bits, pairs)) return false;
    // A count of zero or below passes this test, and the loop then does nothing.
    if (pairs > 0 && static_cast<size_t>(pairs) > bits.left() / leastPairBits) return false;
    for (int32_t i = 0; i < pairs; ++i) {
      VarUInt32 entry, exit;
      if (!entry.FromBits(bits) || !exit.FromBits(bits)) return false;
      if (value) value->pairs_.push_back({entry.GetValue(), exit.GetValue()});
    }
    if (!context.common.holeCount.FromBits(bits, holes)) return false;
    if (holes > 0 && static_cast<size_t>(holes) > bits.left() / 32) return false;
    for (int32_t i = 0; i < holes; ++i) {
      const uint32_t hole = bits.read(32);
      if (value) value->holes_.push_back(hole);
    }
    // Read before the return for a null value, so that passing over the field ends at the same
    // position as decoding it.
    const bool isEastSide = bits.read(1);
    if (!value) return true;

    value->reference_ = static_cast<uint32_t>(reference);
    value->cellType_ = cellType;
    value->cell_ = WholeCell(context.reader, context.id);
    BinRectangle& cell = value->cell_;
    // A west edge greater than the east edge marks a cell across the meridian. For one from 170 to
    // -170 degrees, a set bit keeps 170 to 180, and a clear bit keeps -180 to -170.
    if (cell.min.x > cell.max.x) {
      if (isEastSide)
        cell.max.x = BinPoint::maxX;
      else
        cell.min.x = -BinPoint::maxX;
    }
    return true;
  }

  bool FromPlomb(const char*, size_t) override { return true; }

  // Takes over the reference, cell type, holes and pairs of another feature's value, whatever its
  // encoding. The cell is not taken along, since Walk derives it from the spatial index.
  uint32_t FromFeature(const FeatureId& id) override {
    auto* const other = ReadAttr<AttrPartialPolygon>(Reader(), id, OrvikSymbol::PARTIAL_POLYGON);
    if (!other) return noShape;
    const uint32_t reference = other->GetReferenceId();
    const uint8_t cellType = other->GetQuadCellType();
    // The lists are copied before Clear, so the source may even be this same value without losing
    // its items.
    std::vector<uint32_t> holes = CopyList(&AttrPartialPolygon::GetHoleIndexes, *other);
    std::vector<EntryExitPair> pairs = CopyList(&AttrPartialPolygon::GetEntryExitPairs, *other);
    Clear();
    reference_ = reference;
    cellType_ = cellType;
    holes_ = std::move(holes);
    pairs_ = std::move(pairs);
    return ResultCode::success;
  }

  // The lists are compared item by item, so the same holes or pairs in another order count as
  // different.
  bool EqualTo(OrvikReader* reader, const FeatureId& id) override {
    auto* const other = ReadAttr<AttrPartialPolygon>(reader, id, OrvikSymbol::PARTIAL_POLYGON);
    return other && other->GetReferenceId() == reference_ &&
           other->GetQuadCellType() == cellType_ && other->GetLowerBoundary() == cell_.min &&
           other->GetUpperBoundary() == cell_.max &&
           CopyList(&AttrPartialPolygon::GetHoleIndexes, *other) == holes_ &&
           CopyList(&AttrPartialPolygon::GetEntryExitPairs, *other) == pairs_;
  }

 private:
  // Without a reader the rectangle stays as constructed, and Walk still succeeds.
  static BinRectangle WholeCell(OrvikReader* reader, const FeatureId& id) {
    BinRectangle cell;
    unsigned level = 0;
    if (reader) reader->QuadCell(id, cell.min, cell.max, level, true, INT32_MAX);
    return cell;
  }

  // Works with any list getter of the family. An empty list gives a null pointer and a count of 0,
  // which makes a valid empty range.
  template <typename Item>
  static std::vector<Item> CopyList(uint32_t (AttrPartialPolygon::*get)(const Item**),
                                    AttrPartialPolygon& from) {
    const Item* items = nullptr;
    const uint32_t count = (from.*get)(&items);
    return {items, items + count};
  }
};

}  // namespace

// Both polygon encodings go by the same name, so only their version numbers keep them apart.
std::vector<RegisterAttrImpl> PartialPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<PartialPolygonStd>>(),
          RegisterAttrImpl::Of<AttrImpl<PartialPolygonV2>>(),
          RegisterAttrImpl::Of<AttrImpl<PartialPolylineStd>>()};
}

}  // namespace Qz::MapDb
