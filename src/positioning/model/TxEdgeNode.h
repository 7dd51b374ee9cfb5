#pragma once

#include <cstdint>
#include <vector>

#include "positioning/model/TxIndex.h"

namespace CPNL {

class TxEdge;
struct TxEdgeNode;

// The node of another tile's copy of the same feature that stands at the same place.
struct TxCloneNode {
  TxEdgeNode* pNode = nullptr;
  double m_dOffset = 0;  // along that node's edge
};

// One end of an edge, and so one direction of travel over it: away from this end. Links to other
// nodes are observers; whoever deletes an edge cuts them first.
struct TxEdgeNode {
  enum Flag : uint8_t {
    TAIL = 1,     // the end at the last shape point
    OUTSIDE = 2,  // the end lies near its tile's border or beyond
  };

  TxEdge* m_pQzEdge = nullptr;  // null in a detached node
  uint8_t m_nFlags = 0;
  // At the same junction: through which nodes travel may go on after it arrives at this end, and
  // from which it arrives here.
  std::vector<TxEdgeNode*> m_vSuccessors;
  std::vector<TxEdgeNode*> m_vPredecessors;
  TxCloneNode m_Clone;
  std::vector<TxEdgeNode*> m_vClonedBy;

  bool IsTail() const { return m_nFlags & TAIL; }
  // The other end of the edge; null for a detached node.
  TxEdgeNode* TwinNode() const;
  // Whether the edge may be travelled from this end to the other.
  bool BeWalk2TwinNode() const;

  // All three fail for a detached node, and for an edge without points.
  bool GetCoordinates(int& lat, int& lon) const;
  // The heading with which travel enters the edge at this end.
  bool GetInDirHeading(short& heading) const;
  // The heading with which travel arrives at this end.
  bool GetOutDirHeading(short& heading) const;

  // Adding keeps the lists free of doubles.
  void AddSuccessors(TxEdgeNode* node);
  void AddPredecessors(TxEdgeNode* node);
  void DelSuccessors(TxEdgeNode* node);
  void DelPredecessors(TxEdgeNode* node);

  // Detaches the node and drops its neighbours. Clones stay.
  void Clear();
};

// The place of an edge in the network. Copies take over the indices, not the links.
struct TxEdgeLink {
  TxEdgeNode m_Node[2];  // head, tail
  std::vector<TxIndex> m_vHeadConnect;
  std::vector<TxIndex> m_vTailConnect;
  std::vector<int64_t> m_vLinkedTiles;  // tiles with a copy of the feature

  TxEdgeLink() = default;
  TxEdgeLink(const TxEdgeLink& other)
      : m_vHeadConnect(other.m_vHeadConnect), m_vTailConnect(other.m_vTailConnect) {}
  TxEdgeLink& operator=(const TxEdgeLink&) = delete;
};

}  // namespace CPNL
