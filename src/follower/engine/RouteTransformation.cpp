/*
 * Converts routes between the follower's metres, km/h and degrees and the engine's integer units,
 * and back into message events. On the way in, a route is built from its segments and these from
 * their edges; ConvertRoutes does so for a whole set and MergeSegments lengthens routes that the
 * engine already holds. The way out walks the same levels and fills the event in place. Fractions
 * cut on the way in do not come back. No state is kept between calls.
 */
#include "follower/engine/RouteTransformation.h"

#include <algorithm>
#include <array>

#include "messages/conversions/Units.h"
#include "messages/internal/Navigation.h"

namespace Qz::Navigation {

namespace {

namespace Internal = Events::Internal;
using Messages::cutToInt;
using Messages::routeUnitsOfMetres;

constexpr double unitsPerDegree = 100000;

// The engine's road class for each road type of the events.
constexpr int32_t noRoadClass = -1;
// The index is the road type: type 0 gives class 2, type 2 gives class 0, and type 6 has no class.
// No class may stand here twice, or roadTypeOf could not find its way back.
constexpr std::array<int32_t, 8> roadClasses = {2, 3, 0, 4, 1, 5, noRoadClass, 7};

int32_t roadClassOf(int32_t roadType) {
  // A negative type turns into a huge index, so the one comparison below covers both ends of the
  // table.
  const auto index = static_cast<size_t>(roadType);
  return index < roadClasses.size() ? roadClasses[index] : noRoadClass;
}

// Looks the class up backwards: class 4 stands at index 3, so it gives type 3. noRoadClass has to
// be caught first, because the table itself contains it at index 6.
Internal::NavigationRoadType roadTypeOf(int32_t roadClass) {
  if (roadClass == noRoadClass) return Internal::NavigationRoadType_Other;
  // What isn't found gives the index behind the table, which is "other" as well.
  static_assert(roadClasses.size() == Internal::NavigationRoadType_Other);
  return static_cast<Internal::NavigationRoadType>(std::ranges::find(roadClasses, roadClass) -
                                                   roadClasses.begin());
}

// By way of metres per second: 90 km/h are passed on as 25.
int32_t speedOf(float kmh) { return Messages::routeSpeedOfMetresPerSecond(kmh * 1000 / 3600); }

// Within the globe, so that the engine's differences can't overflow.
int32_t coordinateOf(double degrees) {
  // The limit is 180 degrees times 100000, for latitudes as well. Two coordinates thus differ by
  // 36000000 at most, which fits easily into 32 bits.
  return std::clamp(cutToInt(degrees * unitsPerDegree), -18000000, 18000000);
}

std::shared_ptr<CPNL::TxEdge> TransformWholeEdge(const Edge& edge) {
  auto result = std::make_shared<CPNL::TxEdge>();
  result->m_nEdgeID = edge.id;
  result->m_nRoadType = static_cast<int16_t>(edge.roadType);
  // The one limit of the edge serves as default speed and for both directions.
  result->m_nDefaultSpeed = result->m_nSpeedLimitF = result->m_nSpeedLimitB =
      static_cast<int16_t>(speedOf(edge.speedLimitInKMH));
  // The assignments run from right to left, so m_dLength takes over the value that m_nLength
  // holds.
  result->m_dLength = result->m_nLength = routeUnitsOfMetres(edge.lengthInMeters);
  result->m_vPoints.reserve(edge.points.size());
  for (const Point& point : edge.points)
    result->m_vPoints.push_back({coordinateOf(point.latitude), coordinateOf(point.longitude)});
  result->Resolve();
  // Set after Resolve, so that this direction stands whatever Resolve works out.
  result->m_nRoadDir = 1;
  return result;
}

CPNL::TxSegment TransformWholeSegment(const Segment& segment) {
  CPNL::TxSegment result;
  // Both lengths are taken as the route states them, not summed up from the edges.
  result.m_Length = routeUnitsOfMetres(segment.lengthInMeters);
  result.m_nDistToDest = routeUnitsOfMetres(segment.distanceToDestInMeters);
  result.m_nTurnType = segment.turnType;
  result.m_nSegmentType = segment.segmentType;
  result.m_nSpeedLimit = speedOf(segment.speedLimitInKMH);
  result.m_nRoadType = roadClassOf(segment.roadType);
  std::vector<std::shared_ptr<CPNL::TxEdge>> edges;
  edges.reserve(segment.edges.size());
  for (const Edge& edge : segment.edges) edges.push_back(TransformWholeEdge(edge));
  result.SetEdges(std::move(edges));
  return result;
}

std::string firstNameOf(const CPNL::TxMultiStreetName& names) {
  const auto& official = names.m_OfficialNames.m_vNames;
  // Only the first official name counts. Without one, or when it has no text, the result is an
  // empty string.
  return !official.empty() && official[0].Text() ? *official[0].Text() : "";
}

// The event refers to an element inside its parent message, so filling the copy passed here fills
// the parent.
void ReverseTransformWholeEdge(const CPNL::TxEdge& edge, Internal::Edge event) {
  event.setEdgeId(std::to_string(edge.m_nEdgeID)).setName(firstNameOf(edge));
  event.setLengthInMeters(edge.m_dLength * Messages::exactMetresOfRouteUnits(1));
  event.setSpeedLimitInKMH(Messages::kmhOfRouteSpeed(edge.m_nSpeedLimitF));
  event.setRoadType(roadTypeOf(edge.m_nRoadType));
  // The pairs hold latitude first, as TransformWholeEdge stored them. 3112345 becomes 31.12345;
  // digits beyond the fifth decimal were lost on the way in.
  for (const auto& [latitude, longitude] : edge.m_vPoints)
    event.addPoints()
        .setLatitude(latitude / unitsPerDegree)
        .setLongitude(longitude / unitsPerDegree);
}

void ReverseTransformWholeSegment(const CPNL::TxSegment& segment, Internal::Segment event) {
  using Messages::metresOfRouteUnits;
  // Whole metres here, while an edge keeps its fractions.
  event.setLengthInMeters(static_cast<int32_t>(metresOfRouteUnits(segment.m_Length)));
  event.setDistanceToDestInMeters(static_cast<double>(metresOfRouteUnits(segment.m_nDistToDest)));
  event.setSpeedLimitInKMH(Messages::kmhOfRouteSpeed(segment.m_nSpeedLimit));
  event.mutableTurn()
      .setTurnType(DerUvo::Events::RouteTurnType{segment.m_nTurnType})
      .setDisplayStreetName(firstNameOf(segment.m_Names));
  event.setSegmentType(Internal::SegmentType{segment.m_nSegmentType});
  event.setRoadType(roadTypeOf(segment.m_nRoadType));
  // Null edges are left out, so an edge's index in the event can be lower than in the segment.
  for (const auto& edge : segment.Edges())
    if (edge) ReverseTransformWholeEdge(*edge, event.addEdges());
}

}  // namespace

std::unique_ptr<CPNL::TxRoute> TransformWholeRoute(const Route& route) {
  auto result = std::make_unique<CPNL::TxRoute>();
  result->m_nRouteID = route.routeId;
  result->m_nTimeStamp = cutToInt(route.timestamp);
  // Cut to whole metres per second: 13.9 becomes 13, and -0.6 becomes 0.
  result->m_nStartVn = static_cast<int16_t>(route.velocityNorthInMS);
  result->m_nStartVe = static_cast<int16_t>(route.velocityEastInMS);
  result->m_vSegments.reserve(route.segments.size());
  // The segments are held by pointers, none of which may be null.
  for (const auto& segment : route.segments)
    result->m_vSegments.push_back(TransformWholeSegment(*segment));
  return result;
}

CPNL::TxRouteManager::Routes ConvertRoutes(const Routes& routes) {
  CPNL::TxRouteManager::Routes result;
  for (const auto& route : routes) result.push_back(TransformWholeRoute(*route));
  return result;
}

void MergeSegments(CPNL::TxRoute& piece, CPNL::TxRouteManager::Routes& routes) {
  // The id is read through the pointers, so no route in the set may be null. Without a match the
  // piece stays untouched; after one, its segments are moved from and no longer fit for use.
  const auto route = std::ranges::find(routes, piece.m_nRouteID, &CPNL::TxRoute::m_nRouteID);
  if (route != routes.end())
    std::ranges::move(piece.m_vSegments, std::back_inserter((*route)->m_vSegments));
}

Internal::Route ReverseTransformWholeRoute(const CPNL::TxRoute& route) {
  Internal::Route event;
  event.setRouteId(std::to_string(route.m_nRouteID)).setTimestamp(route.m_nTimeStamp);
  event.setVelocityNorthInMS(route.m_nStartVn).setVelocityEastInMS(route.m_nStartVe);
  for (const CPNL::TxSegment& segment : route.m_vSegments)
    ReverseTransformWholeSegment(segment, event.addSegments());
  return event;
}

}  // namespace Qz::Navigation
