/*
 * Holds the state that the engine and its client share, and answers questions from it. IniNav
 * prepares this state for new routes by attaching the indicator to them and running one matching
 * pass by hand. The predictions start from what matching left behind: one follows the road network
 * from the best candidate, the others walk the route from the indicator's place. The candidate
 * queries go to the trajectory under the lock, while the plain accessors leave locking to the
 * caller.
 */
#include "positioning/engine/TxNavEngineUser.h"

#include <set>
#include <utility>

#include "positioning/horizon/QzMpp.h"
#include "positioning/matching/QzTrajectory.h"
#include "positioning/snapping/Snap.h"

namespace CPNL {

struct TxNavEngineUser::TxNavEngineUserImp {
  // The trajectory is built while the user's m_pImp is still null, so its constructor may keep the
  // reference but must not call the user's getters, which read m_pImp.
  explicit TxNavEngineUserImp(TxNavEngineUser& user) : m_Trajectory(user) {
    m_TileManager.AddListener(&m_Trajectory);
  }
  // The tile manager is shared, not owned, so both listeners have to be off its list before the
  // members they point to are destroyed.
  ~TxNavEngineUserImp() {
    m_TileManager.DelListener(&m_Trajectory);
    m_TileManager.DelListener(m_pMpp.get());
  }

  std::mutex m_Lock;
  int32_t m_nUserIndex = 0;
  int32_t m_nMode = 0;
  TxIndicator m_Indicator;
  TxTileManager& m_TileManager = TxTileManager::GetInstance();
  TxRouteManager m_RouteManager;
  PocketThresh m_Threshold;
  QzTrajectory m_Trajectory;
  std::unique_ptr<QzMpp> m_pMpp;
  bool m_bMppOn = false;
  bool m_bMppLogOn = false;
  double m_dPredictTime = 0;
  // m_InitFeatureID counts only while this is set.
  bool m_bInitFeatureID = false;
  TxIndex m_InitFeatureID;
};

TxNavEngineUser::TxNavEngineUser(SOLUTION_TYPE solution) {
  QzSolution::Create(solution);
  m_pImp = std::make_unique<TxNavEngineUserImp>(*this);
}

// This body runs before m_pImp is destroyed, so the Imp's destructor takes the listeners off when
// the solution is already gone.
TxNavEngineUser::~TxNavEngineUser() { QzSolution::DelInstance(); }

void TxNavEngineUser::IniNav(const TxVehicleLocation* fix) {
  TxIndicator& indicator = m_pImp->m_Indicator;
  QzTrajectory& trajectory = m_pImp->m_Trajectory;
  indicator.m_nNeMode = m_pImp->m_nMode;
  // Stands before the early return, so the trajectory hears of the change even when there is no
  // route to attach to.
  trajectory.RoutesChanged();
  // Without a first edge there is nothing to match with yet; the engine attaches the position
  // later.
  if (!indicator.m_OnRoute.SetRouteManager(&GetRouteManager())) return;
  trajectory.CleanRouteCandidates();
  // Without a usable fix no matching runs: the flags simply declare the vehicle on the road and
  // the route, where SetRouteManager left it.
  if (!fix || !fix->m_bIsValid) {
    indicator.m_NavStatus |= NAV_STATUS_ROAD | NAV_STATUS_ROUTE | NAV_STATUS_ALIGNED;
    return;
  }
  // Only Step gets the fix. The later calls take no arguments and hand nothing back here, so they
  // build on the state that the trajectory keeps, and their order matters.
  trajectory.Step(*fix);
  trajectory.StepSearchCandidates();
  trajectory.DetectDeviation();
  trajectory.ShapeMatch();
  trajectory.AdjustCandidate();
  trajectory.MergeRoute();
  trajectory.HandleScore();
  trajectory.SortCandidates();
  trajectory.FindBifurcation();
  trajectory.HandleRawMM();
  trajectory.HandleIndicate();
}

TxRouteManager& TxNavEngineUser::GetRouteManager() { return m_pImp->m_RouteManager; }

std::unique_lock<std::mutex> TxNavEngineUser::Lock() { return std::unique_lock(m_pImp->m_Lock); }

TxIndicator& TxNavEngineUser::GetIndicator() { return m_pImp->m_Indicator; }
QzTrajectory& TxNavEngineUser::GetTrajectory() { return m_pImp->m_Trajectory; }
TxTileManager& TxNavEngineUser::GetTileManager() { return m_pImp->m_TileManager; }
TxNavThreshold& TxNavEngineUser::GetNavThreshold() { return m_pImp->m_Threshold; }

int TxNavEngineUser::CheckTileCatched(int64_t* ids, unsigned count) {
  return m_pImp->m_TileManager.CheckTileCatched(ids, count);
}

bool TxNavEngineUser::AddMmTile(std::unique_ptr<TxTile> tile) {
  return m_pImp->m_TileManager.AddTile(std::move(tile), true);
}

// ---- Where the vehicle will be

TxNavEngineUser::PREDICT_RETURN TxNavEngineUser::Snap_MMpredict(const TxVehicleLocation& fix,
                                                                int distance,
                                                                TxVehicleLocation& out) {
  const QzStep* step = m_pImp->m_Trajectory.CurrentStep();
  const QzStepCandidate* best = step ? step->GetBestCandidate() : nullptr;
  const QzSolution* solution = QzSolution::Instance();
  if (!best || !best->m_pNode || !solution || !solution->b_Tile_TopoTree()) return PREDICT_FAILED;

  const TxNavThreshold& threshold = m_pImp->m_Threshold;
  // From here on `out` is overwritten even if the prediction fails; the return above leaves it
  // untouched.
  out = fix;
  QzSnapCandidate place;
  // The fix must snap within the thresholds and onto the best candidate's own node, because the
  // walk below leaves the edge by that node's twin.
  if (Snap::Snap2Edge(*best->m_pNode->m_pQzEdge, out,
                      {.flags = SNAP_LIMIT_HEADING | SNAP_LIMIT_DISTANCE,
                       .maxDist = threshold.m_nPosThresh,
                       .headingLimit = threshold.m_nHeadingThresh,
                       .distWeight = threshold.m_nDistWeight,
                       .headingWeight = threshold.m_nHeadingWeight},
                      place) <= 0 ||
      place.m_pNode != best->m_pNode || distance <= 0)
    return PREDICT_FAILED;

  QzSnapNode node = place;
  std::set<const TxEdge*> visited;
  for (double rest = distance;;) {
    const TxEdge& edge = *node.m_pNode->m_pQzEdge;
    // Each edge may be entered once, in whichever direction. This also guarantees that the walk
    // ends on a ring of roads.
    if (!visited.insert(&edge).second) return PREDICT_LOOP;
    const double left = edge.m_dLength - node.m_dOffset;
    // With 500 units to go, at offset 100 of an edge 300 long, 200 are left here and 300 carry
    // over to the next edge. An exact fit stays at this edge's end.
    if (rest <= left) {
      node.m_dOffset += rest;
      if (!Snap::ReadSnapNode(fix, node, place, threshold, -1)) return PREDICT_FAILED;
      out.m_nLat = place.m_dLat;
      out.m_nLon = place.m_dLon;
      out.m_nHeading = place.m_nHeading;
      return PREDICT_DONE;
    }
    rest -= left;
    const TxEdgeNode& farEnd = *node.m_pNode->TwinNode();
    // Nothing here could choose between several successors, so the walk gives up instead of
    // guessing.
    if (farEnd.m_vSuccessors.size() > 1) return PREDICT_FORK;
    const bool links = !farEnd.m_vSuccessors.empty();
    // A single successor is entered at its start. Without one the clone takes over at its own
    // offset, and if that is null too the road ends.
    node.m_pNode = links ? farEnd.m_vSuccessors.front() : farEnd.m_Clone.pNode;
    node.m_dOffset = links ? 0 : farEnd.m_Clone.m_dOffset;
    if (!node.m_pNode) return PREDICT_DEAD_END;
  }
}

bool TxNavEngineUser::GetPredictedLocAlongRouteByDist(double metres, TxLocation& out) {
  const TxIndicator& indicator = m_pImp->m_Indicator;
  if (!(indicator.m_NavStatus & NAV_STATUS_ROUTE)) return false;
  // Walk a copy, so that asking for a prediction doesn't move the indicator's own place.
  TxOnRoute ahead = indicator.m_OnRoute;
  ahead.WalkRoute(static_cast<int>(metres / metresPerUnitAhead), WALK_ALL);
  out = ahead.m_Location;
  return true;
}

bool TxNavEngineUser::GetPredictedLocAlongRouteBySec(double seconds, TxLocation& out) {
  // The speed is in tenths of a unit a second: 3 seconds at 250 make 75 units. The factor
  // metresPerUnitAhead cancels out in the call below.
  const double units = seconds * m_pImp->m_Indicator.m_VehicleLocation.m_nSpeed / 10;
  return GetPredictedLocAlongRouteByDist(units * metresPerUnitAhead, out);
}

void TxNavEngineUser::SetPredictTime(double seconds) { m_pImp->m_dPredictTime = seconds; }
double TxNavEngineUser::GetPredictTime() const { return m_pImp->m_dPredictTime; }

// ---- The roads that the vehicle may be on

bool TxNavEngineUser::GetAllAroundCandidates(std::vector<QzMatIndicator>& roads, bool widen,
                                             int radius) {
  const auto lock = Lock();
  return m_pImp->m_Trajectory.GetAllAroundCandidates(roads, widen, radius);
}

bool TxNavEngineUser::GetAllCachedCandidates(std::vector<QzMatIndicator>& roads) {
  const auto lock = Lock();
  return m_pImp->m_Trajectory.GetAllCachedCandidates(roads);
}

bool TxNavEngineUser::SelectCandidate(const TxIndex& edge, bool widen, int radius) {
  const auto lock = Lock();
  return m_pImp->m_Trajectory.SelectCandidate(edge, widen, radius);
}

// ---- The path ahead

void TxNavEngineUser::CreateMpp() {
  if (m_pImp->m_pMpp) return;
  m_pImp->m_pMpp = std::make_unique<QzMpp>(this, false);
  m_pImp->m_TileManager.AddListener(m_pImp->m_pMpp.get());
}

QzMpp* TxNavEngineUser::GetMpp() { return m_pImp->m_pMpp.get(); }

void TxNavEngineUser::SetMppConfiguration(const QzMppConfiguration& configuration) {
  // Before CreateMpp there is nothing to configure, and the configuration is dropped, not kept for
  // later.
  if (m_pImp->m_pMpp) m_pImp->m_pMpp->SetMppParametes(configuration);
}

void TxNavEngineUser::SetMpp(bool on) { m_pImp->m_bMppOn = on; }
bool TxNavEngineUser::bMppOn() const { return m_pImp->m_bMppOn; }

void TxNavEngineUser::SetMppLog(bool on, const char* file) {
  // The flag is kept in any case, but the file only reaches a QzMpp that exists already, so call
  // CreateMpp first.
  m_pImp->m_bMppLogOn = on;
  if (m_pImp->m_pMpp) m_pImp->m_pMpp->SetMppLog(on, file);
}

bool TxNavEngineUser::bMppLogOn() const { return m_pImp->m_bMppLogOn; }

// ---- For the engine

int TxNavEngineUser::GetUserIndex() const { return m_pImp->m_nUserIndex; }
int TxNavEngineUser::IncUserIndex() { return m_pImp->m_nUserIndex++; }
void TxNavEngineUser::IniUserIndex() { m_pImp->m_nUserIndex = 0; }
void TxNavEngineUser::SetMode(int mode) { m_pImp->m_nMode = mode; }
int TxNavEngineUser::GetMode() const { return m_pImp->m_nMode; }

void TxNavEngineUser::SetInitFeatureID(bool set, const TxIndex& edge) {
  m_pImp->m_bInitFeatureID = set;
  m_pImp->m_InitFeatureID = edge;
}

bool TxNavEngineUser::GetInitFeatureID(TxIndex& edge) const {
  // The edge is written even when the result is false, so check the result before using it.
  edge = m_pImp->m_InitFeatureID;
  return m_pImp->m_bInitFeatureID;
}

}  // namespace CPNL
