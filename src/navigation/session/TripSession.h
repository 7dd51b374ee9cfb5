#pragma once

#include <optional>
#include <string>
#include <vector>

#include "navigation/session/OpenRequests.h"
#include "navigation/session/TripParameters.h"

namespace Qz::Navigation {

// Where the host's trip stands: what was asked for, what is planned and what is followed. The host
// may ask for anything at any time; the state tells what came last, and decides nothing.
//
//   request              while it is open           with success       after a failure or a cancel
//   RoutePlan            SessionPlanningRoute       SessionRouteReady  SessionIdle
//   StartNavigation      SessionStartingNavigation  SessionNavigating  SessionIdle
//   UsingRoute, Summary  SessionRequestingRoute     SessionNavigating  SessionRouteReady
//
// As long as the host can choose among the routes of an earlier plan, SessionRouteReady stands in
// the place of SessionIdle.
//
// AvoidIncident and Reroute continue a trip: they change the state only when their route comes. A
// cancel changes it only where it still is the one of the cancelled request. A stop leads back to
// SessionIdle.
//
// For the bus thread only, but for `requests` and `followedTrip`.
class TripSession {
 public:
  enum SessionState {
    SessionIdle,
    SessionPlanningRoute,
    SessionRouteReady,
    SessionRequestingRoute,
    SessionNavigating,
    SessionStartingNavigation,
  };

  struct Followed {
    bool isStatic = false;                   // the route is to be looked at, not driven
    bool isNewTrip = false;                  // which the host drives from now on
    std::vector<OpenRequest> outdated = {};  // what must not take its place any more
  };

  // ---- The host asks. Each opens the request and gives it its trip; false, and without effect,
  // while one of its kind is open.

  // A plan, or a start without one.
  bool begin(OpenRequest& request, const DerUvo::Events::NavigationParameters& trip);
  // A route to drive, of the trip that lists it, or of the followed one when the follower holds it.
  bool choose(OpenRequest& request, const std::string& routeName, bool isHeld);
  // Whether the name means a planned route, and none of the followed trip: a server may count the
  // routes of each plan from 1.
  bool isOfOtherPlan(const std::string& routeName) const;
  // A route of a plan that is only to be looked at.
  void look(OpenRequest& request, const std::string& routeName);

  // ---- The data layer answers.
  void planned(const OpenRequest& request, const std::vector<std::string>& routeNames);
  // Better routes for the followed trip.
  void offered(const std::vector<std::string>& routeNames);
  // The answer to a request for a route. From now on its names mean these routes.
  Followed follow(const OpenRequest& request, const std::vector<std::string>& routeNames);
  void fail(const OpenRequest& request);

  // ---- It ends.
  std::vector<OpenRequest> cancel(OpenRequest::Kind kind);
  // From here on no route is wanted, until the next plan or start.
  void refuseRoutes() { m_sessionActive = false; }
  // The drive ends by itself. Gives the requests that ended with it; what is planned stays.
  std::vector<OpenRequest> endDrive();
  // Forgets all but the server's session. Gives the host's requests that were open.
  std::vector<OpenRequest> stop();

  // ---- The server's session: the last one that it has named, for the last plan or for the
  // followed trip.
  const std::string& navSessionId() const { return m_navSessionId; }
  void setPlansNavSessionId(const std::string& id) { m_navSessionId = m_planned.navSessionId = id; }
  void setFollowedNavSessionId(const std::string& id) {
    m_navSessionId = m_followed.navSessionId = id;
  }

  SessionState state() const { return m_sessionState; }
  bool wantsRoutes() const { return m_sessionActive; }
  bool isDriving() const { return m_route == Route::Driven; }
  // Whether the route is to be looked at, not driven.
  bool isStaticRoute() const;
  // Whether the host can choose among planned routes.
  bool hasPlan() const { return !m_planned.routes.empty(); }

  OpenRequests& requests() { return m_requests; }
  // While there is none, the last that was asked for or followed.
  const TripParameters& followedTrip() const { return m_followedTrip; }

 private:
  enum class Route { None, LookedAt, Driven };

  bool open(OpenRequest& request);
  Trip tripOf(const std::string& routeName, bool isHeld) const;
  void setFollowed(const Trip& trip);
  void comeToRest(SessionState state);

  OpenRequests m_requests;
  TripParameters m_followedTrip;  // the parameters of m_followed, for any thread

  Trip m_planned;     // the last plan that has brought routes
  Trip m_formerPlan;  // the host may choose from it before it has heard of the last
  Trip m_followed;    // with all routes of its plan, and the better ones
  std::string m_navSessionId;

  SessionState m_sessionState = SessionIdle;
  bool m_sessionActive = false;  // routes are wanted
  Route m_route = Route::None;   // the one that has come for m_followed
};

}  // namespace Qz::Navigation
