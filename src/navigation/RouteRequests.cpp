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

bool NavigationService::Accept(bool isOpen, const char* name) {
  if (isOpen) return true;
  ServiceLog::error("Previous request not finished for ", name);
  return false;
}

template <typename Question>
Question NavigationService::BeginTrip(const OpenRequest& open) {
  const Public::NavigationParameters& parameters = open.trip.parameters;
  if (!m_session.isDriving()) UpdateSettingsFromNavParam(parameters);  // else when it is followed
  const float heading = fixOf(parameters.getRecentPositions(0)).m_heading;
  Question question;
  question.setNav(parameters)
      .setLastKnownHeading(heading != -1 ? Messages::cutToInt(heading)
                                         : m_locationProvider.GetLastKnownHeading())
      .setNavSessionId(open.trip.navSessionId)
      .setRequestId(open.id);
  return question;
}

template <typename Question>
bool NavigationService::AddFixes(Question& question,
                                 const std::vector<Public::Position>& positions) {
  std::vector<NavLocation> fixes;
  for (const Public::Position& position : positions) fixes.push_back(fixOf(position));
  if (fixes.empty()) fixes = m_locationProvider.GetRecentLocations(NavLocationProvider::keptFixes);
  addLocations(question, fixes);
  return !fixes.empty();
}

template <typename Question>
bool NavigationService::AddVehicle(Question& question) {
  const TrafficAnchor at = FollowedRoute(*m_navAgent).Position();
  at.writeTo(question);
  question.setPointIndex(at.point)
      .setOffset(at.offset)
      .setLastKnownHeading(m_locationProvider.GetLastKnownHeading())
      .setRouteStyle(m_session.followedTrip().Get().getComputationMode());
  return AddFixes(question);
}

void NavigationService::ReportGettingRoute(const Public::NavigationParameters& trip) {
  NavAgentStatus status;
  auto& event = status.navigationStatus.emplace();
  event.setStatus(Public::NAVIGATION_ROUTE_STATUS_CODE_GETTING_ROUTE);
  if (trip.waypointsCount() > 0) event.setDestination(destinationOf(trip));
  UpdateNavigationStatus(std::move(status));
}

// ---- Plan and start

void NavigationService::handle(const Public::RoutePlanRequest& request) {
  OpenRequest open{OpenRequest::RoutePlan, request.getRequestId()};
  const Public::NavigationParameters parameters = request.getNav();
  debug("Receive Client::RoutePlanRequest requestId=", open.id,
        " isStatic=", parameters.getIsStaticNavigation(), describePositions(parameters));
  if (!Accept(m_session.begin(open, parameters), "Client::RoutePlanRequest")) return;

  auto plan = BeginTrip<Internal::GetRoutePlan>(open);
  if (!parameters.getIsStaticNavigation()) {
    if (!AddFixes(plan, listOf(parameters.allRecentPositions()))) return Fail(open, originUnknown);
    if (parameters.waypointsCount() == 0) return Fail(open, Public::NAVIGATION_ERROR_CODE_FAILED);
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
  if (!Accept(m_session.begin(open, parameters), "Client::StartNavigationRequest")) return;

  auto start = BeginTrip<Internal::StartNavigation>(open);
  ReportGettingRoute(open.trip.parameters);
  if (!parameters.getIsStaticNavigation() &&
      !AddFixes(start, listOf(parameters.allRecentPositions())))
    return Fail(open, originUnknown);
  broadcast(start);
  debug("Send Internal::StartNavigation");
}

// ---- A route of the plan

Internal::NavigateUsingRoute NavigationService::UsingRouteRequest(const std::string& routeName,
                                                                  const OpenRequest& open) {
  ReportGettingRoute(open.trip.parameters);
  Internal::NavigateUsingRoute question;
  question.setPathId(routeName)
      .setRequestId(open.id)
      .setNavSessionId(open.trip.navSessionId)
      .setAcceptNewRoute(false)
      .setNav(open.trip.parameters);
  return question;
}

void NavigationService::handle(const Public::NavigateUsingRouteRequest& request) {
  OpenRequest open{OpenRequest::UsingRoute, request.getRequestId()};
  debug("Receive Client::NavigateUsingRouteRequest requestId=", open.id);
  const std::string& name = request.getRouteName();
  const int32_t routeId = routeIdOfName(name);
  if (m_session.isDriving() && FollowedRoute(*m_navAgent).Id() == routeId &&
      !m_session.requests().isOpen(open.kind) && !m_session.isOfOtherPlan(name)) {
    Drop(m_session.cancel(OpenRequest::StartNavigation));  // it would lead elsewhere
    return ConfirmUsingRoute(name, open.hostId);
  }
  if (!Accept(m_session.choose(open, name, m_navAgent->IsRouteRetreived(routeId)),
              "Client::NavigateUsingRouteRequest"))
    return;

  auto question = UsingRouteRequest(name, open);
  question.setAcceptNewRoute(request.getAcceptNewRoute());
  const bool isStatic = open.trip.parameters.getIsStaticNavigation();
  if (!isStatic && !AddFixes(question, listOf(request.allRecentPositions())))
    return Fail(open, originUnknown);
  broadcast(question);
  debug("Send Internal::NavigateUsingRoute", isStatic ? " for static navigation" : "");
}

void NavigationService::handle(const Public::RouteSummaryRequest& request) {
  debug("Receive Client::RouteSummaryRequest");
  std::optional<int32_t> routeId;
  if (request.hasRouteName()) {
    const std::string& name = request.getRouteName();
    // On the way only the followed routes have one, also when a newer plan has their names.
    if (m_navAgent->IsRouteRetreived(routeIdOfName(name)) &&
        (m_session.isDriving() || !m_session.isOfOtherPlan(name))) {
      routeId = routeIdOfName(name);
    } else if (m_session.isDriving()) {  // the follower would leave its route for that one
      broadcast(Public::RouteSummaryError().setError(Public::NavigationErrorCode_3));
      return debug("Send Client::RouteSummaryError as another route is driven");
    } else if (m_session.hasPlan()) {
      return FetchForSummary(name);
    }
  }
  Public::RouteSummary summary;
  const bool isComplete = m_navAgent->GetRouteSummary(summary, routeId);
  UpdateRouteSummary(summary, isComplete);
}

// As a static route from where the vehicle is. The follower sends the summary when it has it.
void NavigationService::FetchForSummary(const std::string& routeName) {
  OpenRequest open{OpenRequest::Summary};
  m_session.look(open, routeName);
  const Public::NavigationParameters& planned = open.trip.parameters;
  Public::NavigationParameters parameters;
  parameters.copyFrom(planned);
  parameters.setIsStaticNavigation(true).clearWaypoints();
  parameters.addWaypoints().setLocation(VehicleLocation());
  for (const Public::PointOfInterest& place : planned.allWaypoints())
    parameters.appendWaypoints(place);
  broadcast(UsingRouteRequest(routeName, open).setNav(parameters));
  debug("Send Internal::NavigateUsingRoute for static navigation");
}

// ---- Another route on the way

bool NavigationService::RequestRerouting(const std::vector<NavLocation>& fixes,
                                         const Internal::Route& route, bool onboardRoute,
                                         bool completeRoute) {
  const Public::NavigationParameters trip = m_session.followedTrip().Get();
  ReportGettingRoute(trip);
  const int32_t routeId = routeIdOfName(route.getRouteId());
  Internal::Reroute reroute;
  reroute.setRouteId(std::to_string(routeId))
      .setNav(trip)
      .setHeading(static_cast<float>(m_locationProvider.GetLastKnownHeading()))
      .setCurrentRoute(route)
      .setDataSource(onboardRoute ? Public::DataSource_Onboard : Public::DataSource_Offboard)
      .setCompleteRoute(completeRoute)
      .setNavSessionId(m_navAgent->GetNavSessionId());
  addLocations(reroute, fixes);
  m_reroutedRouteId = routeId;
  OpenRequest open{OpenRequest::Reroute};
  m_session.requests().open(open);  // the follower may ask again before the answer
  broadcast(reroute);
  debug("Send Internal::Reroute");
  return true;
}

void NavigationService::handle(const Public::AvoidIncidentAheadRequest& request) {
  OpenRequest open{OpenRequest::AvoidIncident, request.getRequestId()};
  debug("Receive Events::AvoidIncidentAheadRequest requestId=", open.id);
  if (!Accept(m_session.requests().open(open), "Events::AvoidIncidentAheadRequest")) return;
  Internal::AvoidIncidentAhead question;
  if (!AddVehicle(question))
    return Fail(open, Public::NAVIGATION_ERROR_CODE_FAILED, {}, " due to no GPS.");
  broadcast(question.setRequestId(open.id));
  debug("Send Internal::AvoidIncidentAhead id = ", open.id);
}

template <typename Question>
void NavigationService::RequestDynamic(Question question, const char* name) {
  if (!AddVehicle(question)) {
    DropBetterRouteCheck();
    return debug("Send Client::CheckForBetterRouteError due to no GPS.");
  }
  debug("Send ", name, " request");
  broadcast(question.setReqId(*m_betterRouteCheck));
}

template <typename Question>
void NavigationService::RequestStatic(Question question, const char* name) {
  Public::PointOfInterest origin;
  if (!m_session.followedTrip().GetOrigin(origin)) {
    Public::RouteSummary summary;
    m_navAgent->GetRouteSummary(summary);
    origin = summary.getWaypoints(0);
  }
  debug("Send ", name, " request");
  broadcast(question.setRouteStyle(m_session.followedTrip().Get().getComputationMode())
                .setOrig(origin)
                .setNavSessionId(m_navAgent->GetNavSessionId())
                .setReqId(*m_betterRouteCheck));
}

void NavigationService::handle(const Public::CheckForBetterRouteRequest& request) {
  m_betterRouteCheck = OpenRequests::newId();
  const bool isStatic = m_session.isStaticRoute();
  if (request.segmentsToAvoidCount() == 0) {
    if (isStatic) return RequestStatic(Internal::StaticMinimizeDelay(), "StaticMinimizeDelay");
    return RequestDynamic(Internal::DynamicMinimizeDelay(), "DynamicMinimizeDelay");
  }
  const std::vector<std::string> edgeIds = m_trafficSummary->edgeIdsOf(request);
  if (isStatic)
    RequestStatic(avoiding<Internal::StaticAvoidSegment>(edgeIds), "StaticAvoidSegment");
  else
    RequestDynamic(avoiding<Internal::DynamicAvoidSegment>(edgeIds), "DynamicAvoidSegment");
}

}  // namespace Qz::Navigation
