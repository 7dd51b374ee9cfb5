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
void RouteRequest<Event>::fail(int result) {
  this->FailureResponse(errorOf(this->event(), errorCodeOf(result)));
}

// ---- Plans

void MicroRoutePlanRequest::RequestAndResponse() {
  const Turn turn(maker_, Turn::PauseTiles);
  if (const int result = calculate(tripOf(event()))) return fail(result);
  Internal::RoutePlanResponse response;
  response.setStatus(0).setRequestId(event().getRequestId());
  int index = 0;
  for (const micro::RouteStruct& route : maker_.routes()) {
    if (const int result = summarise(index++, route.route, response.addRoutes()))
      return fail(result);
    if (mustStop()) return refuse();
  }
  SuccessResponse(response);
}

int MicroRoutePlanRequest::summarise(int index, const micro::BaseRouteInfo& route,
                                     Internal::RouteSummary entry) {
  const RouteTotals totals = totalsOf(route);
  Public::RouteSummary summary = entry.mutableRouteSummary();
  summary.setTotalDistanceInMeters(totals.metres)
      .setTotalTimeInSeconds(totals.seconds)
      .setRouteName(maker_.name(index));

  micro::RoutePathPoints shape;
  if (!maker_.shapeOf(index, totals.metres, shape)) return RouteResult::noReader;
  for (const micro::PartialRoutePoints& leg : shape.legPoints)
    for (const auto& edge : leg.edgePoints)
      for (const micro::BaseIntLatLon& point : edge)
        placeAt(entry.addRoute(), point.lat, point.lon);
  return CaclRouteSegments(index, summary);
}

int MicroRoutePlanRequest::CaclRouteSegments(int index, Public::RouteSummary& summary) {
  return maker_.guide(index, wholeLeg, wholeLeg, [&](INavRoute& leg, bool) {
    for (int i = 0; i < leg.GetSegmentCount(); ++i) {
      const ruvadav::RUVADAV_SEGMENT& maneuver = *leg.GetSegmentAt(i);
      Public::RouteTurn turn = summary.addTurn();
      describeTurn(maneuver, turn.setTotalLegDistanceInMeters(maneuver.length));
    }
    return !isAborted();
  });
}

// ---- Navigation

template <typename Event>
void NavigationRequest<Event>::navigateAnew(Turn* resumedEarly) {
  if (const int result = this->calculate(tripOf(this->event()))) return this->fail(result);
  deliver(0, std::to_string(AllocNewRouteId()), resumedEarly);
  this->maker_.removeRoutes();
}

template <typename Event>
void NavigationRequest<Event>::deliver(int index, const std::string& routeId, Turn* resumedEarly) {
  if (this->isAborted()) return;
  int chunkStart = 0;
  const auto answer = [&](INavRoute& piece, bool isLast) {
    Internal::NavigationResponse response = responseOf(piece, routeId);
    response.setRequestId(requestIdOf(this->event()))
        .setCompleted(isLast)
        .setSegmentsChunkStartIndex(chunkStart);
    chunkStart += piece.GetSegmentCount();
    this->SuccessResponse(response, isLast);
    if (resumedEarly) resumedEarly->resumeTiles();
    return !this->isAborted();
  };
  if (const int result = this->maker_.guide(index, firstPiece, laterPiece, answer))
    this->fail(result);
}

void MicroRoutingRequest::RequestAndResponse() {
  const Turn turn(maker_, Turn::PauseTiles);
  navigateAnew(nullptr);
}

void MicroRerouteRequest::RequestAndResponse() {
  Turn turn(maker_, Turn::PauseTiles);
  navigateAnew(&turn);
}

void MicroUsingRouteRequest::RequestAndResponse() {
  Turn turn(maker_, Turn::PauseTiles);
  const int index = maker_.indexOf(event().getPathId());
  if (index < 0) return fail(RouteResult::noRoute);
  deliver(index, event().getPathId(), &turn);
  if (!event().getNav().getIsStaticNavigation()) maker_.removeRoutes();
}

// ---- Arrival times

void MicroEtaRequest::RequestAndResponse() {
  const Turn turn(maker_, Turn::LeaveTiles);
  Internal::EtaResponse answer;
  Public::EtaResponse response = answer.mutableEtaResp();
  response.setStatus(Public::NAVIGATION_STATUS_CODE_SUCCESS).setRequestId(event().getRequestId());
  for (const Public::NavigationParameters& trip : event().allNav()) {
    const int result = calculate(tripOf(trip));
    if (mustStop()) return refuse();
    if (result != RouteResult::found && result != RouteResult::tooClose) continue;
    const RouteTotals totals =
        result == RouteResult::found ? totalsOf(maker_.routes().front().route) : RouteTotals();
    response.addEtaResults()
        .setDistance(totals.metres)
        .setStaticEta(totals.seconds)
        .setDynamicEta(totals.seconds)
        .setEtaParameters(trip);
  }
  if (response.etaResultsCount() == 0) return refuse();
  SuccessResponse(answer);
}

}  // namespace Qz::Onboard
