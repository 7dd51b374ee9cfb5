/*
 * Runs the positioning cycle: fixes and sensor samples come in from other threads, and each cycle
 * settles on one position, matches it for the user and publishes the result. SetFix completes and
 * filters a fix and marks it fresh. Cycle asks dead reckoning for its position, ProcessFix then
 * takes a fresh one or predicts the last one on, and D0 matches it. What D0 leaves in m_Match goes
 * to dead reckoning with the samples that follow.
 */
#include "positioning/engine/TxNavEngine.h"

#include <algorithm>
#include <mutex>

#include "positioning/deadreckoning/QzDRProcessor.h"
#include "positioning/engine/MatchFeedback.h"
#include "positioning/engine/QzSignalIndicate.h"
#include "positioning/engine/SensorAverage.h"
#include "positioning/engine/SimulatedDrive.h"
#include "positioning/engine/Threads.h"
#include "positioning/engine/TxNavEngineUser.h"
#include "positioning/geometry/QzMath.h"
#include "positioning/log/NAVLogWriter.h"
#include "positioning/matching/CourseEstimator.h"
#include "positioning/matching/QzGPSFilter.h"
#include "positioning/matching/QzTrajectory.h"

namespace CPNL {

namespace {

constexpr int maxFixAge = 4000;  // milliseconds; the vehicle moves on for so long without fixes
// Seconds. After that the place and the heading that the filter holds may be another trip's.
constexpr int longestFilterGap = 120;

// The limits are 90 and 180 degrees in units of 1e-5 degrees. A place of 0, 0 counts as no fix,
// while 0 in just one of the two passes. A NaN fails the comparisons.
bool IsPlausible(const TxLocation& fix) {
  return std::abs(fix.m_nLat) <= 9000000 && std::abs(fix.m_nLon) <= 18000000 &&
         !(QzMath::is_zero(fix.m_nLat) && QzMath::is_zero(fix.m_nLon));
}

void Halt(TxLocation& location) {
  location.m_nSpeed = 0;
  location.m_nVn = location.m_nVe = 0;
}

// Dead reckoning and what it is fed with.
struct DeadReckoning {
  explicit DeadReckoning(const QzNavParameters& parameters)
      : m_Processor(parameters, parameters.m_DRFolder),
        m_InputLog("input data", parameters.m_bDRLog, parameters.m_DRFolder) {}

  QzDRProcessor m_Processor;
  QzDRLogWriter m_InputLog;
  SensorAverage m_Vss;
  SensorAverage m_Yaw;
  bool m_bFirstFix = true;  // the first fix doesn't count yet
  TxVehicleLocation m_Fix;  // the newest position by dead reckoning
  TxVehicleLocation m_RawFix;
  int m_nMatchCalibrations = 0;  // in a row

  // One coordinate other than 0 is enough, so a place on the equator counts.
  bool HasPosition() const {
    return !QzMath::is_zero(m_Fix.m_nLat) || !QzMath::is_zero(m_Fix.m_nLon);
  }
};

}  // namespace

// The engine's lock guards every field below it. The user's lock is taken inside it.
class TxNavEngineImp {
 public:
  explicit TxNavEngineImp(const QzNavParameters& parameters);
  ~TxNavEngineImp();

  bool Start();
  void Stop();
  void SetUser(TxNavEngineUser* user, int mode);
  void SetFix(const TxVehicleLocation& fix);
  // Calls the function with dead reckoning, if that is on, and the match of the last cycle.
  template <class Function>
  void FeedDeadReckoning(Function function);
  void SimNav(simMode command, short value);
  void SetInitFeatureID(const TxIndex& edge);
  void SetNavlog(bool on, const std::string& folder);
  int GetMode();

  void Cycle();

  const QzNavParameters m_Parameters;

 private:
  void NavProc();
  void TakeDeadReckonedFix();
  void ProcessFix();
  void D0();
  bool HasRoute(TxNavEngineUser& user);
  void ProcessMapMatching(TxNavEngineUser& user);
  bool HoldsLastMatch(TxNavEngineUser& user);
  void RunStages(QzTrajectory& trajectory);
  void CheckTiles(TxNavEngineUser& user);
  void NavLog(TxNavEngineUser& user);

  NeCondition m_Condition;
  std::unique_ptr<NeThread> m_pThread;
  bool m_bStopped = false;

  std::mutex m_Lock;
  TxNavEngineUser* m_pUser = nullptr;
  int m_nNeMode = 0;
  TxVehicleLocation m_RawFix;
  TxVehicleLocation m_FilteredFix;  // completed, and smoothed where the filter is on
  TxVehicleLocation m_CurFix;       // the position of the current cycle
  bool m_bFixFresh = false;         // there is a new one for the next cycle
  bool m_bMatchOutdated = false;    // the mode or the routes are new since the last match
  CourseEstimator m_CourseEstimator;
  QzGPSFilter m_GPSFilter;
  QzSignalIndicate m_SignalIndicate;
  SimulatedDrive m_Simulation;
  std::unique_ptr<DeadReckoning> m_pDR;  // null while it is off
  QzMatchFeedback m_Match;               // of the last cycle
  bool m_bInitFeature = false;
  TxIndex m_InitFeatureID;
};

TxNavEngineImp::TxNavEngineImp(const QzNavParameters& parameters) : m_Parameters(parameters) {
  if (m_Parameters.m_bDR) m_pDR = std::make_unique<DeadReckoning>(m_Parameters);
  if (m_Parameters.m_bNavlog) SetNavlog(true, m_Parameters.m_NavlogPath);
}

TxNavEngineImp::~TxNavEngineImp() {
  // The thread has to end here: the members declared after m_pThread, the lock among them, are
  // destroyed before it, and a cycle would still use them.
  Stop();
  SetNavlog(false, {});
}

// ---- The thread

bool TxNavEngineImp::Start() {
  // Stopping is final, as the condition would end a new thread at once.
  if (m_pThread || m_bStopped) return false;
  // Kept local until it runs, so a failed start leaves m_pThread null and Start can be called
  // again.
  auto thread = std::make_unique<NeThread>([this] { NavProc(); });
  if (!thread->IsStarted()) return false;
  m_pThread = std::move(thread);
  return true;
}

void TxNavEngineImp::Stop() {
  m_bStopped = true;
  m_Condition.SetCondition(NeCondition::CONDITION_STOP);
  // Destroying the thread object joins the thread, so this returns only after a running cycle. A
  // caller that holds the user's lock would block that cycle and wait forever.
  m_pThread.reset();
}

void TxNavEngineImp::NavProc() {
  while (true) {
    // The wait begins when the last cycle has ended, so the time from one cycle to the next is the
    // interval plus the cycle's own run time.
    const int result = m_Condition.ConditionTimedwait(m_Parameters.m_nInterval);
    if (result == NeCondition::CONDITION_STOP) return;
    // Other conditions, such as CONDITION_START, only begin a new wait.
    if (result == NeCondition::CONDITION_RUN || result == NeCondition::timeout) Cycle();
  }
}

void TxNavEngineImp::Cycle() {
  const std::lock_guard lock(m_Lock);
  // Comes before ProcessFix, which reads the fresh flag and the position that this may set.
  if (m_pDR) TakeDeadReckonedFix();
  ProcessFix();
  D0();
}

// ---- The position of a cycle

void TxNavEngineImp::TakeDeadReckonedFix() {
  if (m_Parameters.m_bLogRawDR) m_pDR->m_Processor.OutputRawDR(m_pDR->m_RawFix);
  QzDRCalibType calibration;
  // Without output the fresh flag stays as SetFix left it, and the count of calibrations stands.
  if (!m_pDR->m_Processor.Output(m_pDR->m_Fix, calibration)) return;
  // A single output with another calibration sets the count back to 0.
  m_pDR->m_nMatchCalibrations = calibration == DR_CALIB_MATCH ? m_pDR->m_nMatchCalibrations + 1 : 0;
  m_bFixFresh = true;
}

void TxNavEngineImp::ProcessFix() {
  if (m_bFixFresh) {
    if (m_pDR)
      m_CurFix = m_pDR->HasPosition() ? m_pDR->m_Fix : m_RawFix;
    else
      m_CurFix = m_FilteredFix;
  } else if (m_CurFix.m_nIncMilliSec <= maxFixAge) {
    // From a fix with an age of 0 and an interval of 1000, the fourth prediction reaches 4000,
    // which still passes. The fifth reaches 5000 and halts the vehicle, and from then on the
    // position stays unchanged until a fresh one comes.
    const int interval = static_cast<int>(m_Parameters.m_nInterval);
    m_CurFix.Predict(interval);
    m_CurFix.m_bIsValid = 0;
    m_CurFix.m_nIncMilliSec += interval;
    if (m_CurFix.m_nIncMilliSec > maxFixAge) Halt(m_CurFix);
  }
  m_bFixFresh = false;
  // A predicted position counts as a miss, so the signal starts to fall in the first cycle without
  // a fresh fix.
  m_SignalIndicate.UpdateGPSSignal(m_CurFix.m_nIncMilliSec == 0 && m_CurFix.m_nFixSource == 1 &&
                                   m_CurFix.m_bIsValid);
}

// ---- The cycle of the user

void TxNavEngineImp::D0() {
  // Without a user the position has still been carried on by ProcessFix, so a later user starts
  // from a current one.
  if (!m_pUser) return;
  TxNavEngineUser& user = *m_pUser;
  const auto lock = user.Lock();
  TxIndicator& indicator = user.GetIndicator();
  indicator.m_nNeMode = m_nNeMode;
  indicator.m_nGPSSignal = m_SignalIndicate.GetSignal();

  // While no route can be attached, the user gets the mode and the signal but no notification.
  if ((m_nNeMode & NE_MODE_ROUTES) && !HasRoute(user)) return;
  if (m_nNeMode & NE_MODE_SIMULATION) {
    m_Simulation.Drive(indicator, m_Parameters.m_nInterval);
  } else if (m_nNeMode & (NE_MODE_TILES | NE_MODE_ROUTES)) {
    ProcessMapMatching(user);
  } else {
    indicator.m_OnRoute.Reset();
    indicator.m_NavStatus = 0;
    indicator.m_RawLocation = m_RawFix;
    indicator.m_VehicleLocation = m_CurFix;
  }

  // Dead reckoning reads this feedback with the samples until the next cycle, so it works with the
  // match of the cycle before.
  if (const QzStep* step = user.GetTrajectory().CurrentStep())
    UpdateDRFeadbackLocation(*step, m_CurFix, user.GetNavThreshold(), indicator, m_Match);
  if (m_pDR) m_pDR->m_Processor.BufferDRMM(m_Match.m_Location, m_CurFix);
  NavLog(user);
  // Called with both locks held. A call from here straight back into SetFix or SetUser would lock
  // the engine a second time.
  user.GotNotification();
  user.IncUserIndex();
}

// Routes may be new since SetUser. They may come without a shape at first: the position is attached
// as soon as there is one.
bool TxNavEngineImp::HasRoute(TxNavEngineUser& user) {
  TxRouteManager& routes = user.GetRouteManager();
  // A result of 0 is taken to mean new routes. Their links are resolved before the trajectory and
  // the log hear of them.
  if (routes.IncNavIndex() == 0) {
    routes.ResolveLink();
    m_bMatchOutdated = true;
    user.GetTrajectory().RoutesChanged();
    NAVLogWriter::GetInstance().SetRoutes(routes, m_CurFix.m_nSecTimeTag);
  }
  TxOnRoute& position = user.GetIndicator().m_OnRoute;
  // A position that already has a point isn't attached again, which keeps its progress along the
  // route.
  return position.GetCurrentPoint() || position.SetRouteManager(&routes);
}

void TxNavEngineImp::ProcessMapMatching(TxNavEngineUser& user) {
  TxIndicator& indicator = user.GetIndicator();
  if (!IsPlausible(m_CurFix)) {  // there never was a fix
    // IniNav has put the vehicle on its route.
    if (indicator.m_NavStatus & NAV_STATUS_ROUTE) return;
    indicator.m_NavStatus = m_nNeMode & NE_MODE_TILES ? NAV_STATUS_NO_TILE : 0;
    indicator.m_RawLocation = indicator.m_VehicleLocation = m_CurFix;
    return;
  }
  QzTrajectory& trajectory = user.GetTrajectory();
  trajectory.Step(m_CurFix);
  // Takes eight outputs in a row that were calibrated by a match.
  trajectory.m_bDRTrusted = m_pDR && m_pDR->m_nMatchCalibrations >= 8;
  // Beyond this age ProcessFix has halted the vehicle, so matching again would bring nothing new.
  if (m_CurFix.m_nIncMilliSec > maxFixAge && HoldsLastMatch(user)) return;
  m_bMatchOutdated = false;

  // Cleared before CheckTiles, which only adds its bit.
  indicator.m_NavStatus = 0;
  if (m_nNeMode & NE_MODE_TILES) CheckTiles(user);
  indicator.m_RawLocation = m_RawFix;
  if (m_pDR) indicator.m_DRFixLocation = m_pDR->m_Fix;
  if (!trajectory.PreviousStep()) indicator.m_VehicleLocation = m_CurFix;

  RunStages(trajectory);
  trajectory.HandleIndicate();
  if (!m_Parameters.m_bRegressionMode) {
    trajectory.HandleMpp();
    trajectory.HandleHazardSpot();
  }
  // Only fixes leave a step to go on from.
  if (!trajectory.CurrentStep()->m_bRestart) trajectory.Revert(m_CurFix.m_nIncMilliSec != 0);
}

// Without fixes the vehicle stands on the road that it was last matched with. It is matched again
// only when it has no road, or when the host has changed what to match with.
bool TxNavEngineImp::HoldsLastMatch(TxNavEngineUser& user) {
  TxIndicator& indicator = user.GetIndicator();
  if (m_bMatchOutdated || !(indicator.m_NavStatus & NAV_STATUS_ROAD)) return false;
  // The indicator holds the location three times, each with its own speed, and all of them have to
  // stop together.
  Halt(indicator.m_VehicleLocation);
  Halt(indicator.m_MatIndicator.m_Location);
  Halt(indicator.m_OnRoute.m_Location);
  // Only this bit is worked out anew. The road and route bits belong to the match that is being
  // held.
  indicator.m_NavStatus &= ~NAV_STATUS_TILES_NEEDED;
  if (m_nNeMode & NE_MODE_TILES) CheckTiles(user);
  return true;
}

void TxNavEngineImp::CheckTiles(TxNavEngineUser& user) {
  TxTileManager& tiles = user.GetTileManager();
  const TxNavThreshold& threshold = user.GetNavThreshold();
  // Cleaning comes first, so the check below sees the tiles that are left.
  if (!m_Parameters.m_bRegressionMode)
    tiles.CleanTiles(m_CurFix, static_cast<unsigned>(threshold.m_nCleanTileDist));
  if (!tiles.GetTile(m_CurFix) || tiles.bNeedReTiles(m_CurFix, threshold.m_nReTileDist))
    user.GetIndicator().m_NavStatus |= NAV_STATUS_TILES_NEEDED;
}

void TxNavEngineImp::RunStages(QzTrajectory& trajectory) {
  // Tiles without a topo tree, and without routes, skip the whole block: only HandleRawMM and
  // FindBifurcation run for them.
  const bool linkedTiles = QzSolution::Instance()->b_Tile_TopoTree();
  if (linkedTiles || (m_nNeMode & NE_MODE_ROUTES)) {
    // Each stage works on the candidates as the earlier ones left them, so the scores have to be
    // there before sorting.
    trajectory.StepSearchCandidates();
    trajectory.SpeedLimitFilter();
    if (linkedTiles) trajectory.MergeRoute();
    trajectory.DetectDeviation();
    trajectory.ShapeMatch();
    trajectory.AdjustCandidate();
    trajectory.HandleScore();
    trajectory.SortCandidates();
    trajectory.Recover();
  }
  if (m_nNeMode & NE_MODE_TILES) trajectory.HandleRawMM();
  trajectory.FindBifurcation();
}

void TxNavEngineImp::NavLog(TxNavEngineUser& user) {
  const QzStep* step = user.GetTrajectory().CurrentStep();
  if (!step) return;
  QzLogCycle cycle{.m_Indicator = user.GetIndicator(), .m_nDevCount = step->m_nDevCount};
  cycle.m_bPredicted = m_CurFix.m_nIncMilliSec != 0;
  // The pointers stay null for positions that aren't in use. They lead to the engine's own fields,
  // which may change as soon as the lock is released.
  if (m_pDR) cycle.m_pDRFix = &m_pDR->m_Fix;
  if (m_pDR && m_Parameters.m_bLogRawDR) cycle.m_pRawDRFix = &m_pDR->m_RawFix;
  if (m_Parameters.m_bGPSfilter) cycle.m_pFilteredFix = &m_FilteredFix;
  NAVLogWriter::GetInstance().NavLog(cycle);
}

// ---- Calls of other threads

void TxNavEngineImp::SetUser(TxNavEngineUser* user, int mode) {
  const std::lock_guard lock(m_Lock);
  // Cycles run under the same lock, so once this call returns none of them uses the former user
  // any more.
  m_pUser = user;
  m_nNeMode = mode;
  // Makes HoldsLastMatch refuse, so the next cycle matches again even if the vehicle has been
  // halted.
  m_bMatchOutdated = true;
  NAVLogWriter::GetInstance().SetUser(mode);
  if (!user) return;

  const auto userLock = user->Lock();
  user->IniUserIndex();
  user->SetMode(mode);
  QzTrajectory& trajectory = user->GetTrajectory();
  trajectory.m_nNEInterval = m_Parameters.m_nInterval;
  trajectory.ResetIndication();
  if (mode & NE_MODE_ROUTES) {
    user->GetRouteManager().ResolveLink();
    if (QzStep* step = trajectory.CurrentStep()) step->m_nDevCount = 0;
  } else {
    // The status bit, the position on the route and the route's candidates go together, or a mode
    // without routes would still show parts of one.
    user->GetIndicator().m_NavStatus &= ~NAV_STATUS_ROUTE;
    user->GetIndicator().m_OnRoute.Reset();
    trajectory.CleanRouteCandidates();
  }
  trajectory.RoutesChanged();
  if (m_bInitFeature) user->SetInitFeatureID(true, m_InitFeatureID);

  TxNavThreshold& threshold = user->GetNavThreshold();
  if (m_pDR) threshold.m_nMinHeadingSpeed = -1;
  threshold.m_nReTileDist = m_Parameters.m_nReTileDist;
  threshold.m_nWaypointDist = m_Parameters.m_nThreshParam;
}

void TxNavEngineImp::SetFix(const TxVehicleLocation& fix) {
  if (!IsPlausible(fix)) return;
  const std::lock_guard lock(m_Lock);
  // In simulation the place comes from the route, so a fix only updates the raw position and the
  // signal. Neither the filter nor dead reckoning gets it.
  if (m_nNeMode & NE_MODE_SIMULATION) {
    if (!fix.m_bIsValid) return;
    m_RawFix = fix;
    m_SignalIndicate.UpdateGPSSignal(true);
    return;
  }
  // Widened to 64 bits so that the difference can't overflow. A time tag of 0 means that there was
  // no fix before; 120 seconds is no gap yet, 121 is one.
  const bool isAfterGap = m_RawFix.m_nSecTimeTag != 0 &&
                          int64_t{fix.m_nSecTimeTag} - m_RawFix.m_nSecTimeTag > longestFilterGap;
  // A network's place between the satellites' would count as a way there and back.
  const bool movesOn = m_bFixFresh || m_CurFix.m_nIncMilliSec <= maxFixAge;
  // While the last position is still being carried on, a fix that tells less is dropped. After
  // that, or after a gap, it is taken, being better than none.
  if (movesOn && !isAfterGap && m_CourseEstimator.TellsLess(fix)) return;
  // Compares with the previous raw fix, so it has to come before the assignment below.
  const bool isAfterCoarse = m_RawFix.IsCoarse() && !fix.IsCoarse();
  m_RawFix = m_FilteredFix = fix;
  // A negative speed becomes 0 in the raw copy only, and Complete gets it as it came. Complete
  // stands first in its condition because a gap would otherwise make || skip it.
  if (fix.m_nSpeed < 0) Halt(m_RawFix);
  // A course that was taken from the positions has nothing to smooth them with, and a coarse fix
  // would draw the next good one off its road.
  if (m_CourseEstimator.Complete(m_FilteredFix) || isAfterGap || isAfterCoarse)
    m_GPSFilter.Restart(m_FilteredFix);
  else if (m_Parameters.m_bGPSfilter)
    m_GPSFilter.Proc(m_FilteredFix);
  // Once dead reckoning has a place, its own output makes the next position fresh, and the fix
  // reaches it only through Run.
  if (!m_pDR || !m_pDR->HasPosition()) m_bFixFresh = true;
  if (!m_pDR) return;
  m_pDR->m_InputLog.WriteGPSData(m_RawFix);
  // The exchange returns the old value, so the first fix is logged but not processed.
  if (!std::exchange(m_pDR->m_bFirstFix, false)) m_pDR->m_Processor.Run(m_RawFix, m_Match);
}

// The function runs under the engine's lock, so a sample waits for a running cycle, and the
// function mustn't call the engine itself.
template <class Function>
void TxNavEngineImp::FeedDeadReckoning(Function function) {
  const std::lock_guard lock(m_Lock);
  if (m_pDR) function(*m_pDR, m_Match);
}

void TxNavEngineImp::SimNav(simMode command, short value) {
  const std::lock_guard lock(m_Lock);
  if (!m_pUser) return;
  // The engine's lock comes first, as in Cycle. In the other order two threads could wait for each
  // other.
  const auto userLock = m_pUser->Lock();
  // The mode isn't tested, so a command takes effect before the simulation is switched on, too.
  SimulatedDrive::Steer(m_pUser->GetIndicator().m_OnRoute, command, value);
}

void TxNavEngineImp::SetInitFeatureID(const TxIndex& edge) {
  const std::lock_guard lock(m_Lock);
  // Only stored here: a user receives it in SetUser, and so does each later one.
  m_bInitFeature = true;
  m_InitFeatureID = edge;
}

void TxNavEngineImp::SetNavlog(bool on, const std::string& folder) {
  const std::lock_guard lock(m_Lock);
  // Without a user this is an empty lock that holds nothing.
  const auto userLock = m_pUser ? m_pUser->Lock() : std::unique_lock<std::mutex>();
  NAVLogWriter& log = NAVLogWriter::GetInstance();
  // Asking for the present state does nothing, so a new folder has no effect while the log is on.
  if (on == log.IsOn()) return;
  if (!on) {
    log.Stop();
    return;
  }
  if (!folder.empty()) log.SetNavlog_Path(folder);
  log.Start({.m_nInterval = m_Parameters.m_nInterval,
             .m_bGPSfilter = m_Parameters.m_bGPSfilter,
             .m_bRegressionMode = m_Parameters.m_bRegressionMode});
}

int TxNavEngineImp::GetMode() {
  const std::lock_guard lock(m_Lock);
  return m_nNeMode;
}

// ---- The engine as its clients see it

TxNavEngine::TxNavEngine(const QzNavParameters& parameters)
    : m_pImp(std::make_unique<TxNavEngineImp>(parameters)) {}

// Defined where TxNavEngineImp is complete, which unique_ptr needs to delete it.
TxNavEngine::~TxNavEngine() = default;

bool TxNavEngine::Start() { return m_pImp->Start(); }

void TxNavEngine::Stop(NeThread* other) {
  m_pImp->Stop();
  // Only waits: the other thread has to end by itself, or this never returns.
  if (other) other->TerminatedWait();
}

void TxNavEngine::SetUser(TxNavEngineUser* user, int mode) { m_pImp->SetUser(user, mode); }
void TxNavEngine::SetFix(const TxVehicleLocation& fix) { m_pImp->SetFix(fix); }

void TxNavEngine::SetVssData(unsigned time, double kilometresPerHour) {
  m_pImp->FeedDeadReckoning([&](DeadReckoning& dr, const QzMatchFeedback& match) {
    // The log gets the sample as it came, dead reckoning the mean of the latest ones.
    dr.m_InputLog.WriteVssData(kilometresPerHour, time);
    dr.m_Processor.RunVSS(dr.m_Vss.Add(kilometresPerHour, time), time, match);
  });
}

void TxNavEngine::SetYawData(unsigned time, double radiansPerSecond) {
  m_pImp->FeedDeadReckoning([&](DeadReckoning& dr, const QzMatchFeedback& match) {
    dr.m_InputLog.WriteYawData(radiansPerSecond, time);
    dr.m_Processor.RunYAW(dr.m_Yaw.Add(radiansPerSecond, time), time, match);
  });
}

void TxNavEngine::SetGearData(unsigned number, unsigned gear) {
  m_pImp->FeedDeadReckoning([&](DeadReckoning& dr, const QzMatchFeedback&) {
    // A gear comes without a time, unlike the other samples, so the time of its arrival is used.
    const uint32_t time = QzMath::GetTickCount();
    dr.m_InputLog.WriteGearData(number, gear, time);
    dr.m_Processor.Run(gear, time);
  });
}

void TxNavEngine::SimNav(simMode command, short value) { m_pImp->SimNav(command, value); }
void TxNavEngine::SetInitFeatureID(const TxIndex& edge) { m_pImp->SetInitFeatureID(edge); }

void TxNavEngine::SetNavlog(bool on, const std::string& folder) { m_pImp->SetNavlog(on, folder); }

// The parameters are constant, so no lock is needed.
unsigned TxNavEngine::GetInterval() const { return m_pImp->m_Parameters.m_nInterval; }

// Whole cycles per second: 300 milliseconds give 3, and more than 1000 give 0. An interval of 0
// gives 1 instead of a division by zero.
unsigned TxNavEngine::GetFrequency() const { return GetInterval() ? 1000 / GetInterval() : 1; }

int TxNavEngine::GetneMode() const { return m_pImp->GetMode(); }

// Runs on the caller's thread, and the engine's lock keeps it apart from a cycle of the engine's
// own.
void TxNavEngine::OneProc() { m_pImp->Cycle(); }

void TxNavEngine::NavProc(std::span<const TxVehicleLocation> fixes) {
  for (const TxVehicleLocation& fix : fixes) {
    m_pImp->SetFix(fix);
    // Follows each fix without a wait. A fix that SetFix dropped gets its cycle, too, which then
    // may predict the last position on.
    m_pImp->Cycle();
  }
}

}  // namespace CPNL
