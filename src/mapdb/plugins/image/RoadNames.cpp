#include "mapdb/attributes/AttrMultiName.h"
#include "mapdb/attributes/AttrSingleName.h"
#include "mapdb/codecs/FeatIdDecoder.h"
#include "mapdb/codecs/RoadName.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/image/Families.h"
#include "mapdb/plugins/image/Tables.h"
#include "mapdb/plugins/image/VIndexDictDecoder.h"
#include "mapdb/plugins/places/PFAttrHelper.h"
#include "mapdb/query/ReadAttr.h"
#include "mapdb/records/LangTag.h"

// The names that the map writes along roads.
namespace Qz::MapDb {
namespace {

template <typename Value, typename Common>
class ImgRdNameValue : public AttrValueOf<Value, AttrMultiName, Common> {
 public:
  void Clear() { official_ = route_ = {}; }
  uint32_t GetON(const SingleName** names) const override { return OneName(official_, names); }
  uint32_t GetAN(const SingleName** names) const override { return OneName({}, names); }
  uint32_t GetRN(const SingleName** names) const override { return OneName(route_, names); }
  uint32_t GetEX(const SingleName** names) const override { return OneName({}, names); }

  uint32_t FromFeature(const FeatureId&) override { return ResultCode::unreadable; }

 protected:
  SingleName official_, route_;

 private:
  static uint32_t OneName(const SingleName& name, const SingleName** names) {
    if (!names) return 0;
    *names = name.name.empty() ? nullptr : &name;
    return *names ? 1 : 0;
  }
};

struct StreetTable : FixedCommonData {
  std::vector<uint8_t> table;
  FeatIdDecoder streets{nullptr, 0};

  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    table = in.bytes(in.read<uint32_t>());
    if (in.failed()) return -1;
    streets = FeatIdDecoder(table.data(), table.size());
    return static_cast<int32_t>(in.position() - offset);
  }
};

// The name itself, or the street that bears it.
class AttrImgRdNameV1 : public ImgRdNameValue<AttrImgRdNameV1, StreetTable> {
 public:
  static constexpr AttrEncoding attrEncoding{"ImgRdName", 0x3000002, "Multi Name"};

  static bool Walk(const Context& context, BitSpan& bits, AttrImgRdNameV1* value) {
    const bool isPlain = bits.read(1) != 0;
    if (isPlain)
      return PFAttrHelper::ReadSizedStringFromBuffer(bits,
                                                     value ? &value->official_.name : nullptr);
    const StreetTable& common = context.common;
    if (common.table.empty()) return true;
    if (!value) return bits.skip(common.streets.BitSize(bits));
    FeatureId street;
    if (!common.streets.FromBits(bits, context.id, street)) return false;
    const auto* const name =
        ReadAttr<AttrSingleName>(context.reader, street, PlombSymbol::ATTRNAME_STREET_NAME);
    if (name && name->GetName()) value->official_.name = name->GetName();
    return true;
  }

  int32_t GetRelevance(const char*) override { return 0; }
  bool ToPlomb(OutputStream* out) override { return WriteText(out, official_.ToString()); }
};

struct CodedNames {
  RoadNameDecoder names;
  VIndexDictDecoder<LangTag> languages;

  int32_t Load(InputStream& stream, uint32_t offset) {
    RoadNameCodecParam param;
    const int64_t size = param.Load(&stream, offset);
    if (size < 0 || !names.Init(param)) return -1;
    StreamCursor in(stream, offset + static_cast<uint64_t>(size));
    return languages.ReadFrom(in) ? static_cast<int32_t>(in.position() - offset) : -1;
  }

  // The name may be null.
  bool Read(BitSpan& bits, SingleName* name) const {
    if (!name) return bits.skip(names.BitSize(bits)) && bits.skip(languages.Width());
    LangTag language("");
    if (!names.Decode(bits, name->name) || name->name.empty() ||
        !languages.DecodeFrom(bits, language))
      return false;
    name->tag = language.GetCode();
    return true;
  }
};

class ImgRdNameV2 : public ImgRdNameValue<ImgRdNameV2, CodedNames> {
 public:
  static constexpr AttrEncoding attrEncoding{"ImgRdName", 0x3010001, "Multi Name"};

  static bool Walk(const Context& context, BitSpan& bits, ImgRdNameV2* value) {
    const bool hasOfficial = bits.read(1) != 0, hasRoute = bits.read(1) != 0;
    return (!hasOfficial || context.common.Read(bits, value ? &value->official_ : nullptr)) &&
           (!hasRoute || context.common.Read(bits, value ? &value->route_ : nullptr));
  }
};

}  // namespace

std::vector<RegisterAttrImpl> ImgRoadNamePlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<AttrImgRdNameV1>>(),
          RegisterAttrImpl::Of<AttrImpl<ImgRdNameV2>>()};
}

}  // namespace Qz::MapDb
