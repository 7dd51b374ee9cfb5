#include "routing/service/ServiceRoutingImpl.h"

#include <algorithm>
#include <memory>

#include "mapdb/geometry/BinSegment.h"
#include "mapdb/helpers/RouteAttrAccess.h"
#include "routing/costs/AvoidEdgeGenerator.h"
#include "routing/costs/RcmMan.h"
#include "routing/service/LegCalculation.h"
#include "routing/service/Loops.h"
#include "routing/service/RouteResult.h"
#include "routing/service/RouteShapes.h"
#include "routing/service/RouterUtil.h"
#include "routing/service/WayPoints.h"

namespace micro {

using namespace Qz::MapDb;

namespace {

std::unique_ptr<DynamicCM> makeCostModel(int32_t style, const BaseTravelMode& mode,
                                         const RouteCriteria& criteria) {
  switch (style) {
    case 2:
      return std::make_unique<ShortestCM>(mode, criteria);
    case 3:
      return std::make_unique<PreferLocalStreetCM>(mode, criteria);
    case 5:
      return std::make_unique<PreferHighwayCM>(mode, criteria);
    default:
      return std::make_unique<FastestCM>(mode, criteria);
  }
}

// Nobody drives round a corner to a stop just behind it, only to turn round there. Where the last
// two legs of a route do so, this lets them meet before the corner: from there the way on is a
// single turn.
void MeetBeforeCorner(RouteStruct& route, uint32_t time, TravelNetwork& network,
                      RouteAttrsAccess& access) {
  constexpr double mostMetres = 2;
  const size_t last = route.route.legs.size() - 1;
  DirectedEdges &there = route.route.legs[last - 1].edges, &on = route.route.legs[last].edges;
  if (there.size() < 3 || on.size() < 2 || on.front() != reversed(there.back())) return;
  std::vector<BaseIntLatLon>& arrival = route.odPoints[last - 1].destPoints;
  const BaseIntLatLon corner = arrival.front();
  if (BinSegment(toBinPoint(corner), toBinPoint(arrival.back())).EarthDist() > mostMetres) return;

  const DirectedEdgeId road = there[there.size() - 2];
  // On the way back it would be a U-turn, and on a roundabout an exit that nobody counted.
  const uint8_t kind = RouteAttrAccess::GetSubRoadType(road.id, access.Reader());
  if (kind == junctionSubType || kind == roundaboutSubType || on[1] == reversed(road)) return;
  // A forbidden way may begin before that road, and end behind the next one. None does where a
  // search comes to the next road in the same state as from the stop.
  const auto isFree = [&](const DirectedEdgeId& edge) {
    const Restriction* words = nullptr;
    return RouteAttrAccess::GetRestrictions(edge.id, &words, edge.direction != 0,
                                            access.Reader()) == 0;
  };
  DirectedEdges way(std::find_if(there.rbegin() + 2, there.rend(), isFree).base(), there.end() - 1);
  way.push_back(on[1]);
  const std::optional<NodeId> next = FollowToEnd(way, time, network, access);
  if (!next || next != FollowToEnd({on[0], on[1]}, time, network, access)) return;

  there.pop_back();
  on.front() = road;
  arrival.clear();
  for (const BinPoint& point : RouteShapes::GetShapePointsFromFeatId(road, access))
    arrival.push_back(toLatLon(point));
  route.odPoints[last].origPoints = {corner, corner};
}

}  // namespace

// The settings as they apply to one reader, for the length of a call.
class ServiceRoutingImpl::Binding {
 public:
  Binding(const Settings& wanted, RouteAttrsAccess& records)
      : access(records), model_(RcmMan::GetInstance()->GetRcm(wanted.style)) {
    if (!model_) model_ = RcmMan::GetInstance()->GetRcm(1);
    if (!model_) return;
    costs = makeCostModel(wanted.style, mode_.emplace(*model_), wanted.criteria);
    AvoidEdgeGenerator::AddEdges(wanted.invalidEdges, *costs, access);
  }

  RouteAttrsAccess& access;
  std::unique_ptr<DynamicCM> costs;  // null without a route cost model

 private:
  std::shared_ptr<const RcmItem> model_;
  std::optional<TravelByCar> mode_;
};

void ServiceRoutingImpl::ForgetRoutes() {
  routes.clear();
  routeInfos.clear();
  routeCost = INT32_MAX;
}

void ServiceRoutingImpl::Clear() {
  trip = {};
  aborted = false;
  ForgetRoutes();
  parkingRoutes.clear();
}

int32_t ServiceRoutingImpl::Calc(RouteAttrsAccess& access) {
  ForgetRoutes();
  if (isTooClose(trip.origin, trip.destination)) return RouteResult::tooClose;
  if (!settings.keepsOrder) OptimizeWayPoints(trip.origin, trip.waypoints, trip.destination);
  if (std::ranges::adjacent_find(trip.waypoints, isTooClose) != trip.waypoints.end())
    return RouteResult::waypointsTooClose;

  std::vector<Location> stops{trip.origin};
  stops.insert(stops.end(), trip.waypoints.begin(), trip.waypoints.end());
  stops.push_back(trip.destination);
  Binding binding(settings, access);
  return DeriveRoutes(binding, stops);
}

int32_t ServiceRoutingImpl::DeriveRoutes(Binding& binding, const std::vector<Location>& stops) {
  const bool hasWaypoints = stops.size() > 2;
  int32_t result = RouteResult::noRoute;
  for (size_t i = 1; i < stops.size() && binding.costs; ++i) {
    const uint32_t startTime =
        trip.startTime != 0 ? trip.startTime : RouterUtil::GetCurrentUTCSeconds();
    std::vector<LegCalculation::Leg> legs;
    const auto derive = [&](std::optional<FeatureId> continuedRoad) {
      LegCalculation calculation({.origin = stops[i - 1],
                                  .destination = stops[i],
                                  .continuedRoad = continuedRoad,
                                  .startTime = startTime,
                                  .mostRoutes = hasWaypoints ? 1 : settings.mostRoutes,
                                  .keepsShortcuts = hasWaypoints},
                                 binding.access, *binding.costs, aborted);
      result = calculation.DeriveRoute(legs);
      routeCost = calculation.GetRouteCost();
    };
    if (i > 1) derive(routes[0].route.legs.back().edges.back().id);
    // The road of a waypoint may lead nowhere, as where a one-way road ends with the map.
    if (legs.empty()) derive(std::nullopt);
    if (legs.empty()) {
      ForgetRoutes();
      break;
    }
    if (const PartialRoute& best = legs[0].route; best.edges.size() == 1)
      routeInfos.push_back({best.length, best.time});
    routes.resize(legs.size());
    for (size_t route = 0; route < legs.size(); ++route) {
      routes[route].route.legs.push_back(std::move(legs[route].route));
      routes[route].odPoints.push_back(std::move(legs[route].ends));
    }
    if (i > 1) {
      TravelNetwork network(binding.access, *binding.costs, AbstractNetwork::Forward);
      MeetBeforeCorner(routes[0], startTime, network, binding.access);
    }
  }
  return result;
}

void ServiceRoutingImpl::CalcParkingRoutes(const std::vector<Location>& parkings,
                                           const Location& from, RouteAttrsAccess& access) {
  settings.style = 1;
  settings.mostRoutes = 1;
  parkingRoutes.clear();
  ForgetRoutes();
  Binding binding(settings, access);
  for (const Location& parking : parkings) {
    if (DeriveRoutes(binding, {from, parking}) != RouteResult::found) continue;
    RouteStruct& kept = parkingRoutes.emplace_back();
    kept.route.legs.emplace_back().edges = std::move(routes[0].route.legs[0].edges);
    kept.odPoints = std::move(routes[0].odPoints);
    ForgetRoutes();
  }
}

}  // namespace micro
