#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "engine/ServiceObject.h"
#include "mapdb/common/OrvikConfig.h"
#include "routing/model/RouteTypes.h"
#include "routing/service/RouteResult.h"

namespace micro {

class BaseNetwork;
class RouteAttrsAccess;
class ServiceRoutingImpl;

// Routes on the device's map. There is one calculation at a time:
//
//   const auto lock = routing->LockSequence();
//   routing->Clear();
//   routing->SetOrig(from);
//   routing->SetDest(to);
//   void* handle = nullptr;
//   if (routing->Calc(handle) == RouteResult::found)
//     routing->GetBaseRoutePath(handle, info, odPoints, 0);
//
// Any thread may call, holding that lock from Clear to its last read; only Abort needs none. Calls
// that read the map borrow a reader of the engine meanwhile, and may wait for one.
class ServiceRouting : public ServiceObject {
 public:
  static ServiceRouting* GetInstance();

  // Starts the engine if need be and loads the cost models anew; 0 when the engine does not start.
  int32_t Initialize(const char* configFolder, const char* dataFolder);
  using ServiceObject::Initialize;
  // Loads the cost models that the element names; whether there is one.
  static bool InitStaticConfig(const Qz::MapDb::OrvikConfigHandle& handle,
                               const std::string& folder);

  // The same thread may take it again.
  [[nodiscard]] std::unique_lock<std::recursive_mutex> LockSequence();

  // Of the next calculation; Clear forgets them.
  int32_t SetOrig(const Location& location);                     // 1
  int32_t SetDest(const Location& location);                     // 1
  int32_t SetWaypoints(const std::vector<Location>& locations);  // 0 for more than five, else 1
  void SetCurrentTime(const std::string& text);  // "2024-05-17 08:30", local; empty: the clock

  // Settings, which outlast Clear.
  void SetWayPointsOrderFlag(bool keepOrder);  // true at first
  bool GetWayPointsOrderFlag() const;
  // 1 and 4 fastest, 2 shortest, 3 prefers streets, 5 prefers highways; all else is 1.
  void SetRouteStyle(int32_t style);
  void SetRouteCriteria(const RouteCriteria& criteria);
  void SetMaxAlternativeRouteCount(int32_t count);  // cut to 7
  void SetRouteInvalidEdgeIDs(const DirectedEdges& edges);

  // A RouteResult. The handle, a RouteHandleProxy*, is set when there are routes. They last until
  // the next calculation, Clear or RemoveRoute.
  int32_t Calc(void*& handle);
  int32_t Calc(BaseRouteInfo&, RoutePathPoints&);  // computes nothing
  // Ends the running calculation, with the best route so far if there is one, and all further ones
  // until Clear.
  void Abort() override;
  int32_t ExecuteAbort() { return 0; }
  int32_t GetProgressPercents() { return 0; }
  void Clear();
  int32_t RemoveRoute(void* handle);  // as Clear; 1

  void GetRouteHandleProxy(RouteHandleProxy*& routes);
  int32_t GetCandidateRouteCount(void* handle);
  int32_t GetRouteCost();  // of the best route
  // Copies a route; -1 for a wrong handle or index, else 0.
  int32_t GetBaseRoutePath(void* handle, BaseRouteInfo& info, RouteOrigDestPoints& odPoints,
                           int32_t index);
  // Only legs on one edge have such an entry; their number.
  int32_t GetRouteInfo(int32_t index, std::vector<PartialRouteInfo>& infos);
  // Appends the legs' points, without details smaller than the scale in metres.
  int32_t GetRouteDisplayPoints(void* handle, RoutePathPoints& points, int32_t scale,
                                const BaseIntLatLon&, const BaseIntLatLon&, int32_t index);
  // The box around the ends of all routes' edges; 0 for a wrong handle, else 1 or noReader.
  int32_t GetRouteDisplayRectangle(void* handle, BaseIntLatLon& southWest,
                                   BaseIntLatLon& northEast);
  // The three longest streets, the longest first.
  int32_t GetRouteSummary(const BaseRouteInfo& info, std::vector<SummarySegment>& segments);
  // Appends latitude and longitude of each point of each whole edge; how many pairs there then
  // are, or noReader.
  int32_t GetRouteShapePointsAll(const BaseRouteInfo& info, std::vector<int32_t>& points);

  // The fastest route to each place that can be reached, without lengths and times; 0 or noReader.
  // Leaves the style at 1 and the alternatives at 0.
  int32_t CalcParkingRoutes(const std::vector<Location>& parkings, const Location& from,
                            int32_t = 0, int32_t = 0);
  // -5 for a wrong index, else 0.
  int32_t GetParkingRoutesPath(void* handle, BaseRouteInfo& info, RouteOrigDestPoints& odPoints,
                               int32_t index);

  // For those with a reader of their own; they need no lock.
  // Writes the edges that the network finds at the edge; their number.
  static constexpr int32_t mostConnectedEdges = 16;
  static int32_t GetConnectedEdges(const DirectedEdgeId& edge, DirectedEdgeId* out,
                                   BaseNetwork* network);
  // Writes the roads of a shortcut; their number, -6 when only the first `count` fit, -8 for none.
  // The network and the records may be null.
  static int32_t GetBaseEdges(const DirectedEdgeId* shortcut, DirectedEdgeId* out, int32_t count,
                              OrvikReader* reader, BaseNetwork* network, RouteAttrsAccess* attrs);

 private:
  ServiceRouting();
  ~ServiceRouting() override;

  template <typename Call>
  int32_t WithReader(int32_t withoutOne, Call call);

  const std::unique_ptr<ServiceRoutingImpl> impl_;
  std::recursive_mutex sequence_;
};

}  // namespace micro
