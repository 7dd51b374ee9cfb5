#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "routing/search/RouteGraphSearchEx.h"

namespace micro {

// Where the two sides of a search meet, and the cost of the route through there.
struct MeetNodesInfo {
  int32_t forwardVertex = noVertex, backwardVertex = noVertex;
  int32_t cost = INT32_MAX;
};

// The cheapest meetings whose routes differ from each other by half their cost or more.
class AlternateRouteCandidates {
 public:
  AlternateRouteCandidates(const RouteGraphSearchEx& forward, const RouteGraphSearchEx& backward)
      : sides_{&forward, &backward} {}

  // Starts anew, to keep that many meetings of at most that ratio to the cheapest.
  void Reset(size_t capacity, double ratio);
  void StoreAlternateRouteCandidate(const MeetNodesInfo& meeting);

  size_t size() const { return candidates_.size(); }
  std::vector<MeetNodesInfo> Meetings() const;  // by rising cost

 private:
  struct AlternateRouteCandidate {
    MeetNodesInfo meeting;
    std::array<std::vector<int32_t>, 2> paths;  // of each side, back to its start
  };
  double SharedPart(const AlternateRouteCandidate& fresh, const AlternateRouteCandidate& old) const;

  const std::array<const RouteGraphSearchEx*, 2> sides_;
  size_t capacity_ = 0;
  double ratio_ = 1;
  std::vector<AlternateRouteCandidate> candidates_;  // by rising cost
};

}  // namespace micro
