#include <string>
#include <vector>

#include "mapdb/attributes/AttrBrandName.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/plugins/places/BrandNameBuckets.h"
#include "mapdb/plugins/places/BrandNameText.h"
#include "mapdb/plugins/places/Families.h"
#include "mapdb/plugins/places/OneBrandName.h"

// Names of places as rows of words.
namespace Qz::MapDb {
namespace {

class BrandNameWords {
 public:
  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor header(stream, offset);
    header.skip(4);
    maskBytes_ = header.read<uint32_t>();
    header.skip(4);
    wordBytes_ = header.read<uint32_t>();
    const auto secondCount = header.read<uint32_t>(), firstEntries = header.read<uint32_t>();
    masks_ = header.read<uint32_t>();
    words_ = header.read<uint32_t>();
    const auto secondTable = header.read<uint32_t>(), firstTable = header.read<uint32_t>();
    const auto size = header.read<uint32_t>();

    StreamCursor in(stream, offset);
    block_ = in.bytes(size);
    if (header.failed() || in.failed() || maskBytes_ > 4 || wordBytes_ > 4 ||
        !buckets_.Set(block_, firstTable, firstEntries - 1, secondTable, secondCount))
      return -1;
    return static_cast<int32_t>(size);
  }

  bool KeysForQuery(const char* query, AttrKeys& keys) const {
    return buckets_.KeysForQuery(query, false, keys);
  }
  bool KeysForAttribute(OrvikReader* reader, const FeatureId& id, AttrKeys& keys) const {
    SingleName name;
    if (!FindOfficialName(reader, id, name)) return true;
    return buckets_.KeysForName(name.ToString(), false, keys);
  }

  // The text may be null.
  bool ReadName(BitSpan& bits, std::string* text) const {
    enum Token : uint32_t { End, Text, Nothing, Word };
    uint32_t tokens = 0;
    if (!Number(masks_, bits.read(8 * maskBytes_), tokens) || bits.failed()) return false;
    for (; (tokens & 3) != End; tokens >>= 2) {
      const uint32_t token = tokens & 3;
      std::string_view piece;
      if (token == Nothing) continue;
      if (token == Text) {
        const uint32_t size = bits.read(8);
        const uint8_t* const bytes = bits.bytes(size);
        if (!bytes) return false;
        piece = {reinterpret_cast<const char*>(bytes), size};
      } else if (!FindWord(bits.read(8 * wordBytes_), piece)) {
        return false;
      }
      if (text && !text->empty()) *text += ' ';
      if (text) *text += piece;
    }
    return true;
  }

 private:
  // Number i of the table at the offset.
  bool Number(uint32_t table, uint64_t i, uint32_t& number) const {
    const uint64_t offset = table + 4 * i;
    if (offset + 4 > block_.size()) return false;
    number = LoadLittle<uint32_t>(&block_[offset]);
    return true;
  }
  bool FindWord(uint64_t i, std::string_view& word) const {
    uint32_t begin = 0, end = 0;
    if (!Number(words_, i, begin) || !Number(words_, i + 1, end) || begin > end ||
        end > block_.size())
      return false;
    word = {reinterpret_cast<const char*>(block_.data()) + begin, end - begin};
    return true;
  }

  uint32_t maskBytes_ = 0, wordBytes_ = 0;  // of their numbers
  uint32_t masks_ = 0, words_ = 0;
  std::vector<uint8_t> block_;
  BrandNameBuckets buckets_;
};

class BrandNameStd : public OneBrandName<BrandNameStd, BrandNameWords> {
 public:
  static constexpr AttrEncoding attrEncoding{"BrandName", 0x3000100, "Name", true};

  static bool Walk(const Context& context, BitSpan& bits, BrandNameStd* value) {
    std::string text;
    if (!context.common.ReadName(bits, value ? &text : nullptr)) return false;
    if (value) value->SetText(std::move(text));
    return true;
  }
  int32_t GetRelevance(const char* query) override {
    return query ? RelevanceUseEditDist(query, Text()) : -1;
  }
};

}  // namespace

std::vector<RegisterAttrImpl> BrandNamePlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<BrandNameStd>>()};
}

}  // namespace Qz::MapDb
