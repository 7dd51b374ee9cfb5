#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <vector>

#include "routing/search/BidirDijkstra.h"
#include "routing/service/RouteEnd.h"

namespace micro {

// The routes from one location to the next: places both on the roads, searches, chooses among the
// alternatives and measures each. For one use, by the reader's thread.
class LegCalculation {
 public:
  struct Request {
    const Location& origin;
    const Location& destination;
    std::optional<FeatureId> continuedRoad;  // on which the leg before ended
    uint32_t startTime;
    uint32_t mostRoutes;
    bool keepsShortcuts;
  };
  struct Leg {
    PartialRoute route;
    PartialOrigDestPoints ends;
  };

  LegCalculation(const Request& request, RouteAttrsAccess& access, const DynamicCM& costs,
                 const std::atomic<bool>& aborted);

  // A RouteResult; the legs are the best route and its alternatives.
  int32_t DeriveRoute(std::vector<Leg>& legs);
  int32_t GetRouteCost() const { return search_.GetRouteCost(); }

 private:
  void SetTimeInfoForAlg();
  int32_t PlaceEnds();
  std::optional<Leg> IsOrigDestInSameEdge();

  std::vector<DirectedEdges> GenerateAlternateRouteResult();
  DirectedEdges WithoutLoops(const DirectedEdges& roads);
  DirectedEdges ExpandToBaseEdges(const DirectedEdges& edges);
  DirectedEdges InstalledRoadsOf(const DirectedEdgeId& shortcut);
  bool Overlaps(const DirectedEdges& accepted, const DirectedEdges& candidate);
  size_t CountReturns(const DirectedEdges& route);

  std::optional<Leg> RetrieveRoute(DirectedEdges edges);
  double DrivenShare(const DirectedEdges& edges, size_t i) const;
  int32_t DrivenLength(const DirectedEdges& edges, size_t i);
  int32_t GetRouteDistance(const DirectedEdges& edges);

  const Request request_;
  RouteAttrsAccess& access_;
  const BaseTravelMode& mode_;
  RouteEnd origin_, destination_;
  BidirDijkstra search_;
};

}  // namespace micro
