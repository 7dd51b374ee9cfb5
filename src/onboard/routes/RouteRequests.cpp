/*
 * Answers requests for route plans, navigation and arrival times by way of a RouteMaker. Each
 * request first takes a Turn, then has its event made into a Trip and calculated, except one that
 * follows a planned route, which looks it up by name. A plan stores its routes under newly drawn
 * names for that later lookup. Navigation sends its maneuvers piece by piece, while plans and
 * arrival times are answered in one response. In plans and navigation, a result other than 0 ends
 * in Fail.
 */
#include "onboard/routes/RouteRequests.h"

#include "onboard/common/Positions.h"
#include "onboard/routes/RouteConversion.h"

namespace Qz::Onboard {
namespace {

using Turn = RouteMaker::Turn;
namespace RouteResult = micro::RouteResult;

// Metres of maneuvers.
constexpr int firstPiece = 20'000, laterPiece = 100'000, wholeLeg = 20'000'000;
constexpr int noOffboardSegment = -1;

Internal::NavigationResponse responseOf(INavRoute& piece, const std::string& routeId) {
  Internal::NavigationResponse response;
  response.setStatus(0)
      .setDataSource(Public::DataSource_Onboard)
      .setFirstOffboardSegmentIndex(noOffboardSegment);
  Internal::Route route = response.addRoutes();
  route.setRouteId(routeId).setVelocityEastInMS(0).setVelocityNorthInMS(0);
  for (int i = 0; i < piece.GetSegmentCount(); ++i) {
    const ruvadav::RUVADAV_SEGMENT& maneuver = *piece.GetSegmentAt(i);
    if (maneuver.edgeCount == 0) continue;
    Internal::Segment segment = route.addSegments();
    TransferSegmentData(piece, segment, maneuver);
  }
  return response;
}

}  // namespace

template <typename Event>
void RouteRequest<Event>::Fail(int result) {
  this->FailureResponse(errorOf(this->GetEvent(), errorCodeOf(result)));
}

// ---- Plans

void MicroRoutePlanRequest::RequestAndResponse() {
  const Turn turn(maker_, Turn::PauseTiles);
  if (const int result = Calculate(tripOf(GetEvent()))) return Fail(result);
  Internal::RoutePlanResponse response;
  response.setStatus(0).setRequestId(GetEvent().getRequestId());
  RouteMaker::Plan plan;
  int index = 0;
  for (const micro::RouteStruct& route : maker_.routes()) {
    Internal::RouteSummary entry = response.addRoutes();
    // One route that cannot be summed up fails the whole plan. The index has to advance in step
    // with the routes, because shapeOf finds a route by its place among them.
    if (const int result = Summarise(index++, route, entry)) return Fail(result);
    // When the receiver in CaclRouteSegments stops, guide still returns success, so the stop has
    // to be noticed here before a half-filled summary is sent.
    if (MustStop()) return Refuse();
    plan.emplace(entry.getRouteSummary().getRouteName(), route);
  }
  // Reached only with all routes summed up. Every return above leaves the previous plan in place.
  maker_.keep(std::move(plan));
  SuccessResponse(response);
}

int MicroRoutePlanRequest::Summarise(int index, const micro::RouteStruct& route,
                                     Internal::RouteSummary entry) {
  const RouteTotals totals = totalsOf(route.route);
  Public::RouteSummary summary = entry.mutableRouteSummary();
  summary.setTotalDistanceInMeters(totals.metres)
      .setTotalTimeInSeconds(totals.seconds)
      .setRouteName(std::to_string(AllocNewRouteId()));

  micro::RoutePathPoints shape;
  if (!maker_.shapeOf(index, totals.metres, shape)) return RouteResult::noReader;
  for (const micro::PartialRoutePoints& leg : shape.legPoints)
    for (const auto& edge : leg.edgePoints)
      for (const micro::BaseIntLatLon& point : edge)
        placeAt(entry.addRoute(), point.lat, point.lon);
  return CaclRouteSegments(route, summary);
}

int MicroRoutePlanRequest::CaclRouteSegments(const micro::RouteStruct& route,
                                             Public::RouteSummary& summary) {
  // Both budgets are 20,000 km, about half the way round the earth, so that a leg is not cut into
  // pieces. Unlike responseOf, this also takes maneuvers without edges.
  return maker_.guide(route, wholeLeg, wholeLeg, [&](INavRoute& leg, bool) {
    for (int i = 0; i < leg.GetSegmentCount(); ++i) {
      const ruvadav::RUVADAV_SEGMENT& maneuver = *leg.GetSegmentAt(i);
      Public::RouteTurn turn = summary.addTurn();
      describeTurn(maneuver, turn.setTotalLegDistanceInMeters(maneuver.length));
    }
    return !IsAborted();
  });
}

// ---- Navigation

template <typename Event>
void NavigationRequest<Event>::navigateAnew(Turn* resumedEarly) {
  if (const int result = this->Calculate(tripOf(this->GetEvent()))) return this->Fail(result);
  deliver(this->maker_.routes().front(), std::to_string(AllocNewRouteId()), resumedEarly);
  // Comes last because deliver reads the route from the engine's own list. It runs after a failure
  // or an abort too, since deliver reports its errors itself.
  this->maker_.removeRoutes();
}

template <typename Event>
void NavigationRequest<Event>::deliver(const micro::RouteStruct& route, const std::string& routeId,
                                       Turn* resumedEarly) {
  if (this->IsAborted()) return;
  int chunkStart = 0;
  const auto answer = [&](INavRoute& piece, bool isLast) {
    Internal::NavigationResponse response = responseOf(piece, routeId);
    response.setRequestId(requestIdOf(this->GetEvent()))
        .setCompleted(isLast)
        .setSegmentsChunkStartIndex(chunkStart);
    // Advances by the piece's maneuvers: after a first piece of 12, the next response starts at
    // 12.
    chunkStart += piece.GetSegmentCount();
    this->SuccessResponse(response, isLast);
    // Acts on the first piece only; on later ones the turn has nothing left to resume.
    if (resumedEarly) resumedEarly->resumeTiles();
    return !this->IsAborted();
  };
  // If every budget is used up, a route of 250 km comes in pieces of 20, 100, 100 and 30 km. An
  // error can therefore follow pieces that were already answered.
  if (const int result = this->maker_.guide(route, firstPiece, laterPiece, answer))
    this->Fail(result);
}

void MicroRoutingRequest::RequestAndResponse() {
  const Turn turn(maker_, Turn::PauseTiles);
  // Without a turn to resume early, tiles wait until the last piece is out.
  navigateAnew(nullptr);
}

void MicroRerouteRequest::RequestAndResponse() {
  Turn turn(maker_, Turn::PauseTiles);
  navigateAnew(&turn);
}

void MicroUsingRouteRequest::RequestAndResponse() {
  Turn turn(maker_, Turn::PauseTiles);
  const micro::RouteStruct* const route = maker_.planned(GetEvent().getPathId());
  if (!route) return Fail(RouteResult::noRoute);
  // The route belongs to the kept plan, so it is not removed afterwards and can be driven again
  // under the same id.
  deliver(*route, GetEvent().getPathId(), &turn);
}

// ---- Arrival times

void MicroEtaRequest::RequestAndResponse() {
  const Turn turn(maker_, Turn::LeaveTiles);
  Internal::EtaResponse answer;
  Public::EtaResponse response = answer.mutableEtaResp();
  response.setStatus(Public::NAVIGATION_STATUS_CODE_SUCCESS)
      .setRequestId(GetEvent().getRequestId());
  for (const Public::NavigationParameters& trip : GetEvent().allNav()) {
    const int result = Calculate(tripOf(trip));
    if (MustStop()) return Refuse();
    // A trip too short to route counts as already there, with 0 metres and 0 seconds. Trips with
    // other failures are left out, so results can be fewer than trips; each carries its parameters
    // to tell them apart.
    if (result != RouteResult::found && result != RouteResult::tooClose) continue;
    const RouteTotals totals =
        result == RouteResult::found ? totalsOf(maker_.routes().front().route) : RouteTotals();
    response.addEtaResults()
        .setDistance(totals.metres)
        .setStaticEta(totals.seconds)
        .setDynamicEta(totals.seconds)
        .setEtaParameters(trip);
  }
  if (response.etaResultsCount() == 0) return Refuse();
  SuccessResponse(answer);
}

}  // namespace Qz::Onboard
