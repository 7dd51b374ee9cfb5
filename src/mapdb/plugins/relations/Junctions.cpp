/*
 * Decodes six kinds of record lists. RecordList reads the count and calls PassRecord of the value
 * class once a record, then stops if the bits have failed. PassRecord starts with PassHead, which
 * takes 48 bits, and goes on with the fields of its own kind. Its record is null when the bits are
 * just passed over, so what it reads must not depend on that.
 */
#include "mapdb/attributes/AttrRoadRelations.h"
#include "mapdb/plugins/relations/Families.h"
#include "mapdb/plugins/relations/RecordList.h"

// What a road has to do with others at a junction.
namespace Qz::MapDb {
namespace {

class TollBooth : public RecordList<TollBooth, AttrTB, TBInfo> {
 public:
  static constexpr AttrEncoding attrEncoding{"TB", 0x3000000, "TB", true};
  // The head is the entire record here, 6 bytes.
  static bool PassRecord(BitSpan& bits, TBInfo* record) {
    PassHead(bits, record);
    return true;
  }
  uint32_t GetTBInfo(const TBInfo** records) const override { return Give(records); }
  // Writes no text; the result just tells whether there is a stream.
  bool ToPlomb(OutputStream* out) override { return out; }
};

// The layout that BifurcationType and TrafficSignal share: head, value and point, 48 + 8 + 64 =
// 120 bits a record.
template <typename Record>
bool passPlace(BitSpan& bits, Record* record) {
  PassHead(bits, record);
  const uint32_t value = bits.read(8);
  const BinPoint point = ReadLatLon(bits);
  if (record) {
    record->value = value;
    record->point = point;
  }
  return true;
}

class BifurcationType : public RecordList<BifurcationType, AttrBF, BFInfo> {
 public:
  static constexpr AttrEncoding attrEncoding{"BF", 0x3000000, "BF", true};
  static bool PassRecord(BitSpan& bits, BFInfo* record) { return passPlace(bits, record); }
  uint32_t GetBFInfo(const BFInfo** records) const override { return Give(records); }
  bool ToPlomb(OutputStream* out) override { return out; }
};

class TrafficSignal : public RecordList<TrafficSignal, AttrTS, TSInfo> {
 public:
  static constexpr AttrEncoding attrEncoding{"TS", 0x3000000, "TS", true};
  static bool PassRecord(BitSpan& bits, TSInfo* record) { return passPlace(bits, record); }
  uint32_t GetTSInfo(const TSInfo** records) const override { return Give(records); }
  bool ToPlomb(OutputStream* out) override { return out; }
};

// The count has 8 bits instead of the usual 32, so a list holds at most 255 records.
class GradSepaCrossing : public RecordList<GradSepaCrossing, AttrGS, GSInfo, 8> {
 public:
  static constexpr AttrEncoding attrEncoding{"GS", 0x3000000, "GS", true};
  static bool PassRecord(BitSpan& bits, GSInfo* record) {
    PassHead(bits, record);
    const uint32_t level = bits.read(8);
    if (record) record->gradeLevel = static_cast<uint8_t>(level);
    return true;
  }
  uint32_t GetGSInfo(const GSInfo** records) const override { return Give(records); }
};

class ConnectType : public RecordList<ConnectType, AttrCT, CTInfo> {
 public:
  static constexpr AttrEncoding attrEncoding{"CT", 0x3000000, "CT", true};
  static bool PassRecord(BitSpan& bits, CTInfo* record) {
    PassHead(bits, record);
    const uint32_t type = bits.read(8), size = bits.read(32);
    const uint8_t* const period = bits.bytes(size);
    // When the bytes cannot be had, the record stays without type and period. Returning true is
    // enough, as RecordList checks the bits afterwards.
    if (record && period) {
      record->type = static_cast<uint8_t>(type);
      record->period.assign(period, period + size);
    }
    return true;
  }
  uint32_t GetCTInfo(const CTInfo** records) const override { return Give(records); }
};

class JunctionView : public RecordList<JunctionView, AttrJV, JunctionViewInfo> {
 public:
  static constexpr AttrEncoding attrEncoding{"JV", 0x3000001, "JV", true};
  static bool PassRecord(BitSpan& bits, JunctionViewInfo* record) {
    PassHead(bits, record);
    const BinPoint point = ReadLatLon(bits);
    if (record) record->point = point;
    for (uint32_t left = bits.read(8); left > 0; --left) {
      const auto kind = static_cast<char>(bits.read(8));
      // The item is built even without a record, so that its bits are used up either way. The
      // field after the kind has a fixed size of 4 bytes and no size in front.
      JVItem item{{}, kind, ReadText(bits, formatSize), {}};
      // The name, the tag and the text follow in this order, each behind a size byte, so an item
      // with all three empty takes 1 + 4 + 3 = 8 bytes.
      for (std::string* const text : {&item.name.name, &item.name.tag, &item.text})
        *text = ReadText(bits, bits.read(8));
      if (record) record->items.push_back(std::move(item));
    }
    return true;
  }
  uint32_t GetJVInfo(const JunctionViewInfo** records) const override { return Give(records); }
  bool ToPlomb(OutputStream* out) override { return out; }

 private:
  static constexpr size_t formatSize = 4;

  // The text in a field of this size, up to its first zero.
  static std::string ReadText(BitSpan& bits, size_t size) {
    const uint8_t* const from = bits.bytes(size);
    if (!from) return {};
    // Four bytes of a, b and two zeros give "ab"; without a zero the whole field is the text.
    return {from, std::find(from, from + size, 0)};
  }
};

}  // namespace

std::vector<RegisterAttrImpl> JunctionPlugins() {
  return {
      RegisterAttrImpl::Of<AttrImpl<ConnectType>>(),
      RegisterAttrImpl::Of<AttrImpl<GradSepaCrossing>>(),
      RegisterAttrImpl::Of<AttrImpl<BifurcationType>>(),
      RegisterAttrImpl::Of<AttrImpl<JunctionView>>(),
      RegisterAttrImpl::Of<AttrImpl<TollBooth>>(),
      RegisterAttrImpl::Of<AttrImpl<TrafficSignal>>(),
  };
}

}  // namespace Qz::MapDb
