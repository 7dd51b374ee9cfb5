/*
 * Turns the engine's routes, maneuvers, edges and lanes into the records that events carry. Small
 * tables pair engine codes with event codes, and a code that a table lacks gets the fallback named
 * at the lookup. TransferSegmentData converts a whole maneuver: describeTurn fills its turn, then
 * the range of edges is copied and averaged, then the lanes follow. describeTurn also serves alone
 * where only turns are wanted. The last ids drawn are function statics without a lock, so two
 * threads drawing at once could get the same id.
 */
#include "onboard/routes/RouteConversion.h"

#include <algorithm>
#include <utility>

#include "onboard/common/Positions.h"
#include "routing/service/RouteResult.h"

namespace Qz::Onboard {
namespace {

using namespace Events::Internal;
using namespace ruvadav;
namespace Public = DerUvo::Events;

constexpr std::pair<int, NavigationRoadType> roadTypes[] = {
    {ROAD_CLASS_HIGHWAY, NavigationRoadType_Highway},
    {ROAD_CLASS_ARTERIAL, NavigationRoadType_Major},
    {ROAD_CLASS_LOCAL, NavigationRoadType_Ordinary},
    {ROAD_CLASS_ROUNDABOUT, NavigationRoadType_Roundabout},
    {ROAD_CLASS_RAMP, NavigationRoadType_Ramp},
    {ROAD_CLASS_SERVICE, NavigationRoadType_6},
    {ROAD_CLASS_JUNCTION, NavigationRoadType_RoundaboutLink},
    {ROAD_CLASS_FERRY, NavigationRoadType_Ferry},
};

// The key is the whole set of arrows, not a single bit. A lane with Left and Right together
// matches no entry and becomes LaneType_Other.
constexpr std::pair<int, LaneType> laneTypes[] = {
    {RUVADAV_LANE::Straight, LaneType_Straight},
    {RUVADAV_LANE::Right, LaneType_Right},
    {RUVADAV_LANE::Straight | RUVADAV_LANE::Right, LaneType_StraightRight},
    {RUVADAV_LANE::Left, LaneType_Left},
    {RUVADAV_LANE::Straight | RUVADAV_LANE::Left, LaneType_StraightLeft},
    {RUVADAV_LANE::OtherUTurn, LaneType_OppositeUTurn},
    {RUVADAV_LANE::UTurn, LaneType_UTurn},
};

// Must stay in ascending order, because describeTurn looks it up with a binary search.
constexpr int unchangedTurns[] = {0,  1,  2,  3,  4,  5,  6,  7,  10, 11, 12, 13, 14, 15, 16, 17,
                                  18, 19, 26, 27, 50, 51, 60, 61, 67, 70, 76, 77, 88, 97, 98};
// Consulted only for numbers that unchangedTurns lacks, so a number in both lists would pass
// through unchanged.
constexpr std::pair<int, Public::RouteTurnType> renumberedTurns[] = {
    {TURN_ENTER_ROUNDABOUT, Public::ROUTE_TURN_TYPE_ENTER_ROUNDABOUT},
    {TURN_EXIT_ROUNDABOUT, Public::ROUTE_TURN_TYPE_LEAVE_ROUNDABOUT},
    {TURN_U_TURN_OTHER_SIDE, Public::RouteTurnType_100},
    // Hosts have no numbers for changing between a main road and its side road, and 99 would be
    // spoken as a stop.
    {TURN_SIDE_TO_MAIN_LEFT, Public::ROUTE_TURN_TYPE_KEEP_LEFT},
    {TURN_MAIN_TO_SIDE_LEFT, Public::ROUTE_TURN_TYPE_KEEP_LEFT},
    {TURN_SIDE_TO_MAIN_RIGHT, Public::ROUTE_TURN_TYPE_KEEP_RIGHT},
    {TURN_MAIN_TO_SIDE_RIGHT, Public::ROUTE_TURN_TYPE_KEEP_RIGHT},
};

// Indexed by an edge's speed category: 0 gives 126 km/h, 8 gives 50 and 15 gives 4.
constexpr uint32_t kmhOfSpeedCategory[16] = {126, 115, 97, 90, 79, 72, 61, 54,
                                             50,  43,  40, 36, 29, 22, 11, 4};

// The first entry with the key wins. Table and fallback must have the same value type, since Value
// is deduced from both.
template <typename Value, size_t count>
Value lookUp(const std::pair<int, Value> (&table)[count], int key, Value otherwise) {
  const auto found = std::ranges::find(table, key, &std::pair<int, Value>::first);
  return found == std::end(table) ? otherwise : found->second;
}

NavigationRoadType roadTypeOf(const Classified& road) {
  return lookUp(roadTypes, road.roadClass, NavigationRoadType_Other);
}

// Counts up from the last id and returns to `lowest` after `highest`. The first id drawn is one
// above the start, so routes begin at 1 and edges at 0x1C000000.
int nextId(int& last, int lowest) {
  constexpr int highest = 0x70000000;
  return last = last >= highest ? lowest : last + 1;
}

void transferEdge(const RUVADAV_EDGE& road, Events::Internal::Edge edge) {
  edge.setEdgeId(std::to_string(AllocNewEdgeId()))
      .setRoadType(roadTypeOf(road))
      .setSpeedLimitInKMH(road.speedLimit)
      .setLengthInMeters(road.length);
  if (!road.names.empty()) edge.setName(road.names.front().text);
  for (const RUVADAV_POINT& point : road.points)
    placeAt(edge.addPoints(), point.latitude, point.longitude);
}

}  // namespace

int AllocNewRouteId() {
  static int last = 0;
  return nextId(last, 0);
}

int AllocNewEdgeId() {
  constexpr int lowest = 0x1BFFFFFF;
  static int last = lowest;
  return nextId(last, lowest);
}

RouteTotals totalsOf(const micro::BaseRouteInfo& route) {
  RouteTotals totals;
  for (const micro::PartialRoute& leg : route.legs) {
    totals.metres += leg.length;
    // Leg times come in hundredths of a second. Each leg loses its fraction by itself: two legs of
    // 199 add 1 + 1 = 2 seconds, not 3.
    totals.seconds += leg.time / 100;
  }
  return totals;
}

// For failures only: a success would also fall to the default and be reported as FAILED, as
// noRoute is.
Public::NavigationErrorCode errorCodeOf(int result) {
  switch (result) {
    case micro::RouteResult::tooClose:
      return Public::NAVIGATION_ERROR_CODE_ORIGIN_DESTINATION_TOO_CLOSE;
    case micro::RouteResult::noOrigin:
      return Public::NAVIGATION_ERROR_CODE_ORIGIN_UNKNOWN;
    default:
      return Public::NAVIGATION_ERROR_CODE_FAILED;
  }
}

void describeTurn(const RUVADAV_SEGMENT& maneuver, Public::RouteTurn& turn) {
  turn.setTurnType(std::ranges::binary_search(unchangedTurns, maneuver.turnType)
                       ? static_cast<Public::RouteTurnType>(maneuver.turnType)
                       : lookUp(renumberedTurns, maneuver.turnType, Public::RouteTurnType_99));
  const Names& names = maneuver.names;
  // With an exit number, the names "A1", "B2", "12" give A1 for display and B2 as the alternate,
  // while "A1", "12" give no alternate, so the exit number is not shown as a street.
  if (!names.empty()) turn.setDisplayStreetName(names[0].text);
  // An exit's number is its last name.
  if (names.size() > (maneuver.segmentFlags.hasExitNumber ? 2 : 1))
    turn.setAlternateDisplayStreetName(names[1].text);
}

void TransferSegmentData(INavRoute& route, Events::Internal::Segment& segment,
                         const RUVADAV_SEGMENT& maneuver) {
  segment.setRoadType(roadTypeOf(maneuver))
      .setSegmentType(maneuver.segmentFlags.tightTurn ? SegmentType_TightTurn
                                                      : SegmentType_Ordinary)
      .setLengthInMeters(static_cast<int32_t>(maneuver.length));

  Public::RouteTurn turn = segment.mutableTurn();
  describeTurn(maneuver, turn);
  if (maneuver.segmentFlags.hasExitNumber && !maneuver.names.empty()) {
    const std::string& exit = maneuver.names.back().text;
    if (int64_t number = 0; Common::Util::StrToInt64(exit, number))
      turn.setExitNumber(static_cast<int32_t>(number));
    segment.setExitName(exit);  // "12B" has no number
  }

  float meanKmh = 0;
  for (int i = maneuver.firstEdge; i < maneuver.endEdge(); ++i) {
    const RUVADAV_EDGE* const road = route.GetEdgeAt(i);
    // An edge that cannot be had is left out of the record and adds nothing to the mean below.
    if (!road) continue;
    transferEdge(*road, segment.addEdges());
    // Each edge counts by its share of the maneuver's length. In a maneuver of 1000 m, 400 m of
    // category 0 add 126 * 0.4 = 50.4 and 600 m of category 8 add 50 * 0.6 = 30, which makes 80.4
    // km/h. The remainder keeps the index inside the table.
    const uint32_t weighted =
        kmhOfSpeedCategory[road->speedCategory % 16] * static_cast<uint32_t>(road->length);
    // A maneuver of no length would divide by zero; its mean stays 0.
    if (maneuver.length > 0)
      meanKmh += static_cast<float>(weighted) / static_cast<float>(maneuver.length);
  }
  segment.setSpeedLimitInKMH(meanKmh);

  for (const RUVADAV_LANE& lane : maneuver.lanes)
    segment.addLanes()
        .setLaneType(lookUp(laneTypes, lane.arrows, LaneType_Other))
        .setInRoute(lane.routeState != 0);
}

}  // namespace Qz::Onboard
