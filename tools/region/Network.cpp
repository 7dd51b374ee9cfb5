/*
 * Turns roads into edges with the bearings by which they leave their two nodes, then links the
 * edge ends round a node into a ring in order of bearing.
 */
#include "region/Network.h"

#include <algorithm>

namespace region {

std::vector<Edge> edgesOf(const Region& region) {
  std::vector<Edge> edges;
  for (const Road& road : region.roads) {
    const std::vector<Point> shape = region.shape(road);
    edges.push_back(
        {{road.from, road.to},
         {bearing(shape[0], shape[1]), bearing(shape.back(), shape[shape.size() - 2])}});
  }
  return edges;
}

Network::Network(const std::vector<Edge>& edges, size_t nodeCount) : ends(edges.size()) {
  struct EdgeEnd {
    uint32_t edge;
    bool isLast;
  };
  std::vector<std::vector<EdgeEnd>> nodes(nodeCount);
  for (uint32_t i = 0; i < edges.size(); ++i)
    for (const bool isLast : {false, true}) nodes[edges[i].nodes[isLast]].push_back({i, isLast});
  for (std::vector<EdgeEnd>& ring : nodes) {
    if (ring.size() < 2) continue;
    // Ends with equal bearings keep the order of their edges, so the ring comes out the same in
    // each run.
    std::stable_sort(ring.begin(), ring.end(), [&](const EdgeEnd& a, const EdgeEnd& b) {
      return edges[a.edge].headings[a.isLast] < edges[b.edge].headings[b.isLast];
    });
    // With ends a, b and c, a names b, b names c and c names a.
    for (size_t i = 0; i < ring.size(); ++i) {
      const EdgeEnd& next = ring[(i + 1) % ring.size()];
      ends[ring[i].edge][ring[i].isLast] = {next.edge, next.isLast, true};
    }
  }
}

}  // namespace region
