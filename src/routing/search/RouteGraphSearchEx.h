#pragma once

#include <array>
#include <cstdint>
#include <unordered_set>
#include <vector>

#include "routing/search/NodeMapEx.h"
#include "routing/search/OpenSet.h"
#include "routing/search/TravelNetwork.h"

namespace micro {

// One side of a route search. It begins at level 0, where it follows every road. Once enough better
// roads are within reach it is promoted: at level n it follows only roads of a class above n, over
// their shortcuts. Used by the reader's thread.
class RouteGraphSearchEx {
 public:
  static constexpr uint32_t topLevel = 4;
  static constexpr size_t mostVertices = 65535;

  RouteGraphSearchEx(RouteAttrsAccess& access, const BaseCostModel& costs,
                     AbstractNetwork::SEARCH_DIRECTION direction);

  TravelNetwork& GetNetwork() { return network_; }
  bool isForward() const { return network_.Direction() == AbstractNetwork::Forward; }

  // Starts anew, to be promoted up to that level. It turns round only near its start, or anywhere.
  void Clear(uint32_t maxLevel = topLevel, bool turnsAnywhere = false);
  // Where this side and the other one start, for the heuristic; until then it is 0.
  void Aim(const BinPoint& own, const BinPoint& other);
  int32_t odDistance() const { return odDistance_; }  // metres between the two

  // Enters the link's node, or gives it the cheaper way. Start vertices never change.
  void InsertVertex(int32_t prevIndex, const Link& link, int32_t cost, uint32_t time);
  // A start vertex that is not expanded; its index.
  int32_t InsertVertexNoOpenset(const Link& link, uint32_t time);
  bool IsFull() const { return isFull_; }  // a vertex did not fit

  int32_t FindVertex(const NodeId& node) const { return nodeMap_.Find(node); }  // or noVertex
  const RouteVertexEx& GetVertex(int32_t index) const { return vertices_[index]; }
  const std::vector<RouteVertexEx>& GetAllVisitedNodes() const { return vertices_; }

  bool IsOpenSetEmpty() const { return openSet_.empty(); }
  bool IsOpen(int32_t index) const { return openSet_.contains(index); }
  int32_t GetTopOpenVertexG() const;  // its cost; INT32_MAX for none
  // These three need an open vertex.
  const RouteVertexEx& GetTopOpenVertex() const { return vertices_[openSet_.top()]; }
  BinPoint GetTopOpenVertexPt() const;
  int32_t PopOpenSet();

  // Whether a popped vertex is still followed at this level. Asked once for each.
  bool Admits(int32_t index);
  // Enters the nodes behind it. Going backward, no time falls below `earliest`; with 0 none is
  // known.
  void AddConnectVertex(int32_t index, uint32_t earliest);

  uint32_t GetCurrentLevel() const { return level_; }
  void Promote();  // by one level, when it is due
  void RaiseTo(uint32_t level) { level_ = std::max(level_, level); }

  // The indexes from a vertex back to its start vertex.
  std::vector<int32_t> BuildVertexIndexVector(int32_t index) const;
  // A vertex for each edge of the same way, in the same order; inside junctions it has only the
  // edge.
  std::vector<RouteVertexEx> WayBackFrom(int32_t index) const;

 private:
  using EdgeSet = std::unordered_set<DirectedEdgeId, DirectedEdgeHash>;
  // Limits of keys: no vertex is below the first, and the second is about to be set.
  static constexpr int32_t noLimit = -2, dueLimit = -1;

  int32_t AddVertex(const NodeId& node, int32_t cost, uint32_t time);
  void Count(const RouteVertexEx& vertex, EdgeSet& counted, int32_t change);
  int32_t CalHeuristicCost(const Edge& edge) const;
  uint32_t CaculateTimeCost(uint32_t time, const Link& link, uint32_t earliest) const;
  void UpdateLowLevelCostValue();

  RouteAttrsAccess& access_;
  const RcmItem& model_;
  TravelNetwork network_;

  std::vector<RouteVertexEx> vertices_;
  NodeMapEx nodeMap_{vertices_};
  OpenSet openSet_;
  DirectedEdges junctionEdges_;
  bool isFull_ = false;
  bool turnsAnywhere_ = false;

  BinPoint ownRefPoint_, otherRefPoint_;
  int32_t odDistance_ = 0;

  uint32_t level_ = 0, maxLevel_ = topLevel;
  std::array<int32_t, topLevel + 1> levelCounts_{};  // open edges, by level
  EdgeSet pushedEdges_, poppedEdges_;                // counted since the last promotion
  // After a promotion, vertices of lower levels are still followed while their keys are below
  // these.
  int32_t plainContinueLimit_ = noLimit, heuristicContinueLimit_ = noLimit;
};

}  // namespace micro
