#pragma once

#include <utility>
#include <vector>

#include "positioning/model/TxEdge.h"
#include "positioning/tiles/TxTileManager.h"

namespace CPNL {

// Of all copies of an edge in other tiles the one whose list is the longest, and that list. Equal
// ones keep the edge itself. `listOf` returns a pointer to an edge's list, or null.
template <class ListOf>
auto LongestList(const TxEdge& edge, const TxTileManager* tiles, ListOf listOf) {
  std::pair longest(&edge, listOf(edge));
  if (!tiles || !edge.m_pLink) return longest;
  for (const int64_t id : edge.m_pLink->m_vLinkedTiles) {
    const TxTile* tile = id == edge.m_nTileID ? nullptr : tiles->GetTile(id);
    const TxEdge* copy = tile ? tile->GetEdge(edge.m_FeatureID) : nullptr;
    const auto list = copy ? listOf(*copy) : nullptr;
    if (list && (!longest.second || list->size() > longest.second->size())) longest = {copy, list};
  }
  return longest;
}

// The shape of an edge as a vehicle meets it: points and pieces count from where travel enters. The
// edge is resolved and has two points at least.
class EdgeTravel {
 public:
  // What the map tells at a shape point. Curvature and slope are 1023 when unknown.
  struct Shape {
    int m_nCurvature = unknown;
    int m_nSlope = unknown;
    int m_nHeadingChange = 0;  // degrees, clockwise
  };
  static constexpr int unknown = 1023;

  EdgeTravel(const TxEdgeNode& node, const TxTileManager* tiles)
      : m_Node(node), m_Edge(*node.m_pQzEdge), m_pTiles(tiles) {}

  int Pieces() const { return m_Edge.PointsCount() - 1; }
  const TxPoint& Point(int i) const { return m_Edge.m_vPoints[Stored(i)]; }
  double PieceLength(int piece) const;
  // Along the edge, from its start.
  double DistanceTo(int point) const;
  // The piece that holds a place; a shape point belongs to the one that leads there.
  int PieceAt(double offset) const;
  TxPoint PlaceAt(double offset) const;

  // At the first point.
  Shape ShapeAtStart() const;
  // At any other one. `next` is the directed edge that follows, `previous` the end of the one
  // before; both may be null.
  Shape ShapeAt(int point, const TxEdgeNode* next, const TxEdgeNode* previous) const;
  // From the road before, which this node ends, into this edge.
  int HeadingChangeAtStart(const TxEdgeNode* previous) const;

 private:
  size_t Stored(int point) const {
    return static_cast<size_t>(m_Node.IsTail() ? Pieces() - point : point);
  }
  const TxEdgeAdas::CHSData* Inner(int point) const;
  // What the map tells about the way to the edges at one end; null for nothing.
  const std::vector<TxEdgeAdas::NodeCHS>* Connections(bool atEnd) const;
  // The connection to one edge.
  const TxEdgeAdas::NodeCHS* ConnectionTo(bool atEnd, const TxEdge& edge) const;
  const TxEdgeAdas::NodeCHS* FirstConnection() const;

  // Of travel, along the piece that ends there.
  int PieceHeading(int point) const;
  int HeadingAt(int point) const;
  // With which travel arrives at the first point; `otherwise` when that is unknown.
  int ArrivalHeading(const TxEdgeNode* previous, int otherwise) const;

  const TxEdgeNode& m_Node;
  const TxEdge& m_Edge;
  const TxTileManager* m_pTiles;
};

}  // namespace CPNL
