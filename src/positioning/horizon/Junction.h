#pragma once

#include <span>
#include <vector>

#include "positioning/horizon/TimePoint.h"
#include "positioning/model/TxEdge.h"

namespace CPNL {

class TxRouteManager;
struct QzMppConfiguration;

// What the choice of a way depends on.
struct MppPreferences {
  const QzMppConfiguration& m_Config;
  const TxRouteManager* m_pRoutes;  // null without a route
  TimePoint m_Now;                  // UTC
};

// Where travel can go on at the end of a directed edge, and how likely.
class Junction {
 public:
  struct Branch {
    TxEdgeNode* m_pNode;
    double m_dWeight;
    int m_nTurnAngle;  // -180 to 360, see CalWeight
  };

  Junction(const TxEdgeNode& from, const MppPreferences& preferences);

  const std::vector<Branch>& Branches() const { return m_vBranches; }
  // The most probable one; null at a dead end.
  TxEdgeNode* Best() const { return m_pBest; }
  // Of the weights' whole parts.
  int WeightSum() const;
  // The probability of each branch in thirtieths.
  std::vector<int> Shares() const;

  // The different edges that follow a directed edge.
  static std::span<TxEdgeNode* const> Successors(const TxEdgeNode& node);
  // The weight and the turn of the way onto another edge. A turn to the left is a negative angle or
  // 180 and its size.
  static Branch CalWeight(const TxEdgeNode& from, TxEdgeNode& to,
                          const MppPreferences& preferences);
  // How important a road is.
  static float RoadScore(const TxEdge& edge);

 private:
  std::vector<Branch> m_vBranches;
  TxEdgeNode* m_pBest = nullptr;
};

struct MppTurn {
  int m_nAngle = 0;               // -179 to 180, negative to the left
  bool m_bBothNorthWest = false;  // both headings lie between 270 and 360
};
// From a directed edge onto another edge, which is entered at its last point or at its first one.
MppTurn CalTurnAngle(const TxEdgeNode& from, const TxEdge& to, bool fromEnd);

// The way over a roundabout to its most probable exit: the edges inside it, then the exit's own.
// Empty when there is none.
std::vector<TxEdgeNode*> CrossRoundabout(const TxEdgeNode& from, const MppPreferences& preferences);
bool IsRoundabout(const TxEdge& edge);

}  // namespace CPNL
