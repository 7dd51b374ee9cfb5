#pragma once

#include <algorithm>
#include <boost/container/static_vector.hpp>
#include <cstddef>
#include <cstdint>

#include "positioning/model/TxNavThreshold.h"
#include "positioning/model/TxVehicleLocation.h"
#include "positioning/snapping/QzSnapCandidate.h"

namespace CPNL {

struct QzStepCandidate;

inline constexpr int roundaboutRoadType = 5;  // of TxEdgeAttribute::m_nRoadType

// A fix that lies farther from a road is not on it, however inaccurate it may be.
inline constexpr int farthestOffset = 80;

// How well a place fits the fix by itself.
inline int BaseScore(const QzSnapResult& place) {
  return place.m_Score.Score(SNAP_SCORE_DISTANCE) + place.m_Score.Score(SNAP_SCORE_HEADING);
}

inline constexpr size_t maxStepCandidates = 10;
// Observers, best first.
using CandidateList = boost::container::static_vector<QzStepCandidate*, maxStepCandidates>;

// A place on a directed edge that a step's fix may belong to.
struct QzStepCandidate : QzSnapCandidate {
  // The candidates of the step before that this one may come from, highest total first.
  CandidateList m_Previous;
  bool m_bDeviated = false;          // too far off: neither ranked nor followed
  double m_dReferenceDistance = 0;   // how far off the fixes of this road were; -1 without history
  int32_t m_nRoadW = 0;              // the road's smoothed turning rate, degrees per second
  bool m_bRouteCandidate = false;    // stands at the end of a route edge that the vehicle passed
  bool m_bForwardCandidate = false;  // on a road that leaves this one a little ahead
  int32_t m_nForwardDistance = 0;    // and how far ahead, or how far ahead was searched
  int32_t m_nOffsetChange = 0;       // by the last projection onto its edge
  double m_dPositionConfidence = 0;

  QzStepCandidate() = default;
  explicit QzStepCandidate(const QzSnapCandidate& place) : QzSnapCandidate(place) {}

  bool IsOnRoute() const { return m_bOnRoute || m_nRouteIdx >= 0; }
  // The best candidate of the step before; null for none.
  QzStepCandidate* GetPrevious() const { return m_Previous.empty() ? nullptr : m_Previous[0]; }
  // Links with a candidate of the step before. Of more than ten the best stay.
  void PointerPrev(QzStepCandidate& candidate);
  // The sum of the totals of this candidate and of the best ones before it, so many steps back.
  int History(int steps) const;
};

// One fix and the places that it may belong to. Steps stay where they are: candidates point to
// those of the step before.
class QzStep {
 public:
  TxVehicleLocation m_Location;
  boost::container::static_vector<QzStepCandidate, maxStepCandidates> m_Candidates;
  // The candidates that haven't deviated: ranked for the road, and for the route.
  CandidateList m_Sorted;
  CandidateList m_RouteSorted;

  bool m_bRestart = false;          // there was no history to go on from
  int32_t m_nRouteIndex = -1;       // the route to prefer; -1 for none
  double m_dReferenceDistance = 0;  // how far off their road the fixes were lately
  int32_t m_nDevCount = 0;          // cycles off the route in a row
  int32_t m_nMaxDevCount = -1;      // from which on the vehicle counts as off the route
  int32_t m_nFixesBeside = 0;       // in a row that fit a road beside the route clearly better
  int32_t m_nRawFlags = 0;          // NavStatus of the plain match with the tiles
  QzSnapCandidate m_RawCandidate;   // and the place it found

  // How the vehicle moves.
  int32_t m_nAverageSpeed = 0;
  int32_t m_nAverageHeading = 0;
  int32_t m_nTurningRate = 0;
  int32_t m_nLatchedHeading = -1;
  int32_t m_nWalkDistance = 0;  // since the fix before
  bool m_bMoving = false;

  // How far the search reaches.
  int32_t m_nSearchRadius = 0;
  int32_t m_nHeadingWindow = 0;
  int32_t m_nPosThresh = 0;
  int32_t m_nMMPosThresh = 0;
  int32_t m_nHeadingThresh = 0;

  QzStep() = default;
  QzStep(const QzStep&) = delete;
  QzStep& operator=(const QzStep&) = delete;

  // Empties the step for another fix.
  void Reset();
  void ClearCandidates();

  // Stores a copy and returns it, or null when the step is full or has the edge already. Of a
  // feature that tiles cut up, the longest piece stays.
  QzStepCandidate* Insert(const QzStepCandidate& candidate);
  void InsertAndlinkPrev(const QzStepCandidate& candidate, QzStepCandidate& previous);

  // Adds the candidates that m_Sorted lacks and orders them by their totals.
  void Sort();
  // Ranks both lists. A step without usable candidates keeps its lists.
  void TrainSort(const TxNavThreshold& threshold);
  void CalPositionConfidence();
  // The reference distance rises at once and falls slowly.
  void NoteOffset(double distance) {
    m_dReferenceDistance = std::max(distance, (distance + 59 * m_dReferenceDistance) / 60);
  }

  // Null without candidates.
  QzStepCandidate* GetBestCandidate() const { return m_Sorted.empty() ? nullptr : m_Sorted[0]; }
  QzStepCandidate* GetBestCandidateRouteEx() const {
    return m_RouteSorted.empty() ? nullptr : m_RouteSorted[0];
  }
};

}  // namespace CPNL
