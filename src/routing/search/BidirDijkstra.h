#pragma once

#include <atomic>

#include "routing/search/RouterAlgorithm.h"

namespace micro {

// Searches from the origins and from the destinations until both sides meet, and then until no open
// vertex is left that could give a better route or an alternative.
class BidirDijkstra final : public RouterAlgorithm {
 public:
  // Any thread may raise the flag. The search then ends with the best route so far, if any; it does
  // the same when a side has no room for more vertices.
  BidirDijkstra(RouteAttrsAccess& access, const BaseCostModel& costs,
                const std::atomic<bool>& aborted)
      : RouterAlgorithm(access, costs), aborted_(aborted) {}

  bool FindRoute() override;

 private:
  bool HasMet() const { return best_.forwardVertex != noVertex; }
  RouteGraphSearchEx& OtherThan(const RouteGraphSearchEx& side) {
    return side.isForward() ? backward_ : forward_;
  }

  bool RunsDry(bool turnsAnywhere);
  bool InitOrigDest(uint32_t maxLevel, bool turnsAnywhere);
  void InitOrig();
  void InitDest();
  const RouteGraphSearchEx* Run();
  RouteGraphSearchEx& SelectGraphSearch();
  void Search(RouteGraphSearchEx& side);
  void UpdateRouteCost(RouteGraphSearchEx& side, int32_t index);
  bool NeedInsertNewNodesIntoPQ() const;
  bool IsWorthFollowing(const RouteVertexEx& vertex, const RouteGraphSearchEx& side) const;
  uint32_t EarliestTime() const;

  const std::atomic<bool>& aborted_;
  bool searchToggle_ = true;
  double alternateRatio_ = 1;
};

}  // namespace micro
