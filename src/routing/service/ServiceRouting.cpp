/*
 * Serves as the front of the routing service: it stores what is wanted, starts calculations and
 * hands out their results, while the state lives in impl_. The setters fill the trip and the
 * settings, Calc turns them into routes, and the reading calls copy from those routes or derive
 * shapes from them. Work on the map goes through WithReader, which borrows a reader for the length
 * of one call. The methods do not take the sequence lock themselves, so a caller has to hold it
 * from Clear to its last read.
 */
#include "routing/service/ServiceRouting.h"

#include <algorithm>

#include "engine/ReaderGuard.h"
#include "routing/costs/RcmMan.h"
#include "routing/network/ShortcutCommon.h"
#include "routing/service/RouteShapes.h"
#include "routing/service/RouterUtil.h"
#include "routing/service/ServiceRoutingImpl.h"
#include "routing/service/WayPoints.h"

namespace micro {
namespace {

const RouteStruct* routeAt(const std::vector<RouteStruct>& routes, int32_t index) {
  // The sign is tested before the cast, which would turn a negative index into a huge one.
  return index >= 0 && static_cast<size_t>(index) < routes.size() ? &routes[index] : nullptr;
}

bool copyRoute(const RouteStruct* route, BaseRouteInfo& info, RouteOrigDestPoints& odPoints) {
  // Without a route both outputs stay as they were.
  if (!route) return false;
  info = route->route;
  odPoints = route->odPoints;
  return true;
}

}  // namespace

ServiceRouting::ServiceRouting() : impl_(std::make_unique<ServiceRoutingImpl>()) {}
// Defined here because the unique_ptr needs the complete ServiceRoutingImpl to delete it, and the
// header only declares that class.
ServiceRouting::~ServiceRouting() = default;

ServiceRouting* ServiceRouting::GetInstance() {
  // The instance is created on the first call and never deleted, so it stays usable while other
  // static objects are destroyed at exit.
  static auto* const instance = new ServiceRouting;
  return instance;
}

int32_t ServiceRouting::Initialize(const char* configFolder, const char* dataFolder) {
  ServiceManager* const engine = ServiceManager::GetInstance();
  if (engine->Initialize(configFolder, dataFolder) != 0) return 0;
  Qz::MapDb::OrvikConfigHandle routing;
  std::string folder;
  engine->GetConfigHandle("Routing", routing, folder);
  InitStaticConfig(routing, folder);
  // Tells only that the engine started; whether a cost model was loaded is not part of the result.
  return 1;
}

bool ServiceRouting::InitStaticConfig(const Qz::MapDb::OrvikConfigHandle& handle,
                                      const std::string& folder) {
  RcmMan* const models = RcmMan::GetInstance();
  // Emptied first, so that a repeated start replaces the models instead of adding to them.
  models->Reset();
  for (auto file = handle.GetChildHandle("RCMS"); !file.IsEmpty();
       file = file.GetSiblingHandle("RCMS"))
    if (const char* const name = file.GetSetting("value")) models->OpenRcm(folder + name);
  return !models->IsEmpty();
}

std::unique_lock<std::recursive_mutex> ServiceRouting::LockSequence() {
  return std::unique_lock(sequence_);
}

// Runs the call with records over a borrowed reader, or returns withoutOne when there is no
// reader. The records and the guard end with this function, so the call must not keep a pointer or
// reference to either.
template <typename Call>
int32_t ServiceRouting::WithReader(int32_t withoutOne, Call call) {
  const ReaderGuard reader(ServiceId::routing);
  if (!reader) return withoutOne;
  RouteAttrsAccess access(reader.get());
  return call(access);
}

// --- What to calculate

int32_t ServiceRouting::SetOrig(const Location& location) {
  impl_->trip.origin = location;
  return 1;
}

int32_t ServiceRouting::SetDest(const Location& location) {
  impl_->trip.destination = location;
  return 1;
}

int32_t ServiceRouting::SetWaypoints(const std::vector<Location>& locations) {
  // A list that is too long changes nothing: the waypoints set before remain.
  if (locations.size() > mostWayPoints) return 0;
  impl_->trip.waypoints = locations;
  return 1;
}

void ServiceRouting::SetCurrentTime(const std::string& text) {
  // A text that is too short gives 0, which makes each leg start at the clock's time when it is
  // calculated.
  impl_->trip.startTime = RouterUtil::DecodingTimeString(text);
}

void ServiceRouting::SetWayPointsOrderFlag(bool keepOrder) {
  impl_->settings.keepsOrder = keepOrder;
}

bool ServiceRouting::GetWayPointsOrderFlag() const { return impl_->settings.keepsOrder; }

void ServiceRouting::SetRouteStyle(int32_t style) {
  impl_->settings.style = style >= 1 && style <= 5 ? style : 1;
}

void ServiceRouting::SetRouteCriteria(const RouteCriteria& criteria) {
  impl_->settings.criteria = criteria;
}

void ServiceRouting::SetMaxAlternativeRouteCount(int32_t count) {
  constexpr int32_t mostAlternatives = 7;
  // One more than the alternatives, for the best route itself: 2 asks for 3 routes, 10 for 8, and
  // a negative count for 1. With waypoints a calculation still looks for a single route per leg.
  impl_->settings.mostRoutes = static_cast<uint32_t>(std::clamp(count, 0, mostAlternatives) + 1);
}

void ServiceRouting::SetRouteInvalidEdgeIDs(const DirectedEdges& edges) {
  impl_->settings.invalidEdges = edges;
}

// --- Calculating

int32_t ServiceRouting::Calc(void*& handle) {
  return WithReader(RouteResult::noReader, [&](RouteAttrsAccess& access) {
    const int32_t result = impl_->Calc(access);
    // The handle is the address of the service's own list, the same for each calculation. It is
    // left untouched when there are no routes, so callers set it to null beforehand.
    if (!impl_->routes.empty()) handle = &impl_->routes;
    return result;
  });
}

int32_t ServiceRouting::Calc(BaseRouteInfo&, RoutePathPoints&) {
  return WithReader(RouteResult::noReader, [](RouteAttrsAccess&) { return 0; });
}

int32_t ServiceRouting::CalcParkingRoutes(const std::vector<Location>& parkings,
                                          const Location& from, int32_t, int32_t) {
  return WithReader(RouteResult::noReader, [&](RouteAttrsAccess& access) {
    // Places that cannot be reached get no entry, so an index into the results need not match one
    // into the parkings: if the second of three fails, index 1 is the third.
    impl_->CalcParkingRoutes(parkings, from, access);
    return 0;
  });
}

// Needs no lock because it touches nothing but an atomic flag. The flag stays set until Clear.
void ServiceRouting::Abort() { impl_->aborted = true; }

void ServiceRouting::Clear() { impl_->Clear(); }

int32_t ServiceRouting::RemoveRoute(void*) {
  Clear();
  return 1;
}

// --- Reading routes

void ServiceRouting::GetRouteHandleProxy(RouteHandleProxy*& routes) { routes = &impl_->routes; }

int32_t ServiceRouting::GetCandidateRouteCount(void*) {
  return static_cast<int32_t>(impl_->routes.size());
}

int32_t ServiceRouting::GetRouteCost() { return impl_->routeCost; }

int32_t ServiceRouting::GetBaseRoutePath(void* handle, BaseRouteInfo& info,
                                         RouteOrigDestPoints& odPoints, int32_t index) {
  // The handle is compared before the index is used, and a mismatch in either leaves the outputs
  // alone.
  return handle == &impl_->routes && copyRoute(routeAt(impl_->routes, index), info, odPoints) ? 0
                                                                                              : -1;
}

int32_t ServiceRouting::GetParkingRoutesPath(void*, BaseRouteInfo& info,
                                             RouteOrigDestPoints& odPoints, int32_t index) {
  // The handle is not looked at; the index alone chooses the route.
  return copyRoute(routeAt(impl_->parkingRoutes, index), info, odPoints) ? 0 : -5;
}

int32_t ServiceRouting::GetRouteInfo(int32_t index, std::vector<PartialRouteInfo>& infos) {
  infos.clear();
  // Entries are kept for the best route only, so any other index gives an empty list and 0.
  if (index == 0) infos = impl_->routeInfos;
  return static_cast<int32_t>(infos.size());
}

int32_t ServiceRouting::GetRouteDisplayPoints(void* handle, RoutePathPoints& points, int32_t scale,
                                              const BaseIntLatLon&, const BaseIntLatLon&,
                                              int32_t index) {
  const RouteStruct* const route = routeAt(impl_->routes, index);
  // Checked before a reader is borrowed, so a wrong call never waits for one. The result is 0 for
  // that as well as for a missing reader.
  if (handle != &impl_->routes || !route) return 0;
  return WithReader(0, [&](RouteAttrsAccess& access) {
    // Legs and odPoints run in parallel, one pair of ends for each leg.
    for (size_t leg = 0; leg < route->route.legs.size(); ++leg)
      points.legPoints.push_back(
          RouteShapes::displayPoints(route->route.legs[leg], route->odPoints[leg], scale, access));
    return 1;
  });
}

int32_t ServiceRouting::GetRouteDisplayRectangle(void* handle, BaseIntLatLon& southWest,
                                                 BaseIntLatLon& northEast) {
  return WithReader(RouteResult::noReader, [&](RouteAttrsAccess& access) {
    // Checked inside the call, so a missing reader is reported ahead of a wrong handle.
    if (handle != &impl_->routes) return 0;
    const auto box = RouteShapes::displayRectangle(impl_->routes, access.Reader());
    southWest = toLatLon(box.min);
    northEast = toLatLon(box.max);
    return 1;
  });
}

int32_t ServiceRouting::GetRouteSummary(const BaseRouteInfo& info,
                                        std::vector<SummarySegment>& segments) {
  return WithReader(0, [&](RouteAttrsAccess& access) {
    segments = RouteShapes::summary(info, access);
    return 1;
  });
}

int32_t ServiceRouting::GetRouteShapePointsAll(const BaseRouteInfo& info,
                                               std::vector<int32_t>& points) {
  return WithReader(RouteResult::noReader, [&](RouteAttrsAccess& access) {
    RouteShapes::appendShapePoints(info, points, access);
    // Counts the pairs that were there before too: 3 old and 10 new ones give 13.
    return static_cast<int32_t>(points.size() / 2);
  });
}

// --- For those with a reader of their own

int32_t ServiceRouting::GetConnectedEdges(const DirectedEdgeId& edge, DirectedEdgeId* out,
                                          BaseNetwork* network) {
  int32_t count = 0;
  if (network->SetCurrentEdge(edge))
    while (count < mostConnectedEdges && network->NextEdge(out[count])) ++count;
  return count;
}

int32_t ServiceRouting::GetBaseEdges(const DirectedEdgeId* shortcut, DirectedEdgeId* out,
                                     int32_t count, OrvikReader* reader, BaseNetwork*,
                                     RouteAttrsAccess* attrs) {
  constexpr int32_t none = -8, tooMany = -6;
  if (!shortcut || !out || count <= 0 || !reader) return none;
  // Stands in when the caller brings no records of its own, and reads through the same reader.
  RouteAttrsAccess own(reader);
  const DirectedEdges roads = ShortcutCommon::GetBaseEdges(*shortcut, attrs ? *attrs : own);
  const auto found = static_cast<int32_t>(roads.size());
  // Writes what fits even when the result is tooMany: five roads with room for three leave the
  // first three in out and return -6.
  std::copy_n(roads.begin(), std::min(found, count), out);
  return found == 0 ? none : found > count ? tooMany : found;
}

}  // namespace micro
