#pragma once

#include <cstdint>
#include <unordered_map>

#include "routing/model/Edges.h"

namespace micro {

// What it costs extra to drive the edges that a route is to avoid.
class AvoidEdgeIdMap {
 public:
  int32_t Get(const DirectedEdgeId& edge) const {
    if (penalties_.empty()) return 0;
    const auto found = penalties_.find(edge);
    return found == penalties_.end() ? 0 : found->second;
  }
  bool IsContain(const DirectedEdgeId& edge) const { return penalties_.contains(edge); }
  int32_t& operator[](const DirectedEdgeId& edge) { return penalties_[edge]; }

 private:
  std::unordered_map<DirectedEdgeId, int32_t, DirectedEdgeHash> penalties_;
};

}  // namespace micro
