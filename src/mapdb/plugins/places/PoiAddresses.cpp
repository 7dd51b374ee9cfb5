/*
 * Decodes the address of a place from packed bits, in two layouts that share one reader for the
 * street and the admin area. A layout's Load takes its tables from common data, and its Walk then
 * decodes a value with them. With a null value Walk just passes over the bits, so both ways must
 * use up the same number of them. Streets and admin areas stored as features or indexes are looked
 * up in other attributes through the context's reader.
 */
#include <optional>
#include <string>
#include <vector>

#include "mapdb/attributes/AttrAdminAreaInfo.h"
#include "mapdb/attributes/AttrFeatureId.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/attributes/AttrPoiAddress.h"
#include "mapdb/attributes/AttrSingleName.h"
#include "mapdb/codecs/FeatIdDecoder.h"
#include "mapdb/codecs/VString.h"
#include "mapdb/common/StreamCursor.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/places/Families.h"
#include "mapdb/plugins/places/PFAttrHelper.h"
#include "mapdb/query/ReadAttr.h"
#include "mapdb/text/AdminAreaInfoHelper.h"

// One address of a place: its street, its house number and its admin area. The street is a text or
// a feature, which then tells the admin area too.
namespace Qz::MapDb {
namespace {

template <bool hasDoorNumbers>
struct PoiAddressTables {
  // The order is the feature set, the size of the door numbers if the layout has them, the size of
  // the streets, then the two blocks. The result is the number of bytes used, or -1 when the data
  // ends early or the door numbers are refused.
  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    adFeatSet = in.read<uint16_t>();
    const uint32_t doorSize = hasDoorNumbers ? in.read<uint32_t>() : 0;
    const uint32_t streetSize = in.read<uint32_t>();
    doorBytes_ = in.bytes(doorSize);
    streetBytes_ = in.bytes(streetSize);
    if (in.failed() || (hasDoorNumbers && !doorNumbers.Init(doorBytes_.data(), doorBytes_.size())))
      return -1;
    // Built last, so a failed first Load leaves it empty. ReadStreetAndAdmin dereferences it
    // unchecked and so needs a Load that succeeded.
    streets.emplace(streetBytes_.data(), streetBytes_.size());
    return static_cast<int32_t>(in.position() - offset);
  }

  uint16_t adFeatSet = noFeatSet;  // of all admin areas that records name by their index
  GroupDecoder doorNumbers;
  std::optional<FeatIdDecoder> streets;

 private:
  std::vector<uint8_t> doorBytes_, streetBytes_;
};

template <typename Value, typename Tables>
class PoiAddress : public AttrValueOf<Value, AttrPoiAddress, Tables> {
 public:
  void Clear() {
    street_.clear();
    houseNumber_.clear();
    admin_ = {};
  }
  const Admin* GetAdminArea() const override { return &admin_; }

 protected:
  using Context = AttrContext<Tables>;

  static bool ReadText(BitSpan& bits, std::string* text) {
    return PFAttrHelper::ReadSizedStringFromBuffer(bits, text);
  }

  // The 2-bit kind 1 is a street feature that also yields the admin area, and kind 2 is a street
  // text. With 0 or 3 there is no street, and the admin area follows at once.
  static bool ReadStreetAndAdmin(const Context& context, BitSpan& bits, PoiAddress* value) {
    constexpr uint32_t featureKind = 1, textKind = 2;
    const uint32_t kind = bits.read(2);
    if (kind == featureKind) {
      FeatureId street;
      if (!value) return bits.skip(context.common.streets->BitSize(bits));
      return context.common.streets->FromBits(bits, context.id, street) &&
             value->TakeStreet(context, street);
    }
    if (kind == textKind && !ReadText(bits, value ? &value->street_ : nullptr)) return false;
    VarUInt32 admin;
    if (!admin.FromBits(bits)) return false;
    // noAdmin means that there is no index and the admin area follows as a text instead.
    if (admin.GetValue() != noAdmin) return !value || value->TakeAdmin(context, admin.GetValue());
    std::string text;
    return ReadText(bits, value ? &text : nullptr) &&
           (!value || AdminAreaInfoHelper::ParseAdmin(text, value->admin_, false));
  }

  std::string street_;
  std::string houseNumber_;
  Admin admin_;

 private:
  static constexpr uint32_t noAdmin = 0x0FFFFFFF;

  // Fails when the street feature lacks the name attribute or the admin attribute. A null name
  // becomes an empty street, and an index of noAdmin leaves admin_ as it was.
  bool TakeStreet(const Context& context, const FeatureId& street) {
    const auto* const name =
        ReadAttr<AttrSingleName>(context.reader, street, PlombSymbol::ATTRNAME_STREET_NAME);
    if (!name) return false;
    street_ = name->GetName() ? name->GetName() : "";
    const auto* const admin =
        ReadAttr<AttrFeatureId>(context.reader, street, PlombSymbol::ATTRNAME_AD_ID);
    if (!admin) return false;
    const uint32_t index = admin->GetFeatureId().index;
    return index == noAdmin || TakeAdmin(context, index);
  }

  bool TakeAdmin(const Context& context, uint32_t index) {
    const auto* const info = ReadAttr<AttrAdminAreaInfo>(
        context.reader, {context.common.adFeatSet, index}, PlombSymbol::ATTRNAME_ADMIN_INFO);
    if (!info) return false;
    const Admin& admin = info->GetAdmin(0);
    // Layouts without sub cities get an empty fourth part, even if the looked-up record has one.
    admin_ = Value::hasSubCity
                 ? admin
                 : Admin(admin.GetCountry(), admin.GetState(), admin.GetCity(), std::string());
    return true;
  }
};

class PoiAddressStd : public PoiAddress<PoiAddressStd, PoiAddressTables<true>> {
 public:
  static constexpr AttrEncoding attrEncoding{"PoiAddress", 0x3000000, "POI Address"};
  static constexpr bool hasSubCity = true;

  static bool Walk(const Context& context, BitSpan& bits, PoiAddressStd* value) {
    constexpr uint32_t numberKind = 1, textKind = 2;
    const uint32_t kind = bits.read(2);
    // A number such as 42 is kept as the text "42", and a negative one fails the value. Kinds 0
    // and 3 store no house number.
    if (kind == numberKind) {
      int32_t number = 0;
      if (!context.common.doorNumbers.FromBits(bits, number) || number < 0) return false;
      if (value) value->houseNumber_ = std::to_string(number);
    } else if (kind == textKind && !ReadText(bits, value ? &value->houseNumber_ : nullptr)) {
      return false;
    }
    return ReadStreetAndAdmin(context, bits, value);
  }
  const char* GetName() const override { return street_.c_str(); }
  const char* GetHouseNumber() const override { return houseNumber_.c_str(); }
};

class PoiAddressV1 : public PoiAddress<PoiAddressV1, PoiAddressTables<false>> {
 public:
  static constexpr AttrEncoding attrEncoding{"PoiAddress", 0x3010000, "POI Address"};
  static constexpr bool hasSubCity = false;

  static bool Walk(const Context& context, BitSpan& bits, PoiAddressV1* value) {
    if (!ReadStreetAndAdmin(context, bits, value)) return false;
    // One bit after the admin area tells whether a house number text follows; 0 is a valid end of
    // the value.
    return bits.read(1) == 0 || ReadText(bits, value ? &value->houseNumber_ : nullptr);
  }
  // Empty texts are given as null here, while PoiAddressStd gives an empty string.
  const char* GetName() const override { return street_.empty() ? nullptr : street_.c_str(); }
  const char* GetHouseNumber() const override {
    return houseNumber_.empty() ? nullptr : houseNumber_.c_str();
  }
};

}  // namespace

std::vector<RegisterAttrImpl> PoiAddressPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<PoiAddressStd>>(),
          RegisterAttrImpl::Of<AttrImpl<PoiAddressV1>>()};
}

}  // namespace Qz::MapDb
