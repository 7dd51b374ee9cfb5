#include "maneuvers/builder/DerurevuVov.h"

#include <climits>
#include <utility>

#include "engine/ServiceManager.h"
#include "maneuvers/builder/Division.h"
#include "maneuvers/builder/EdgeBuilder.h"
#include "maneuvers/builder/Lanes.h"
#include "maneuvers/builder/Refinements.h"
#include "maneuvers/generator/RuvadavProxy.h"
#include "maneuvers/markets/Markets.h"
#include "routing/network/ShortcutCommon.h"
#include "routing/service/ServiceRouting.h"

namespace micro {
namespace {

using namespace ruvadav;

Shape toShape(const std::vector<BaseIntLatLon>& positions) {
  Shape shape;
  for (const BaseIntLatLon& position : positions) shape.push_back({position.lat, position.lon});
  return shape;
}

RUVADAV_ADDRESS toAddress(const Location& location) {
  const BaseStreetAddress& address = location.address;
  return {.latitude = location.latitude,
          .longitude = location.longitude,
          .houseNumber = address.doorNumber,
          .text2 = address.streetName,
          .text4 = address.city,
          .text5 = address.state,
          .text6 = address.postalCode,
          .addressKind = location.kind};
}

// What the edge owes to the road before it, which this piece does not have.
void restore(Edge& edge, const Edge& heldOver) {
  edge.roadClass = heldOver.roadClass;
  edge.bifurcationFromPrevious = heldOver.bifurcationFromPrevious;
  edge.afterServiceArea = heldOver.afterServiceArea;
  edge.points = heldOver.points;
  edge.fans = heldOver.fans;
  edge.names = heldOver.names;
}

// Whether the trip drives on along the road at the waypoint behind this leg.
bool passesWaypoint(const BaseRouteInfo& info, std::size_t leg) {
  return leg + 1 < info.legs.size() &&
         info.legs[leg].edges.back() == info.legs[leg + 1].edges.front();
}

bool GenerateGuidance(std::span<const Relations> relations, const RUVADAV_ADDRESS* destination,
                      Passing waypoints, std::atomic<bool>& abortFlag, NavRoute& piece) {
  const auto& map = ServiceManager::GetInstance()->GetProxy()->GetMapDataInfo();
  piece.context = contextOf(map.countryValue);
  if (RuvadavProxy(abortFlag).GenerateGuidance(piece.edges, piece.segments, destination,
                                               &piece.context, 0) != RuvadavProxy::Done) {
    return false;
  }
  MergeExtraSegment(piece, waypoints);
  AddNavInfo(relations, piece);
  AddExtraTurnType(piece);
  HandleLaneInfo(relations, piece);
  return !abortFlag;
}

}  // namespace

int DerurevuVov::Initialize(const Qz::MapDb::OrvikConfigHandle& settings) {
  settings.GetChildHandle("MaxDivisionLength").GetSetting("value", maxDivisionLength_);
  return 1;
}

void DerurevuVov::Reset() {
  legIndex_ = 0;
  leg_ = {};
  isFirstPiece_ = true;
}

int DerurevuVov::GeneratePartialGuidance(OrvikReader& reader, const BaseRouteInfo& info,
                                         const RouteOrigDestPoints& odPoints, int budget,
                                         std::unique_ptr<NavRoute>& piece, bool& more) {
  more = false;
  if (legIndex_ >= info.legs.size()) return GuidanceResult::noGuidance;
  if (budget < 0) budget = INT_MAX;
  EdgeBuilder map(reader);
  do {
    piece = std::make_unique<NavRoute>();
    if (!GeneratePiece(map, info, odPoints, budget, *piece)) return GuidanceResult::noGuidance;
    if (leg_.told < leg_.cut) HandOn(*piece, budget);
  } while (piece->segments.empty());

  if (leg_.told == leg_.cut) {
    if (legIndex_ + 1 < info.legs.size()) piece->ChangeToWaypoint(static_cast<int>(legIndex_));
    const bool drivesOn = passesWaypoint(info, legIndex_);
    ++legIndex_;
    leg_ = {};
    piece->segments.back().segmentFlags.tightTurn = drivesOn && TurnsAtOnce(map, info, odPoints);
  }
  AddSummary(*piece);
  more = legIndex_ < info.legs.size();
  return GuidanceResult::success;
}

bool DerurevuVov::GeneratePiece(EdgeBuilder& map, const BaseRouteInfo& info,
                                const RouteOrigDestPoints& odPoints, int budget, NavRoute& piece) {
  const PartialRoute& leg = info.legs[legIndex_];
  const auto ends = legIndex_ < odPoints.size() ? odPoints[legIndex_] : PartialOrigDestPoints();
  const bool isOneRoad = !Reach(map, leg.edges, 1);
  const Shape origin =
      leg_.told == 0 ? toShape(isOneRoad ? ends.sameEdgePoints : ends.origPoints) : Shape();
  const std::size_t cut = FindCut(map, leg.edges, lengthOf(origin), budget);
  const bool endsLeg = !Reach(map, leg.edges, cut);
  const Shape destination = endsLeg && !isOneRoad ? toShape(ends.destPoints) : Shape();
  if (endsLeg) piece.destination = toAddress(leg.destination);

  std::vector<Relations> relations;
  const auto roads = std::span(leg_.roads).first(cut).subspan(leg_.told);
  if (leg_.isBroken || !map.BuildEdges(roads, origin, destination, abortFlag_, piece, relations)) {
    return false;
  }
  if (leg_.heldOver) restore(piece.edges.front(), *leg_.heldOver);
  // A leg on one road does not know where its destination is.
  const bool hasPlace =
      endsLeg && BaseIntLatLon{leg.destination.latitude, leg.destination.longitude}.IsValid();
  const Passing waypoints = {
      .atStart = leg_.told == 0 && legIndex_ > 0 && passesWaypoint(info, legIndex_ - 1),
      .atEnd = endsLeg && passesWaypoint(info, legIndex_)};
  if (!GenerateGuidance(relations, hasPlace ? &piece.destination : nullptr, waypoints, abortFlag_,
                        piece)) {
    return false;
  }

  leg_.cut = cut;
  if (endsLeg) leg_.told = cut;
  return true;
}

// Whether the leg begins with a maneuver that can only be told together with the waypoint before.
bool DerurevuVov::TurnsAtOnce(EdgeBuilder& map, const BaseRouteInfo& info,
                              const RouteOrigDestPoints& odPoints) const {
  constexpr int metresRead = 1000;
  constexpr std::uint32_t mostMetres = 50;
  DerurevuVov ahead(*this);
  NavRoute start;
  return ahead.GeneratePiece(map, info, odPoints, metresRead, start) &&
         start.segments.front().length <= mostMetres;
}

// Whether the leg has a road of this index; shortcuts are expanded as far as needed.
bool DerurevuVov::Reach(EdgeBuilder& map, const DirectedEdges& edges, std::size_t road) {
  while (leg_.roads.size() <= road && leg_.expanded < edges.size() && !leg_.isBroken) {
    const DirectedEdgeId& edge = edges[leg_.expanded++];
    const RouteAttrsItem* record = map.Records().GetRouteAttrs(edge.id);
    const std::size_t before = leg_.roads.size();
    if (record && record->GetShortcutLevel() > 0) {
      const DirectedEdges base = ShortcutCommon::GetBaseEdges(edge, map.Records());
      leg_.roads.insert(leg_.roads.end(), base.begin(), base.end());
    } else if (record) {
      leg_.roads.push_back(edge);
    }
    leg_.isBroken = leg_.roads.size() == before;
  }
  return road < leg_.roads.size();
}

// The index behind the piece's last road.
std::size_t DerurevuVov::FindCut(EdgeBuilder& map, const DirectedEdges& edges, int firstLength,
                                 int budget) {
  constexpr std::size_t fewestRoads = 4;
  const auto enough = static_cast<std::int64_t>(budget * 0.95);
  std::int64_t metres = 0;
  std::size_t end = leg_.cut;
  while (!abortFlag_ && Reach(map, edges, end)) {
    const DirectedEdgeId road = leg_.roads[end++];
    const RouteAttrsItem* record = map.Records().GetRouteAttrs(road.id);
    if (!record) break;
    metres += end == 1 ? firstLength : record->GetLength();
    if (metres < enough || end - leg_.cut < fewestRoads) continue;
    const bool isPlainRoad = !isOneOf(record->GetSubRoadType(),
                                      {sub::roundabout, sub::turnLink, sub::innerLink, sub::ramp});
    if (isPlainRoad && map.GetConnectedEdges(road).size() == 2) break;
  }
  return end;
}

void DerurevuVov::HandOn(NavRoute& piece, int budget) {
  // A first piece that is mostly one unfinished maneuver would end after a few metres.
  const bool all = std::exchange(isFirstPiece_, false) &&
                   std::cmp_greater_equal(piece.segments.back().length, budget / 2);
  int first = all ? 0 : piece.GetSegmentCount() - 1;
  // Whether the turn into it is tight depends on its whole length, which the next piece knows.
  if (first > 0 && piece.segments[first - 1].segmentFlags.tightTurn) --first;
  // What begins with one of these belongs to the maneuver that leads there: behind it a ramp gets
  // its name, the exits of a roundabout are counted, and a turn over junction links is told once.
  while (first > 0 && isOneOf(piece.GetFirstEdge(piece.segments[first]).roadClass,
                              {ROAD_CLASS_RAMP, ROAD_CLASS_ROUNDABOUT, ROAD_CLASS_JUNCTION})) {
    --first;
  }
  leg_.told += piece.segments[first].firstEdge;
  if (first > 0) leg_.heldOver = std::move(piece.GetFirstEdge(piece.segments[first]));
  piece.Truncate(first);
}

int DerurevuVov::GeneratePartialDivisionGuidance(OrvikReader& reader, const Segments& segments,
                                                 const Edges& edges, const Location& vehicle,
                                                 ServiceRouting* routing,
                                                 std::unique_ptr<NavRoute>& route, int& covered) {
  if (segments.empty() || edges.empty() || !routing) return GuidanceResult::missingInput;
  covered = coveredManeuvers(reader, segments, edges, maxDivisionLength_);
  const auto destination =
      covered > 0 ? SetDivisionDest(edges[segments[covered - 1].lastEdge()]) : std::nullopt;
  if (!destination) return GuidanceResult::nothingToDivide;

  BaseRouteInfo info;
  RouteOrigDestPoints odPoints;
  {
    const auto lock = routing->LockSequence();
    routing->Clear();
    routing->SetOrig(vehicle);
    routing->SetDest(*destination);
    routing->SetRouteStyle(1);
    void* handle = nullptr;
    if (const int result = routing->Calc(handle); result != RouteResult::found) return result;
    routing->GetBaseRoutePath(handle, info, odPoints, 0);
  }
  Reset();
  bool more = false;
  return GeneratePartialGuidance(reader, info, odPoints, INT_MAX, route, more);
}

}  // namespace micro
