#include "follower/NavAgent.h"

#include "follower/RouteSummary.h"
#include "follower/Session.h"
#include "follower/engine/MatchingTiles.h"
#include "follower/route/Shapes.h"
#include "foundation/util/FileSystem.h"
#include "messages/conversions/Units.h"
#include "messages/internal/SearchPoi.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"

namespace Qz::Navigation {

using DerUvo::Events::DebugSettingsRequest;
using Foundation::SimpleFileSystem;
namespace Internal = Events::Internal;

class NavAgent::Parts : public FollowerState,
                        EventManager::EventHandlers<DebugSettingsRequest>,
                        EventManager::EventSource<Internal::NavigationModeUpdate> {
 public:
  Parts() : EventHandlers(EventManager::subscribeLater) {}

  void start(bool navLogEnabled) {
    navLogEnabled_ = navLogEnabled;
    agentLog("Enable NavEngine log: ", navLogEnabled);
    if (!engine)
      engine = NavEngineAdapterFactory::CreateNavEngineAdapter(
          NavEngineAdapterType::Standard, navLogEnabled, SimpleFileSystem::GetDataCachePath());
    engine->SetListener(&session);
    engine->InitializeEngine();
    joinBus();
  }

  void stop() {
    if (!service || isReleased) return;
    leaveBus();
    engine->SetListener(nullptr);
    const std::lock_guard gate(taskGate);
    isReleased = true;
    engine->ReleaseEngine();
    // The map and the downloads outlive the drive, and hear of its end at the next start.
    if (navigationMode != NavigationMode::NoRoute)
      broadcast(Internal::NavigationModeUpdate().setMode(Internal::NavigationMode_Stopped));
  }

  [[nodiscard]] auto lockRoutes() const { return std::lock_guard(routes.lock); }

  GuidanceVoice voice{*this};
  Session session{*this, voice};

 private:
  void handle(const DebugSettingsRequest& request) override {
    for (const auto& setting : request.allSettings()) {
      const std::string& value = setting.getValue();
      if (setting.getKey() == "EnableLog") setNavLog(value != "0");
      if (setting.getKey() == "SearchAlongRange")
        setNumber(searchAlongRange, value, "Set search along range: ");
      if (setting.getKey() == "SimulateNavSpeed")
        setNumber(simulateNavSpeed, value, "Set simulate nav speed: ");
    }
  }

  void setNavLog(bool on) {
    if (std::exchange(navLogEnabled_, on) == on) return;
    agentLog("Enable NavEngine log: ", on);
    engine->SetNavLog(on, SimpleFileSystem::GetDataCachePath());
  }

  static void setNumber(std::atomic<int32_t>& setting, const std::string& text,
                        const char* logText) {
    int32_t number = 0;
    Common::Util::StrToInt(text, number);
    setting = number;
    agentLog(logText, number);
  }

  bool navLogEnabled_ = false;  // on the bus thread
};

// ---- Life

std::shared_ptr<NavAgent> NavAgent::CreateInstance(std::shared_ptr<NavEngineAdapter> adapter) {
  return std::shared_ptr<NavAgent>(new NavAgent(std::move(adapter)));
}

NavAgent::NavAgent(std::shared_ptr<NavEngineAdapter> adapter) : parts_(std::make_unique<Parts>()) {
  parts_->engine = std::move(adapter);
}

NavAgent::~NavAgent() { Release(); }

void NavAgent::Init(NavAgentService& service, bool navLogEnabled) {
  parts_->owner = weak_from_this();
  parts_->service = &service;
  parts_->start(navLogEnabled);
}

void NavAgent::Release() { parts_->stop(); }

// ---- Switches

void NavAgent::SetLaneAssistPreference(bool on) { parts_->laneAssistPreference = on; }
void NavAgent::SetBacklightPreference(DerUvo::Events::BackLightOption option) {
  parts_->backlightPreference = option;
}
void NavAgent::SetEnableLaneAssist(bool on) { parts_->enableLaneAssist = on; }
void NavAgent::SetEnableJunctionView(bool on) { parts_->enableJunctionView = on; }
void NavAgent::SetEnableDynamicGuidance(bool on) { parts_->enableDynamicGuidance = on; }
void NavAgent::SetEnableAudio(bool on) { parts_->enableAudio = on; }
void NavAgent::SetEnableAutoReroute(bool on) { parts_->enableAutoReroute = on; }
void NavAgent::SetEnableSimulation(bool on) { parts_->enableSimulation = on; }
void NavAgent::SetIsPedestrian(bool on) { parts_->isPedestrian = on; }
void NavAgent::SetEnablePredictor(bool on) { parts_->enablePredictor = on; }
NavigationMode NavAgent::GetNavigationMode() const { return parts_->navigationMode; }
bool NavAgent::IsArrived() const { return parts_->arrivalStatus != Arrival::Driving; }

bool NavAgent::IsOnKnownRoute() const {
  const auto lock = parts_->lockRoutes();
  return parts_->navigationMode == NavigationMode::Guidance && parts_->onRoute &&
         parts_->position.distanceToTurn > 0;
}

// ---- The engine and the session

void NavAgent::OnLocationUpdated(const NavLocation& fix) { parts_->session.OnLocationUpdated(fix); }

void NavAgent::AddTile(int64_t tileKey, const com::quilfex::proto::VectorMapTile& tile,
                       const std::string& dataSet) {
  auto roads = makeMatchingTile(tileKey, tile, !dataSet.empty());
  if (!roads) return;
  parts_->engine->AddMapMatchingTile(std::move(roads));
  agentLog("AddTile() ", tileKey, ' ');
}

void NavAgent::StartFollowMeMap() { parts_->session.StartFollowMeMap(); }
void NavAgent::StopFollowMeMap() { parts_->session.StopFollowMeMap(); }
void NavAgent::GoBackground() { parts_->session.GoBackground(); }
void NavAgent::GoForeground() { parts_->session.GoForeground(); }
void NavAgent::StartAccelerator() { parts_->session.StartAccelerator(); }
void NavAgent::StopNavigation() { parts_->session.StopNavigation(); }

void NavAgent::StartNewRouteNormal(const std::vector<Internal::Route>& routes, bool isStatic,
                                   bool dataSource2, bool complete) {
  parts_->session.StartNewRouteNormal(routes, isStatic, dataSource2, complete);
}

void NavAgent::StartNewRouteMixed(const std::vector<Internal::Route>& routes, int32_t routeId,
                                  int32_t segmentIndex) {
  parts_->session.StartNewRouteMixed(routes, routeId, segmentIndex);
}

void NavAgent::AppendSegments(const std::vector<Internal::Route>& routes, bool dataSource2,
                              bool complete) {
  parts_->session.AppendSegments(routes, dataSource2, complete);
}

void NavAgent::AppendEdges(const std::vector<Internal::Edge>& edges, int32_t routeId,
                           int32_t firstSegment, int32_t lastSegment) {
  parts_->session.AppendEdges(edges, routeId, firstSegment, lastSegment);
}

bool NavAgent::AddAudio(const Internal::Guidance& guidance) {
  const auto lock = parts_->lockRoutes();
  parts_->voice.AddAudio(guidance);
  return true;
}

void NavAgent::UpdateTrafficTotalDelay(int32_t seconds) {
  const auto lock = parts_->lockRoutes();
  Route* route = parts_->position.GetRoute();
  if (!route || seconds < 0) return;
  route->delayTime = seconds;
  route->delayLength = parts_->position.GetDistanceToDestination();
}

void NavAgent::UpdateRoute() {
  const auto lock = parts_->lockRoutes();
  publishRouteSummary(*parts_);
}

std::string NavAgent::GetNavSessionId() const {
  const auto lock = parts_->lockRoutes();
  agentLog("GetNavSessionId()");
  return parts_->routes.navSessionId;
}

// The id opens the server's session to whoever has it, so it stays out of the log.
std::string NavAgent::UpdateNavSessionId(const std::string& id) {
  if (id.empty()) return {};
  agentLog("UpdateNavSessionId()");
  const auto lock = parts_->lockRoutes();
  std::string before = std::exchange(parts_->routes.navSessionId, id);
  if (before == id || before == RouteSet::noSession) return {};
  agentLog("************NavSessionIdChanged***************");
  return before;
}

// ---- Questions

bool NavAgent::IsRouteRetreived(int32_t routeId) const {
  const auto lock = parts_->lockRoutes();
  return parts_->routes.GetRouteById(routeId) != nullptr;
}

bool NavAgent::GetRouteSummary(DerUvo::Events::RouteSummary& summary,
                               std::optional<int32_t> routeId) const {
  const auto lock = parts_->lockRoutes();
  const int32_t id = routeId.value_or(parts_->position.routeId);
  return summarizeRoute(*parts_, parts_->routes.GetRouteById(id), summary);
}

int32_t NavAgent::GetCurrentRouteLength() const {
  const auto lock = parts_->lockRoutes();
  const Segment* first = parts_->routes.GetSegmentByIndex(parts_->position.routeId, 0);
  return first ? first->lengthInMeters + first->distanceToDestInMeters : -1;
}

int32_t NavAgent::GetDistanceToDestination() const {
  const auto lock = parts_->lockRoutes();
  return parts_->position.GetDistanceToDestination();
}

float NavAgent::GetTimeToDestination() const {
  const auto lock = parts_->lockRoutes();
  return parts_->position.GetTimeToDestination();
}

void NavAgent::GetCurrentIndexOnRoute(int32_t& routeId, int32_t& segment, int32_t& edge,
                                      int32_t& point, int32_t& offset,
                                      std::string& sessionId) const {
  const auto lock = parts_->lockRoutes();
  const OnRouteIndex& index = parts_->position.index;
  routeId = parts_->position.routeId;
  segment = index.segment;
  edge = index.edge;
  point = index.point;
  offset = Messages::cutToInt(index.offset);
  sessionId = GetNavSessionId();
}

void NavAgent::GetRouteInfo(std::vector<Point>& points, Internal::RouteIndex& index, int32_t& range,
                            int32_t requestId) const {
  constexpr int64_t metresWithoutRequest = 25000;
  const auto lock = parts_->lockRoutes();
  const RoutePosition& position = parts_->position;
  range = parts_->searchAlongRange;
  index.setRouteId(position.routeId).setSegmentId(position.index.segment);
  index.setEdgeId(position.index.edge).setShapePointId(position.index.point);
  if (!position.GetRoute()) return;
  position.AppendShapeAhead(
      points, requestId == -1 ? metresWithoutRequest : Messages::metresOfRouteUnits(range));
  const auto destination = destinationOf(*parts_).getLocation();
  points.push_back({destination.getLatitude(), destination.getLongitude()});
}

std::vector<std::string> NavAgent::GetSegmentEdges(int32_t segmentIndex) const {
  const auto lock = parts_->lockRoutes();
  std::vector<std::string> ids;
  if (const auto* segment =
          parts_->routes.GetSegmentByIndex(parts_->position.routeId, segmentIndex))
    for (const Edge& edge : segment->edges) ids.push_back(std::to_string(edge.id));
  return ids;
}

int32_t NavAgent::GetSegmentIdByEdgeId(int32_t edgeId) const {
  const auto lock = parts_->lockRoutes();
  return parts_->position.GetSegmentIdByEdgeId(edgeId);
}

bool NavAgent::IsFutureEdge(int32_t edgeId) const { return GetSegmentIdByEdgeId(edgeId) != -1; }

Point NavAgent::GetCurrentPoint() const {
  const auto lock = parts_->lockRoutes();
  return parts_->position.GetCurrentPoint();
}

Point NavAgent::GetPointOnCurrentEdge(int32_t index) const {
  const auto lock = parts_->lockRoutes();
  return parts_->position.GetPointOnCurrentEdge(index);
}

float NavAgent::GetDistanceToEdgePoint(int32_t edgeId, const Point& point, float maximum) const {
  const auto lock = parts_->lockRoutes();
  return parts_->position.GetDistanceToEdgePoint(edgeId, point, maximum);
}

bool NavAgent::HasPassedIncident(double latitude, double longitude, int32_t edgeId,
                                 int32_t routeId) const {
  const auto lock = parts_->lockRoutes();
  return parts_->position.HasPassedIncident({latitude, longitude}, edgeId, routeId);
}

void NavAgent::SnapPointToEdge(double latitude, double longitude, int32_t edgeId, int32_t routeId,
                               int32_t& edgeIndex, int32_t& pieceIndex, double& distance,
                               double& offset) const {
  const auto lock = parts_->lockRoutes();
  int32_t segmentIndex = edgeIndex = -1;
  const Edge* edge = parts_->routes.FindEdgeById(routeId, edgeId, segmentIndex, edgeIndex);
  const PointCalculationRecord snap =
      edge ? SnapPointToLines({latitude, longitude}, edge->points) : PointCalculationRecord();
  pieceIndex = snap.pieceIndex;
  distance = snap.distance;
  offset = snap.offset;
}

// ---- Prompts

bool NavAgent::PlayUserVoiceGuidance(bool hasSegment, int32_t segmentIndex) {
  std::unique_lock lock(parts_->routes.lock);
  const auto prompt = parts_->voice.ChoosePrompt(true, hasSegment ? segmentIndex : -1);
  lock.unlock();
  return prompt && parts_->voice.Play(*prompt, true);
}

void NavAgent::PlayAudioResponse(bool success, const std::string& text, const std::string& detail) {
  if (success)
    parts_->service->OnGuidanceResponse(text, detail);
  else
    parts_->service->OnGuidanceError(text);
}

void NavAgent::PlayCameraAhead() { parts_->voice.PlayCameraAhead(); }
void NavAgent::PlaySpeedTrap(int32_t distance) { parts_->voice.PlaySpeedTrap(distance); }

void NavAgent::PlayIncident(int32_t distance, int32_t incidentType,
                            const std::vector<Internal::AudioData>& streetClips,
                            const std::vector<Internal::AudioData>& locationClips,
                            int32_t laneClosed) {
  parts_->voice.PlayIncident(distance, incidentType, streetClips, locationClips, laneClosed);
}

void NavAgent::RetrieveTrafficSummaryAudios(const Internal::TrafficSegment& segment) {
  parts_->voice.RetrieveTrafficSummaryAudios(segment);
}

}  // namespace Qz::Navigation
