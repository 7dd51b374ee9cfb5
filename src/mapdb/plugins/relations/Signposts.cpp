/*
 * Reads the texts of road signs from two stored forms into the same SRInfo fields. The plain form
 * stores id, kind and five zero-ended texts in full. The packed form keeps its vocabulary in
 * tables that Load must have filled before Walk runs. Each packed sign then names a mask that
 * tells how many texts each key has, followed by the texts as piece numbers with a tag, and the
 * texts of one key are joined into one string.
 */
#include "mapdb/attributes/AttrRoadRelations.h"
#include "mapdb/codecs/GroupDecoder.h"
#include "mapdb/codecs/VString.h"
#include "mapdb/common/StreamCursor.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/plugins/relations/Families.h"
#include "mapdb/plugins/relations/RecordList.h"
#include "mapdb/records/LangTag.h"

namespace Qz::MapDb {
namespace {

// The texts of a sign in the order in which they are stored.
constexpr std::string SRInfo::*texts[] = {&SRInfo::officialNames, &SRInfo::placeNames,
                                          &SRInfo::otherDestinations, &SRInfo::exitNumbers,
                                          &SRInfo::routeNumbers};
constexpr const char* keys[] = {"ON", "PN", "OD", "@X", "&R"};
// Indexes into texts and keys: from 3 on a text is spelled with the number pieces, and only texts
// of index 4 can carry a direction.
constexpr size_t firstNumber = 3, routeNumberCount = 4;

class SignRelationship : public RecordList<SignRelationship, AttrSR, SRInfo> {
 public:
  static constexpr AttrEncoding attrEncoding{"SR", 0x3000000, "SR", true};
  // Every field is read even with no record, because the reads are what moves bits on to the next
  // one.
  static bool PassRecord(BitSpan& bits, SRInfo* record) {
    const uint32_t id = bits.read(32), kind = bits.read(8);
    if (record) {
      record->id = id;
      record->kind = static_cast<uint8_t>(kind);
    }
    for (std::string SRInfo::*const text : texts) {
      const std::string_view found = ReadZeroEnded(bits);
      if (record) record->*text = found;
    }
    return true;
  }
  uint32_t GetSRInfo(const SRInfo** records) const override { return Give(records); }
};

// The words that the texts of packed signs consist of: short pieces of text, each in a slot with an
// ending zero. An empty one ends a text.
class Pieces {
 public:
  void Set(const uint8_t* slots, uint32_t count, uint32_t slotSize) {
    slots_ = slots;
    count_ = count;
    slotSize_ = slotSize;
  }
  GroupDecoder& Decoder() { return decoder_; }

  // Appends pieces until an empty one ends the text. With the slots "Ma", "in" and an empty third,
  // the numbers 0, 1, 2 append "Main". On failure text keeps the pieces found so far.
  bool ReadText(BitSpan& bits, std::string& text) const {
    for (;;) {
      const size_t start = bits.position();
      int32_t number = 0;
      // As an unsigned number a negative one becomes huge, so one comparison refuses both sides of
      // the range.
      if (!decoder_.FromBits(bits, number) || static_cast<uint32_t>(number) >= count_) return false;
      const uint8_t* const slot = slots_ + static_cast<size_t>(number) * slotSize_;
      if (*slot == 0) return true;
      if (bits.position() == start) return false;  // there is no other piece, and so no end
      text.append(slot, std::find(slot, slot + slotSize_, 0));
    }
  }

 private:
  const uint8_t* slots_ = nullptr;
  uint32_t count_ = 0;
  uint32_t slotSize_ = 0;
  GroupDecoder decoder_;
};

struct SignTables {
  // The slots of names and numbers point into this buffer, so it must stay in place and unchanged
  // while they are used.
  std::vector<uint8_t> bytes;
  uint32_t maskCount = 0;  // at the front of the bytes, 32 bits each
  uint32_t maskIndexBits = 0;
  Pieces names, numbers;
  HuffmanDecoder<LangTag> tags;

  int32_t Load(InputStream& stream, uint32_t offset);
  bool ReadTag(BitSpan& bits, std::string& text) const {
    LangTag tag("");
    if (!tags.FromBits(bits, tag) && bits.failed()) return false;
    text += tag.GetCode();
    return true;
  }
};

int32_t SignTables::Load(InputStream& stream, uint32_t offset) {
  constexpr uint32_t maskSize = 4, nameSize = 4, numberSize = 3;
  StreamCursor in(stream, offset);
  // The order is fixed: seven 32-bit words, then masks, name slots, number slots and the three
  // decoder tables.
  const auto maskBytes = in.read<uint32_t>();
  maskIndexBits = in.read<uint32_t>();
  const auto nameCount = in.read<uint32_t>(), numberCount = in.read<uint32_t>();
  const auto tagBytes = in.read<uint32_t>(), nameBytes = in.read<uint32_t>();
  const auto numberBytes = in.read<uint32_t>();
  // Counted in 64 bits because large counts would wrap in 32 and pass for a small section.
  const uint64_t slotBytes = uint64_t{nameSize} * nameCount + uint64_t{numberSize} * numberCount;
  bytes = in.bytes(uint64_t{maskBytes} + slotBytes + tagBytes + nameBytes + numberBytes);
  if (in.failed()) return -1;
  if (!bytes.empty()) {
    maskCount = maskBytes / maskSize;
    const uint8_t* const slots = bytes.data() + maskBytes;
    names.Set(slots, nameCount, nameSize);
    // With 8 mask bytes, 3 names and 2 numbers, the names start at 8, these at 20 and the tables
    // at 26.
    numbers.Set(slots + size_t{nameSize} * nameCount, numberCount, numberSize);
    const uint8_t* const tables = slots + slotBytes;
    if (!tags.Init(tables, tagBytes) || !names.Decoder().Init(tables + tagBytes, nameBytes) ||
        !numbers.Decoder().Init(tables + tagBytes + nameBytes, numberBytes))
      return -1;
  }
  return static_cast<int32_t>(in.position() - offset);
}

// The size of the record in bits, its own 16 included, then the signs.
class SignpostRelaV1 : public AttrValueOf<SignpostRelaV1, AttrSR, SignTables> {
 public:
  static constexpr AttrEncoding attrEncoding{"SR", 0x3010000, "SR"};

  static bool Walk(const Context& context, BitSpan& bits, SignpostRelaV1* value) {
    constexpr uint32_t sizeBits = 16;
    const uint32_t size = bits.read(sizeBits);
    // A smaller size would wrap in the subtraction below; exactly 16 is a value without signs.
    if (size < sizeBits) return false;
    BitSpan signs = bits.sub(size - sizeBits);
    while (value && signs.left() > 0)
      if (!ReadSign(context.common, signs, value->signs_.emplace_back())) return false;
    return true;
  }
  void Clear() { signs_.clear(); }

  uint32_t GetSRInfo(const SRInfo** records) const override { return GiveAll(signs_, records); }
  bool ToPlomb(OutputStream* out) override { return out; }

 private:
  static bool ReadSign(const SignTables& tables, BitSpan& bits, SRInfo& sign) {
    constexpr unsigned countBits = 6;
    VarUInt32 id;
    if (!id.FromBits(bits)) return false;
    sign.id = id.GetValue();
    sign.kind = static_cast<uint8_t>(bits.read(2));
    const uint32_t index = bits.read(tables.maskIndexBits);
    if (bits.failed() || index >= tables.maskCount) return false;
    // Five counts of 6 bits take 30 of the 32, so a key has at most 63 texts.
    BitSpan counts(&tables.bytes[size_t{4} * index], 4);  // of the texts of each key
    for (size_t i = 0; i < std::size(texts); ++i)
      for (uint32_t left = counts.read(countBits); left > 0; --left) {
        std::string text;
        if (!ReadText(tables, bits, i, text)) return false;
        std::string& all = sign.*texts[i];
        if (!all.empty()) all += '|';
        // The texts "12" and "7A" of one key give "%@X=2,12|%@X=2,7A". The length also counts the
        // direction and tag, and lets a text hold '|' itself.
        all.append("%").append(keys[i]).append("=").append(std::to_string(text.size()));
        all.append(",").append(text);
      }
    return true;
  }

  static bool ReadText(const SignTables& tables, BitSpan& bits, size_t kind, std::string& text) {
    static constexpr const char* directions[] = {"//N", "//S", "//E", "//W"};
    // The && keeps the flag from being read for other kinds, which do not store one; reading it
    // would shift all that follows.
    const bool hasDirection = kind == routeNumberCount && bits.read(1);
    const uint32_t direction = hasDirection ? bits.read(2) : 0;
    if (!(kind < firstNumber ? tables.names : tables.numbers).ReadText(bits, text)) return false;
    // The direction comes before the pieces in the bits but after them in the text: "66" with 3
    // gives "66//W".
    if (hasDirection) text += directions[direction];
    return tables.ReadTag(bits, text);
  }

  std::vector<SRInfo> signs_;
};

}  // namespace

std::vector<RegisterAttrImpl> SignpostPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<SignRelationship>>(),
          RegisterAttrImpl::Of<AttrImpl<SignpostRelaV1>>()};
}

}  // namespace Qz::MapDb
