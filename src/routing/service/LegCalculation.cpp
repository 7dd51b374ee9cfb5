#include "routing/service/LegCalculation.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "mapdb/helpers/OrvikHelperEx.h"
#include "routing/model/Cost.h"
#include "routing/network/BaseNetwork.h"
#include "routing/network/ShortcutCommon.h"
#include "routing/service/ConnectionCheck.h"
#include "routing/service/Loops.h"
#include "routing/service/RouteResult.h"
#include "routing/service/RouteShapes.h"
#include "routing/service/RouterUtil.h"

namespace micro {

using Qz::MapDb::OrvikHelperEx::IsShortcut;

namespace {

int32_t shareOf(double whole, double share) { return Qz::MapDb::toInt32(whole * share + 0.5); }

// A route begins and ends on edges of the candidates.
const OrigDestInfo& candidateOn(const DirectedEdgeId& edge, const RouteEnd& end) {
  return *std::ranges::find(end.candidates, edge, &OrigDestInfo::edge);
}

// The most that an alternative may have of its length times its cost, each over the best route's.
float GetAlternateRouteRatioByDistance(int32_t metres) {
  constexpr std::pair<int32_t, float> ratios[] = {{2000000, 1.05f}, {1000000, 1.1f}, {500000, 1.2f},
                                                  {100000, 1.3f},   {50000, 1.35f},  {10000, 1.4f}};
  const auto row = std::ranges::find_if(ratios, [&](const auto& r) { return metres > r.first; });
  return row == std::end(ratios) ? 1.5f : row->second;
}

}  // namespace

LegCalculation::LegCalculation(const Request& request, RouteAttrsAccess& access,
                               const DynamicCM& costs, const std::atomic<bool>& aborted)
    : request_(request),
      access_(access),
      mode_(costs.Mode()),
      origin_(RouteEnd::Origin, request.origin, access, costs.avoided, request.continuedRoad),
      destination_(RouteEnd::Destination, request.destination, access, costs.avoided),
      search_(access, costs, aborted) {
  search_.SetMaxRouteResultNum(request.mostRoutes);
}

int32_t LegCalculation::DeriveRoute(std::vector<Leg>& legs) {
  if (const int32_t result = PlaceEnds(); result != RouteResult::found) return result;
  if (std::optional<Leg> leg = IsOrigDestInSameEdge()) {
    legs.push_back(std::move(*leg));
    return RouteResult::found;
  }
  if (!search_.FindRoute()) return RouteResult::noRoute;

  int32_t result = RouteResult::found;
  for (DirectedEdges& edges : GenerateAlternateRouteResult()) {
    if (std::optional<Leg> leg = RetrieveRoute(std::move(edges)))
      legs.push_back(std::move(*leg));
    else if (legs.empty())
      result = RouteResult::onlyAlternatives;
  }
  return legs.empty() ? RouteResult::missingFiles : result;
}

// --- The ends

void LegCalculation::SetTimeInfoForAlg() {
  constexpr int32_t assumedSpeed = 10;  // metres per second, as the crow flies
  search_.SetOrigStartTime(request_.startTime);
  search_.SetDestPredictTime(
      RouterUtil::GetPredictDestUTCSeconds(request_.startTime, toBinPoint(request_.origin),
                                           toBinPoint(request_.destination), assumedSpeed));
}

int32_t LegCalculation::PlaceEnds() {
  if (!origin_.Derive()) return RouteResult::noOrigin;
  if (!destination_.Derive()) return RouteResult::noDestination;
  SetTimeInfoForAlg();
  if (!DeriveConnection(origin_, destination_, search_)) return RouteResult::noRoute;
  origin_.KeepNearest();
  destination_.KeepNearest();
  if (!search_.SetOrigin(origin_.candidates)) return RouteResult::noOrigin;
  if (!search_.SetDestination(destination_.candidates)) return RouteResult::noDestination;
  return RouteResult::found;
}

std::optional<LegCalculation::Leg> LegCalculation::IsOrigDestInSameEdge() {
  for (const OrigDestInfo& from : origin_.candidates)
    for (const OrigDestInfo& to : destination_.candidates) {
      if (from.edge != to.edge || from.fraction > to.fraction) continue;
      const double share = to.fraction - from.fraction;
      const std::optional<Edge> edge = Edge::read(from.edge, access_);
      if (!edge) continue;
      Leg leg;
      leg.route.edges = {from.edge};
      leg.route.length = shareOf((*edge)->GetLength(), share);
      leg.route.time = shareOf(mode_.GetTravelTime(*edge), share);
      leg.ends.sameEdgePoints = RouteShapes::trimmedShape(&from, &to, access_.Reader());
      search_.SetOrigDestInSameEdgeEnv(from.edge, share);
      return leg;
    }
  return std::nullopt;
}

// --- Choosing routes

std::vector<DirectedEdges> LegCalculation::GenerateAlternateRouteResult() {
  const DirectedEdges best = search_.RouteRetrieve();
  const DirectedEdges bestRoads = ExpandToBaseEdges(best);
  std::vector<DirectedEdges> accepted{WithoutLoops(bestRoads)};
  if (request_.keepsShortcuts && accepted[0].size() == bestRoads.size()) return {best};
  const int32_t bestLength = GetRouteDistance(best);
  const float ratio = GetAlternateRouteRatioByDistance(bestLength);

  for (const MeetNodesInfo& meeting : search_.GetMeetCandidate()) {
    if (accepted.size() >= request_.mostRoutes) break;
    const DirectedEdges found = search_.RouteRetrieve(meeting);
    const double length = GetRouteDistance(found);
    if (length * meeting.cost > double{ratio} * bestLength * search_.GetRouteCost()) continue;
    DirectedEdges roads = WithoutLoops(ExpandToBaseEdges(found));
    if (std::ranges::any_of(accepted,
                            [&](const DirectedEdges& route) { return Overlaps(route, roads); }))
      continue;
    // Nobody would drive in a circle, but a car that must turn round comes back on every route.
    if (CountReturns(roads) <= CountReturns(accepted.front())) accepted.push_back(std::move(roads));
  }
  return accepted;
}

bool LegCalculation::Overlaps(const DirectedEdges& accepted, const DirectedEdges& candidate) {
  constexpr double mostShared = 0.6;
  const std::unordered_set<DirectedEdgeId, DirectedEdgeHash> edges(candidate.begin(),
                                                                   candidate.end());
  double shared = 0;
  for (size_t i = 0; i < accepted.size(); ++i)
    if (edges.contains(accepted[i])) shared += DrivenLength(accepted, i);
  return shared >= mostShared * GetRouteDistance(candidate);
}

// How often the route comes to a crossing that it has passed before.
size_t LegCalculation::CountReturns(const DirectedEdges& route) {
  BaseNetwork network(access_, AbstractNetwork::Forward);
  // A crossing is known by the least of the edges that leave it.
  std::unordered_set<DirectedEdgeId, DirectedEdgeHash> crossings;
  for (size_t i = 0; i + 1 < route.size(); ++i) {
    DirectedEdgeId least = reversed(route[i]);
    network.SetCurrentEdge(route[i]);
    for (DirectedEdgeId next; network.NextEdge(next);) least = std::min(least, next);
    crossings.insert(least);
  }
  return route.size() - 1 - crossings.size();
}

DirectedEdges LegCalculation::WithoutLoops(const DirectedEdges& roads) {
  return micro::WithoutLoops(roads, request_.startTime, search_.GetNetwork(true), access_);
}

// A shortcut whose roads cannot be had stays.
DirectedEdges LegCalculation::ExpandToBaseEdges(const DirectedEdges& edges) {
  DirectedEdges expanded;
  for (const DirectedEdgeId& edge : edges) {
    const DirectedEdges roads =
        IsShortcut(edge.id, access_.Reader()) ? InstalledRoadsOf(edge) : DirectedEdges{};
    if (roads.empty()) expanded.push_back(edge);
    expanded.insert(expanded.end(), roads.begin(), roads.end());
  }
  return expanded;
}

// None when one of them lies in a map file that is not there.
DirectedEdges LegCalculation::InstalledRoadsOf(const DirectedEdgeId& shortcut) {
  DirectedEdges roads = ShortcutCommon::GetBaseEdges(shortcut, access_);
  for (size_t i = 0; i < roads.size(); ++i) {
    const FeatureId& id = roads[i].id;
    if (i > 0 && id.featSet == roads[i - 1].id.featSet) continue;
    if (!access_.Reader()->GetFileName(id) || IsShortcut(id, access_.Reader())) return {};
  }
  return roads;
}

// --- Measuring them

double LegCalculation::DrivenShare(const DirectedEdges& edges, size_t i) const {
  if (i == 0) return 1 - candidateOn(edges[i], origin_).fraction;
  return i + 1 == edges.size() ? candidateOn(edges[i], destination_).fraction : 1;
}

int32_t LegCalculation::DrivenLength(const DirectedEdges& edges, size_t i) {
  return shareOf(access_.GetLength(edges[i].id), DrivenShare(edges, i));
}

int32_t LegCalculation::GetRouteDistance(const DirectedEdges& edges) {
  int32_t length = 0;
  for (size_t i = 0; i < edges.size(); ++i) length = sumOf(length, DrivenLength(edges, i));
  return length;
}

std::optional<LegCalculation::Leg> LegCalculation::RetrieveRoute(DirectedEdges edges) {
  OrvikReader* const reader = access_.Reader();
  Leg leg;
  std::optional<Edge> before;
  for (size_t i = 0; i < edges.size(); ++i) {
    const std::optional<Edge> edge = Edge::read(edges[i], access_);
    if (!edge) return std::nullopt;
    const double share = DrivenShare(edges, i);
    leg.route.length = sumOf(leg.route.length, shareOf((*edge)->GetLength(), share));
    leg.route.time = sumOf(leg.route.time, shareOf(mode_.GetTravelTime(*edge), share),
                           before ? mode_.GetTurnTime(*before, *edge) : 0);
    if ((*edge)->GetShortcutLevel() > 0 && InstalledRoadsOf(edges[i]).empty()) return std::nullopt;
    before = Edge::read(edges[i], access_);  // anew: a long shortcut may have pushed it out
  }
  leg.ends.origPoints =
      RouteShapes::trimmedShape(&candidateOn(edges.front(), origin_), nullptr, reader);
  leg.ends.destPoints =
      RouteShapes::trimmedShape(nullptr, &candidateOn(edges.back(), destination_), reader);
  leg.route.edges = std::move(edges);
  leg.route.destination = request_.destination;
  return leg;
}

}  // namespace micro
