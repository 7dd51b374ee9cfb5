/*
 * Builds the parts of routing records for roads and shortcuts, and writes records and shapes as
 * text. Some functions gather values from a feature's other attributes through the reader, while
 * those ending in Ex pack the fields of an existing RouteAttrsValue. Ends and length, grade
 * levels, restrictions and time zone each have a function that fills what the caller passes in, so
 * these can be called separately. Restrictions and their periods are tied together only by
 * RestrictionKey.
 */
#include "mapdb/helpers/RouteRecordBuilders.h"

#include <algorithm>
#include <string>

#include "mapdb/attributes/AttrTimeZone.h"
#include "mapdb/geometry/BinSegment.h"
#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/helpers/RouteAttrAccess.h"
#include "mapdb/helpers/ShortcutChains.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/records/CombinedAttrs.h"
#include "mapdb/records/RoadKinds.h"

namespace Qz::MapDb::OrvikHelperEx {
namespace {

// Keeps the bit pattern: -1 becomes 0xFFFFFFFF, which is how a missing value ends up as a field
// full of ones.
uint32_t bits(int32_t value) { return static_cast<uint32_t>(value); }

// Only the success of the call counts; the edge it fills in is dropped. False asks at the from
// end, true at the to end.
bool hasEdge(const RouteAttrsValue& record, bool toEnd) {
  DirectedEdgeId edge;
  return record.GetConnectedDirEdge(edge, toEnd);
}

bool hasUpLink(const RouteAttrsValue& record) {
  FeatureId shortcut;
  return record.GetUpLink(shortcut) != 0;
}

// The list pointer is never read, so it may stay uninitialized; the count alone decides.
bool hasRestrictions(RouteAttrsValue& record, bool toEnd) {
  const Restriction* list;
  return record.GetRestrictions(&list, toEnd, 0) != 0;
}

// Set 12 and index 345 give "12,345", the form shared by the text dump and the table lines.
std::string idText(const FeatureId& id) {
  return std::to_string(id.featSet) + "," + std::to_string(id.index);
}

// Any direction other than 0 is written as 1, for example "(12,345,1)", and the line break is
// already included.
std::string edgeText(const DirectedEdgeId& edge) {
  return '(' + idText(edge.id) + (edge.direction != 0 ? ",1)" : ",0)") + "\r\n\t";
}

}  // namespace

uint32_t GetBaseEdgeCombinedAttrs(const FeatureId& id, OrvikReader* reader) {
  using namespace BaseEdgeCombinedAttrs;
  const FeatType type = reader->GetFeatType(id);
  // One call supplies three fields of the word: flow, through traffic and hov.
  const TrafficFlowInfo traffic = GetFeatureTrafficFlow(id, type, reader);
  return SpeedCategory.with(bits(GetSpeedCategory(id, type, reader))) |
         FunctionClass.with(bits(GetPromoteFc(id, reader))) |
         RoadType.with(bits(GetRoadType(id, type, reader))) |
         SubRoadType.with(bits(GetRoadSubType(id, type, reader))) | TrafficFlow.with(traffic.flow) |
         ThroughTraffic.with(traffic.throughTraffic) |
         Toll.with(IsFeatureContainTolls(id, type, reader)) | Hov.with(traffic.hov) |
         DriveSide.with(GetDriveSideFlag(id, type, reader)) |
         Unpaved.with(IsFeatureUnpavedRoad(id, type, reader));
}

uint32_t GetFcShortcutCombinedAttrs(const FeatureId& id, const FeatType& type,
                                    OrvikReader* reader) {
  using namespace ShortcutCombinedAttrs;
  // Flow, through traffic and hov come from this one result. Unlike the word for roads, this one
  // takes its function class from GetFeatureFc and not from GetPromoteFc.
  const TrafficFlowInfo traffic = GetFeatureTrafficFlow(id, type, reader);
  return Speed.with(GetSpeed(id, type, reader)) | TrafficFlow.with(traffic.flow) |
         FunctionClass.with(bits(GetFeatureFc(id, type, reader))) |
         Toll.with(IsShortcutContainTolls(id, type, reader)) |
         Ferry.with(IsShortcutContainFerries(id, type, reader)) | Hov.with(traffic.hov) |
         Intersection.with(IsShortcutIntersection(id, type, reader)) |
         ThroughTraffic.with(traffic.throughTraffic) |
         DriveSide.with(GetSCDriveSideFlag(id, type, reader)) |
         Unpaved.with(IsShortcutContainUnpavedRoad(id, type, reader));
}

// Needs no reader, since all of it comes from the record. Links, edges, restrictions and grade
// levels are reduced to one bit each that says whether the record has them.
uint32_t GetBaseEdgeCombinedAttrsEx(RouteAttrsValue& record) {
  using namespace BaseEdgeCombinedAttrsEx;
  return SpeedCategory.with(record.GetSpeedCategory()) |
         FunctionClass.with(record.GetFunctionClass()) | RoadType.with(record.GetRoadType()) |
         SubRoadType.with(record.GetSubRoadType()) | HasUpLink.with(hasUpLink(record)) |
         TrafficFlow.with(record.GetTrafficDirectionFlow()) |
         HasFromEdge.with(hasEdge(record, false)) | HasToEdge.with(hasEdge(record, true)) |
         HasList1.with(hasRestrictions(record, false)) |
         HasList0.with(hasRestrictions(record, true)) |
         HasFromLevel.with(record.GetGradeLevel(false) != 0) |
         HasToLevel.with(record.GetGradeLevel(true) != 0) | Toll.with(record.IsToll()) |
         Hov.with(record.IsHov());
}

uint32_t GetShortcutCombinedAttrsEx(const FeatureId& id, OrvikReader* reader) {
  using namespace FcShortcutCombinedAttrsEx;
  const auto read = [reader](const FeatureId& edge) {
    return RouteAttrAccess::GetRouteAttrs(edge, reader);
  };
  // The level serves as the lowest function class of the edges followed: RECORD_TYPE_SC_2 has
  // level 1, so its chain takes classes from 2 upwards.
  const int32_t level = RouteAttrAccess::GetShortcutLevel(id, reader) + 1;
  // Must run before the shortcut's own record is read. The trace reads the records of many edges
  // through the same reader, and each read overwrites the last. A maxCount of 0 leaves the chain
  // bound only by its general limit and keeps the turn checks on.
  const size_t traced = ShortcutChains(read).TraceDown(id, level, 0).size();
  RouteAttrsValue* const found = read(id);
  if (!found) return 0;
  RouteAttrsValue& record = *found;
  return Speed.with(record.GetSpeed()) | FunctionClass.with(record.GetFunctionClass()) |
         HasUpLink.with(hasUpLink(record)) | TrafficFlow.with(record.GetTrafficDirectionFlow()) |
         HasFromEdge.with(hasEdge(record, false)) | HasToEdge.with(hasEdge(record, true)) |
         HasList1.with(hasRestrictions(record, false)) |
         HasList0.with(hasRestrictions(record, true)) |
         HasFromLevel.with(record.GetGradeLevel(false) != 0) |
         HasToLevel.with(record.GetGradeLevel(true) != 0) |
         HasHighwayLength.with(record.GetHighwayLength() != 0) |
         HasBridgeLength.with(record.GetBridgeLength() != 0) |
         HasTunnelLength.with(record.GetTunnelLength() != 0) | Toll.with(record.IsToll()) |
         Ferry.with(record.IsFerry()) | HasDownLinkCount.with(record.GetDownLinkCount() != traced) |
         Hov.with(record.IsHov()) |
         Intersection.with(record.GetSubRoadType() == intersectionSubType);
}

void GetMandatoryAttr(const FeatureId& id, const FeatType& type, RouteRecord& record,
                      OrvikReader* reader) {
  // Ten bits, 0 to 1023. A missing angle of -1 becomes 0x3FF, all ones within the field.
  constexpr uint32_t angleMask = 0x3FF;
  for (const bool toEnd : {false, true}) {
    // The flag serves as the index: ends[0] is the from end, ends[1] the to end.
    RouteRecord::End& end = record.ends[toEnd];
    end.isConnected = GetEdgeRef(id, end.edge, toEnd, reader);
    end.angle = static_cast<uint16_t>(bits(GetFeatureAngle(id, type, reader, !toEnd)) & angleMask);
  }
  record.length = bits(GetFeatureLength(id, type, reader));
}

void GetBaseEdgeGradeLevel(const FeatureId& id, const FeatType& type, RouteRecord& record,
                           OrvikReader* reader) {
  std::vector<GSInfo> grades;
  GetFeatureGsInfos(id, grades, type, reader);
  // An end without an entry keeps the level the caller gave it, and of several entries for one end
  // the last wins. grade.end must be a valid index into ends.
  for (const GSInfo& grade : grades) record.ends[grade.end].gradeLevel = grade.gradeLevel;
}

void ConvertRestriction(const std::vector<CTInfo>& records, std::vector<Restriction>& nodeOne,
                        std::vector<Restriction>& nodeZero, TimeRelatedInfo* timeInfo) {
  for (const CTInfo& record : records) {
    // Without time info the word is not marked, even if the record has a period, because there
    // would be no place to look the period up.
    const bool isTimed = timeInfo && !record.period.empty();
    const Restriction word = MakeRestriction(record.role, record.id, record.type, isTimed);
    // The period is stored under the key of the finished word, so that a reader of the list can
    // find it again.
    if (isTimed) timeInfo->restrictions.push_back({RestrictionKey(word), record.period});
    if (record.end == 1) nodeOne.push_back(word);
    if (record.end == 0) nodeZero.push_back(word);
  }
  // The lists are sorted whole, including what they held before the call. Equal keys keep their
  // order and duplicates stay.
  for (auto* const list : {&nodeOne, &nodeZero})
    std::stable_sort(list->begin(), list->end(), [](Restriction a, Restriction b) {
      return RestrictionKey(a) < RestrictionKey(b);
    });
}

void GetBaseEdgeRestrictions(const FeatureId& id, const FeatType& type,
                             std::vector<Restriction>& nodeOne, std::vector<Restriction>& nodeZero,
                             TimeRelatedInfo& timeInfo, OrvikReader* reader) {
  std::vector<CTInfo> records;
  GetFeatureCtInfos(id, records, type, reader);
  ConvertRestriction(records, nodeOne, nodeZero, &timeInfo);
}

void GetBaseEdgeRestrictions(const FeatureId& id, std::vector<Restriction>& nodeOne,
                             std::vector<Restriction>& nodeZero, OrvikReader* reader) {
  std::vector<CTInfo> records;
  GetFeatureCtInfos(id, records, reader->GetFeatType(id), reader);
  // No time info is passed, so restrictions that depend on the time come out as ordinary words.
  ConvertRestriction(records, nodeOne, nodeZero);
}

void GetTimeZone(const FeatureId& id, const FeatType& type, OrvikReader* reader,
                 TimeRelatedInfo& timeInfo) {
  auto* const value = GetAttr<AttrTimeZone>(id, type, PlombSymbol::ATTRNAME_TIME_ZONE, reader);
  if (!value) return;
  timeInfo.zone = value->GetTimeZone();
  // Without a daylight shift the period would have no effect, so it is not kept.
  if (timeInfo.zone.daylightShift == 0) timeInfo.zone.period.clear();
}

bool RouteAttrToPlomb(const FeatureId& id, RouteAttrsValue& record, OutputStream* out,
                      OrvikReader* reader) {
  constexpr char lineBreak[] = "\r\n\t";
  std::string text = lineBreak;
  // Values arrive as uint32_t, so small integers print as numbers and flags as 1 or 0.
  const auto add = [&text](const char* name, uint32_t value, const char* end) {
    text.append(name).append(std::to_string(value)).append(end);
  };
  text += "FeatureID=(" + idText(id) + ")" + lineBreak;
  add("Road Type=", record.GetRoadType(), lineBreak);
  add("Road SubType=", record.GetSubRoadType(), lineBreak);
  add("Speed=", record.GetSpeed(), "\n");
  add("FunctionClass=", record.GetFunctionClass(), lineBreak);
  add("Length=", record.GetLength(), lineBreak);
  add("Is Forward open=", record.IsTrafficDirectionFlowOpen(true), lineBreak);
  add("Is backward open=", record.IsTrafficDirectionFlowOpen(false), lineBreak);
  add("Forward turn cost=", record.GetTurnCost(true), lineBreak);
  add("Backward turn cost=", record.GetTurnCost(false), lineBreak);
  DirectedEdgeId link;
  // A missing uplink leaves out its line altogether.
  if (record.GetUpLink(link, true)) text += "Forward uplink=" + edgeText(link);
  if (record.GetUpLink(link, false)) text += "Backward uplink=" + edgeText(link);
  if (reader && IsShortcut(id, reader)) {
    // Clears what the uplinks left behind. The result of GetDownLink is not looked at, so a
    // shortcut without a down link prints an empty edge here and not an old uplink.
    link = {};
    record.GetDownLink(link);
    text += "downlink=" + edgeText(link);
  }
  // False when there is no stream or when WriteString reports a negative result.
  return out && out->WriteString(text.c_str()) >= 0;
}

// Writes set, index, number of the point from 0, then y before x, that is latitude before
// longitude. A shape without points writes nothing.
void ShapePointsToStatistics(const FeatureId& id, const std::vector<BinPoint>& points,
                             std::ostream& file) {
  for (size_t i = 0; i < points.size(); ++i)
    file << idText(id) << ',' << i << ',' << points[i].y << ',' << points[i].x << std::endl;
}

// The length comes from the routing record and not from the points; it is 0 when the feature has
// no record.
void ShapePointsToStatistics_RF(const FeatureId& id, const std::vector<BinPoint>& points,
                                std::ostream& file, OrvikReader* reader) {
  file << idText(id) << ',' << points.size() << ',' << RouteAttrAccess::GetLength(id, reader)
       << std::endl;
}

void ShapePointsToStatistics_AFLF(const FeatureId& id, const std::vector<BinPoint>& points,
                                  std::ostream& file) {
  // 64 bits wide, so that many segments cannot overflow the sum.
  int64_t length = 0;
  // Starts at the second point, so a shape with no point or one has length 0. Each segment is made
  // a whole number before it is added, so the total can differ from a sum converted once at the
  // end.
  for (size_t i = 1; i < points.size(); ++i)
    length += toInt32(BinSegment(points[i - 1], points[i]).EarthDist());
  file << idText(id) << ',' << points.size() << ',' << length << std::endl;
}

void InsertMapData(const std::vector<BinPoint>& points, std::map<int32_t, uint32_t>& longitudes,
                   std::map<int32_t, uint32_t>& latitudes) {
  for (const BinPoint& point : points) {
    // A coordinate not yet in the map starts at 0. Counts add up over calls, so one pair of maps
    // can serve many shapes.
    ++longitudes[point.x];
    ++latitudes[point.y];
  }
}

}  // namespace Qz::MapDb::OrvikHelperEx
