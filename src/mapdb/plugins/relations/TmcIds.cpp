/*
 * Converts traffic message ids between their nine-character texts and three stored forms: the raw
 * text, one 32-bit word, and two lists of 29-bit places for forward and backward. The packed
 * classes share textOf and the text positions, while each has its own string of direction signs,
 * in which a sign's position is its stored number. When a column of lists is written,
 * LargestTmcIds must be given each value through Add before Write, because Walk refuses a value
 * that takes more bits than that.
 */
#include <cstdio>
#include <cstring>
#include <optional>

#include "mapdb/attributes/AttrRoadRelations.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/PlainValues.h"
#include "mapdb/plugins/relations/Families.h"
#include "mapdb/records/CombinedAttrs.h"

// The places of traffic messages. Their texts have 9 characters: a country, two digits of a table,
// a direction and five digits of a code. The two packed forms number the directions differently.
namespace Qz::MapDb {
namespace {

// In "C12-00017" these pick out "12" at 1, "-" at 3 and "00017" at 4; the country is at 0.
constexpr size_t textSize = 9, tableAt = 1, directionAt = 3, codeAt = 4;

// The remainders hold the numbers to two and five digits, so the text always fits its ten
// characters with the ending zero.
std::string textOf(char country, uint32_t table, char direction, uint32_t code) {
  char text[textSize + 1];
  std::snprintf(text, sizeof text, "%c%02u%c%05u", country, table % 100, direction, code % 100000);
  return text;
}

// The result depends on the order of the signs given: 'N' is 2 in "-+NP" but 3 in "+-PN".
std::optional<uint32_t> find(std::string_view directions, char direction) {
  const size_t found = directions.find(direction);
  if (found == directions.npos) return std::nullopt;
  return static_cast<uint32_t>(found);
}

class AttrTmcIdRawStd : public ZeroEndedText<AttrTmcIdRawStd, AttrTmcIdRaw> {
 public:
  static constexpr AttrEncoding attrEncoding{"RawTMCID", 0x3000000, "TMCID Raw", true};
  const char* GetString() const override { return text_.c_str(); }
  bool ToPlomb(OutputStream* out) override {
    // Encoded in a copy, so that GetString still gives the stored text.
    std::string text = text_;
    PlombPreCoder::Encode(text);
    return WriteText(out, text);
  }
  bool FromPlomb(const char* text, size_t length) override {
    text_.assign(text ? text : "", text ? length : 0);
    return true;
  }
};

class AttrTmcIdTFStd : public AttrValueOf<AttrTmcIdTFStd, AttrTmcIdTF> {
 public:
  static constexpr AttrEncoding attrEncoding{"TMCRefId", 0x3000000, "TMC Reference ID"};
  static bool Walk(const Context&, BitSpan& bits, AttrTmcIdTFStd* value) {
    const uint32_t word = bits.read(32);
    if (value) value->word_ = word;
    return true;
  }
  void Clear() { word_ = 0; }
  uint32_t GetTMCID() const override { return word_; }

  int32_t ToOrvik(OutputStream* out) override {
    uint8_t bytes[4];
    StoreLittle(bytes, word_);
    // A word of 0 is the cleared state and counts as no value. The result is the number of bits
    // written.
    return out && word_ != 0 && out->WriteBits(bytes, 32) ? 32 : -1;
  }
  bool ToPlomb(OutputStream* out) override {
    std::string text = textOf(static_cast<char>(countryField.get(word_)), tableField.get(word_),
                              directionSigns[directionField.get(word_)], codeField.get(word_));
    PlombPreCoder::Encode(text);
    return WriteText(out, text);
  }
  bool FromPlomb(const char* text, size_t length) override {
    return text && Parse(std::string(text, length));
  }

 private:
  // "C12-00017" becomes 0xC3300011: code 17, direction 0, table 12 from bit 18, 'C' (0x43) from
  // bit 24 and the top bit, which keeps a parsed word from being 0.
  static constexpr WordField codeField{0, 16}, directionField{16, 2}, tableField{18, 6},
      countryField{24, 7}, isSet{31};
  static constexpr std::string_view directionSigns = "-+NP";

  bool Parse(const std::string& text) {
    // Checked first, since the positions below are taken without further checks. On a failure
    // word_ keeps its old value.
    if (text.size() != textSize) {
      std::printf("Incorrect TMC ID length: %s\n", text.c_str());
      return false;
    }
    const auto table = static_cast<uint32_t>(ReadPlombInt(text.substr(tableAt, 2)));
    const auto code = static_cast<uint32_t>(ReadPlombInt(text.substr(codeAt)));
    const std::optional<uint32_t> direction = find(directionSigns, text[directionAt]);
    // Five digits reach 99999 but the field only 65535, so a larger code is refused.
    if (code > codeField.mask() || !direction) {
      std::printf("Incorrect TMC ID sequence: %s\n", text.c_str());
      return false;
    }
    word_ = codeField.with(code) | directionField.with(*direction) | tableField.with(table) |
            countryField.with(static_cast<uint8_t>(text[0])) | isSet.with(1);
    return true;
  }

  uint32_t word_ = 0;
};

// One place of the lists below.
class BinTmcId {
 public:
  static constexpr unsigned bitCount = 29;

  explicit BinTmcId(uint32_t word = 0) : word_(word) {}
  uint32_t Word() const { return word_; }
  bool IsLast() const { return isLastField.get(word_); }
  void SetLast() { word_ |= isLastField.with(1); }

  // Replaces the whole word, the last mark included, so SetLast must come after it. A country,
  // table or code that comes out as 0 is refused, and the word then stays as it was.
  bool FromString(const TmcId& id) {
    const char first = id.text[0];
    const auto number = [&id](size_t at, size_t digits) {
      return static_cast<uint32_t>(ReadPlombInt(std::string_view(id.text + at, digits)));
    };
    // 'C' is 67 and gives 12; for a digit this relies on the field keeping its low 4 bits, as '3'
    // is 0x33.
    const uint32_t country =
        countryField.with(static_cast<uint32_t>(first > '9' ? first - 55 : first));
    const uint32_t table = tableField.with(number(tableAt, 2)),
                   code = codeField.with(number(codeAt, 5));
    const std::optional<uint32_t> direction = find(directionSigns, id.text[directionAt]);
    if (country == 0 || table == 0 || code == 0 || !direction) return false;
    word_ = country | table | code | directionField.with(*direction);
    return true;
  }
  void ToString(TmcId& id) const {
    const std::string text =
        textOf("0123456789ABCDEF"[countryField.get(word_)], tableField.get(word_),
               directionSigns[directionField.get(word_)], codeField.get(word_));
    std::memcpy(id.text, text.c_str(), sizeof id.text);
  }

 private:
  // "C12-00017" becomes 0x114CC: country 12, table 12 from bit 4, direction 1 from bit 10 and code
  // 17 from bit 12.
  static constexpr WordField countryField{0, 4}, tableField{4, 6}, directionField{10, 2},
      codeField{12, 16}, isLastField{28};
  static constexpr std::string_view directionSigns = "+-PN";

  uint32_t word_;
};

// The size of the column's largest field.
struct LargestTmcIds {
  uint32_t bits = 0;

  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    bits = in.read<uint32_t>();
    return in.failed() ? -1 : 4;
  }
  bool Add(OrvikReader*, const FeatureId&, AttrValue* value);
  int32_t Write(OutputStream* out) {
    uint8_t bytes[4];
    StoreLittle(bytes, bits);
    return out && out->WriteBytes(bytes, sizeof bytes) ? 4 : -1;
  }
};

// Which of the two lists there are, forward and backward, then their places.
class AttrTmcIdV1 : public AttrValueOf<AttrTmcIdV1, AttrTmcId, LargestTmcIds> {
 public:
  static constexpr AttrEncoding attrEncoding{"TMCID", 0x3000000, "TMCID"};

  static bool Walk(const Context& context, BitSpan& bits, AttrTmcIdV1* value) {
    const size_t start = bits.position();
    // The items of a braced list are evaluated from left to right, so the forward bit is read
    // first.
    const bool isStored[] = {bits.read(1) != 0, bits.read(1) != 0};
    for (int i = 0; i < 2; ++i)
      for (bool more = isStored[i]; more;) {
        const BinTmcId place(bits.read(BinTmcId::bitCount));
        // The column's limit also ends a list in which no place bears the last mark.
        if (bits.passedSince(start) > context.common.bits) return false;
        if (value) place.ToString(value->lists_[i].emplace_back());
        more = !place.IsLast();
      }
    return true;
  }
  void Clear() {
    for (auto& list : lists_) list.clear();
  }
  uint32_t GetFwdTmcIds(const TmcId** ids) const override { return GiveAll(lists_[0], ids); }
  uint32_t GetBkdTmcIds(const TmcId** ids) const override { return GiveAll(lists_[1], ids); }

  int32_t GetRelevance(const char*) override { return 0; }
  bool ToPlomb(OutputStream*) override { return true; }
  int32_t ToOrvik(OutputStream* out) override;
  uint32_t FromFeature(const FeatureId& id) override;

 private:
  std::vector<TmcId> lists_[2];
};

bool LargestTmcIds::Add(OrvikReader*, const FeatureId&, AttrValue* value) {
  const auto* const ids = dynamic_cast<const AttrTmcId*>(value);
  if (!ids) return false;
  const TmcId* ignored = nullptr;
  const uint32_t count = ids->GetFwdTmcIds(&ignored) + ids->GetBkdTmcIds(&ignored);
  // Two bits tell which lists there are, so three places need 2 + 29 * 3 = 89 bits.
  bits = std::max(bits, 2 + BinTmcId::bitCount * count);
  return true;
}

int32_t AttrTmcIdV1::ToOrvik(OutputStream* out) {
  if (!out || (lists_[0].empty() && lists_[1].empty())) return -1;
  // Packed apart from out, so that an id that cannot be converted leaves out untouched.
  BitWriter packed;
  for (const auto& list : lists_) packed.write(!list.empty(), 1);
  for (const auto& list : lists_)
    for (const TmcId& id : list) {
      BinTmcId place;
      if (!place.FromString(id)) return -1;
      // Compared by address, because the same id may be in the list twice.
      if (&id == &list.back()) place.SetLast();
      packed.write(place.Word(), BinTmcId::bitCount);
    }
  return out->WriteBits(packed.bytes().data(), packed.position())
             ? static_cast<int32_t>(packed.position())
             : -1;
}

// From the supplier's text: "+C12-00017|-C12-00018", the sign telling the list.
uint32_t AttrTmcIdV1::FromFeature(const FeatureId& id) {
  constexpr uint32_t noSuchAttribute = 0x20000016, noValue = 1;
  Clear();
  AttrTmcIdRaw* raw = nullptr;
  if (const uint32_t result = FindAttribute(Reader(), id, PlombSymbol::ATTRNAME_TMC_ID, raw))
    return result == 1 ? noSuchAttribute : noValue;
  // The pieces are views, so this string must outlive the loop.
  const std::string text = raw->GetString();
  for (const std::string_view piece : PlombStringSpliter::Split(text, '|')) {
    const std::optional<uint32_t> list = piece.empty() ? std::nullopt : find("+-", piece[0]);
    // A piece is a sign and nine characters: "+C12-00017" puts "C12-00017" into list 0. One bad
    // piece ends the reading, with the places before it kept in the lists.
    if (piece.size() != textSize + 1 || !list) return ResultCode::badData;
    piece.copy(lists_[*list].emplace_back().text, textSize, 1);
  }
  return ResultCode::success;
}

}  // namespace

std::vector<RegisterAttrImpl> TmcIdPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<AttrTmcIdRawStd>>(),
          RegisterAttrImpl::Of<AttrImpl<AttrTmcIdTFStd>>(),
          RegisterAttrImpl::Of<AttrImpl<AttrTmcIdV1>>()};
}

}  // namespace Qz::MapDb
