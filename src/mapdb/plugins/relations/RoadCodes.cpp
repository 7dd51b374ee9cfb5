/*
 * Gives out six one-byte codes. ByteValue holds the code in number_, and the classes add the name
 * and version they are registered with and the getter that their interface asks for. The getters
 * hand the byte on unchanged, apart from GetSpeed, which converts it.
 */
#include "mapdb/attributes/AttrPriority.h"
#include "mapdb/attributes/AttrRoad.h"
#include "mapdb/attributes/AttrSpeed.h"
#include "mapdb/plugins/PlainValues.h"
#include "mapdb/plugins/relations/Families.h"
#include "mapdb/records/RoadKinds.h"

// Codes of 8 bits.
namespace Qz::MapDb {
namespace {

class BorderPointType : public ByteValue<BorderPointType, AttrBorder> {
 public:
  static constexpr AttrEncoding attrEncoding{"BorderPointType", 0x3000000, "Border"};
  uint8_t GetBorderPointType() const override { return number_; }
};

class LaneCategory : public ByteValue<LaneCategory, AttrLaneCategory> {
 public:
  static constexpr AttrEncoding attrEncoding{"LaneCategory", 0x3000000, "Lane Category"};
  uint8_t GetCategory() const override { return number_; }
};

class NewRoad : public ByteValue<NewRoad, AttrNewRoad> {
 public:
  static constexpr AttrEncoding attrEncoding{"NewRoad", 0x3000000, "New Road"};
  // The whole byte is given, so a caller can see values other than 0 and 1.
  uint8_t GetFlag() const override { return number_; }
};

class FCStd : public ByteValue<FCStd, AttrPriority> {
 public:
  static constexpr AttrEncoding attrEncoding{"FC", 0x3000000, "Priority"};
  uint8_t GetDisplayClass() const override { return number_; }
};

class AttrRoadSubTypeStd : public ByteValue<AttrRoadSubTypeStd, AttrRoadSubType> {
 public:
  static constexpr AttrEncoding attrEncoding{"RST", 0x3000000, "RST"};
  uint8_t GetType() const override { return number_; }
};

class AttrSpeedCategoryStd : public ByteValue<AttrSpeedCategoryStd, AttrSpeed> {
 public:
  static constexpr AttrEncoding attrEncoding{"SC", 0x3000000, "Speed Category"};
  // Worked out at each call from the stored category, so the two need not be kept in step.
  uint8_t GetSpeed() const override { return SpeedOfCategory(number_); }
  uint8_t GetCategory() const override { return number_; }
};

}  // namespace

std::vector<RegisterAttrImpl> RoadCodePlugins() {
  // A class is offered as a plugin by being listed here; without its entry it compiles but stays
  // unused.
  return {
      RegisterAttrImpl::Of<AttrImpl<BorderPointType>>(),
      RegisterAttrImpl::Of<AttrImpl<FCStd>>(),
      RegisterAttrImpl::Of<AttrImpl<LaneCategory>>(),
      RegisterAttrImpl::Of<AttrImpl<NewRoad>>(),
      RegisterAttrImpl::Of<AttrImpl<AttrRoadSubTypeStd>>(),
      RegisterAttrImpl::Of<AttrImpl<AttrSpeedCategoryStd>>(),
  };
}

}  // namespace Qz::MapDb
