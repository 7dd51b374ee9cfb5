#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/attributes/AttrSingleName.h"
#include "mapdb/common/Utf8Case.h"
#include "mapdb/plomb/PlombObject.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/plugins/names/Families.h"
#include "mapdb/plugins/names/NameDictionary.h"
#include "mapdb/records/SingleName.h"

// One name with the tag of its language.
namespace Qz::MapDb {
namespace {

template <typename Value, typename Common = NoCommonData>
class SingleNameValue : public AttrValueOf<Value, AttrSingleName, Common> {
 public:
  void Clear() { name_ = {}; }
  const char* GetName() const override { return name_.name.empty() ? nullptr : name_.name.c_str(); }
  const char* GetLangTag() const override {
    return name_.tag.empty() ? nullptr : name_.tag.c_str();
  }

  bool ToPlomb(OutputStream* out) override {
    std::string text = name_.ToString();
    PlombPreCoder::Encode(text);
    return this->WriteText(out, text);
  }

 protected:
  SingleName name_;
};

// Both texts as they are, each with an ending zero.
template <bool isUpperCase>
class PlainSingleName : public SingleNameValue<PlainSingleName<isUpperCase>> {
  using SingleNameValue<PlainSingleName>::name_;

 public:
  static constexpr AttrEncoding attrEncoding{"SingleName", isUpperCase ? 0x3000000u : 0x3030000u,
                                             "Single Name", true};

  static bool Walk(const AttrContext<NoCommonData>&, BitSpan& bits, PlainSingleName* value) {
    const std::string_view name = ReadZeroEnded(bits), tag = ReadZeroEnded(bits);
    if (value) value->name_ = {std::string(name), std::string(tag)};
    return !value || !name.empty();
  }

  int32_t ToOrvik(OutputStream* out) override {
    if (!out || name_.name.empty()) return -1;
    const uint32_t padding = out->ByteAlign();
    if (!WriteZeroEnded(*out, name_.name) || !WriteZeroEnded(*out, name_.tag)) return -1;
    return static_cast<int32_t>(padding + 8 * (name_.name.size() + name_.tag.size() + 2));
  }

  bool FromPlomb(const char* text, size_t length) override {
    if (!text || length == 0) return false;
    name_.FromString({text, length});
    if (isUpperCase) ToUpperUTF8(name_.name.data());
    return true;
  }
};
using SingleNameStd = PlainSingleName<true>;
using SingleNameV3 = PlainSingleName<false>;

// Names packed by a dictionary.
template <bool hasPlainCharacters>
struct SingleNameTables : NameDictionary {
  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    const bool loaded =
        hasPlainCharacters
            ? NameDictionary::Load(in, in.read<uint32_t>(), {Tags, Words}, true)
            : NameDictionary::Load(in, in.read<uint16_t>(), {Characters, Tags, Words});
    return loaded ? static_cast<int32_t>(in.position() - offset) : -1;
  }
};

template <bool hasPlainCharacters>
class PackedSingleName : public SingleNameValue<PackedSingleName<hasPlainCharacters>,
                                                SingleNameTables<hasPlainCharacters>> {
  using Tables = SingleNameTables<hasPlainCharacters>;
  using SingleNameValue<PackedSingleName, Tables>::name_;

 public:
  static constexpr AttrEncoding attrEncoding{
      "SingleName", hasPlainCharacters ? 0x3010100u : 0x3020000u, "Single Name"};

  static bool Walk(const AttrContext<Tables>& context, BitSpan& bits, PackedSingleName* value) {
    const Tables& tables = context.common;
    std::string* const name = value ? &value->name_.name : nullptr;
    const int32_t length =
        hasPlainCharacters ? tables.ReadPlainName(bits, name) : tables.ReadName(bits, name);
    return length >= (value ? 1 : 0) && tables.ReadTag(bits, value ? &value->name_.tag : nullptr);
  }

  uint32_t FromFeature(const FeatureId& feature) override {
    AttrSingleName* other = nullptr;
    uint32_t failure =
        FindAttribute(this->Reader(), feature, PlombSymbol::ATTRNAME_STREET_NAME, other);
    if (failure == 1)
      failure = FindAttribute(this->Reader(), feature, PlombSymbol::ATTRNAME_NAME, other);
    if (failure != 0) return 1;
    const char *const name = other->GetName(), *const tag = other->GetLangTag();
    name_ = SingleName{name ? name : "", tag ? tag : ""};
    return 0;
  }
};
using SingleNameV1 = PackedSingleName<false>;
using SingleNameV2 = PackedSingleName<true>;

}  // namespace

std::vector<RegisterAttrImpl> SingleNamePlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<SingleNameStd>>(),
          RegisterAttrImpl::Of<AttrImpl<SingleNameV1>>(),
          RegisterAttrImpl::Of<AttrImpl<SingleNameV2>>(),
          RegisterAttrImpl::Of<AttrImpl<SingleNameV3>>()};
}

}  // namespace Qz::MapDb
