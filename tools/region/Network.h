#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "region/Region.h"

namespace region {

// An edge of the network as its neighbours see it: a road, or a shortcut over several.
struct Edge {
  std::array<uint32_t, 2> nodes{};     // where it begins and ends
  std::array<uint32_t, 2> headings{};  // bearings from these nodes into the edge
};
std::vector<Edge> edgesOf(const Region& region);

// How edges hang together at the nodes.
struct Network {
  // The end of an edge. Going round a node, each end names the next; the last names the first.
  struct End {
    uint32_t next = 0;            // edge
    bool arrivesForward = false;  // whether the next edge comes to the node by its last point
    bool isConnected = false;     // a dead end names nothing
  };
  std::vector<std::array<End, 2>> ends;  // by edge: where it begins, where it ends

  Network(const std::vector<Edge>& edges, size_t nodeCount);
};

}  // namespace region
