#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "follower/NavAgentService.h"
#include "follower/route/Point.h"

namespace com::quilfex::proto {
class VectorMapTile;
}

namespace Qz::Events::Internal {
class RouteIndex;
}

namespace Qz::Navigation {

class NavEngineAdapter;

enum class NavigationMode : int32_t {
  Guidance = 0,     // the vehicle is led along the route
  StaticRoute = 1,  // the route is only held
  NoRoute = 2,
};

// The route follower. It keeps the routes of a session, feeds the positioning engine with them,
// with fixes and with tiles, and turns each of the engine's cycles into a status, prompts and
// requests for what is missing. A process has one at a time.
//
// After Init any thread may call it. It is neither made nor destroyed inside a bus handler. The
// order of its locks stands in FollowerState.h.
class NavAgent : public std::enable_shared_from_this<NavAgent> {
 public:
  // Without an adapter, Init makes the usual one, whose engine cycles once a second.
  static std::shared_ptr<NavAgent> CreateInstance(std::shared_ptr<NavEngineAdapter> adapter = {});
  ~NavAgent();

  // Once; starts the engine.
  void Init(NavAgentService& service, bool navLogEnabled);
  // Stops the engine and waits for the follower's running tasks, which may outlive the owner's
  // pointer: the service calls this before it dies, and nothing of the follower afterwards.
  void Release();

  // ---- Switches, all off at first. These are free of locks, and may be called before Init.
  void SetLaneAssistPreference(bool on);
  void SetBacklightPreference(DerUvo::Events::BackLightOption option);
  void SetEnableLaneAssist(bool on);
  void SetEnableJunctionView(bool on);
  void SetEnableDynamicGuidance(bool on);
  void SetEnableAudio(bool on);
  void SetEnableAutoReroute(bool on);
  void SetEnableSimulation(bool on);
  void SetIsPedestrian(bool on);
  void SetEnablePredictor(bool on);
  NavigationMode GetNavigationMode() const;
  // Within 200 m of the destination.
  bool IsArrived() const;
  // Whether the vehicle is led along a route that goes on.
  bool IsOnKnownRoute() const;

  // ---- What the engine works with. These take none of the locks under which the service is
  // called.
  void OnLocationUpdated(const NavLocation& fix);
  // `dataSet` is that of the tile's TileData.
  void AddTile(int64_t tileKey, const com::quilfex::proto::VectorMapTile& tile,
               const std::string& dataSet);

  // ---- Matching on roads while no route is followed.
  void StartFollowMeMap();
  void StopFollowMeMap();
  void GoBackground();
  void GoForeground();
  void StartAccelerator();

  // ---- Routes. `dataSource2`: made on the device; `complete`: no more segments will come.
  void StartNewRouteNormal(const std::vector<Events::Internal::Route>& routes, bool isStatic,
                           bool dataSource2, bool complete);
  // The first of the routes takes the place of the held route's segments before the index.
  void StartNewRouteMixed(const std::vector<Events::Internal::Route>& routes, int32_t routeId,
                          int32_t segmentIndex);
  // In the order of travel.
  void AppendSegments(const std::vector<Events::Internal::Route>& routes, bool dataSource2,
                      bool complete);
  // In any order.
  void AppendEdges(const std::vector<Events::Internal::Edge>& edges, int32_t routeId,
                   int32_t firstSegment, int32_t lastSegment);
  bool AddAudio(const Events::Internal::Guidance& guidance);
  void UpdateTrafficTotalDelay(int32_t seconds);
  // Hands the summary to the service once more.
  void UpdateRoute();
  void StopNavigation();

  // "-1" while there is no session.
  std::string GetNavSessionId() const;
  // Returns the id that was replaced, if it was that of another session; else nothing.
  std::string UpdateNavSessionId(const std::string& id);

  // ---- The routes and the vehicle's place on them. Metres and seconds; -1 for unknown.
  bool IsRouteRetreived(int32_t routeId) const;
  // Of the current route unless another one is named. False while a part of it is missing. Without
  // a route the summary stays as it is.
  bool GetRouteSummary(DerUvo::Events::RouteSummary& summary,
                       std::optional<int32_t> routeId = {}) const;
  int32_t GetCurrentRouteLength() const;
  int32_t GetDistanceToDestination() const;
  float GetTimeToDestination() const;
  void GetCurrentIndexOnRoute(int32_t& routeId, int32_t& segment, int32_t& edge, int32_t& point,
                              int32_t& offset, std::string& sessionId) const;
  // Appends the shape ahead, and then the destination, for a search along the route.
  void GetRouteInfo(std::vector<Point>& points, Events::Internal::RouteIndex& index, int32_t& range,
                    int32_t requestId) const;
  std::vector<std::string> GetSegmentEdges(int32_t segmentIndex) const;
  // Of the vehicle's edge and those ahead.
  int32_t GetSegmentIdByEdgeId(int32_t edgeId) const;
  bool IsFutureEdge(int32_t edgeId) const;
  // The vehicle's place, and a point of its edge's shape; 0, 0 for none.
  Point GetCurrentPoint() const;
  Point GetPointOnCurrentEdge(int32_t index) const;
  // Along the route; negative for a point of the vehicle's edge that lies just behind it.
  float GetDistanceToEdgePoint(int32_t edgeId, const Point& point, float maximum) const;
  // True on another route; false for an edge that the route doesn't have.
  bool HasPassedIncident(double latitude, double longitude, int32_t edgeId, int32_t routeId) const;
  // The offset from the piece's first point is in degrees.
  void SnapPointToEdge(double latitude, double longitude, int32_t edgeId, int32_t routeId,
                       int32_t& edgeIndex, int32_t& pieceIndex, double& distance,
                       double& offset) const;

  // ---- Prompts.
  // The instruction of a segment, or the present one again. When this is true, PlayAudioResponse
  // has been called.
  bool PlayUserVoiceGuidance(bool hasSegment, int32_t segmentIndex);
  void PlayAudioResponse(bool success, const std::string& text, const std::string& detail);
  void PlayCameraAhead();
  void PlaySpeedTrap(int32_t distance);
  void PlayIncident(int32_t distance, int32_t incidentType,
                    const std::vector<Events::Internal::AudioData>& streetClips,
                    const std::vector<Events::Internal::AudioData>& locationClips,
                    int32_t laneClosed);
  // Fetches the clips of the incidents before they are needed.
  void RetrieveTrafficSummaryAudios(const Events::Internal::TrafficSegment& segment);

 private:
  class Parts;

  explicit NavAgent(std::shared_ptr<NavEngineAdapter> adapter);

  const std::unique_ptr<Parts> parts_;
};

}  // namespace Qz::Navigation
