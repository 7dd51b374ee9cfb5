#include <string>
#include <vector>

#include "mapdb/attributes/AttrAdminArea.h"
#include "mapdb/attributes/AttrFeatureId.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/attributes/AttrPoiAddress.h"
#include "mapdb/attributes/AttrSingleName.h"
#include "mapdb/codecs/HuffmanDecoder.h"
#include "mapdb/codecs/VString.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/plugins/places/Families.h"
#include "mapdb/plugins/places/PFAttrHelper.h"
#include "mapdb/query/ReadAttr.h"

namespace Qz::MapDb {
namespace {

// How many names of the street and how many addresses a record has, 6 bits each.
struct RoadCounter {
  static constexpr uint32_t storedSize = 4;

  uint32_t word = 0;

  static RoadCounter Load(const uint8_t* bytes) { return {LoadLittle<uint32_t>(bytes)}; }

  enum Group { Official, Alternate, Routes, Exits, Addresses };
  uint32_t operator[](unsigned group) const { return word >> 6 * group & 0x3F; }
  uint32_t Before(unsigned group) const {
    return group == 0 ? 0 : (*this)[group - 1] + Before(group - 1);
  }
  bool IsEmpty() const { return word == 0; }
};

class RoadCounterTable {
 public:
  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    bytes_ = in.bytes(in.read<uint32_t>());
    if (in.failed()) return -1;
    counters_.Init(bytes_.data(), bytes_.size());
    return static_cast<int32_t>(in.position() - offset);
  }

  // A code that the table doesn't have takes no bits and means no names and no addresses.
  RoadCounter GetRoadNumber(BitSpan& bits) const {
    RoadCounter counter;
    BitSpan rest = bits;
    if (!bytes_.empty() && counters_.FromBits(rest, counter)) bits = rest;
    return counter;
  }

 private:
  std::vector<uint8_t> bytes_;
  HuffmanDecoder<RoadCounter> counters_;
};

class MultiPoiAddress : public AttrValueOf<MultiPoiAddress, AttrMultiPoiAddress, RoadCounterTable> {
 public:
  static constexpr AttrEncoding attrEncoding{"PoiMultiAddress", 0x3010003, "POI Multi Address"};

  static bool Walk(const Context& context, BitSpan& bits, MultiPoiAddress* value);
  void Clear() {
    counter_ = {};
    names_.clear();
    addresses_.clear();
    admin_.Clear();
    mainRoad_ = {};
  }

  uint32_t GetON(const SingleName** names) const override {
    return Names(RoadCounter::Official, names);
  }
  uint32_t GetAN(const SingleName** names) const override {
    return Names(RoadCounter::Alternate, names);
  }
  uint32_t GetRN(const SingleName** names) const override {
    return Names(RoadCounter::Routes, names);
  }
  uint32_t GetEX(const SingleName** names) const override {
    return Names(RoadCounter::Exits, names);
  }
  uint32_t GetAddress(const ActualAddress** addresses) const override {
    return GiveAll(addresses_, addresses);
  }
  const RoadAdmin* GetAdminArea() const override { return &admin_; }

 private:
  uint32_t Names(RoadCounter::Group group, const SingleName** names) const {
    *names = counter_[group] > 0 ? &names_[counter_.Before(group)] : nullptr;
    return counter_[group];
  }

  static bool ReadFeatureId(BitSpan& bits, FeatureId& id) {
    VarUInt32 featSet, index;
    if (!featSet.FromBits(bits) || !index.FromBits(bits)) return false;
    id = {static_cast<uint16_t>(featSet.GetValue()), index.GetValue()};
    return true;
  }
  static bool ReadStreet(const Context& context, BitSpan& bits, MultiPoiAddress* value,
                         std::string& name);
  static bool ReadHouseNumber(BitSpan& bits, std::string* number);  // may be null
  bool TakeAdmin(OrvikReader* reader, const FeatureId& admin);

  RoadCounter counter_;
  std::vector<SingleName> names_;
  std::vector<ActualAddress> addresses_;
  RoadAdmin admin_;
  FeatureId mainRoad_;
};

bool MultiPoiAddress::Walk(const Context& context, BitSpan& bits, MultiPoiAddress* value) {
  enum AdminKind : uint32_t { OfFeature, AsText, OfMainRoad };
  const RoadCounter counter = context.common.GetRoadNumber(bits);

  const uint32_t adminKind = bits.read(2);
  if (adminKind == OfFeature) {
    FeatureId admin;
    if (!ReadFeatureId(bits, admin) || (value && !value->TakeAdmin(context.reader, admin)))
      return false;
  } else if (adminKind == AsText) {
    std::string text;
    if (!PFAttrHelper::ReadVString(bits, value ? &text : nullptr)) return false;
    if (!text.empty()) value->admin_.FromString(text);
  }
  if (counter.IsEmpty()) return true;

  for (uint32_t left = counter.Before(RoadCounter::Addresses); left > 0; --left) {
    SingleName name;
    if (!ReadStreet(context, bits, value, name.name)) return false;
    if (value) value->names_.push_back(std::move(name));
  }
  for (uint32_t left = counter[RoadCounter::Addresses]; left > 0; --left) {
    ActualAddress address;
    if (!ReadStreet(context, bits, value, address.street) ||
        !ReadHouseNumber(bits, value ? &address.houseNumber : nullptr))
      return false;
    if (value) value->addresses_.push_back(std::move(address));
  }
  if (!value) return true;
  value->counter_ = counter;
  if (adminKind != OfMainRoad) return true;
  const auto* const admin =
      ReadAttr<AttrFeatureId>(context.reader, value->mainRoad_, PlombSymbol::ATTRNAME_AD_ID);
  return admin && value->TakeAdmin(context.reader, admin->GetFeatureId());
}

// The last street of the kind MainRoad is the one whose admin area the place may share.
bool MultiPoiAddress::ReadStreet(const Context& context, BitSpan& bits, MultiPoiAddress* value,
                                 std::string& name) {
  enum Kind : uint32_t { MainRoad, OtherRoad, AsText };
  const uint32_t kind = bits.read(2);
  if (kind == AsText) return PFAttrHelper::ReadVString(bits, value ? &name : nullptr);
  FeatureId street;
  if (kind > AsText || !ReadFeatureId(bits, street)) return false;
  if (!value) return true;
  if (kind == MainRoad) value->mainRoad_ = street;
  const auto* const found =
      ReadAttr<AttrSingleName>(context.reader, street, PlombSymbol::ATTRNAME_STREET_NAME);
  if (found && found->GetName()) name = found->GetName();
  return found;
}

bool MultiPoiAddress::ReadHouseNumber(BitSpan& bits, std::string* number) {
  enum Kind : uint32_t { None, AsNumber, AsText };
  const uint32_t kind = bits.read(2);
  if (kind == AsText) return PFAttrHelper::ReadVString(bits, number);
  if (kind != AsNumber) return kind == None;
  VarUInt32 read;
  if (!read.FromBits(bits)) return false;
  if (number) *number = std::to_string(read.GetValue());
  return true;
}

bool MultiPoiAddress::TakeAdmin(OrvikReader* reader, const FeatureId& admin) {
  const auto* const info = ReadAttr<AttrAdminArea>(reader, admin, PlombSymbol::ATTRNAME_ADMIN_INFO);
  if (!info) return false;
  const AdminArea* areas = nullptr;
  const uint32_t count = info->GetAdminArea(nullptr, &areas);
  for (uint32_t i = 0; i < count; ++i) admin_.AddAdminArea(areas[i]);
  return true;
}

// The older form: plain texts.
class ActualAddressStd : public AttrValueOf<ActualAddressStd, AttrActualAddress> {
 public:
  static constexpr AttrEncoding attrEncoding{"ActualAddress", 0x3000000, "Actual Address", true};

  static bool Walk(const Context&, BitSpan& bits, ActualAddressStd* value) {
    for (uint32_t left = bits.read(8); left > 0 && !bits.failed(); --left) {
      const std::string_view street = ReadZeroEnded(bits), middle = ReadZeroEnded(bits),
                             houseNumber = ReadZeroEnded(bits);
      if (value)
        value->addresses_.push_back(
            {std::string(houseNumber), std::string(street), std::string(middle)});
    }
    return true;
  }
  void Clear() { addresses_.clear(); }
  uint32_t GetAddress(const ActualAddress** addresses) const override {
    return GiveAll(addresses_, addresses);
  }

 private:
  std::vector<ActualAddress> addresses_;
};

}  // namespace

std::vector<RegisterAttrImpl> MultiPoiAddressPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<MultiPoiAddress>>(),
          RegisterAttrImpl::Of<AttrImpl<ActualAddressStd>>()};
}

}  // namespace Qz::MapDb
