/*
 * Drives the positioning engine on behalf of the follower: it turns fixes, routes and tiles into
 * the engine's types, sets the engine's mode, and hands the findings of a cycle to the listener.
 * The object is itself the engine's user, so routes and tiles go into state inherited from
 * TxNavEngineUser, under Lock(), and fixes go straight to the engine. Mode changes go through
 * SwitchTo, which does nothing unless InitializeEngine has made an engine. Changes of the routes
 * hold routeMutex_ from start to end, but let go of Lock() before they switch the mode.
 */
#include "follower/engine/NavEngineAdapterImpl.h"

#include <ostream>

#include "follower/engine/RouteTransformation.h"
#include "foundation/util/TaggedLog.h"
#include "messages/conversions/Units.h"

namespace Qz::Navigation {

namespace {

using namespace CPNL;

constexpr Common::TaggedLog engineLog{"NavEngineAdapter"};
constexpr uint32_t usualIntervalMs = 1000;
constexpr int idleMode = 0;

TxVehicleLocation engineFix(const NavLocation& fix) {
  TxVehicleLocation result;
  fix.ToLocation(result);
  return result;
}

NavEngineIndicator indicatorOf(const TxIndicator& found) {
  const auto inMode = [&](int bit) { return (found.m_nNeMode & bit) != 0; };
  const auto inStatus = [&](int bit) { return (found.m_NavStatus & bit) != 0; };
  // Idle means that no mode bit is set, which only a comparison can tell. A missing tile is
  // reported only while matching on tiles.
  NavEngineIndicator result{
      .isIdle = found.m_nNeMode == idleMode,
      .isTileMatching = inMode(NE_MODE_TILES),
      .isRouteMatching = inMode(NE_MODE_ROUTES),
      .isSimulation = inMode(NE_MODE_SIMULATION),
      .statusBit0 = inStatus(1),
      .isOnRoad = inStatus(NAV_STATUS_ROAD),
      .isOnRoute = inStatus(NAV_STATUS_ROUTE),
      .needsTiles = inStatus(NAV_STATUS_TILES_NEEDED),
      .isOutOfTiles = inMode(NE_MODE_TILES) && inStatus(NAV_STATUS_NO_TILE),
      .gpsSignal = found.m_nGPSSignal,
  };
  result.gpsLocation.FromLocation(found.m_RawLocation);
  result.matchedLocation.FromLocation(found.m_VehicleLocation);
  // Without routes the distance stays 0, so a reader has to look at isRouteMatching first.
  if (result.isRouteMatching)
    result.distanceToTurn =
        static_cast<int32_t>(Messages::metresOfRouteUnits(found.m_OnRoute.GetDistanceToTurn()));
  return result;
}

// The range is scaled as a floating-point number to keep fractions of a metre: 10 units of 1e-5
// degree are about 11.1 metres.
NavEngineOnRoute placeOf(const TxOnRoute& found) {
  NavEngineOnRoute result{
      .routeIndex = found.route_index,
      .routeId = found.GetCurrentRouteID(),
      .segmentIndex = found.segment_index,
      .edgeIndex = found.edge_index,
      .shapePointIndex = found.point_index,
      .offsetOnShape = static_cast<float>(found.range * Messages::exactMetresOfRouteUnits(1)),
  };
  result.onRouteLocation.FromLocation(found.m_Location);
  return result;
}

// Where each segment begins.
struct RouteLog {
  // Only a reference, so the log must not outlive the routes.
  const TxRouteManager::Routes& routes;
};

std::ostream& operator<<(std::ostream& text, const RouteLog& log) {
  // With the default format, 121.47370 would be rounded to six significant digits, 121.474. The
  // flag stays set on the stream afterwards.
  text << std::fixed;
  for (const auto& route : log.routes) {
    text << " Route " << route->m_nRouteID << ':';
    for (int i = 0; i < route->SegmentCount(); ++i) {
      text << " Segment" << i << ':';
      const TxEdge* edge = route->GetSegment(i)->GetEdge(0);
      if (!edge)
        text << " No Edge!";
      else if (edge->m_vPoints.empty())
        text << " No Point!";
      else
        text << edge->m_vPoints[0].m_nLat / 1e5 << ',' << edge->m_vPoints[0].m_nLon / 1e5;
      text << "; ";
    }
    text << '\n';
  }
  return text;
}

}  // namespace

std::shared_ptr<NavEngineAdapter> NavEngineAdapterFactory::CreateNavEngineAdapter(
    NavEngineAdapterType type, bool navLog, const std::string& navLogFolder) {
  if (type != NavEngineAdapterType::Standard) return {};
  return std::make_shared<NavEngineAdapterImpl>(usualIntervalMs, navLog, navLogFolder);
}

NavEngineAdapterImpl::NavEngineAdapterImpl(uint32_t intervalMs, bool navLog,
                                           std::string navLogFolder)
    : TxNavEngineUser(SOLUTION_SDK),
      parameters_{
          .m_nInterval = intervalMs, .m_bNavlog = navLog, .m_NavlogPath = std::move(navLogFolder)} {
}

// The engine has to go before the members and the base do, because it holds this object as its
// user.
NavEngineAdapterImpl::~NavEngineAdapterImpl() { NavEngineAdapterImpl::ReleaseEngine(); }

void NavEngineAdapterImpl::SetListener(NavEngineAdapterListener* listener) {
  // Notifications come under this same lock, so once it is held here, no call to the former
  // listener is still running.
  const auto lock = Lock();
  listener_ = listener;
}

void NavEngineAdapterImpl::InitializeEngine() {
  if (engine_) return;
  engineLog("InitializeEngine()");
  engine_ = std::make_shared<TxNavEngine>(parameters_);
  Run(engine_);
  // This is what makes the object the engine's user. A mode asked for before this point is not
  // remembered; the engine begins idle.
  SwitchTo(idleMode);
}

void NavEngineAdapterImpl::ReleaseEngine() {
  if (!engine_) return;
  // The user is taken away before the engine stops. Once the pointer is empty, later mode switches
  // are ignored.
  engine_->SetUser(nullptr, idleMode);
  engine_->Stop();
  engine_.reset();
}

void NavEngineAdapterImpl::SwitchTo(int mode) {
  if (engine_) engine_->SetUser(this, mode);
}

void NavEngineAdapterImpl::StartMatching() {
  engineLog("StartMatching()");
  SwitchTo(NE_MODE_TILES);
}

void NavEngineAdapterImpl::StopMatching() {
  engineLog("StopMatching()");
  SwitchTo(idleMode);
}

// Under the user's lock.
void NavEngineAdapterImpl::Install(TxRouteManager::Routes routes) {
  // New routes have to be resolved each time the set changes, so both StartRouting and
  // AppendSegments come through here. The log reads the manager's own routes and therefore needs
  // the lock too.
  TxRouteManager& manager = GetRouteManager();
  manager.SetRoutes(std::move(routes), 0);
  manager.ResolveRoutes();
  engineLog("LOG_ROUTE() ", RouteLog{manager.GetRoutes()});
}

void NavEngineAdapterImpl::StartRouting(const NavLocation& start, bool withTiles,
                                        const Routes& routes) {
  engineLog("StartRouting()");
  // The conversion touches nothing shared, so it is done before the locks and holds up no cycle.
  auto converted = ConvertRoutes(routes);
  const std::lock_guard routeLock(routeMutex_);
  {
    // This lock ends with the block, before SwitchTo calls into the engine. routeMutex_ stays
    // held, so no other change of the routes can come between the new routes, the mode and IniNav.
    const auto lock = Lock();
    GetRouteManager().ClearRouteData();
    Install(std::move(converted));
  }
  // Without an engine the routes stay installed, but there is no mode to switch and no start to
  // set.
  if (!engine_) return;
  SwitchTo(NE_MODE_ROUTES | (withTiles ? NE_MODE_TILES : 0));
  const TxVehicleLocation fix = engineFix(start);
  const auto lock = Lock();
  IniNav(&fix);
}

// Without IniNav, which would put the vehicle back to the start of the route.
void NavEngineAdapterImpl::AppendSegments(const Routes& routes) {
  engineLog("AppendSegments()");
  const auto pieces = ConvertRoutes(routes);
  const std::lock_guard routeLock(routeMutex_);
  {
    const auto lock = Lock();
    // Taking, merging and installing happen under one lock, so that nobody who holds it finds the
    // routes missing. Pieces whose id is not among the held routes are dropped.
    auto held = GetRouteManager().TakeRoutes();
    for (const auto& piece : pieces) MergeSegments(*piece, held);
    Install(std::move(held));
  }
  SwitchTo(NE_MODE_ROUTES | NE_MODE_TILES);
}

void NavEngineAdapterImpl::StopRouting() {
  engineLog("StopRouting()");
  const std::lock_guard routeLock(routeMutex_);
  // The mode goes first: a cycle between the two steps then finds idle mode with routes left over,
  // not route mode without routes.
  SwitchTo(idleMode);
  const auto lock = Lock();
  GetRouteManager().ClearRouteData();
}

void NavEngineAdapterImpl::SetGpsFix(const NavLocation& fix) {
  // Held until the fix is delivered, so that fixes reach the engine in the order in which they
  // were compared.
  const std::lock_guard lock(fixMutex_);
  if (lastFix_ && NavLocation::IsSameGps(*lastFix_, fix)) return;
  TxVehicleLocation converted = engineFix(fix);
  if (fix.m_speed < 0) converted.m_nSpeed = -1;  // not known, which is not the same as standing
  if (engine_) engine_->SetFix(converted);
  lastFix_ = fix;
}

void NavEngineAdapterImpl::AddMapMatchingTile(std::unique_ptr<TxTile> tile) {
  engineLog("AddMapMatchingTile()");
  const auto lock = Lock();
  AddMmTile(std::move(tile));
}

int NavEngineAdapterImpl::CheckTileCatched(int64_t* ids, unsigned count) {
  const auto lock = Lock();
  // The qualified name reaches the method of the base; the plain one would call this method again
  // without end.
  return TxNavEngineUser::CheckTileCatched(ids, count);
}

void NavEngineAdapterImpl::SetNavLog(bool on, const std::string& folder) {
  // Reaches a running engine only. parameters_ is const and keeps the constructor's choice for the
  // next InitializeEngine.
  if (engine_) engine_->SetNavlog(on, folder);
}

void NavEngineAdapterImpl::GotNotification() {
  // The caller already holds the user's lock, which guards listener_ and the indicator.
  if (!listener_) return;
  NavEngineNotification notification{indicatorOf(GetIndicator()), std::nullopt};
  if (const NavEngineIndicator& found = notification.indicator; found.isRouteMatching) {
    // The reference points into the notification, so the log shows just what the listener gets.
    const NavEngineOnRoute& place = notification.onRoute.emplace(placeOf(GetIndicator().m_OnRoute));
    engineLog.toFile("GotNotification() ", found.isIdle, ',', found.isTileMatching, ',',
                     found.isRouteMatching, ' ', found.isOnRoad, ',', found.isOnRoute, ',',
                     found.needsTiles, ' ', place.routeIndex, ',', place.routeId, ',',
                     place.segmentIndex);
  }
  listener_->GotNotification(notification);
}

}  // namespace Qz::Navigation
