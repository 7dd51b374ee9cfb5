/*
 * Reads a numeric attribute without knowing its class, by trying one getter after another until
 * one fits. ReadAttr does the check: it gives null when the attribute's class is not that of the
 * getter.
 */
#include "mapdb/query/ReadNumber.h"

#include "mapdb/attributes/AttrCameraInfo.h"
#include "mapdb/attributes/AttrFeatureCode.h"
#include "mapdb/attributes/AttrImgPoi.h"
#include "mapdb/attributes/AttrPriority.h"
#include "mapdb/attributes/AttrRoad.h"
#include "mapdb/attributes/AttrShortcutLinks.h"
#include "mapdb/attributes/AttrSpeed.h"
#include "mapdb/attributes/AttrThemeCode.h"
#include "mapdb/query/ReadAttr.h"

namespace Qz::MapDb {
namespace {

// The getter passed in fixes both Family and Number. The result is unsigned, so a negative number
// would come out modulo 2^32, -1 as 4294967295.
template <typename Family, typename Number>
std::optional<uint32_t> readBy(Number (Family::*getter)() const, OrvikReader* reader,
                               const FeatureId& id, uint32_t attrId) {
  const Family* const value = ReadAttr<Family>(reader, id, attrId);
  if (!value) return {};
  return static_cast<uint32_t>((value->*getter)());
}

}  // namespace

std::optional<uint32_t> ReadNumber(OrvikReader* reader, const FeatureId& id, const char* name) {
  const uint32_t attrId = reader ? reader->GetAttrId(reader->GetFeatType(id), name) : noAttrId;
  if (attrId == noAttrId) return {};
  const auto byFirstOf = [&](auto... getters) {
    // The fold stops at the first getter that yields a number. The test is whether the optional
    // holds one, so a value of 0 also ends it; if none fits, number stays empty.
    std::optional<uint32_t> number;
    ((number = readBy(getters, reader, id, attrId)) || ...);
    return number;
  };
  return byFirstOf(
      &AttrRoadDistance::GetDistance, &AttrCameraInfo::GetCameraInfo, &AttrSpeed::GetSpeed,
      &AttrPriority::GetDisplayClass, &AttrFeatureCode::GetFeatureCode,
      &AttrRoadAngle::GetForwardAngle, &AttrRoadType::GetType, &AttrRoadSubType::GetType,
      &AttrPoiSubType::GetType, &AttrThemeCode::GetThemeCode, &AttrDriveSide::GetDriveSideFlag,
      &AttrBorder::GetBorderPointType, &AttrLaneCategory::GetCategory, &AttrNewRoad::GetFlag);
}

}  // namespace Qz::MapDb
