#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "positioning/indicator/TxIndicator.h"
#include "positioning/matching/HazardSpotTree.h"
#include "positioning/matching/LocationJumpDetecter.h"
#include "positioning/matching/QzStep.h"
#include "positioning/tiles/TxTileManager.h"

namespace CPNL {

class TxNavEngineUser;

// The memory of map matching. Each fix opens a step, whose candidates follow from those of the step
// before along the roads, or are searched anew. The engine calls the operations in the order of
// ProcessMapMatching; all of them need the lock of the user.
class QzTrajectory : public TxTileManagerListener {
 public:
  // Set by the engine.
  uint32_t m_nNEInterval = 1000;  // not 0
  bool m_bDRTrusted = false;      // the road match has calibrated dead reckoning for a while

  explicit QzTrajectory(TxNavEngineUser& user);

  // Null before there were one and two steps.
  QzStep* CurrentStep() { return StepBack(0); }
  QzStep* PreviousStep() { return StepBack(1); }

  // ---- Steps

  void Step(const TxVehicleLocation& fix);
  // Takes back the last steps.
  void Revert(int steps);
  void ResetSteps();
  void CleanRouteCandidates();
  // Forgets what belongs to routes that were replaced or grew.
  void RoutesChanged();
  // The user was set anew: nothing was indicated yet.
  void ResetIndication() { m_bIndicated = false; }
  // Keeps the tiles of all steps.
  bool NotifyDeleteTile(TxTile* tile) override;

  // ---- Candidates of the current step

  void StepSearchCandidates();
  // Lowers candidates whose speed limit the vehicle exceeds by far.
  void SpeedLimitFilter();
  // Marks candidates that lie on the rest of the current route.
  void MergeRoute();
  // Marks candidates that are too far off to be followed.
  void DetectDeviation();
  // Rates how well the way of each candidate has the shape of the fixes' way.
  void ShapeMatch();
  // Moves each candidate to where its edge is closest to the fix.
  void AdjustCandidate();
  void HandleScore();
  void SortCandidates();
  // Searches anew when no candidate is left.
  void Recover();
  // Without a candidate on the routes: matches the fix with the tiles alone.
  void HandleRawMM();

  // ---- Output

  void FindBifurcation();
  void HandleIndicate();
  void HandleMpp();
  void HandleHazardSpot();

  // ---- The host's questions

  bool GetAllAroundCandidates(std::vector<QzMatIndicator>& roads, bool widen, int radius);
  bool GetAllCachedCandidates(std::vector<QzMatIndicator>& roads);
  bool SelectCandidate(const TxIndex& edge, bool widen, int radius);

 private:
  static constexpr int stepCapacity = 8;
  enum class TileSearch { Found, Nothing, NoTile };

  // So many steps before the current one; null if there is none.
  QzStep* StepBack(int steps);
  void FollowPrevious(QzStep& step, const QzStep* previous);
  void SetSearchLimits(QzStep& step, const QzStep* previous);
  int MaxDeviations(double speed) const;
  int RouteToPrefer(const QzStep& step, const QzStep* previous);

  bool IsBesideRoute(QzStep& step);
  bool StepSearchCandidatesBaseOnTopo();
  bool StepSearchCandidatesBaseOnRoute();
  bool StepSearchCandidatesBaseOnTile();
  TileSearch SearchCandidatesBaseOnTile(std::vector<QzSnapCandidate>& found, bool widen,
                                        int radius);
  void FollowCandidate(QzStepCandidate& source, int route);
  std::optional<QzStepCandidate> ReadTarget(const QzStepCandidate& source,
                                            const TxTopoTree::Place& target, int route);
  void AdjustCandidate(QzStepCandidate& candidate);
  bool IsDeviated(const QzStep& step, QzStepCandidate& candidate);
  bool IsAtJunction(const QzStep& step, const QzStepCandidate& candidate) const;
  // By its place in the routes or tiles; null when that is gone.
  TxEdge* FindEdge(const QzSnapInfo& place);
  // Of the fixes' clock. Fixes that were carried forward keep the time of their source.
  static int SecondsBetween(const TxTrack& from, const TxTrack& to);

  void HandleRouteTopoIndi(QzStep& step, TxIndicator& out);
  void IndicateOnRoute(const QzStepCandidate& best, const TxVehicleLocation& fix, TxIndicator& out);
  void MoveToNearestEdge(const TxVehicleLocation& fix, TxOnRoute& position);
  void IndicateRawMatch(const QzStep& step, TxIndicator& out);

  void HandleTileTopoIndi(QzStep& step, TxIndicator& out);
  void UpdateReferenceDistance(QzStep& step, const QzStepCandidate& head) const;
  bool HoldsRouteBeside(QzStep& step, TxIndicator& out) const;
  void IndicateRouteEdge(const QzStepCandidate& head, const TxVehicleLocation& fix,
                         TxIndicator& out);
  void IndicateTileEdge(const QzStepCandidate& head, const TxVehicleLocation& fix,
                        TxIndicator& out);
  void IndicateOffRoad(const TxVehicleLocation& fix, TxIndicator& out);

  void CountDeviation(QzStep& step) const;
  bool HoldsRoute(const QzStep& step) const;
  double PredictDistance(const QzStepCandidate& candidate, const TxVehicleLocation& fix) const;

  TxNavEngineUser& m_User;
  const bool m_bTileTopology;
  std::array<QzStep, stepCapacity> m_Steps;
  int m_nSteps = 0;  // since the start, less the reverted ones
  LocationJumpDetecter m_JumpDetecter;
  std::unique_ptr<HazardSpotTree> m_pHazardSpots;
  bool m_bUserSelected = false;  // since the last indication
  bool m_bIndicated = false;
  int32_t m_nLastStatus = 0;  // as indicated
};

}  // namespace CPNL
