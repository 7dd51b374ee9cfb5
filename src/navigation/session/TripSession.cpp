#include "navigation/session/TripSession.h"

#include <algorithm>
#include <utility>

#include "navigation/session/NavSessionIds.h"

namespace Qz::Navigation {

using DerUvo::Events::NavigationParameters;

namespace {

// What a request makes of the state while it is open, and what is left when it brings nothing.
struct Course {
  TripSession::SessionState whileOpen, afterwards;
};

std::optional<Course> courseOf(OpenRequest::Kind kind) {
  switch (kind) {
    case OpenRequest::RoutePlan:
      return Course{TripSession::SessionPlanningRoute, TripSession::SessionIdle};
    case OpenRequest::StartNavigation:
      return Course{TripSession::SessionStartingNavigation, TripSession::SessionIdle};
    case OpenRequest::UsingRoute:
    case OpenRequest::Summary:
      return Course{TripSession::SessionRequestingRoute, TripSession::SessionRouteReady};
    default:
      return std::nullopt;
  }
}

bool continuesTrip(OpenRequest::Kind kind) { return !courseOf(kind); }

bool lists(const Trip& trip, const std::string& routeName) {
  return std::ranges::count(trip.routes, routeName) > 0;
}

}  // namespace

// ---- The host asks

bool TripSession::open(OpenRequest& request) {
  if (!m_requests.open(request)) return false;
  m_sessionState = courseOf(request.kind)->whileOpen;
  return true;
}

bool TripSession::begin(OpenRequest& request, const NavigationParameters& trip) {
  request.trip = {.navSessionId = NavSessionIds::none};
  request.trip.parameters.copyFrom(trip);
  if (!open(request)) return false;
  m_navSessionId = NavSessionIds::none;
  if (m_route == Route::None) setFollowed(request.trip);
  m_sessionActive = true;
  return true;
}

bool TripSession::choose(OpenRequest& request, const std::string& routeName, bool isHeld) {
  request.trip = tripOf(routeName, isHeld);
  return open(request);
}

bool TripSession::isOfOtherPlan(const std::string& routeName) const {
  return lists(m_planned, routeName) && m_planned.plan != m_followed.plan;
}

void TripSession::look(OpenRequest& request, const std::string& routeName) {
  request.trip = tripOf(routeName, false);
  open(request);
}

Trip TripSession::tripOf(const std::string& routeName, bool isHeld) const {
  if (lists(m_planned, routeName)) return m_planned;
  if (m_route != Route::None && (isHeld || lists(m_followed, routeName))) return m_followed;
  if (lists(m_formerPlan, routeName)) return m_formerPlan;
  return {m_followed.parameters, m_navSessionId};
}

void TripSession::setFollowed(const Trip& trip) {
  m_followed = trip;
  m_followedTrip.Set(trip.parameters);
}

// ---- The data layer answers

void TripSession::planned(const OpenRequest& request, const std::vector<std::string>& routeNames) {
  m_sessionState = SessionRouteReady;
  m_formerPlan = std::exchange(m_planned, request.trip);
  m_planned.routes = routeNames;
  m_planned.plan = request.number;
}

void TripSession::offered(const std::vector<std::string>& routeNames) {
  for (const std::string& name : routeNames) {
    std::erase(m_planned.routes, name);
    if (!lists(m_followed, name)) m_followed.routes.push_back(name);
  }
}

TripSession::Followed TripSession::follow(const OpenRequest& request,
                                          const std::vector<std::string>& routeNames) {
  using enum OpenRequest::Kind;
  const bool isForSummary = request.kind == Summary;
  if (!continuesTrip(request.kind)) setFollowed(request.trip);
  for (const std::string& name : routeNames)
    if (!lists(request.trip, name)) std::erase(m_planned.routes, name);
  Followed result{.isStatic = isForSummary || m_followedTrip.Get().getIsStaticNavigation(),
                  .isNewTrip = !isForSummary && !continuesTrip(request.kind)};
  // What was asked for on the way before must not take the place of this route.
  if (!isForSummary) {
    if (request.kind != Reroute) m_requests.abandon({Reroute});
    result.outdated = m_requests.abandon({Summary, AvoidIncident});
  }
  if (result.isNewTrip)
    for (const OpenRequest& earlier :
         m_requests.abandon({StartNavigation, UsingRoute}, request.number))
      result.outdated.push_back(earlier);
  m_sessionState = SessionNavigating;
  m_route = result.isStatic ? Route::LookedAt : Route::Driven;
  return result;
}

void TripSession::fail(const OpenRequest& request) {
  m_requests.close({request.kind}, request.id);
  if (const auto course = courseOf(request.kind)) comeToRest(course->afterwards);
}

// ---- It ends

void TripSession::comeToRest(SessionState state) {
  m_sessionState = hasPlan() ? SessionRouteReady : state;
}

std::vector<OpenRequest> TripSession::cancel(OpenRequest::Kind kind) {
  std::vector<OpenRequest> cancelled = m_requests.abandon({kind});
  const auto course = courseOf(kind);
  if (course && m_sessionState == course->whileOpen) comeToRest(course->afterwards);
  // The session ends with the request that opened it, unless something else needs it.
  const bool opensSession = kind == OpenRequest::RoutePlan || kind == OpenRequest::StartNavigation;
  if (opensSession && !cancelled.empty())
    m_sessionActive = m_route != Route::None || hasPlan() || !m_requests.isEmpty();
  return cancelled;
}

std::vector<OpenRequest> TripSession::endDrive() {
  m_route = Route::None;
  if (m_sessionState == SessionNavigating) comeToRest(SessionIdle);
  m_requests.abandon({OpenRequest::Reroute});
  return m_requests.abandon({OpenRequest::AvoidIncident});
}

std::vector<OpenRequest> TripSession::stop() {
  m_requests.abandon({OpenRequest::Reroute});
  std::vector<OpenRequest> unanswered = m_requests.abandon(
      {OpenRequest::RoutePlan, OpenRequest::StartNavigation, OpenRequest::UsingRoute,
       OpenRequest::AvoidIncident, OpenRequest::Summary});
  m_planned = m_formerPlan = {};
  setFollowed({});
  m_sessionState = SessionIdle;
  m_route = Route::None;
  return unanswered;
}

bool TripSession::isStaticRoute() const {
  return m_route == Route::LookedAt || m_followed.parameters.getIsStaticNavigation();
}

}  // namespace Qz::Navigation
