#include <algorithm>

#include "mapdb/attributes/AttrFeatureCode.h"
#include "mapdb/attributes/AttrImgRoad.h"
#include "mapdb/attributes/AttrPriority.h"
#include "mapdb/attributes/AttrRoad.h"
#include "mapdb/attributes/AttrSpeed.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/image/Families.h"
#include "mapdb/plugins/image/Tables.h"

// How the map draws roads and areas. Few combinations are in use, so each is a record of a table.
namespace Qz::MapDb {
namespace {

constexpr uint32_t noReader = 0x20000015;
constexpr uint32_t incomplete = 0x20000016;

// What it means that each lookup of an attribute had this result: 0 when all are there, 1 when none
// is.
uint32_t resultOf(std::initializer_list<uint32_t> lookups) {
  const auto isFound = [](uint32_t result) { return result == 0; };
  if (std::all_of(lookups.begin(), lookups.end(), isFound)) return 0;
  return std::equal(lookups.begin() + 1, lookups.end(), lookups.begin()) ? 1 : incomplete;
}

struct BinImgRdAttr {
  static constexpr size_t storedSize = 4;

  uint8_t direction = 0;
  uint8_t displayClass = 0;
  uint8_t speedCategory = 0;
  uint8_t roadType = 0;
  uint8_t roadSubType = 0;

  static BinImgRdAttr Load(const uint8_t* bytes) {
    BitSpan bits(bytes, storedSize);
    BinImgRdAttr record;
    record.direction = static_cast<uint8_t>(bits.read(2));
    record.displayClass = static_cast<uint8_t>(bits.read(3));
    for (uint8_t* field : {&record.speedCategory, &record.roadType, &record.roadSubType})
      *field = static_cast<uint8_t>(bits.read(4));
    return record;
  }
};

class AttrImgRdAttrsV1 : public CodedValue<AttrImgRdAttrsV1, AttrImgRdAttrs, BinImgRdAttr> {
 public:
  static constexpr AttrEncoding attrEncoding{"ImgRdAttrs", 0x3000000, "AttrImgRdAttrs"};

  uint8_t GetDirection() const override { return record_.direction; }
  uint8_t GetDisplayClass() const override { return record_.displayClass; }
  uint8_t GetRoadType() const override { return record_.roadType; }
  uint8_t GetRoadSubType() const override { return record_.roadSubType; }
  uint8_t GetSpeedCategory() const override { return record_.speedCategory; }

  uint32_t FromFeature(const FeatureId& feature) override {
    if (!Reader()) return noReader;
    AttrDF* flow = nullptr;
    AttrPriority* priority = nullptr;
    AttrSpeed* speed = nullptr;
    AttrRoadType* type = nullptr;
    AttrRoadSubType* subType = nullptr;
    const uint32_t result =
        resultOf({FindAttribute(Reader(), feature, PlombSymbol::ATTRNAME_TRAFFIC_FLOW, flow),
                  FindAttribute(Reader(), feature, PlombSymbol::ATTRNAME_FC, priority),
                  FindAttribute(Reader(), feature, PlombSymbol::ATTRNAME_SPEED_CATEGORY, speed),
                  FindAttribute(Reader(), feature, PlombSymbol::ATTRNAME_RT, type),
                  FindAttribute(Reader(), feature, PlombSymbol::ATTRNAME_RST, subType)});
    if (result != 0) return result;
    record_.direction = flow->GetDirection() & 0x3;
    record_.displayClass = priority->GetDisplayClass() & 0x7;
    record_.speedCategory = speed->GetCategory() & 0xF;
    record_.roadType = type->GetType() & 0xF;
    record_.roadSubType = subType->GetType() & 0xF;
    return 0;
  }
};

struct BinImgShareAttrs {
  static constexpr size_t storedSize = 3;

  uint8_t displayClass = 0;
  uint16_t featureCode = 0;

  static BinImgShareAttrs Load(const uint8_t* bytes) {
    return {bytes[0], LoadLittle<uint16_t>(bytes + 1)};
  }
};

class AttrImgShareAttrsV1
    : public CodedValue<AttrImgShareAttrsV1, AttrImgShareAttrs, BinImgShareAttrs> {
 public:
  static constexpr AttrEncoding attrEncoding{"ImgShareAttrs", 0x3000000, "AttrImgShareAttrs"};

  uint8_t GetDisplayClass() const override { return record_.displayClass; }
  uint16_t GetFeatureCode() const override { return record_.featureCode; }

  uint32_t FromFeature(const FeatureId& feature) override {
    AttrPriority* priority = nullptr;
    AttrFeatureCode* code = nullptr;
    FindAttribute(Reader(), feature, PlombSymbol::ATTRNAME_PRIORITY, priority);
    FindAttribute(Reader(), feature, PlombSymbol::ATTRNAME_TYPE, code);
    if (!priority || !code) return priority || code ? incomplete : 1;
    record_ = {priority->GetDisplayClass(), code->GetFeatureCode()};
    return 0;
  }
};

}  // namespace

std::vector<RegisterAttrImpl> DrawingPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<AttrImgRdAttrsV1>>(),
          RegisterAttrImpl::Of<AttrImpl<AttrImgShareAttrsV1>>()};
}

}  // namespace Qz::MapDb
