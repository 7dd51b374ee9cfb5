#include <array>
#include <optional>

#include "mapdb/attributes/AttrAdminArea.h"
#include "mapdb/attributes/AttrAdminAreaInfo.h"
#include "mapdb/attributes/AttrFeatureId.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/attributes/AttrSingleName.h"
#include "mapdb/attributes/AttrStreetAddress.h"
#include "mapdb/codecs/FeatIdDecoder.h"
#include "mapdb/codecs/GroupDecoder.h"
#include "mapdb/codecs/VString.h"
#include "mapdb/plomb/PlombAddress.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/plugins/names/Families.h"
#include "mapdb/plugins/names/HouseNumberForm.h"

// The streets along a road, its house numbers, and the places on both sides.
namespace Qz::MapDb {
namespace {

// What a field says of one side or of both.
struct Sides {
  FeatureId left, right;
};

class StreetAddressTables : public ReadOnlyCommonData {
 public:
  int32_t Load(InputStream& stream, uint32_t offset);
  bool Add(OrvikReader*, const FeatureId&, AttrValue*) { return false; }

  // Each gives false, with a failed span, when there is no such thing.
  bool ReadCount(BitSpan& bits, uint32_t& count) const;  // of streets, at most 255
  bool ReadSides(BitSpan& bits, uint32_t scheme, const FeatureId& road, bool ofStreets,
                 Sides& sides) const;
  bool ReadHouseNumber(BitSpan& bits, HouseNumberInfo* number) const;  // null: only pass it
  uint32_t ReadHouseNumberCount(BitSpan& bits) const { return bits.read(countWidth_); }

 private:
  std::vector<uint8_t> tables_;
  uint32_t countWidth_ = 0;
  GroupDecoder counts_, lengths_, rightDeltas_;
  FeatIdDecoder streets_{nullptr, 0}, admins_{nullptr, 0};
};

int32_t StreetAddressTables::Load(InputStream& stream, uint32_t offset) {
  StreamCursor in(stream, offset);
  std::array<uint32_t, 5> sizes{};
  uint64_t total = 0;
  for (uint32_t& size : sizes) total += size = in.read<uint32_t>();
  countWidth_ = in.read<uint32_t>();
  tables_ = in.bytes(total);
  if (in.failed()) return -1;

  const uint8_t* at = tables_.data();
  size_t table = 0;
  for (GroupDecoder* const decoder : {&counts_, &lengths_, &rightDeltas_}) {
    const uint32_t size = sizes[table++];
    if (!decoder->Init(at, size)) return -1;
    at += size;
  }
  streets_ = FeatIdDecoder(at, sizes[3]);
  admins_ = FeatIdDecoder(at + sizes[3], sizes[4]);
  return static_cast<int32_t>(in.position() - offset);
}

bool StreetAddressTables::ReadCount(BitSpan& bits, uint32_t& count) const {
  int32_t number = 0;
  if (!counts_.FromBits(bits, number)) return false;
  count = static_cast<uint8_t>(number);
  return true;
}

bool StreetAddressTables::ReadSides(BitSpan& bits, uint32_t scheme, const FeatureId& road,
                                    bool ofStreets, Sides& sides) const {
  enum { Both = 0, Left = 1, Right = 2, Each = 3 };
  const FeatIdDecoder& decoder = ofStreets ? streets_ : admins_;
  FeatureId first;
  if (!decoder.FromBits(bits, road, first)) return false;
  if (scheme != Right) sides.left = first;
  if (scheme == Both || scheme == Right) sides.right = first;
  return scheme != Each || decoder.FromBits(bits, road, sides.right);
}

// A text of at most 15 characters and its ending zero.
bool readNumberText(BitSpan& bits, std::string& text) {
  constexpr size_t mostCharacters = 15;
  text.clear();
  while (const uint32_t character = bits.read(8)) {
    if (text.size() == mostCharacters) return bits.fail();
    text += static_cast<char>(character);
  }
  return !bits.failed();
}

// False when only one of the two texts is there.
bool readTextRange(BitSpan& bits, HouseNumberRange& range) {
  std::string first, last;
  if (!readNumberText(bits, first) || !readNumberText(bits, last)) return false;
  if (!first.empty()) range = HouseNumberRange(first.c_str(), last.c_str());
  return first.empty() == last.empty() || bits.fail();
}

bool StreetAddressTables::ReadHouseNumber(BitSpan& bits, HouseNumberInfo* number) const {
  const auto form = static_cast<HouseNumberForm>(bits.read(2));
  if (form == HouseNumberForm::Texts) {
    HouseNumberRange left, right;
    if (!readTextRange(bits, left) || !readTextRange(bits, right)) return false;
    if (number) number->SetHouseNumberLeft(left);
    if (number) number->SetHouseNumberRight(right);
    return true;
  }
  VarUInt32 first;
  int32_t length = 0, rightFirst = 0, rightLast = 0;
  if (!first.FromBits(bits) || !lengths_.FromBits(bits, length)) return false;
  if (form == HouseNumberForm::Both &&
      (!rightDeltas_.FromBits(bits, rightFirst) || !rightDeltas_.FromBits(bits, rightLast)))
    return false;
  if (!number) return true;
  const uint32_t from = first.GetValue(), to = from + static_cast<uint32_t>(length);
  if (form != HouseNumberForm::Right) number->SetHouseNumberLeft({from, to});
  if (form != HouseNumberForm::Left)
    number->SetHouseNumberRight(
        {from + static_cast<uint32_t>(rightFirst), to + static_cast<uint32_t>(rightLast)});
  return true;
}

// An attribute that is read of one feature after the other.
template <typename Family>
class LinkedAttribute {
 public:
  LinkedAttribute(const char* type, const char* name) : type_(type), name_(name) {}

  Family* Read(OrvikReader* reader, const FeatureId& id) {
    if (!reader || id == FeatureId()) return nullptr;
    if (attrId_ == noAttrId) attrId_ = reader->GetAttrId(type_, name_);
    return ReadAttr<Family>(reader, id, attrId_);
  }

 private:
  const char* type_;
  const char* name_;
  uint32_t attrId_ = noAttrId;
};

// How the place of an admin feature is taken from its attribute; false when there is none.
bool readPlace(const AttrAdminArea& value, RoadAdmin& place) {
  const AdminArea* areas = nullptr;
  const uint32_t count = value.GetAdminArea(nullptr, &areas);
  for (uint32_t i = 0; i < count; ++i) place.AddAdminArea(areas[i]);
  return count > 0;
}
bool readPlace(const AttrAdminAreaInfo& value, Admin& place) {
  if (value.GetAdminCount() == 0) return false;
  place = value.GetAdmin(0);
  return true;
}

template <typename Value, typename Place, typename AdminInfo>
class StreetAddressValue
    : public AttrValueOf<Value, AttrStreetAddressOf<Place>, StreetAddressTables> {
  using Base = AttrStreetAddressOf<Place>;

 public:
  static bool Walk(const AttrContext<StreetAddressTables>& context, BitSpan& bits,
                   StreetAddressValue* value) {
    const StreetAddressTables& tables = context.common;
    const bool hasStreets = bits.read(1) != 0;
    const uint32_t scheme = bits.read(2);
    Sides admins;
    if (!hasStreets) {
      if (!tables.ReadSides(bits, scheme, context.id, false, admins)) return false;
      if (value) value->admins_ = admins;
      return true;
    }
    std::array<uint32_t, 3> counts{};
    for (uint32_t& count : counts)
      if (!tables.ReadCount(bits, count)) return false;
    const uint32_t total = counts[0] + counts[1] + counts[2];
    if (total > UINT8_MAX) return false;

    for (uint32_t i = 0; i < total; ++i) {
      Sides street;
      if (!tables.ReadSides(bits, scheme, context.id, true, street)) return false;
      StreetAddressEx* const address = value ? &value->addresses_.emplace_back() : nullptr;
      if (value) value->streets_.push_back(street);
      for (uint32_t left = tables.ReadHouseNumberCount(bits); left > 0; --left) {
        HouseNumberInfo number;
        if (!tables.ReadHouseNumber(bits, address ? &number : nullptr)) return false;
        if (address) address->AddHouseNumber(number);
      }
    }
    if (value && !bits.failed()) {
      value->hasStreets_ = true;
      value->counts_ = counts;
      value->ReadNames();
    }
    return true;
  }

  void Clear() {
    hasStreets_ = false;
    counts_ = {};
    streets_.clear();
    addresses_.clear();
    admins_ = {};
    left_.reset();
    right_.reset();
  }

  uint32_t GetAddressOfON(const StreetAddressEx** list) const override { return Group(0, list); }
  uint32_t GetAddressOfAN(const StreetAddressEx** list) const override { return Group(1, list); }
  uint32_t GetAddressOfRN(const StreetAddressEx** list) const override { return Group(2, list); }

  const Place* GetAdminLeft() override { return GetPlace(admins_.left, left_); }
  const Place* GetAdminRight() override { return GetPlace(admins_.right, right_); }

  uint32_t CheckAdminSide(const FeatureId& street) const override {
    for (const Sides& sides : streets_) {
      if (sides.left == street) return Base::Left;
      if (sides.right == street) return Base::Right;
    }
    return Base::NoSide;
  }

 protected:
  bool hasStreets_ = false;
  std::array<uint32_t, 3> counts_{};  // official names, alternate names, route numbers
  std::vector<Sides> streets_;
  std::vector<StreetAddressEx> addresses_;  // of the streets
  Sides admins_;

 private:
  uint32_t Group(size_t number, const StreetAddressEx** list) const {
    size_t first = 0;
    for (size_t i = 0; i < number; ++i) first += counts_[i];
    *list = counts_[number] > 0 ? &addresses_[first] : nullptr;
    return counts_[number];
  }

  struct Street {
    FeatureId id, admin;
    std::string name;
  };

  // Roads that are read one after the other mostly belong to a few streets, so these are kept.
  const Street& ReadStreet(const FeatureId& id) {
    constexpr size_t slots = 32;
    known_.resize(slots);
    Street& street = known_[id.index % slots];
    if (street.id == id && id != FeatureId()) return street;
    auto* const name = name_.Read(this->Reader(), id);
    street.name = name && name->GetName() ? name->GetName() : "";
    auto* const admin = adminId_.Read(this->Reader(), id);
    street.admin = admin ? admin->GetFeatureId() : FeatureId();
    street.id = name ? id : FeatureId();
    return street;
  }

  void ReadNames() {
    for (size_t i = 0; i < streets_.size(); ++i) {
      const Sides& street = streets_[i];
      addresses_[i].SetStreetName(
          ReadStreet(street.left == FeatureId() ? street.right : street.left).name.c_str());
    }
    if (streets_.empty()) return;
    admins_.left = ReadStreet(streets_[0].left).admin;
    admins_.right = ReadStreet(streets_[0].right).admin;
  }

  const Place* GetPlace(const FeatureId& admin, std::optional<Place>& place) {
    if (!place) {
      auto* const info = adminInfo_.Read(this->Reader(), admin);
      Place found;
      if (!info || !readPlace(*info, found)) return nullptr;
      place = std::move(found);
    }
    return &*place;
  }

  std::optional<Place> left_, right_;  // when they were asked for
  std::vector<Street> known_;
  LinkedAttribute<AttrSingleName> name_{PlombSymbol::RECORD_TYPE_ST,
                                        PlombSymbol::ATTRNAME_STREET_NAME};
  LinkedAttribute<AttrFeatureId> adminId_{PlombSymbol::RECORD_TYPE_ST, PlombSymbol::ATTRNAME_AD_ID};
  LinkedAttribute<AdminInfo> adminInfo_{PlombSymbol::RECORD_TYPE_AD,
                                        PlombSymbol::ATTRNAME_ADMIN_INFO};
};

class StreetAddressV3 : public StreetAddressValue<StreetAddressV3, RoadAdmin, AttrAdminArea> {
 public:
  static constexpr AttrEncoding attrEncoding{"StreetAddress", 0x3020002, "StreetAddress"};
  bool ToPlomb(OutputStream*) override { return true; }  // there is no text form
};

class StreetAddressV2 : public StreetAddressValue<StreetAddressV2, Admin, AttrAdminAreaInfo> {
 public:
  static constexpr AttrEncoding attrEncoding{"StreetAddress", 0x3010001, "StreetAddress"};

  bool ToPlomb(OutputStream* out) override {
    PlombMultiStreetAddress text;
    text.SetRDId(Id());
    const FeatureId admins[] = {admins_.left, admins_.right};
    if (!hasStreets_) text.SetADId(admins);
    for (size_t i = 0; i < streets_.size(); ++i) {
      PlombStreetAddress street;
      street.AddSTID({streets_[i].left, streets_[i].right});
      street.SetSTType(i < counts_[0] ? 1 : i < counts_[0] + counts_[1] ? 2 : 3);
      const HouseNumberInfo* numbers = nullptr;
      const size_t count = addresses_[i].GetHouseNumberList(&numbers);
      for (size_t n = 0; n < count; ++n) street.AddHouseNumber(numbers[n]);
      text.AddStreetAddress(street);
    }
    WriteText(out, text.ToString());
    return true;
  }
};

}  // namespace

std::vector<RegisterAttrImpl> StreetAddressPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<StreetAddressV2>>(),
          RegisterAttrImpl::Of<AttrImpl<StreetAddressV3>>()};
}

}  // namespace Qz::MapDb
