// What the service does with the plans, routes, edges and tiles that the data layer delivers.

#include <algorithm>

#include "foundation/tasks/OwnableTask.h"
#include "messages/Constants.h"
#include "navigation/NavigationService.h"
#include "navigation/session/EventFields.h"
#include "navigation/session/ServiceLog.h"
#include "navigation/traffic/TrafficAlerts.h"
#include "prompts/AudioManager.h"

namespace Qz::Navigation {
namespace {

using ServiceLog::debug;

constexpr int32_t newRouteClip = 28;
constexpr int32_t noBetterRouteClip = 56;
constexpr auto success = Public::NAVIGATION_STATUS_CODE_SUCCESS;

// The data layer gives each leg the turn at its end. The host lists it with the turn that leads
// into it, and then the destination.
void moveTurnsOn(Public::RouteSummary& summary, const std::vector<Public::RouteTurn>& legs,
                 const Public::PointOfInterest& destination) {
  if (legs.empty()) return;
  const bool endsAtAirport =
      !destination.getAirportCode().empty() &&
      legs.back().getDisplayStreetName() == destination.getAddress().getFormattedAddress();
  summary.clearTurn();
  for (size_t i = 0; i < legs.size() - (endsAtAirport ? 1 : 0); ++i) {
    Public::RouteTurn turn = summary.appendTurn(legs[i]).mutableTurn(i);
    if (i == 0)
      turn.clearTurnType();
    else
      turn.setTurnType(legs[i - 1].getTurnType());
  }
  summary.addTurn()
      .setTurnType(legs.back().getTurnType())
      .setDisplayStreetName(nameOfDestination(destination));
}

// The present route and a better one.
bool offersChoice(const Internal::RoutePlanResponse& plan) {
  return plan.hasStatus() && plan.getStatus() == 0 && plan.routesCount() == 2 &&
         plan.getRoutes(0).routeCount() > 0;
}

std::vector<std::string> routeNamesOf(const Internal::RoutePlanResponse& plan) {
  std::vector<std::string> names;
  for (const Internal::RouteSummary& route : plan.allRoutes())
    names.push_back(route.getRouteSummary().getRouteName());
  return names;
}

std::vector<std::string> routeNamesOf(const Internal::NavigationResponse& answer) {
  std::vector<std::string> names;
  for (const Internal::Route& route : answer.allRoutes()) names.push_back(route.getRouteId());
  return names;
}

// A route of the device comes in parts, one of the server whole.
bool beginsRoute(const Internal::NavigationResponse& answer) {
  if (answer.routesCount() == 0 || !answer.hasDataSource()) return false;
  if (answer.getDataSource() == Public::DataSource_Offboard) return true;
  return answer.getDataSource() == Public::DataSource_Onboard &&
         answer.hasSegmentsChunkStartIndex() && answer.getSegmentsChunkStartIndex() == 0;
}

// Other answers without routes bring guidance or tiles.
bool lacksItsRoute(const Internal::NavigationResponse& answer) {
  return answer.hasDataSource() && answer.routesCount() == 0;
}

Public::NavigationErrorCode errorOfStatus(OpenRequest::Kind kind, int32_t status) {
  if (kind == OpenRequest::AvoidIncident || kind == OpenRequest::Reroute)
    return Public::NAVIGATION_ERROR_CODE_FAILED;
  if (status == 3) return Public::NavigationErrorCode_9;
  return kind == OpenRequest::StartNavigation ? Public::NAVIGATION_ERROR_CODE_FAILED
                                              : Public::NavigationErrorCode_4;
}

}  // namespace

// ---- Plans

void NavigationService::handle(const Internal::RoutePlanResponse& answer) {
  debug("Receive Internal::RoutePlanResponse requestId=", answer.getRequestId());
  const auto request = m_session.requests().close({OpenRequest::RoutePlan}, requestIdOf(answer));
  if (!request)
    return ServiceLog::error("No matched request for the response: Internal::RoutePlanResponse");
  if (answer.getStatus() != 0 || answer.routesCount() == 0)
    return Fail(*request, Public::NAVIGATION_ERROR_CODE_FAILED,
                valueIf(answer.hasStatusString(), answer.getStatusString()),
                ServiceLog::text(" status = ", answer.getStatus()));

  m_session.planned(*request, routeNamesOf(answer));
  if (answer.hasNavSessionId()) {
    m_session.setPlansNavSessionId(answer.getNavSessionId());
    m_sessionIds.AddNavSessionId(answer.getNavSessionId());
  }
  Public::RoutePlanResponse response;
  response.setStatus(success)
      .setRequestId(request->hostId)
      .setStatusString(answer.getStatusString());
  std::string routes;
  for (const Internal::RouteSummary& route : answer.allRoutes()) {
    const Public::RouteSummary planned =
        PlannedRoute(route.getRouteSummary(), request->trip.parameters);
    response.mutablePlan().appendRoutes(planned);
    routes += ServiceLog::text(" name = ", planned.getRouteName(),
                               ", segments = ", planned.turnCount(), "; ");
  }
  debug("Send Client::RoutePlanResponse got ", answer.routesCount(), " routes: ", routes);
  broadcast(response);
}

Public::RouteSummary NavigationService::PlannedRoute(const Public::RouteSummary& summary,
                                                     const Public::NavigationParameters& trip) {
  Public::RouteSummary planned;
  planned.copyFrom(summary);
  if (!trip.getIsStaticNavigation()) planned.addWaypoints().setLocation(VehicleLocation());
  for (const Public::PointOfInterest& place : trip.allWaypoints()) planned.appendWaypoints(place);
  moveTurnsOn(planned, listOf(summary.allTurn()), destinationOf(trip));
  return planned;
}

void NavigationService::handle(const Internal::DeciRerouteResponse& answer) {
  if (answer.getReqId() != m_betterRouteCheck) return debug("mismatch requset id, ignore it");
  m_betterRouteCheck.reset();
  if (answer.hasNavSessionId()) {
    m_session.setFollowedNavSessionId(answer.getNavSessionId());
    m_sessionIds.AddNavSessionId(answer.getNavSessionId());
  }
  const Internal::RoutePlanResponse plan = answer.getRoutePlan();
  if (answer.hasRoutePlan()) debug("CheckForBetterRoute: Got Routeplan And Check route");
  if (!offersChoice(plan)) {
    if (answer.hasRoutePlan()) debug("CheckForBetterRoute: No avaiable route");
    debug("CheckForBetterRoute: No BetterRoute Found");
    m_audioManager->PlayNavigationAudio(noBetterRouteClip, Guidance::PLAY_PRIORITY_HIGH);
    return broadcast(
        Public::CheckForBetterRouteError().setError(Public::NAVIGATION_ERROR_CODE_NO_BETTER_ROUTE));
  }
  debug("CheckForBetterRoute: Get BetterRoute/Setting Start End");
  m_session.offered(routeNamesOf(plan));
  Public::CheckForBetterRouteResponse response;
  for (const Internal::RouteSummary& route : plan.allRoutes()) {
    Public::RouteSummary summary;
    summary.copyFrom(route.getRouteSummary());
    summary.addWaypoints().setLocation(plan.getRoutes(0).getRoute(0));
    response.mutablePossibleRoutes().appendRoutes(
        summary.appendWaypoints(m_session.followedTrip().Destination()));
  }
  broadcast(response.setStatus(success));
}

// ---- Routes

void NavigationService::handle(const Internal::NavigationResponse& response) {
  debug("Receive Internal::NavigationResponse begin requestId=", response.getRequestId());
  const int32_t status = response.getStatus();
  const bool hasFailed = status != 0 || lacksItsRoute(response);
  std::optional<OpenRequest> request;
  if (hasFailed || beginsRoute(response)) {
    request = m_session.requests().close(
        {OpenRequest::StartNavigation, OpenRequest::UsingRoute, OpenRequest::AvoidIncident,
         OpenRequest::Reroute, OpenRequest::Summary},
        requestIdOf(response));
    if (!request && !hasFailed && response.getRequestId() == 0 &&
        m_session.requests().mayBeRerouted())
      request = OpenRequest{OpenRequest::Reroute};
    if (!request)
      return ServiceLog::error("No matched request for the response: Internal::NavigationResponse");
  }

  if (hasFailed || !m_session.wantsRoutes()) {
    if (request)
      Fail(*request, errorOfStatus(request->kind, status),
           valueIf(response.hasStatusMessage(), response.getStatusMessage()),
           ServiceLog::text(" status = ", status));
  } else {
    TakeRoutes({.response = response, .request = request});
  }
  debug("Receive Internal::NavigationResponse end");
}

void NavigationService::TakeRoutes(RouteAnswer answer) {
  if (answer.response.hasNavSessionId()) {
    m_navAgent->UpdateNavSessionId(answer.response.getNavSessionId());
    m_sessionIds.AddNavSessionId(answer.response.getNavSessionId());
  }
  Internal::RoutesTaken taken;
  if (answer.request) {
    const TripSession::Followed followed =
        m_session.follow(*answer.request, routeNamesOf(answer.response));
    answer.isStatic = followed.isStatic;
    taken.setIsNewTrip(followed.isNewTrip);
    Drop(followed.outdated);
    if (followed.isNewTrip) {
      DropBetterRouteCheck();
      UpdateSettingsFromNavParam(m_session.followedTrip().Get());
    }
  }
  if (answer.response.routesCount() > 0) broadcast(taken.setAnswer(answer.response));
  HandOver([this, answer] { HandleRouteResponseTask(answer); });
}

void NavigationService::HandOver(std::function<void()> work) {
  const auto unlessStopped = [this, work = std::move(work), stops = m_hostStops.load()] {
    const std::lock_guard lock(m_routeResponseMutex);
    if (stops == m_hostStops) work();
  };
  m_handOvers->post(Common::OwnableTask(unlessStopped, weak_from_this()));
}

void NavigationService::HandleRouteResponseTask(const RouteAnswer& answer) {
  debug("HandleRouteResponseTask begin");
  const Internal::NavigationResponse& response = answer.response;
  const bool isReroute = answer.request && answer.request->kind == OpenRequest::Reroute;
  // Before the follower forgets how far that trip has come.
  if (answer.request && !isReroute) {
    if (m_navAgent->GetNavigationMode() != NavigationMode::NoRoute)
      m_tripSummaryLogger.EndByDetour();
    EndTrip(false);
  }
  if (isReroute) m_metresOnFormerRoutes += MetresOnRoute();
  if (response.routesCount() > 0) GiveRoutes(answer, isReroute);
  if (response.hasGuidance()) {
    debug("Call to AddAudio()");
    m_navAgent->AddAudio(response.getGuidance());
  }
  if (response.beginningEdgesCount() > 0) debug("beginningEdges");

  if (answer.request) AnnounceRoute(*answer.request, response);
  if (isReroute)
    m_tripSummaryLogger.IncreaseNewRouteDeviationCount();
  else if (answer.request)
    StartTrip(response.getRoutes(0).getRouteId());
  debug("HandleRouteResponseTask end");
}

void NavigationService::GiveRoutes(const RouteAnswer& answer, bool isReroute) {
  const Internal::NavigationResponse& response = answer.response;
  const std::vector<Internal::Route> routes = listOf(response.allRoutes());
  std::string ids;
  for (const Internal::Route& route : routes) ids += route.getRouteId() + ",";
  debug("HandleRouteResponseTask() GotRoutes: ", ids);

  const bool isOnboard = response.getDataSource() == Public::DataSource_Onboard;
  if (response.hasFirstOffboardSegmentIndex() && response.getFirstOffboardSegmentIndex() != -1) {
    debug("Call to StartNewRouteMixed()");
    if (answer.request && !isReroute) PlayNewRouteAudio();
    m_navAgent->StartNewRouteMixed(routes, m_reroutedRouteId,
                                   response.getFirstOffboardSegmentIndex());
  } else if (answer.request) {
    debug("Call to StartNewRoute()");
    if (!answer.isStatic) PlayNewRouteAudio();
    // The server knows none of the device's routes, but may have one of that number.
    if (isOnboard) m_trafficAlerts->Engine().Stop();
    m_navAgent->StartNewRouteNormal(routes, answer.isStatic, isOnboard,
                                    !isOnboard || response.getCompleted());
  } else {
    debug("Call to AppendSegments()");
    return m_navAgent->AppendSegments(routes, isOnboard, response.getCompleted());
  }
  m_requestingEdges = false;  // those of the route before may never come
  if (!isOnboard) StartTrafficEngine(answer.isStatic);
}

void NavigationService::PlayNewRouteAudio() {
  if (m_featureController.IsFeatureAvailable(Constants::FE_VISUAL_NAVIGATION_AUDIO))
    m_audioManager->PlayNavigationAudio(newRouteClip, Guidance::PLAY_PRIORITY_HIGH);
}

void NavigationService::AnnounceRoute(const OpenRequest& request,
                                      const Internal::NavigationResponse& response) {
  const std::string routeName = response.getRoutes(0).getRouteId();
  const auto confirm = [&](auto event, const char* name) {
    broadcast(event.setStatus(success)
                  .setStatusString(response.getStatusMessage())
                  .setRouteName(routeName)
                  .setRequestId(request.hostId));
    debug("Send Client::", name, " ", routeName);
  };
  switch (request.kind) {
    case OpenRequest::StartNavigation:
      return confirm(Public::StartNavigationResponse(), "StartNavigationResponse");
    case OpenRequest::AvoidIncident:
      return confirm(Public::AvoidIncidentAheadResponse(), "AvoidIncidentAheadResponse");
    case OpenRequest::UsingRoute:
      return ConfirmUsingRoute(routeName, request.hostId);
    case OpenRequest::Reroute: {
      NavAgentStatus status;
      status.deviation = DeviationToCurrentRoute();
      return UpdateNavigationStatus(std::move(status));
    }
    default:  // the follower sends the summary of each new route
      return;
  }
}

void NavigationService::ConfirmUsingRoute(const std::string& routeName, int32_t requestId) {
  broadcast(
      Public::NavigateUsingRouteResponse().setStatus(success).setRouteName(routeName).setRequestId(
          requestId));
  debug("Send Client::NavigateUsingRouteResponse");
}

// ---- The trip's entry in the usage log

int32_t NavigationService::MetresOnRoute() const {
  const int32_t left = m_navAgent->GetDistanceToDestination();
  return left < 0 ? 0 : std::max(m_navAgent->GetCurrentRouteLength() - left, 0);
}

void NavigationService::StartTrip(const std::string& routeId) {
  m_metresOnFormerRoutes = 0;
  const NavLocation start = m_locationProvider.GetRecentLocation();
  const Public::Location destination = m_session.followedTrip().Destination().getLocation();
  m_tripSummaryLogger.StartTrip({start.m_latitude, start.m_longitude},
                                {destination.getLatitude(), destination.getLongitude()});
  Misc::MisLogRecorder& entry = m_tripSummaryLogger.m_recorder;
  entry.RecordMISLog(Public::MISLogAttr_RouteId, routeId);
  entry.RecordMISLog(Public::MISLogAttr_StartTimeToDestination, m_navAgent->GetTimeToDestination());
  entry.RecordMISLog(Public::MISLogAttr_StartDistanceToDestination,
                     m_navAgent->GetDistanceToDestination());
  entry.RecordMISLog(Public::MISLogAttr_ResumeTrip, 0);
}

void NavigationService::EndTrip(bool isAutomatic) {
  Misc::MisLogRecorder& entry = m_tripSummaryLogger.m_recorder;
  if (m_tripSummaryLogger.TripStarted()) {
    const NavLocation end = m_locationProvider.GetRecentLocation();
    m_tripSummaryLogger.EndTrip({end.m_latitude, end.m_longitude}, m_navAgent->IsArrived(),
                                isAutomatic, m_navAgent->GetDistanceToDestination(),
                                m_metresOnFormerRoutes + MetresOnRoute());
    entry.RecordMISLog(Public::MISLogAttr_Timestamp, Common::Util::GetTimestampInMs());
    debug("Send Events::ReportMISLog");
    broadcast(Internal::ReportMISLog().setSendMISLog(*entry.BuildMISLogRequest()));
  }
  entry.ClearRecords();
}

// ---- Edges, which are of no use while their route is being replaced, and tiles

bool NavigationService::GetEdges(int32_t routeId, int32_t firstSegment, int32_t lastSegment) {
  if (m_session.requests().isOpen(OpenRequest::Reroute)) {
    debug("GetEdges() ignore request as in rerouting");
    return false;
  }
  if (m_requestingEdges.exchange(true)) {
    debug("GetEdges() ignore request as in requesting");
    return false;
  }
  broadcast(Internal::GetEdges()
                .setRouteId(std::to_string(routeId))
                .setStartSegmentIndex(firstSegment)
                .setEndSegmentIndex(lastSegment)
                .setNavSessionId(m_navAgent->GetNavSessionId()));
  debug("Send Internal::GetEdges route = ", routeId, " segmentBegin = ", firstSegment,
        " segementEnd = ", lastSegment);
  return true;
}

void NavigationService::handle(const Internal::GetEdgesResponse& answer) {
  debug("Receive Internal::GetEdgesResponse begin");
  if (answer.getStatus() != 0 || !m_session.wantsRoutes())
    m_requestingEdges = false;
  else
    HandOver([this, answer] { AppendEdgesTask(answer); });
  debug("Receive Internal::GetEdgesResponse end");
}

void NavigationService::AppendEdgesTask(const Internal::GetEdgesResponse& answer) {
  if (m_session.requests().isOpen(OpenRequest::Reroute)) {
    debug("handle() ignore response as in rerouting");
  } else {
    debug("AppendEdgesTask begin");
    m_navAgent->AppendEdges(listOf(answer.allEdges()), routeIdOfName(answer.getRouteId()),
                            answer.getStartSegmentIndex(), answer.getEndSegmentIndex());
    debug("AppendEdgesTask end");
  }
  m_requestingEdges = false;
}

bool NavigationService::GetTiles(const int64_t* keys, int count) {
  return keys && count > 0 && m_tiles.request({keys, static_cast<size_t>(count)});
}

void NavigationService::handle(const Internal::MapTileResponse& answer) {
  for (const Internal::TileData& data : m_tiles.accept(answer))
    m_navAgent->AddTile(Internal::tileKey(data.tileId, answer.zoom), *data.tile, data.dataSet);
}

}  // namespace Qz::Navigation
