#pragma once

#include <cstdint>
#include <vector>

#include "routing/model/Edges.h"

namespace micro {

// Where a search stands: on an edge, having come a certain way.
struct NodeId {
  DirectedEdgeId edge;
  uint8_t functionClass = 0;
  bool isUp = false;        // the same place, about to move to the level above
  bool isPunished = false;  // the link to here costs extra
  // A bit for each restriction of the edge: whether the route comes along its forbidden way.
  uint64_t state = 0;

  bool operator==(const NodeId&) const = default;
};

// One step to a node.
struct Link {
  NodeId node;
  int32_t cost = 0;  // of the travel, the turn and the punishment
  int32_t time = 0;  // hundredths of a second
  // The edges inside a junction that the step passes, the one next to the node first.
  DirectedEdges junctionEdges;
};

// The road graph as a search walks it. Times are those of TimePoint::ToSeconds; with 0 all
// restrictions hold.
class AbstractNetwork {
 public:
  // Over the edges that leave the end of the current one, or those that arrive at its start.
  enum SEARCH_DIRECTION { Forward = 0, Backward = 1 };

  virtual ~AbstractNetwork() = default;

  virtual bool SetCurrentNode(const NodeId& node, uint32_t time) = 0;
  virtual bool NextLink(Link& link) = 0;
  // The link over that fraction of an edge; false when no route may begin there.
  virtual bool BuildOrigLink(const DirectedEdgeId&, double /*fraction*/, Link&, uint32_t /*time*/) {
    return false;
  }
  // The links from that fraction of an edge back to the edges before it.
  virtual std::vector<Link> BuildDestLinks(const DirectedEdgeId&, double /*fraction*/,
                                           uint32_t /*time*/) {
    return {};
  }

  std::vector<Link> GetLinks(const NodeId& node, uint32_t time) {
    std::vector<Link> links;
    if (SetCurrentNode(node, time))
      for (Link link; NextLink(link);) links.push_back(link);
    return links;
  }
};

}  // namespace micro
