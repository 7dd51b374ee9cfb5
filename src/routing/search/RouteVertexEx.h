#pragma once

#include <cstdint>

#include "routing/network/AbstractNetwork.h"

namespace micro {

constexpr int32_t noVertex = -1;

// A node that one side of a search has reached, by the cheapest way so far.
struct RouteVertexEx {
  NodeId nodeId;
  int32_t cost = 0;  // from the side's start
  int32_t key = 0;   // the cost with the heuristic
  uint32_t time = 0;
  int32_t prevIndex = noVertex;  // none at the start
  // Where the side keeps the edges inside the junction before the node, and how many.
  uint32_t junctionOffset = 0;
  uint16_t junctionCount = 0;
  uint8_t shortcutLevel = 0;

  bool isStart() const { return prevIndex == noVertex; }
  // 0 to 4; a road of no class ranks above all, and counts for none.
  uint32_t level() const { return (nodeId.functionClass - 1u) & 7; }
};

}  // namespace micro
