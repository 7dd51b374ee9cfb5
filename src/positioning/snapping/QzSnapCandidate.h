#pragma once

#include <array>
#include <cstdint>

#include "positioning/model/TxIndex.h"

namespace CPNL {

struct TxEdgeNode;

enum QzSnapScoreType {
  SNAP_SCORE_TOTAL = 0,
  SNAP_SCORE_DISTANCE = 1,
  SNAP_SCORE_HEADING = 2,
  SNAP_SCORE_ROUTE = 3,
  SNAP_SCORE_HISTORY = 4,
  SNAP_SCORE_SHAPE = 5,
  SNAP_SCORE_SPEED = 6,
};

// Partial scores and their sum.
class QzSnapScore {
 public:
  int Total() const { return m_nScores[SNAP_SCORE_TOTAL]; }
  int Score(QzSnapScoreType type) const { return m_nScores[type]; }
  // A partial score; the total follows.
  void SetScore(QzSnapScoreType type, int score) {
    m_nScores[SNAP_SCORE_TOTAL] += score - m_nScores[type];
    m_nScores[type] = score;
  }
  void ResetScore() { m_nScores.fill(0); }

 private:
  std::array<int32_t, 7> m_nScores{};
};

enum RoadDirection : int32_t {
  ROAD_DIRECTION_BACKWARD = 0,  // against the digitised direction
  ROAD_DIRECTION_FORWARD = 1,
  ROAD_DIRECTION_ANY = 2,  // no preference
};

// A position's place on an edge.
struct QzSnapResult {
  QzSnapScore m_Score;
  double m_dLat = 0;
  double m_dLon = 0;
  int16_t m_nHeading = 0;       // of travel along the edge
  int16_t m_nDeltaHeading = 0;  // to the position's heading, 0 to 180
  RoadDirection m_nDirection = ROAD_DIRECTION_BACKWARD;
  double m_dSegOffset = 0;     // from the start of the piece to the place
  double m_dDistance = 0;      // from the position to the place
  double m_dPerpDistance = 0;  // from the position to the line of the piece
  double m_dOvershoot = 0;     // how far the position lies beyond the end of the piece
  double m_dDist2Head = 0;     // along the edge
  double m_dDist2Tail = 0;

  // How well the track's shape fits the road's: means and deviations of three series of values.
  int32_t m_nShapeMeanA = 0;
  double m_dShapeDevB = 0;
  int32_t m_nShapeDevC = 0;
  int32_t m_nShapeMeanB = 0;
  int32_t m_nShapeMeanC = 0;

  int16_t m_nRoadType = 0;
  int8_t m_nGrade = 0;
  bool m_bGrade1 = false;  // the grade is 1
  bool m_nInside = false;  // the position lies beside the piece, not before or behind it
};

// Which edge it is.
struct QzSnapInfo {
  TxIndex m_FeatureID;
  int64_t m_nTileID = -1;    // -1 for a route's edge
  int32_t m_nRouteIdx = -1;  // these two are -1 for a tile's edge
  int32_t m_nSegIdx = -1;
  int32_t m_nEdgeIdx = -1;   // the edge's number in its segment, the edge's id in a tile
  int32_t m_nPointIdx = -1;  // where the piece begins
};

// A position on a directed edge.
struct QzSnapNode {
  TxEdgeNode* m_pNode = nullptr;  // where travel starts from
  double m_dOffset = 0;           // how far it has come
  bool m_bOnRoute = false;        // the position lies on a route's edge, too
  // Where it does: the route runs the way in which this edge was digitised.
  bool m_bReserved = true;
  int32_t m_nRouteEdgeID = 0;
  int32_t m_nRouteScore = 0;

  void ResetNode() { *this = QzSnapNode(); }
};

struct QzSnapCandidate : QzSnapResult, QzSnapInfo, QzSnapNode {
  // Keeps the node.
  void ResetCandidate() {
    static_cast<QzSnapResult&>(*this) = QzSnapResult();
    static_cast<QzSnapInfo&>(*this) = QzSnapInfo();
  }
};

}  // namespace CPNL
