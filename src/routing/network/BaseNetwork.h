#pragma once

#include <cstdint>
#include <memory>

#include "routing/network/AbstractNetwork.h"
#include "routing/network/RouteAttrsAccess.h"

namespace micro {

// Walks the edges that meet an edge, whether they may be driven or not:
//
//   network.SetCurrentEdge(edge);
//   for (DirectedEdgeId next; network.NextEdge(next);) ...
//
// The edge itself is not among them. Shortcuts meet the shortcuts of their level. Used by the
// reader's thread.
class BaseNetwork : public AbstractNetwork {
 public:
  static constexpr uint32_t mostEdges = 1024;  // where the walk ends in a ring that never closes

  BaseNetwork() = default;
  // With the level check, roads that pass above or below are left out.
  BaseNetwork(OrvikReader* reader, SEARCH_DIRECTION direction, bool levelCheck = true) {
    Initialize(reader, direction, levelCheck);
  }
  BaseNetwork(RouteAttrsAccess& access, SEARCH_DIRECTION direction)
      : access_(&access), direction_(direction) {}

  void Initialize(OrvikReader* reader, SEARCH_DIRECTION direction, bool levelCheck = true);
  // Reads through the caller's records from now on, which the caller binds to the reader.
  void SetAttrsAccess(RouteAttrsAccess* access);
  SEARCH_DIRECTION Direction() const { return direction_; }

  bool SetCurrentEdge(const DirectedEdgeId& edge);  // false for no edge
  // Forward each as it leaves, backward as it arrives; false after the last.
  bool NextEdge(DirectedEdgeId& edge);
  bool NextEdge(DirectedEdgeId& edge, RouteAttrsItem*& record);

  bool SetCurrentNode(const NodeId& node, uint32_t) override { return SetCurrentEdge(node.edge); }
  bool NextLink(Link& link) override { return NextEdge(link.node.edge); }
  using AbstractNetwork::GetLinks;
  // In that direction, for this call alone.
  std::vector<Link> GetLinks(const NodeId& node, SEARCH_DIRECTION direction, uint32_t time);

 protected:
  RouteAttrsAccess& Access() const { return *access_; }

 private:
  std::unique_ptr<RouteAttrsAccess> ownAccess_;
  RouteAttrsAccess* access_ = nullptr;
  SEARCH_DIRECTION direction_ = Forward;
  bool levelCheck_ = true;

  // Edges as they arrive at the node.
  DirectedEdgeId start_, next_;
  uint16_t gradeLevel_ = 0;
  uint32_t stepsLeft_ = 0;
};

}  // namespace micro
