// How the service asks the data layer for plans and routes.

#include "navigation/NavigationService.h"
#include "navigation/session/EventFields.h"
#include "navigation/session/ServiceLog.h"
#include "navigation/traffic/FollowedRoute.h"
#include "navigation/traffic/TrafficSummary.h"

namespace Qz::Navigation {
namespace {

using ServiceLog::debug;

constexpr auto originUnknown = Public::NAVIGATION_ERROR_CODE_ORIGIN_UNKNOWN;

NavLocation fixOf(const Public::Position& position) {
  NavLocation fix;
  fix.FromLocation(position);
  return fix;
}

std::string describePositions(const Public::NavigationParameters& parameters) {
  std::string text = " recentPositions:";
  for (const Public::Position& position : parameters.allRecentPositions()) {
    const NavLocation fix = fixOf(position);
    text += ServiceLog::text(fix.m_time, ",", fix.m_latitude, ",", fix.m_longitude, ",",
                             fix.m_heading, ",", fix.m_accuracy, "; ");
  }
  return text + "; ";
}

template <typename Question>
void addLocations(Question& question, const std::vector<NavLocation>& fixes) {
  for (const NavLocation& fix : fixes) {
    Public::VehiclePosition position = question.addLocations();
    FakeGpsErrorSize(fix).ToLocation(position);
  }
}

template <typename Question>
Question avoiding(const std::vector<std::string>& edgeIds) {
  Question question;
  for (const std::string& id : edgeIds) question.appendAvoidEdgeIds(id);
  return question;
}

}  // namespace

// ---- What the requests share

bool NavigationService::IsStaticRoute() const {
  return (m_useStaticRoute && m_sessionState != SessionRouteReady) ||
         trip_.get().getIsStaticNavigation();
}

bool NavigationService::accept(OpenRequest& request, const char* name) {
  if (requests_.open(request)) return true;
  ServiceLog::error("Previous request not finished for ", name);
  return false;
}

template <typename Question, typename Request>
Question NavigationService::openSession(const Request& request, const OpenRequest& open,
                                        SessionState state) {
  const Public::NavigationParameters parameters = request.getNav();
  trip_.set(parameters);
  if (!hasRoute_) drivenTrip_.set(parameters);
  UpdateSettingsFromNavParam(parameters);
  m_sessionActive = true;
  m_sessionState = state;
  m_useStaticRoute = false;
  m_navSessionId = NavSessionIds::none;

  const float heading = fixOf(parameters.getRecentPositions(0)).m_heading;
  Question question;
  question.setNav(parameters)
      .setLastKnownHeading(heading != -1 ? Messages::cutToInt(heading)
                                         : m_locationProvider.GetLastKnownHeading())
      .setNavSessionId(m_navSessionId)
      .setRequestId(open.id);
  return question;
}

template <typename Question>
bool NavigationService::addFixes(Question& question,
                                 const std::vector<Public::Position>& positions) {
  std::vector<NavLocation> fixes;
  for (const Public::Position& position : positions) fixes.push_back(fixOf(position));
  if (fixes.empty()) fixes = m_locationProvider.GetRecentLocations(NavLocationProvider::keptFixes);
  addLocations(question, fixes);
  return !fixes.empty();
}

template <typename Question>
bool NavigationService::addVehicle(Question& question) {
  const TrafficAnchor at = FollowedRoute(*m_navAgent).position();
  at.writeTo(question);
  question.setPointIndex(at.point)
      .setOffset(at.offset)
      .setLastKnownHeading(m_locationProvider.GetLastKnownHeading())
      .setRouteStyle(drivenTrip_.get().getComputationMode());
  return addFixes(question);
}

void NavigationService::reportGettingRoute(const TripParameters& trip) {
  NavAgentStatus status;
  auto& event = status.navigationStatus.emplace();
  event.setStatus(Public::NAVIGATION_ROUTE_STATUS_CODE_GETTING_ROUTE);
  if (Public::PointOfInterest place; trip.GetDestination(place)) event.setDestination(place);
  UpdateNavigationStatus(std::move(status));
}

// ---- Plan and start

void NavigationService::handle(const Public::RoutePlanRequest& request) {
  OpenRequest open{OpenRequest::RoutePlan, request.getRequestId()};
  const Public::NavigationParameters parameters = request.getNav();
  debug("Receive Client::RoutePlanRequest requestId=", open.id,
        " isStatic=", parameters.getIsStaticNavigation(), describePositions(parameters));
  if (!accept(open, "Client::RoutePlanRequest")) return;

  auto plan = openSession<Internal::GetRoutePlan>(request, open, SessionPlanningRoute);
  if (!IsStaticRoute()) {
    if (!addFixes(plan, listOf(parameters.allRecentPositions()))) return fail(open, originUnknown);
    if (parameters.waypointsCount() == 0) return fail(open, Public::NAVIGATION_ERROR_CODE_FAILED);
  }
  debug("Send Internal::GetRoutePlan",
        ServiceLog::textIf(plan.locationsCount() > 0, " location: ",
                           ServiceLog::coordinates(plan.getLocations(0).getMatchedLocation())),
        " heading: ", plan.getLastKnownHeading());
  broadcast(plan);
}

void NavigationService::handle(const Public::StartNavigationRequest& request) {
  OpenRequest open{OpenRequest::StartNavigation, request.getRequestId()};
  const Public::NavigationParameters parameters = request.getNav();
  debug("Receive Client::StartNavigationRequest requestId=", open.id,
        " isStatic=", parameters.getIsStaticNavigation(),
        " routestyle=", parameters.getComputationMode(), describePositions(parameters));
  if (!accept(open, "Client::StartNavigationRequest")) return;

  auto start = openSession<Internal::StartNavigation>(request, open, SessionStartingNavigation);
  reportGettingRoute(trip_);
  if (!IsStaticRoute() && !addFixes(start, listOf(parameters.allRecentPositions())))
    return fail(open, originUnknown);
  broadcast(start);
  debug("Send Internal::StartNavigation");
}

// ---- A route of the plan

Internal::NavigateUsingRoute NavigationService::usingRouteRequest(
    const std::string& routeName, int32_t id, const Public::NavigationParameters& parameters) {
  m_sessionState = SessionRequestingRoute;
  reportGettingRoute(trip_);
  Internal::NavigateUsingRoute question;
  question.setPathId(routeName)
      .setRequestId(id)
      .setNavSessionId(m_navSessionId)
      .setAcceptNewRoute(false)
      .setNav(parameters);
  return question;
}

void NavigationService::handle(const Public::NavigateUsingRouteRequest& request) {
  OpenRequest open{OpenRequest::UsingRoute, request.getRequestId()};
  debug("Receive Client::NavigateUsingRouteRequest requestId=", open.id);
  if (!accept(open, "Client::NavigateUsingRouteRequest")) return;
  m_useStaticRoute = false;

  const std::string& name = request.getRouteName();
  if (isDriving_ && FollowedRoute(*m_navAgent).id() == routeIdOfName(name)) {
    requests_.close({open.kind});
    return confirmUsingRoute(name, open.hostId);
  }
  auto question = usingRouteRequest(name, open.id, trip_.get());
  question.setAcceptNewRoute(request.getAcceptNewRoute());
  const bool isStatic = IsStaticRoute();
  if (!isStatic && !addFixes(question, listOf(request.allRecentPositions())))
    return fail(open, originUnknown);
  broadcast(question);
  debug("Send Internal::NavigateUsingRoute", isStatic ? " for static navigation" : "");
}

void NavigationService::handle(const Public::RouteSummaryRequest& request) {
  debug("Receive Client::RouteSummaryRequest");
  std::optional<int32_t> routeId;
  if (request.hasRouteName()) {
    const std::string& name = request.getRouteName();
    if (m_navAgent->IsRouteRetreived(routeIdOfName(name))) {
      routeId = routeIdOfName(name);
    } else if (isDriving_) {  // the follower would leave its route for that one
      broadcast(Public::RouteSummaryError().setError(Public::NavigationErrorCode_3));
      return debug("Send Client::RouteSummaryError as another route is driven");
    } else if (m_useStaticRoute || m_sessionState == SessionRouteReady) {
      return fetchForSummary(name);
    }
  }
  Public::RouteSummary summary;
  const bool isComplete = m_navAgent->GetRouteSummary(summary, routeId);
  UpdateRouteSummary(summary, isComplete);
}

// As a static route from where the vehicle is. The follower sends the summary when it has it.
void NavigationService::fetchForSummary(const std::string& routeName) {
  m_useStaticRoute = true;
  OpenRequest open{OpenRequest::Summary};
  requests_.open(open);
  const Public::NavigationParameters planned = trip_.get();
  Public::NavigationParameters parameters;
  parameters.copyFrom(planned);
  parameters.setIsStaticNavigation(true).clearWaypoints();
  parameters.addWaypoints().setLocation(vehicleLocation());
  for (const Public::PointOfInterest& place : planned.allWaypoints())
    parameters.appendWaypoints(place);
  broadcast(usingRouteRequest(routeName, open.id, parameters));
  debug("Send Internal::NavigateUsingRoute for static navigation");
}

// ---- Another route on the way

bool NavigationService::RequestRerouting(const std::vector<NavLocation>& fixes,
                                         const Internal::Route& route, bool onboardRoute,
                                         bool completeRoute) {
  reportGettingRoute(drivenTrip_);
  const int32_t routeId = routeIdOfName(route.getRouteId());
  Internal::Reroute reroute;
  reroute.setRouteId(std::to_string(routeId))
      .setNav(drivenTrip_.get())
      .setHeading(static_cast<float>(m_locationProvider.GetLastKnownHeading()))
      .setCurrentRoute(route)
      .setDataSource(onboardRoute ? Public::DataSource_Onboard : Public::DataSource_Offboard)
      .setCompleteRoute(completeRoute)
      .setNavSessionId(m_navAgent->GetNavSessionId());
  addLocations(reroute, fixes);
  m_reroutedRouteId = routeId;
  OpenRequest open{OpenRequest::Reroute};
  requests_.open(open);  // the follower may ask again before the answer
  broadcast(reroute);
  debug("Send Internal::Reroute");
  return true;
}

void NavigationService::handle(const Public::AvoidIncidentAheadRequest& request) {
  OpenRequest open{OpenRequest::AvoidIncident, request.getRequestId()};
  debug("Receive Events::AvoidIncidentAheadRequest requestId=", open.id);
  if (!accept(open, "Events::AvoidIncidentAheadRequest")) return;
  Internal::AvoidIncidentAhead question;
  if (!addVehicle(question))
    return fail(open, Public::NAVIGATION_ERROR_CODE_FAILED, {}, " due to no GPS.");
  broadcast(question.setRequestId(open.id));
  debug("Send Internal::AvoidIncidentAhead id = ", open.id);
}

template <typename Question>
void NavigationService::requestDynamic(Question question, const char* name) {
  if (!addVehicle(question)) {
    broadcast(Public::CheckForBetterRouteError().setError(Public::NAVIGATION_ERROR_CODE_FAILED));
    return debug("Send Client::CheckForBetterRouteError due to no GPS.");
  }
  debug("Send ", name, " request");
  broadcast(question.setReqId(m_betterRouteReqId));
}

template <typename Question>
void NavigationService::requestStatic(Question question, const char* name) {
  Public::PointOfInterest origin;
  if (!drivenTrip_.GetOrigin(origin)) {
    Public::RouteSummary summary;
    m_navAgent->GetRouteSummary(summary);
    origin = summary.getWaypoints(0);
  }
  debug("Send ", name, " request");
  broadcast(question.setRouteStyle(drivenTrip_.get().getComputationMode())
                .setOrig(origin)
                .setNavSessionId(m_navAgent->GetNavSessionId())
                .setReqId(m_betterRouteReqId));
}

void NavigationService::handle(const Public::CheckForBetterRouteRequest& request) {
  ++m_betterRouteReqId;
  const bool isStatic = !isDriving_ && IsStaticRoute();
  if (request.segmentsToAvoidCount() == 0) {
    if (isStatic) return requestStatic(Internal::StaticMinimizeDelay(), "StaticMinimizeDelay");
    return requestDynamic(Internal::DynamicMinimizeDelay(), "DynamicMinimizeDelay");
  }
  const std::vector<std::string> edgeIds = trafficSummary_->edgeIdsOf(request);
  if (isStatic)
    requestStatic(avoiding<Internal::StaticAvoidSegment>(edgeIds), "StaticAvoidSegment");
  else
    requestDynamic(avoiding<Internal::DynamicAvoidSegment>(edgeIds), "DynamicAvoidSegment");
}

}  // namespace Qz::Navigation
