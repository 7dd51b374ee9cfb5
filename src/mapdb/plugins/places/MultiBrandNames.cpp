#include <algorithm>
#include <bit>
#include <string>
#include <vector>

#include "mapdb/attributes/AttrBrandName.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/codecs/HuffmanDecoder.h"
#include "mapdb/codecs/RoadName.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/plugins/places/BrandNameBuckets.h"
#include "mapdb/plugins/places/BrandNameText.h"
#include "mapdb/plugins/places/Families.h"
#include "mapdb/plugins/places/WordIndex.h"
#include "mapdb/text/CommonStringUtil.h"

// Names of places in three groups.
namespace Qz::MapDb {
namespace {

// Of the feature's "Name" attribute.
std::vector<std::string> allNames(OrvikReader* reader, const FeatureId& id) {
  std::vector<std::string> texts;
  AttrBrandName* value = nullptr;
  FindAttribute(reader, id, PlombSymbol::ATTRNAME_BRAND_NAME, value);
  if (!value) return texts;
  for (const auto group : {&AttrBrandName::GetON, &AttrBrandName::GetAN, &AttrBrandName::GetTN}) {
    const SingleName* names = nullptr;
    const uint32_t count = (value->*group)(&names);
    for (uint32_t i = 0; i < count; ++i) texts.push_back(names[i].name);
  }
  return texts;
}

template <typename Value, typename Tables = NoCommonData>
class BrandNames : public AttrValueOf<Value, AttrBrandName, Tables> {
 public:
  void Clear() {
    names_.clear();
    official_ = alternateEnd_ = 0;
  }
  uint32_t GetON(const SingleName** names) const override { return Part(0, official_, names); }
  uint32_t GetAN(const SingleName** names) const override {
    return Part(official_, alternateEnd_, names);
  }
  uint32_t GetTN(const SingleName** names) const override {
    return Part(alternateEnd_, static_cast<uint32_t>(names_.size()), names);
  }

 protected:
  using Context = AttrContext<Tables>;

  // The best of all names, 0 without any.
  int32_t BestRelevance(const char* query) const {
    if (!query || !*query) return -1;
    int32_t best = names_.empty() ? 0 : INT32_MIN;
    for (const SingleName& name : names_)
      best = std::max(best, RelevanceUseTrimmedEditDist(query, name.name));
    return best;
  }

  std::vector<SingleName> names_;
  uint32_t official_ = 0;      // the first names
  uint32_t alternateEnd_ = 0;  // the names up to here behind them

 private:
  uint32_t Part(uint32_t first, uint32_t end, const SingleName** names) const {
    *names = first < end ? &names_[first] : nullptr;
    return end - first;
  }
};

// Names and tags as plain texts.
template <typename Value, typename Tables = NoCommonData>
class PlainBrandNames : public BrandNames<Value, Tables> {
 public:
  static bool Walk(const AttrContext<Tables>&, BitSpan& bits, PlainBrandNames* value) {
    const uint32_t count = bits.read(8), official = bits.read(8), alternateEnd = bits.read(8);
    if (official > alternateEnd || alternateEnd > count) return false;
    for (uint32_t left = count; left > 0 && !bits.failed(); --left) {
      const std::string_view name = ReadZeroEnded(bits), tag = ReadZeroEnded(bits);
      if (value) value->names_.push_back({std::string(name), std::string(tag)});
    }
    if (value) value->official_ = official;
    if (value) value->alternateEnd_ = alternateEnd;
    return true;
  }
};

class MultiBrandNameStd : public PlainBrandNames<MultiBrandNameStd> {
 public:
  static constexpr AttrEncoding attrEncoding{"MultiBrandName", 0x3000000, "multi brand name", true};
};

// An index of all words.
class BrandNameWordIndex : public WordIndex {
 public:
  bool KeysForQuery(const char* query, AttrKeys& keys) const {
    return AddWords(query ? query : "", keys, true);
  }
  bool KeysForAttribute(OrvikReader* reader, const FeatureId& id, AttrKeys& keys) const {
    for (const std::string& name : allNames(reader, id))
      if (!AddWords(name, keys, false)) return false;
    return true;
  }

 private:
  // Of a typed word all whose letters begin with its own; of a stored one that itself.
  // False when there are too many.
  bool AddWords(std::string_view text, AttrKeys& keys, bool isTyped) const {
    std::vector<std::string> words;
    CommonStringUtil::SplitBySpace(NormaliseBrandName(text, true), words);
    for (const std::string& word : words) {
      std::vector<uint32_t> found;
      if (isTyped) words_.GetFoldedMatchable(word, found);
      if (found.empty()) words_.GetMatchableEx(word, found);
      if (!isTyped && !found.empty()) found.resize(1);
      for (const uint32_t key : found)
        if (!keys.add(key)) return false;
    }
    return true;
  }
};

class MultiBrandNameV3 : public PlainBrandNames<MultiBrandNameV3, BrandNameWordIndex> {
 public:
  static constexpr AttrEncoding attrEncoding{"MultiBrandName", 0x3030000, "multi brand name", true};
  int32_t GetRelevance(const char* query) override { return BestRelevance(query); }
};

// The sizes of the three groups.
struct NameCounter {
  static constexpr uint32_t storedSize = 4;

  uint8_t official = 0, alternate = 0, others = 0;

  static NameCounter Load(const uint8_t* bytes) { return {bytes[0], bytes[1], bytes[2]}; }
};

class BrandNameCoder {
 public:
  int32_t Load(InputStream& stream, uint32_t offset);

  bool KeysForQuery(const char* query, AttrKeys& keys) const {
    return buckets_.KeysForQuery(query, true, keys);
  }
  bool KeysForAttribute(OrvikReader* reader, const FeatureId& id, AttrKeys& keys) const {
    if (!buckets_.Validate()) return false;
    for (const std::string& name : allNames(reader, id))
      if (!buckets_.KeysForName(name, true, keys)) return false;
    return true;
  }

  bool ReadCounter(BitSpan& bits, NameCounter& counter) const {
    return counters_.FromBits(bits, counter);
  }
  // The name may be null.
  bool ReadName(BitSpan& bits, SingleName* name) const {
    if (!name) return bits.skip(names_.BitSize(bits)) && bits.skip(languageWidth_);
    if (!names_.Decode(bits, name->name)) return false;
    const uint32_t language = bits.read(languageWidth_);
    if (language < languages_.size()) name->tag = languages_[language];
    return true;
  }

 private:
  std::vector<uint8_t> block_, counterTable_;
  BrandNameBuckets buckets_;
  HuffmanDecoder<NameCounter> counters_;
  NameToolkit::Decoder names_;
  std::vector<std::string> languages_;
  unsigned languageWidth_ = 0;
};

int32_t BrandNameCoder::Load(InputStream& stream, uint32_t offset) {
  StreamCursor header(stream, offset);
  const auto secondCount = header.read<uint32_t>(), firstEntries = header.read<uint32_t>();
  const auto secondTable = header.read<uint32_t>(), firstTable = header.read<uint32_t>();
  const auto size = header.read<uint32_t>();

  StreamCursor in(stream, offset);
  block_ = in.bytes(size);
  counterTable_ = in.bytes(in.read<uint32_t>());
  if (header.failed() || in.failed() ||
      !buckets_.Set(block_, firstTable, firstEntries - 1, secondTable, secondCount))
    return -1;
  // Where no place has a name there is no code for their numbers.
  counters_.Init(counterTable_.data(), counterTable_.size());

  NameToolkit::CoderParam param;
  const int64_t paramSize = param.Load(&stream, in.position());
  if (paramSize < 0 || !names_.Init(param)) return -1;
  in.skip(static_cast<uint64_t>(paramSize));

  const auto languageCount = StreamCursor(in).read<uint32_t>();
  languages_ = ReadSortedTexts<std::string>(in);
  languageWidth_ = languageCount < 2 ? 0 : static_cast<unsigned>(std::bit_width(languageCount));
  return in.failed() ? -1 : static_cast<int32_t>(in.position() - offset);
}

class MultiBrandNameV2 : public BrandNames<MultiBrandNameV2, BrandNameCoder> {
 public:
  static constexpr AttrEncoding attrEncoding{"MultiBrandName", 0x3010100, "multi brand name"};

  static bool Walk(const Context& context, BitSpan& bits, MultiBrandNameV2* value) {
    NameCounter counter;
    if (!context.common.ReadCounter(bits, counter)) return false;
    for (int left = counter.official + counter.alternate + counter.others; left > 0; --left) {
      SingleName name;
      if (!context.common.ReadName(bits, value ? &name : nullptr)) return false;
      if (value) value->names_.push_back(std::move(name));
    }
    if (value) value->official_ = counter.official;
    if (value) value->alternateEnd_ = uint32_t{counter.official} + counter.alternate;
    return true;
  }
  int32_t GetRelevance(const char* query) override { return BestRelevance(query); }
};

}  // namespace

std::vector<RegisterAttrImpl> MultiBrandNamePlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<MultiBrandNameStd>>(),
          RegisterAttrImpl::Of<AttrImpl<MultiBrandNameV2>>(),
          RegisterAttrImpl::Of<AttrImpl<MultiBrandNameV3>>()};
}

}  // namespace Qz::MapDb
