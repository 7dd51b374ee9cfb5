#include "positioning/deadreckoning/QzCalibrator.h"

#include <algorithm>

#include "positioning/deadreckoning/QzDRMath.h"
#include "positioning/geometry/QzMath.h"

namespace CPNL {

namespace {

constexpr int maxBadFixes = 30;
constexpr int maxHeadingDiff = 44;
constexpr int farFromBifurcation = 200;  // 1e-5 degree
constexpr int goodFixesOffRoad = 3;
constexpr int gpsCalibsToEndWarmUp = 60;
constexpr double gpsJumpDistance = 20;  // 1e-5 degree
constexpr int jumpReports = 9;
constexpr int matchInterval = 8;

// `base` moved to the moment of `later`.
QzGPSData PredictCalibLocation(const QzGPSData& later, const QzGPSData& base) {
  QzGPSData moved = base;
  if (base.m_nTimeTag == 0 || later.m_nTimeTag <= base.m_nTimeTag) return moved;
  const double half = (later.m_nTimeTag - base.m_nTimeTag) * 0.001 * 0.5;
  moved.m_dLat += QzDRMath::MeterToDegree(half * (later.m_dVn + base.m_dVn));
  moved.m_dLon += QzDRMath::MeterToDegree(half * (later.m_dVe + base.m_dVe)) /
                  QzDRMath::GetCosLat(moved.m_dLat);
  return moved;
}

// A reference that moves like `raw` and belongs to the fix's moment.
void TakeMotion(QzGPSData& reference, const QzGPSData& raw, const QzGPSData& gps) {
  reference.m_dSpeed = raw.m_dSpeed;
  reference.SpeedToEastNorth();
  reference.m_nTimeTag = gps.m_nTimeTag;
  reference.m_nFixTime = gps.m_nFixTime;
}

void TakePlace(QzGPSData& target, const QzGPSData& source) {
  target.m_dLat = source.m_dLat;
  target.m_dLon = source.m_dLon;
}

}  // namespace

QzCalibrator::QzCalibrator(const Settings& settings)
    : m_Settings(settings), m_Log("Calib_DR_output", settings.m_bLog, settings.m_strBaseFolder) {}

QzDRCalibType QzCalibrator::Proc(const QzGPSData& gps, const QzGPSData& previousGps,
                                 const QzCalibMatch& match, const QzMatchHistory& history,
                                 QzGPSData& raw, QzGPSData& reference) {
  const bool goodDilution = gps.m_dHdop > 0 && gps.m_dHdop <= 3;
  if (!goodDilution && gps.m_nNumSats <= 3) ++m_nBadFixes;

  QzDRCalibType type = DR_CALIB_PREDICTION;
  if (UseGPSToCalibrate(gps, match)) {
    type = DR_CALIB_GPS;
    reference = gps;
    ++m_nGpsCalibs;
    if ((!m_bDRPosInitialized || m_nBadFixes >= maxBadFixes) &&
        m_nGpsCalibs >= m_Settings.m_nGpsCalibsNeeded) {
      TakePlace(raw, gps);
      raw.m_dHeading = gps.m_dHeading;
      MarkMoved();
    }
    m_nBadFixes = 0;
  } else if (UseMMToCalibrate(match, history)) {
    type = DR_CALIB_MATCH;
    reference = PredictCalibLocation(raw, match.m_Matched);
    TakeMotion(reference, raw, gps);
    m_nGpsCalibs = 0;
    if (!m_bDRPosInitialized) {
      TakePlace(raw, match.m_Matched);
      MarkMoved();
    }
  } else {
    reference = PredictCalibLocation(raw, m_SavedPosition);
    if (match.m_bTraceSimilar && match.IsTraceNear()) reference.m_dHeading = gps.m_dHeading;
    TakeMotion(reference, raw, gps);
    m_nGpsCalibs = 0;
  }

  // Off road nothing but the fixes tells where the vehicle is.
  const bool good = !match.IsOnRoad() && gps.HasGoodSignal();
  m_nGoodOffRoad = good ? std::min(m_nGoodOffRoad + 1, goodFixesOffRoad) : 0;
  if (m_nGoodOffRoad == goodFixesOffRoad && (!CheckGpsJump(gps, previousGps) || !m_bWarmUp)) {
    type = DR_CALIB_GPS;
    reference = raw = m_SavedPosition = gps;
    MarkMoved();
  }
  m_Log.WriteBatchLog(reference, type);
  return type;
}

void QzCalibrator::Proc(const QzGPSData& raw, const QzGPSData& matched, QzGPSData& reference) {
  const bool useMatch = m_nMissingFixCalls++ % matchInterval == 0 && matched.HasPosition();
  reference = useMatch ? PredictCalibLocation(raw, matched) : m_SavedPosition;
}

void QzCalibrator::MarkMoved() {
  m_bDRPosInitialized = true;
  m_bResetPreStates = true;
}

bool QzCalibrator::UseGPSToCalibrate(const QzGPSData& gps, const QzCalibMatch& match) const {
  if (!gps.IsValid(m_Settings.m_bCheckPdop, m_Settings.m_nPdopMax, m_Settings.m_nPdopLimit))
    return false;
  const bool plausible = gps.m_dPdop >= 0 && gps.m_dPdop <= m_Settings.m_nPdopMax;
  return plausible || match.IsTraceNear() || !match.m_bTraceSimilar;
}

bool QzCalibrator::UseMMToCalibrate(const QzCalibMatch& match, const QzMatchHistory& history) {
  if (!match.m_bFeedbackUsable || !match.IsOnRoad()) return false;
  if (m_bWarmUp) m_bWarmUp = !IsWarmUpOver(history);
  if (m_bWarmUp) return false;

  const int ahead = static_cast<int>(std::clamp(3 * match.m_Matched.m_dSpeed, 20.0, 40.0));
  if (match.m_nDistToBifurcation < ahead || match.m_nFeedbackHeadingDiff > maxHeadingDiff)
    return false;
  return match.m_nDistFromBifurcation > farFromBifurcation || !match.m_bFeedbackAmbiguous ||
         match.m_bTraceSimilar;
}

bool QzCalibrator::IsWarmUpOver(const QzMatchHistory& history) const {
  if (history.m_Matched.size() < QzMatchHistory::maxSize) return false;
  bool near = true;
  bool nearAndMoving = true;
  bool fast = true;
  for (size_t i = 0; i < history.m_Matched.size(); ++i) {
    const TxVehicleLocation& matched = history.m_Matched[i];
    const TxVehicleLocation& current = history.m_Current[i];
    const double distance =
        QzMath::distance_DM5(matched.m_nLat, matched.m_nLon, current.m_nLat, current.m_nLon);
    const double speed = QzDRMath::MPSToMPH(matched.m_nSpeed / QzDRMath::unitsPerMPS);
    near = near && distance <= 5;
    nearAndMoving = nearAndMoving && distance <= 10 && speed > 10;
    fast = fast && speed > 20;
  }
  return near || nearAndMoving || fast || m_nGpsCalibs >= gpsCalibsToEndWarmUp;
}

bool QzCalibrator::CheckGpsJump(const QzGPSData& gps, const QzGPSData& previousGps) {
  if (previousGps.HasPosition() && DistanceInUnits(gps, previousGps) >= gpsJumpDistance)
    m_nJumpAge = 0;
  if (m_nJumpAge >= 0 && ++m_nJumpAge > jumpReports) m_nJumpAge = -1;
  return m_nJumpAge >= 0;
}

}  // namespace CPNL
