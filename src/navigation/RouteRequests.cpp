// How the service asks the data layer for plans and routes.

#include "navigation/NavigationService.h"
#include "navigation/session/EventFields.h"
#include "navigation/session/ServiceLog.h"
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

bool NavigationService::accept(const OpenRequest& request, const char* name) {
  if (requests_.open(request)) return true;
  ServiceLog::error("Previous request not finished for ", name);
  return false;
}

template <typename Question, typename Request>
Question NavigationService::openSession(const Request& request, SessionState state) {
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
      .setRequestId(request.getRequestId());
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

void NavigationService::reportGettingRoute() {
  NavAgentStatus status;
  status.navigationStatus.emplace().setStatus(Public::NAVIGATION_ROUTE_STATUS_CODE_GETTING_ROUTE);
  UpdateNavigationStatus(std::move(status));
}

// ---- Plan and start

void NavigationService::handle(const Public::RoutePlanRequest& request) {
  const OpenRequest open{OpenRequest::RoutePlan, request.getRequestId()};
  const Public::NavigationParameters parameters = request.getNav();
  debug("Receive Client::RoutePlanRequest requestId=", open.id,
        " isStatic=", parameters.getIsStaticNavigation(), describePositions(parameters));
  if (!accept(open, "Client::RoutePlanRequest")) return;

  auto plan = openSession<Internal::GetRoutePlan>(request, SessionPlanningRoute);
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
  const OpenRequest open{OpenRequest::StartNavigation, request.getRequestId()};
  const Public::NavigationParameters parameters = request.getNav();
  debug("Receive Client::StartNavigationRequest requestId=", open.id,
        " isStatic=", parameters.getIsStaticNavigation(),
        " routestyle=", parameters.getComputationMode(), describePositions(parameters));
  if (!accept(open, "Client::StartNavigationRequest")) return;

  auto start = openSession<Internal::StartNavigation>(request, SessionStartingNavigation);
  reportGettingRoute();
  if (!IsStaticRoute() && !addFixes(start, listOf(parameters.allRecentPositions())))
    return fail(open, originUnknown);
  broadcast(start);
  debug("Send Internal::StartNavigation");
}

// ---- A route of the plan

Internal::NavigateUsingRoute NavigationService::usingRouteRequest(
    const std::string& routeName, int32_t id, const Public::NavigationParameters& parameters) {
  m_sessionState = SessionRequestingRoute;
  reportGettingRoute();
  Internal::NavigateUsingRoute question;
  question.setPathId(routeName)
      .setRequestId(id)
      .setNavSessionId(m_navSessionId)
      .setAcceptNewRoute(false)
      .setNav(parameters);
  return question;
}

void NavigationService::handle(const Public::NavigateUsingRouteRequest& request) {
  const OpenRequest open{OpenRequest::UsingRoute, request.getRequestId()};
  debug("Receive Client::NavigateUsingRouteRequest requestId=", open.id);
  if (!accept(open, "Client::NavigateUsingRouteRequest")) return;
  m_useStaticRoute = false;

  const std::string& name = request.getRouteName();
  if (m_navAgent->IsRouteRetreived(routeIdOfName(name)) &&
      m_navAgent->GetNavigationMode() != NavigationMode::StaticRoute) {
    requests_.close({open.kind});
    return confirmUsingRoute(name, open.id);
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
  if (request.hasRouteName() && (m_useStaticRoute || m_sessionState == SessionRouteReady) &&
      !m_navAgent->IsRouteRetreived(routeIdOfName(request.getRouteName())))
    return fetchForSummary(request.getRouteName());
  Public::RouteSummary summary;
  const bool isComplete = m_navAgent->GetRouteSummary(summary);
  UpdateRouteSummary(summary, isComplete);
}

// As a static route from where the vehicle is. The follower sends the summary when it has it.
void NavigationService::fetchForSummary(const std::string& routeName) {
  m_useStaticRoute = true;
  requests_.open({OpenRequest::Summary});
  const Public::NavigationParameters planned = trip_.get();
  Public::NavigationParameters parameters;
  parameters.copyFrom(planned);
  parameters.setIsStaticNavigation(true).clearWaypoints();
  parameters.addWaypoints().setLocation(vehicleLocation());
  for (const Public::PointOfInterest& place : planned.allWaypoints())
    parameters.appendWaypoints(place);
  broadcast(usingRouteRequest(routeName, 0, parameters));
  debug("Send Internal::NavigateUsingRoute for static navigation");
}

// ---- Another route on the way

bool NavigationService::RequestRerouting(const std::vector<NavLocation>& fixes,
                                         const Internal::Route& route, bool onboardRoute,
                                         bool completeRoute) {
  reportGettingRoute();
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
  requests_.open({OpenRequest::Reroute});  // the follower may ask again before the answer
  broadcast(reroute);
  debug("Send Internal::Reroute");
  return true;
}

void NavigationService::handle(const Public::AvoidIncidentAheadRequest& request) {
  const OpenRequest open{OpenRequest::AvoidIncident, request.getRequestId()};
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
  const bool isStatic = IsStaticRoute();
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
