#pragma once

#include <cstdint>
#include <string>

#include "positioning/deadreckoning/QzDRCalibType.h"
#include "positioning/deadreckoning/QzDRLogWriter.h"
#include "positioning/deadreckoning/QzGPSData.h"
#include "positioning/deadreckoning/QzMatchFeedback.h"

namespace CPNL {

// A match in the units of dead reckoning.
struct QzCalibMatch : QzMatchFeedback {
  QzGPSData m_Matched;
  // How the traces of the last fixes and matches compare.
  bool m_bTraceSimilar = false;
  double m_dTraceDistance = 0;

  // Before the first match the status says so without a place.
  bool IsOnRoad() const { return m_nNavStatus & NAV_STATUS_ROAD && m_Matched.HasPosition(); }
  bool IsTraceNear() const { return m_dTraceDistance > 0 && m_dTraceDistance < 20; }
};

// Chooses what dead reckoning is compared with: a good fix, else an unambiguous match, else its own
// last position, moved on. For one thread at a time.
class QzCalibrator {
 public:
  struct Settings {
    bool m_bLog = false;
    int32_t m_nGpsCalibsNeeded = 5;  // in a row, before fixes may move dead reckoning
    bool m_bCheckPdop = false;
    int32_t m_nPdopMax = 58;
    int32_t m_nPdopLimit = 10;
    std::string m_strBaseFolder = ".";
  };
  explicit QzCalibrator(const Settings& settings);

  // The corrected position, after each step of dead reckoning.
  void SaveDRGps(const QzGPSData& position) { m_SavedPosition = position; }

  // With a fix of the same moment as `raw`, the uncorrected position, which may be moved.
  QzDRCalibType Proc(const QzGPSData& gps, const QzGPSData& previousGps, const QzCalibMatch& match,
                     const QzMatchHistory& history, QzGPSData& raw, QzGPSData& reference);
  // While fixes are missing.
  void Proc(const QzGPSData& raw, const QzGPSData& matched, QzGPSData& reference);

  // `raw` was moved: what the filter holds is void. Stays set until it is cleared here.
  bool IsResetPreStates() const { return m_bResetPreStates; }
  void SetResetKFStatesFlag(bool reset) { m_bResetPreStates = reset; }

 private:
  bool UseGPSToCalibrate(const QzGPSData& gps, const QzCalibMatch& match) const;
  bool UseMMToCalibrate(const QzCalibMatch& match, const QzMatchHistory& history);
  bool IsWarmUpOver(const QzMatchHistory& history) const;
  // A jump is reported for nine calls.
  bool CheckGpsJump(const QzGPSData& gps, const QzGPSData& previousGps);
  void MarkMoved();

  const Settings m_Settings;
  QzDRLogWriter m_Log;
  QzGPSData m_SavedPosition;
  bool m_bDRPosInitialized = false;  // a fix or a match placed `raw` once
  bool m_bResetPreStates = false;
  bool m_bWarmUp = true;       // matches aren't trusted yet
  int32_t m_nBadFixes = 0;     // since the last calibration by a fix
  int32_t m_nGpsCalibs = 0;    // in a row
  int32_t m_nGoodOffRoad = 0;  // good fixes off road in a row
  int32_t m_nMissingFixCalls = 0;
  int32_t m_nJumpAge = -1;  // calls since a jump; -1 for none
};

}  // namespace CPNL
