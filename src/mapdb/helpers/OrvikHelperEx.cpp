/*
 * Reads single attributes of roads, shortcuts, places and cameras through the caller's OrvikReader
 * and turns them into plain numbers, copies or pointers. Most functions look up the attribute by
 * type and name, read it as one value family with GetAttr, and fall back to a fixed result when
 * that yields null; the helpers in the unnamed namespace hold this pattern for numbers, lists,
 * flags and streets. Functions for directed edges read the stored, forward form first and then
 * turn flows, ends or points round when the direction is 0. Functions on road classes walk from
 * edge to edge around a node, and area queries first gather province names as tags for the query
 * that follows. No state is kept here between calls, so what a returned pointer leads to belongs
 * to the reader.
 */
#include "mapdb/helpers/OrvikHelperEx.h"

#include <algorithm>
#include <iterator>

#include "mapdb/attributes/AttrCameraInfoComp.h"
#include "mapdb/attributes/AttrFeatureId.h"
#include "mapdb/attributes/AttrGeometry.h"
#include "mapdb/attributes/AttrPoiAddress.h"
#include "mapdb/attributes/AttrPriority.h"
#include "mapdb/attributes/AttrShortcutLinks.h"
#include "mapdb/attributes/AttrSimpleValueString.h"
#include "mapdb/attributes/AttrSingleName.h"
#include "mapdb/attributes/AttrSpeed.h"
#include "mapdb/attributes/AttrStreetAddress.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/query/ReadNumber.h"
#include "mapdb/query/ResultSet.h"
#include "mapdb/records/RoadKinds.h"

namespace Qz::MapDb::OrvikHelperEx {
namespace {

using namespace PlombSymbol;
// One attribute holds the lane count, the lane records and the dividers, so the three lane
// functions below share this name and differ only in the getter.
constexpr char laneInformation[] = "Lane Information";

// What the getter of the feature's value gives, or the other result without a value.
template <typename Result, typename Family, typename Number>
Result valueOr(Result missing, Number (Family::*getter)() const, const FeatureId& id,
               const FeatType& type, const char* name, OrvikReader* reader) {
  // Family is deduced from the getter, so the member pointer alone decides as which class the
  // value is read. Result comes from the fallback: 255 makes it int, 0u makes it unsigned.
  Family* const value = GetAttr<Family>(id, type, name, reader);
  return value ? static_cast<Result>((value->*getter)()) : missing;
}

// The getter sets the pointer to the first record and returns the number of records.
template <typename Family, typename Record>
using ListGetter = uint32_t (Family::*)(const Record**) const;

// Copies a value's list when it has one; the number of its records.
template <typename Family, typename Record>
uint32_t copyList(ListGetter<Family, Record> getter, const FeatureId& id, const FeatType& type,
                  const char* name, OrvikReader* reader, std::vector<Record>& records) {
  // The records are copied because the pointer is good only until the reader reads this attribute
  // again.
  Family* const value = GetAttr<Family>(id, type, name, reader);
  const Record* first = nullptr;
  const uint32_t count = value ? (value->*getter)(&first) : 0;
  // A list with records replaces what the vector held, while an empty or missing one leaves it
  // alone. Callers that need an empty vector in that case clear it beforehand, and those that
  // append go through a local vector.
  if (count > 0) records.assign(first, first + count);
  return count;
}

// A character of the flags of a road; missing flags give the other one.
enum FlagPosition {
  // The numbers are positions in the stored string of flags, so they follow the data and must not
  // be renumbered; the gaps are positions that nothing here reads.
  FerryFlag = 0,
  UnpavedFlag = 2,
  StructureFlag = 3,
  TollFlag = 4,
  SideFlag = 11
};
// The caller chooses the fallback to fit its own comparison, so that a road without flags answers
// no: 'N' where anything but 'N' means yes, 0 where one certain character does.
char roadFlag(FlagPosition position, char missing, const FeatureId& id, const FeatType& type,
              OrvikReader* reader) {
  auto* const flags = GetAttr<AttrSimpleValueString>(id, type, ATTR_KEY_SIMPLEVALUE, reader);
  return flags ? flags->GetValue(position) : missing;
}

// The value itself has to say yes; an attribute that is present but whose Exist() is false counts
// as no.
bool exists(const char* name, const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  auto* const value = GetAttr<AttrExistance>(id, type, name, reader);
  return value && value->Exist();
}

// Asks only whether the feature has the attribute and does not read its value. A type without such
// an attribute has no number for it, which must be caught before the reader is asked about the
// feature.
bool has(const char* name, const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  const uint32_t attribute = reader->GetAttrId(type, name);
  return attribute != noAttrId && reader->IsAttrExist(id, attribute);
}

// The three lists of a road's streets.
enum StreetList { ByOfficialName, ByRouteNumber, ByAlternateName };
// A borrowed range in the reader's value; without streets it stays null and 0, which works as an
// empty range.
struct Streets {
  const StreetAddressEx* first = nullptr;
  uint32_t count = 0;
};

// A template because the two address families are separate classes whose getters have the same
// names.
template <typename Address>
Streets streetsOf(const Address* address, StreetList list) {
  Streets streets;
  if (!address) return streets;
  switch (list) {
    case ByOfficialName:
      streets.count = address->GetAddressOfON(&streets.first);
      break;
    case ByRouteNumber:
      streets.count = address->GetAddressOfRN(&streets.first);
      break;
    case ByAlternateName:
      streets.count = address->GetAddressOfAN(&streets.first);
      break;
  }
  return streets;
}

// Reads the streets of a road once.
class RoadStreets {
 public:
  // The same attribute may be stored in either of two families. The second is tried only when the
  // first read gives null, so at most one of the pointers is set.
  RoadStreets(const FeatureId& id, const FeatType& type, OrvikReader* reader)
      : plain_(GetAttr<AttrStreetAddress>(id, type, ATTRNAME_STREET_ADDRESS, reader)),
        manyLanguages_(plain_ ? nullptr
                              : GetAttr<AttrMultiLanguageStreetAddress>(
                                    id, type, ATTRNAME_STREET_ADDRESS, reader)) {}

  // With neither family present this passes a null pointer on, and streetsOf answers with an empty
  // list.
  Streets operator[](StreetList list) const {
    return plain_ ? streetsOf(plain_, list) : streetsOf(manyLanguages_, list);
  }

 private:
  const AttrStreetAddress* plain_;
  const AttrMultiLanguageStreetAddress* manyLanguages_;
};

// An empty list adds nothing and gives 0; the callers turn a total of 0 into -1.
int32_t append(const Streets& streets, std::vector<StreetAddressEx>& addresses) {
  addresses.insert(addresses.end(), streets.first, streets.first + streets.count);
  return static_cast<int32_t>(streets.count);
}

// Without links the caller's pointer is not written, so the count has to be looked at before the
// pointer is used.
uint32_t downLinks(const char* name, const FeatureId& id, const FeatType& type, OrvikReader* reader,
                   const DirectedEdgeId** edges) {
  auto* const links = GetAttr<AttrDownLinks>(id, type, name, reader);
  return links ? links->GetDownLinks(edges) : 0;
}

// Appends the records of the road's two ends.
template <typename Family, typename Record>
void appendEnds(ListGetter<Family, Record> getter, const FeatureId& id, const FeatType& type,
                const char* name, OrvikReader* reader, std::vector<Record>& records) {
  // copyList would replace the caller's records, so the list goes into a vector of its own first
  // and only the wanted records are appended.
  std::vector<Record> all;
  copyList(getter, id, type, name, reader, all);
  // Records whose end is greater than 1 belong to neither end of the road and are dropped.
  // turnRound relies on this, as it knows only the ends 0 and 1.
  std::copy_if(all.begin(), all.end(), std::back_inserter(records),
               [](const Record& record) { return record.end <= 1; });
}

template <typename Record>
void turnRound(const DirectedEdgeId& edge, std::vector<Record>& records) {
  // Ends are stored as seen in the forward direction, so an edge with any direction but 0 needs no
  // change.
  if (edge.direction != 0) return;
  // Swaps the ends of every record in the vector, not just of those read last: end 1 becomes 0 and
  // end 0 becomes 1. Records of another edge must therefore be gone before this runs.
  for (Record& record : records) record.end = record.end == 1 ? 0 : 1;
}

template <typename Area>
void tagsOf(const Area& area, std::string& tags, OrvikReader* reader) {
  const FeatType province("Province");
  ResultSet found;
  const uint32_t result = reader->Query(found, province, area, nullptr, nullptr, "");
  // When provinces have no name attribute the tags stay as they were, even if the query failed.
  // With such an attribute they are emptied first, so a failed query leaves them empty.
  const uint32_t name = reader->GetAttrId(province, ATTRNAME_NAME);
  if (name == noAttrId) return;
  tags.clear();
  if (result != 0) return;
  const BinRing* rings = nullptr;
  while (found.Next(true)) {
    // A province without geometry in the result is passed over.
    if (found.GetGeometry(rings, true) == 0) continue;
    auto* const value = ReadAttr<AttrSingleName>(reader, found.GetFeatureId(), name);
    const char* const text = value ? value->GetName() : nullptr;
    // The text is copied at once, since reading the next province's name may end the life of this
    // one. Two provinces named North and South give "North,South,", with the last comma kept.
    if (text) tags.append(text).append(",");
  }
}

}  // namespace

// The fallback 255 lies above the limit in GetOptimizedFeatureFc, so a road of unknown speed is
// not raised there.
int32_t GetSpeedCategory(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return valueOr(255, &AttrSpeed::GetCategory, id, type, ATTRNAME_SPEED_CATEGORY, reader);
}

int32_t GetRoadType(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return valueOr(255, &AttrRoadType::GetType, id, type, ATTRNAME_RT, reader);
}

int32_t GetRoadSubType(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return valueOr(255, &AttrRoadSubType::GetType, id, type, ATTRNAME_RST, reader);
}

uint32_t GetSpeed(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return valueOr(0u, &AttrSpeed::GetSpeed, id, type, ATTRNAME_ROUT_SPEED, reader);
}

int32_t GetFeatureFc(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return valueOr(-1, &AttrPriority::GetDisplayClass, id, type, ATTRNAME_FC, reader);
}

// Only class 1 is looked at again: with speed category 11 or less it becomes 2, with 12 or with
// the 255 of an unknown category it stays 1. Other classes, and the -1 of a missing one, pass
// through without reading the speed.
int32_t GetOptimizedFeatureFc(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  constexpr int32_t slowestRaised = 11;
  const int32_t functionClass = GetFeatureFc(id, type, reader);
  if (functionClass != 1) return functionClass;
  return GetSpeedCategory(id, type, reader) <= slowestRaised ? 2 : 1;
}

// Takes the least class among the connected edges, but gives no less than the road's own. With own
// class 2 and neighbours of 3 and 5 the result is 3; with own class 4 and the same neighbours it
// stays 4.
int32_t GetMinConnectRoadFc(const DirectedEdgeId& edge, int32_t functionClass,
                            OrvikReader* reader) {
  std::array<DirectedEdgeId, mostConnectedEdges> edges;
  const uint32_t count = GetConnectedEdges(edge, edges, reader);
  if (count == 0) return functionClass;
  // The type of the starting edge is used to read all connected edges, which saves a lookup for
  // each.
  const FeatType type = reader->GetFeatType(edge.id);
  int32_t least = INT32_MAX;
  for (uint32_t i = 0; i < count; ++i)
    least = std::min(least, GetFeatureFc(edges[i].id, type, reader));
  // A neighbour without a class counts as -1 and becomes the least, so the road then keeps its own
  // class.
  return std::max(least, functionClass);
}

// Only connection roads can change class. Both ends are tried, direction 1 for one and 0 for the
// other, and the smaller result wins: own class 2 with 3 at one end and 4 at the other gives 3. An
// end without connected edges returns the own class, which is then also the result, because
// neither end can give less.
int32_t GetPromoteFc(const FeatureId& id, OrvikReader* reader) {
  const FeatType type = reader->GetFeatType(id);
  const int32_t functionClass = GetFeatureFc(id, type, reader);
  if (!IsConnectionRoad(GetRoadSubType(id, type, reader))) return functionClass;
  return std::min(GetMinConnectRoadFc({id, 1}, functionClass, reader),
                  GetMinConnectRoadFc({id, 0}, functionClass, reader));
}

double GetTravelTime(const FeatureId& id, int32_t length, const FeatType& type,
                     OrvikReader* reader) {
  // The speed is taken from the value of the speed category, whereas shortcuts below use the
  // routing speed.
  auto* const speed = GetAttr<AttrSpeed>(id, type, ATTRNAME_SPEED_CATEGORY, reader);
  // The length is made a double before the division to keep the fraction: length 100 at speed 8
  // gives 12.5. An unknown speed gives 0.0, which callers cannot tell from a road of length 0.
  return speed ? static_cast<double>(length) / speed->GetSpeed() : 0.0;
}

double GetShortcutTravelTime(const FeatureId& id, const FeatType& type, int32_t length,
                             OrvikReader* reader) {
  auto* const speed = GetAttr<AttrSpeed>(id, type, ATTRNAME_ROUT_SPEED, reader);
  return speed ? static_cast<double>(length) / speed->GetSpeed() : 0.0;
}

int32_t CalcSpeedCategory(double speed) { return static_cast<int32_t>(CategoryOfSpeed(speed)); }

int32_t GetFeatureLength(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return valueOr(-1, &AttrRoadDistance::GetDistance, id, type, ATTRNAME_DISTANCE, reader);
}

int32_t GetFeatureAngle(const FeatureId& id, const FeatType& type, OrvikReader* reader,
                        bool forward) {
  // Both angles are in one value, so the direction selects the getter and not the attribute.
  const auto getter = forward ? &AttrRoadAngle::GetForwardAngle : &AttrRoadAngle::GetBackwardAngle;
  return valueOr(-1, getter, id, type, ATTRNAME_ROAD_ANGLE, reader);
}

// The type goes unused here and in the next two functions, since ReadNumber needs only the feature
// and the attribute's name.
uint32_t GetTunnelLength(const FeatureId& id, const FeatType&, OrvikReader* reader) {
  return ReadNumber(reader, id, ATTRNAME_TUNNEL_LENGTH).value_or(0);
}

uint32_t GetBridgeLength(const FeatureId& id, const FeatType&, OrvikReader* reader) {
  return ReadNumber(reader, id, ATTRNAME_BRIDGE_LENGTH).value_or(0);
}

uint32_t GetFreewayLength(const FeatureId& id, const FeatType&, OrvikReader* reader) {
  return ReadNumber(reader, id, ATTRNAME_FREEWAY_LENGTH).value_or(0);
}

bool IsShortcutContainTolls(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return exists(ATTRNAME_TOLL, id, type, reader);
}

bool IsShortcutContainFerries(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return exists(ATTRNAME_FERRY, id, type, reader);
}

bool IsShortcutContainUnpavedRoad(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return exists(ATTRNAME_UNPAVEDROAD, id, type, reader);
}

bool IsShortcutIntersection(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return exists(ATTRNAME_INTERSECTION, id, type, reader);
}

// Any character but 'N' counts as a ferry, so the flag may hold more than a plain yes. The toll
// flag below is read the same way.
bool IsFeatureContainFerries(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return roadFlag(FerryFlag, 'N', id, type, reader) != 'N';
}

bool IsFeatureContainTolls(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return roadFlag(TollFlag, 'N', id, type, reader) != 'N';
}

bool IsFeatureUnpavedRoad(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return roadFlag(UnpavedFlag, 0, id, type, reader) == '1';
}

// Tunnels and bridges share one position, so a road can be marked as one of them but not as both.
bool IsFeatureTypeTunnel(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return roadFlag(StructureFlag, 0, id, type, reader) == 'T';
}

bool IsFeatureTypeBridge(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return roadFlag(StructureFlag, 0, id, type, reader) == 'B';
}

// Gives the code of the stored character, not the digit it may show: a '1' comes out as 49.
uint8_t GetDriveSideFlag(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return static_cast<uint8_t>(roadFlag(SideFlag, 0, id, type, reader));
}

// Shortcuts keep this flag as a number in an attribute of its own, not in the string of flags.
uint32_t GetSCDriveSideFlag(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return valueOr(0u, &AttrDriveSide::GetDriveSideFlag, id, type, ATTRNAME_DRIVE_SIDE_FLAG, reader);
}

// A road without a type passes 255 on to IsFreeway.
bool IsFeatureTypeFreeway(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return IsFreeway(static_cast<uint32_t>(GetRoadType(id, type, reader)));
}

bool IsFeatureContainPartialPolyLine(const FeatureId& id, const FeatType& type,
                                     OrvikReader* reader) {
  return has("Partial Polyline", id, type, reader);
}

bool IsFeatureHasRestriction(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return has(ATTRNAME_CT, id, type, reader);
}

bool IsShortcut(const FeatureId& id, OrvikReader* reader) {
  const FeatType type = reader->GetFeatType(id);
  return type == RECORD_TYPE_SC_2 || type == RECORD_TYPE_SC_3 || type == RECORD_TYPE_SC_4 ||
         type == RECORD_TYPE_SC_5;
}

bool IsBaseEdge(const FeatureId& id, OrvikReader* reader) {
  return reader->GetFeatType(id) == RECORD_TYPE_ROAD;
}

const char* GetStreetNameEx(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  const RoadStreets streets(id, type, reader);
  // A later list is looked at only when those before it are empty, so an alternate name appears
  // only for a road with neither official names nor route numbers.
  for (const StreetList list : {ByOfficialName, ByRouteNumber, ByAlternateName})
    if (const Streets found = streets[list]; found.count > 0)
      return found.first->GetStreetName().c_str();
  return "";
}

uint32_t GetStreetNameEx(const FeatureId& id, const FeatType& type,
                         std::vector<NAV_StreetName>& names, OrvikReader* reader) {
  const RoadStreets streets(id, type, reader);
  // The vector may already hold names of other roads; the result counts only those added here.
  const size_t before = names.size();
  const auto add = [&](StreetList list, StreetNameType nameType) {
    const Streets found = streets[list];
    for (uint32_t i = 0; i < found.count; ++i)
      names.push_back({nameType, found.first[i].GetStreetName()});
  };
  add(ByOfficialName, StreetNameType::OfficialName);
  add(ByRouteNumber, StreetNameType::RouteNumber);
  add(ByAlternateName, StreetNameType::AlternateName);
  return static_cast<uint32_t>(names.size() - before);
}

int32_t GetStreetONAddress(const FeatureId& id, const FeatType& type,
                           std::vector<StreetAddressEx>& addresses, OrvikReader* reader) {
  const int32_t count = append(RoadStreets(id, type, reader)[ByOfficialName], addresses);
  return count > 0 ? count : -1;
}

// Leaves out the route numbers. A single RoadStreets serves both lists, so the attribute is not
// read again for the second one.
int32_t GetStreetAddress(const FeatureId& id, const FeatType& type,
                         std::vector<StreetAddressEx>& addresses, OrvikReader* reader) {
  const RoadStreets streets(id, type, reader);
  const int32_t count =
      append(streets[ByOfficialName], addresses) + append(streets[ByAlternateName], addresses);
  return count > 0 ? count : -1;
}

std::string GetDoorNum(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  // Places use the same attribute name as roads but store another family, so a road's address read
  // here gives null and thus an empty string.
  auto* const address = GetAttr<AttrPoiAddress>(id, type, ATTRNAME_STREET_ADDRESS, reader);
  const char* const number = address ? address->GetHouseNumber() : nullptr;
  return number ? number : "";
}

uint32_t GetDownlinks(const FeatureId& id, const FeatType& type, OrvikReader* reader,
                      const DirectedEdgeId** edges) {
  return downLinks(ATTRNAME_DOWN_LINKS, id, type, reader, edges);
}

uint32_t GetBaseDownlinks(const FeatureId& id, const FeatType& type, OrvikReader* reader,
                          const DirectedEdgeId** edges) {
  return downLinks(ATTRNAME_BASE_DOWN_LINKS, id, type, reader, edges);
}

// Without a link only the status is set; the uplink keeps its old value and means nothing unless
// the status says so.
void GetBaseEdgeUpLink(const FeatureId& id, const FeatType& type, uint8_t& status,
                       FeatureId& uplink, OrvikReader* reader) {
  auto* const link = GetAttr<AttrUpLink>(id, type, ATTRNAME_UPLINK, reader);
  status = link ? link->GetStatus() : 0;
  if (link) uplink = link->GetEdgeId();
}

// The edge is written only on success, which lets GetConnectedEdges read straight into its array.
bool GetEdgeRef(const FeatureId& id, DirectedEdgeId& edge, bool forward, OrvikReader* reader) {
  auto* const next = GetAttr<AttrDirectedEdge>(
      id, reader->GetFeatType(id), forward ? ATTRNAME_FORWARD : ATTRNAME_BACKWARD, reader);
  if (next) edge = next->GetDirectedEdgeId();
  return next;
}

// Goes around the node by following each edge's reference to the next until it is back at the
// start. If A refers to B, B to C and C to A, the result is B and C with a count of 2.
uint32_t GetConnectedEdges(const DirectedEdgeId& start,
                           std::array<DirectedEdgeId, mostConnectedEdges>& edges,
                           OrvikReader* reader) {
  DirectedEdgeId current = start;
  uint32_t count = 0;
  // The order of the conditions matters: the room is checked before a slot is written, and the
  // slot is compared only after it was filled. The bound of 16 also ends a walk that does not come
  // back to the start. The slot behind the last counted edge may hold the start itself, so only
  // the first count entries are valid.
  while (count < edges.size() &&
         GetEdgeRef(current.id, edges[count], current.direction != 0, reader) &&
         edges[count] != start)
    current = edges[count++];
  return count;
}

uint8_t GetReverseTrafficFlow(uint8_t flow) {
  // Swaps the two direction bits: 1 becomes 2 and 2 becomes 1, while 0 and 3 look the same from
  // both sides. Values above 3 give 3, open both ways.
  constexpr uint8_t reverse[] = {0, 2, 1, 3};
  return flow < sizeof reverse ? reverse[flow] : 3;
}

TrafficFlowInfo GetFeatureTrafficFlow(const FeatureId& id, const FeatType& type,
                                      OrvikReader* reader) {
  auto* const flow = GetAttr<AttrDF>(id, type, ATTRNAME_TRAFFIC_FLOW, reader);
  // A road without this attribute gets the defaults of the struct: open both ways, open to through
  // traffic and no HOV road.
  if (!flow) return {};
  return {static_cast<uint8_t>(flow->GetDirection()), flow->IsThroughTraffic(), flow->IsHov()};
}

TrafficFlowInfo GetDirectedEdgeTrafficFlow(const DirectedEdgeId& edge, const FeatType& type,
                                           OrvikReader* reader) {
  TrafficFlowInfo info = GetFeatureTrafficFlow(edge.id, type, reader);
  // Only the flow depends on the direction; the other two fields hold for both.
  if (edge.direction == 0) info.flow = GetReverseTrafficFlow(info.flow);
  return info;
}

uint8_t GetTrafficDirectionFlow(const DirectedEdgeId& edge, const RouteAttrsValue& record) {
  const uint8_t flow = record.GetTrafficDirectionFlow();
  return edge.direction == 0 ? GetReverseTrafficFlow(flow) : flow;
}

int32_t GetLaneNumber(const FeatureId& id, const FeatType& type, OrvikReader* reader) {
  return valueOr(0, &AttrLaneInfo::LaneCount, id, type, laneInformation, reader);
}

// The first limit that applies to the direction wins, so the order of the stored list decides when
// several do.
int32_t GetRoadSpeedLimit(const DirectedEdgeId& edge, OrvikReader* reader) {
  std::vector<SpeedLimit> limits;
  GetRoadSpeedLimit(edge.id, reader, limits);
  for (const SpeedLimit& limit : limits)
    if (limit.appliesTo(edge.direction != 0)) return limit.limit;
  return -1;
}

void GetRoadSpeedLimit(const FeatureId& id, OrvikReader* reader, std::vector<SpeedLimit>& limits) {
  // The road's limits are read into a vector of their own, because copyList would throw away those
  // that the caller already has. They are then put in front in their stored order.
  std::vector<SpeedLimit> found;
  copyList(&AttrSpeedLimit::GetSpeedLimits, id, reader->GetFeatType(id), ATTRNAME_SPEED_LIMIT,
           reader, found);
  limits.insert(limits.begin(), found.begin(), found.end());
}

// Booths found here replace what the vector held; with a result of 0 the old ones are still in it.
uint32_t GetTollBooth(const FeatureId& id, OrvikReader* reader, std::vector<TBInfo>& booths) {
  return copyList(&AttrTB::GetTBInfo, id, reader->GetFeatType(id), RECORD_TYPE_TOLLBOOTH, reader,
                  booths);
}

uint32_t GetBF(const FeatureId& id, const FeatType& type, OrvikReader* reader,
               std::vector<BFInfo>& bifurcations) {
  return copyList(&AttrBF::GetBFInfo, id, type, RECORD_TYPE_BIFURCATION, reader, bifurcations);
}

void GetTrafficSignal(const FeatureId& id, const FeatType& type, OrvikReader* reader,
                      std::vector<TSInfo>& signals) {
  copyList(&AttrTS::GetTSInfo, id, type, RECORD_TYPE_TRAFFICSIGNAL, reader, signals);
}

void GetJunctionView(const FeatureId& id, const FeatType& type, OrvikReader* reader,
                     std::vector<JunctionViewInfo>& views) {
  copyList(&AttrJV::GetJVInfo, id, type, RECORD_TYPE_JUNCTIONVIEW, reader, views);
}

void GetLaneConnectivity(const FeatureId& id, const FeatType& type, OrvikReader* reader,
                         std::vector<LCInfo>& lanes) {
  copyList(&AttrLC::GetLCInfo, id, type, RECORD_TYPE_LANECONNECTIVITY, reader, lanes);
}

// Hands out the reader's own records without copying; the pointer is not set when the result is 0.
uint32_t GetSignPostRelationShip(const FeatureId& id, const FeatType& type, const SRInfo** records,
                                 OrvikReader* reader) {
  auto* const signs = GetAttr<AttrSR>(id, type, ATTRNAME_SR, reader);
  return signs ? signs->GetSRInfo(records) : 0;
}

void GetRawTMCId(const DirectedEdgeId& edge, const FeatType& type, OrvikReader* reader,
                 std::vector<TmcId>& codes) {
  // Codes are stored in separate lists for the two directions, and only the one of the edge's
  // direction is copied.
  const auto getter = edge.direction != 0 ? &AttrTmcId::GetFwdTmcIds : &AttrTmcId::GetBkdTmcIds;
  copyList(getter, edge.id, type, ATTRNAME_TMC_ID, reader, codes);
}

void GetSpeedCamera(const FeatureId& id, const FeatType& type, OrvikReader* reader,
                    std::vector<SpeedCamera>& cameras) {
  // The road holds just the numbers of its cameras, which are features of their own type, so their
  // attributes are read with this type and not with the road's.
  const FeatType cameraType(RECORD_TYPE_CAM);
  auto* const ids = GetAttr<AttrMultiFeatureIds>(id, type, ATTRNAME_SPEED_CAMERA_ID, reader);
  if (!ids) return;
  // 0xFFFF marks an unknown number and becomes -1; other values are kept, so 90 stays 90. The
  // wider result type is needed for -1 to differ from every stored number.
  const auto known = [](uint16_t number) { return number == 0xFFFF ? -1 : int32_t{number}; };
  for (uint32_t i = 0; i < ids->GetFeatureIdCount(); ++i) {
    const FeatureId camera = *ids->GetFeatureId(i);
    auto* const point = GetAttr<AttrPoint>(camera, cameraType, SHAPE_POINT, reader);
    auto* const info =
        GetAttr<AttrCameraInfoComp>(camera, cameraType, ATTRNAME_TMC_CAMINFO_COMP, reader);
    // A camera needs both a place and its details; one that lacks either is skipped and the rest
    // are still added.
    if (!point || !info) continue;
    // Degrees become millionths: 13.5 gives 13500000.
    cameras.push_back({toInt32(point->GetLongitude() * 1e6), toInt32(point->GetLatitude() * 1e6),
                       known(info->GetAngle()), known(info->GetSpeedLimit()),
                       known(info->GetSpeedCategory())});
  }
}

void GetLaneInfo(const FeatureId& id, const FeatType& type, OrvikReader* reader,
                 std::vector<LaneInformation>& lanes) {
  // Needed because copyList leaves the vector alone when a road has no lanes, and the lanes of the
  // previous road would remain.
  lanes.clear();
  copyList(&AttrLaneInfo::GetLaneInformation, id, type, laneInformation, reader, lanes);
}

void GetLaneDivider(const FeatureId& id, const FeatType& type, OrvikReader* reader,
                    std::vector<uint8_t>& dividers) {
  dividers.clear();
  copyList(&AttrLaneInfo::GetLaneDivider, id, type, laneInformation, reader, dividers);
}

void GetFeatureGsInfos(const FeatureId& id, std::vector<GSInfo>& grades, const FeatType& type,
                       OrvikReader* reader) {
  appendEnds(&AttrGS::GetGSInfo, id, type, RECORD_TYPE_GRADESEPARATOR, reader, grades);
}

void GetDirectedEdgeGsInfos(const DirectedEdgeId& edge, std::vector<GSInfo>& grades,
                            const FeatType& type, OrvikReader* reader) {
  // Must come before the reading: the function below appends, and turnRound would also swap the
  // ends of old records.
  grades.clear();
  GetFeatureGsInfos(edge.id, grades, type, reader);
  turnRound(edge, grades);
}

void GetFeatureCtInfos(const FeatureId& id, std::vector<CTInfo>& records, const FeatType& type,
                       OrvikReader* reader) {
  appendEnds(&AttrCT::GetCTInfo, id, type, RECORD_TYPE_CONNECTTYPE, reader, records);
}

void GetDirectedEdgeCtInfos(const DirectedEdgeId& edge, std::vector<CTInfo>& records,
                            const FeatType& type, OrvikReader* reader) {
  records.clear();
  GetFeatureCtInfos(edge.id, records, type, reader);
  turnRound(edge, records);
}

// First and last mean the order in which the line is stored; the direction of travel plays no
// part.
bool GetShapeLineFirstPoint(const FeatureId& id, const FeatType& type, BinPoint& point,
                            OrvikReader* reader) {
  auto* const line = GetAttr<AttrPolyline>(id, type, SHAPE_LINE, reader);
  if (line) point = line->GetFirstPoint();
  return line;
}

bool GetShapeLineLastPoint(const FeatureId& id, const FeatType& type, BinPoint& point,
                           OrvikReader* reader) {
  auto* const line = GetAttr<AttrPolyline>(id, type, SHAPE_LINE, reader);
  if (line) point = line->GetLastPoint();
  return line;
}

bool GetEndPoint(const FeatureId& id, bool last, BinPoint& point, OrvikReader* reader) {
  if (!reader) return false;
  const FeatType type = reader->GetFeatType(id);
  return last ? GetShapeLineLastPoint(id, type, point, reader)
              : GetShapeLineFirstPoint(id, type, point, reader);
}

int32_t GetShapePoints(const FeatureId& id, const FeatType& type, std::vector<BinPoint>& points,
                       OrvikReader* reader) {
  // Direction 1 gives the points in stored order. The 0 for a feature without a line and the -1
  // for a line that is too short both become -1 here.
  const int32_t count = GetDirectedEdgeShapePoints({id, 1}, points, type, reader);
  return count > 0 ? count : -1;
}

int32_t GetShapePoints(const FeatureId& id, std::vector<BinPoint>& points, OrvikReader* reader) {
  return GetShapePoints(id, RECORD_TYPE_ROAD, points, reader);
}

// The checks come before the first insertion, so a result of 0 or -1 leaves the points unchanged.
int32_t GetDirectedEdgeShapePoints(const DirectedEdgeId& edge, std::vector<BinPoint>& points,
                                   const FeatType& type, OrvikReader* reader) {
  auto* const value = GetAttr<AttrPolyline>(edge.id, type, SHAPE_LINE, reader);
  if (!value) return 0;
  const BinPolyline* const line = value->GetPolyline();
  if (!line || line->count < 2) return -1;
  const BinPoint* const end = line->points + line->count;
  // Backward, the line is read from its end: stored points P, Q, R are appended as R, Q, P. A
  // reverse iterator made from the end refers to the last point, so neither range needs an offset.
  if (edge.direction != 0)
    points.insert(points.end(), line->points, end);
  else
    points.insert(points.end(), std::make_reverse_iterator(end),
                  std::make_reverse_iterator(line->points));
  return static_cast<int32_t>(line->count);
}

int32_t GetShapeRingPoints(const FeatureId& id, const FeatType& type, std::vector<BinPoint>& points,
                           OrvikReader* reader) {
  auto* const area = GetAttr<AttrPolygon>(id, type, SHAPE_RING, reader);
  const BinPoint* first = nullptr;
  const uint32_t count = area ? area->GetPoints(&first) : 0;
  // The old points are kept when there is no ring, as the assignment below is not reached.
  if (count == 0) return -1;
  points.assign(first, first + count);
  return static_cast<int32_t>(count);
}

void GetTagsByRect(const BinRectangle& rectangle, std::string& tags, OrvikReader* reader) {
  tagsOf(rectangle, tags, reader);
}

void GetTagsByBandHull(const BinBandHull& hull, std::string& tags, OrvikReader* reader) {
  tagsOf(hull, tags, reader);
}

void QueryBaseEdges(const BinPoint& centre, int32_t halfSize, std::vector<FeatureId>& ids,
                    OrvikReader* reader) {
  // The square's sides are twice halfSize: centre (100, 200) with 50 spans (50, 150) to (150,
  // 250).
  const BinRectangle square({centre.x - halfSize, centre.y - halfSize},
                            {centre.x + halfSize, centre.y + halfSize});
  // The road query needs the tags of the provinces in the same square, so these are gathered
  // first.
  std::string tags;
  GetTagsByRect(square, tags, reader);
  ResultSet roads;
  // A result other than 0 is a failure and leaves the ids as they were.
  if (reader->Query(roads, RECORD_TYPE_ROAD, square, nullptr, nullptr, tags.c_str()) != 0) return;
  while (roads.Next(true)) ids.push_back(roads.GetFeatureId());
}

void ReverseDirectedEdges(const std::vector<DirectedEdgeId>& edges, size_t first, size_t last,
                          std::vector<DirectedEdgeId>& out) {
  if (edges.empty()) return;
  // Both the order of the edges and each direction are reversed, so that the path leads back: A1,
  // B0, C1 become C0, B1, A0. Counting i from last down to first + 1 and using i - 1 keeps the
  // unsigned index from wrapping when first is 0.
  for (size_t i = last; i > first; --i) {
    // The highest index is used first, so a last beyond the end throws before anything is
    // appended. An empty list has already returned and does not throw, whatever the range.
    DirectedEdgeId edge = edges.at(i - 1);
    edge.direction = edge.direction == 0 ? 1 : 0;
    out.push_back(edge);
  }
}

}  // namespace Qz::MapDb::OrvikHelperEx
