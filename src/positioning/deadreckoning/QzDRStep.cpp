// The numerical core of QzDRProcessor: the raw track, its correction and the calibration.

#include <cmath>

#include "positioning/deadreckoning/QzDRMath.h"
#include "positioning/deadreckoning/QzDRProcessor.h"

namespace CPNL {

namespace {

constexpr double largeHeadingError = 45;
// The sixth large error in a row is the first to turn the raw heading, so a single bad reference
// can't.
constexpr int maxLargeHeadingErrors = 5;

}  // namespace

// The rate goes to m_Zuper as measured and loses its bias only at the end, since the average at
// rest must contain the whole bias. This changes m_Yaw in place, so a second call for the same
// sample would subtract the bias twice.
void QzDRProcessor::ProcessZup() {
  m_Zuper.Proc(m_Vss.m_dVelocity, m_Yaw.m_dWk);
  if (const double bias = m_Zuper.GetGyroBias(); !QzMath::is_zero(bias))
    m_dGyroBias = bias;
  else if (m_Stored.m_dGyroBias == QzMemDRLocation::noGyroBias)
    m_dGyroBias = 0;
  else
    m_dGyroBias = m_Stored.m_dGyroBias;

  if (m_Zuper.IsHeadingHeld()) m_dHeldHeading = m_KFDR.m_dHeading;
  // The bias has just been renewed or has taken in the filter's rate error, which must not be
  // added again after the next stop.
  if (m_Zuper.IsKeepAndReset()) {
    m_KF.ReSet_Xpre();
    m_Zuper.SetKFDeltaWk(0);
  }
  m_Yaw.CorrectHeadingRate(m_dGyroBias);
}

void QzDRProcessor::ProcessRawDR() {
  const QzGPSData previous = m_RawDR;
  m_RawDR.m_nTimeTag = m_nSyncTime;
  m_RawDR.m_nFixTime = m_Gps.m_nFixTime;
  m_RawDR.m_dHeading = m_Yaw.CalculateHeading(previous.m_dHeading, m_nDeltaTime);

  // The vehicle moves where the corrected heading points, turned by what the gyroscope saw since.
  const double turned = m_RawDR.m_dHeading - previous.m_dHeading;
  // m_KFDR still holds the pair before. A raw heading that folds from 359 to 1 gives a turn of
  // -358, and 90 - 358 = -268 points the same way as 92.
  m_Vss.ConvertSpeedToEastNorth(m_KFDR.m_dHeading + turned, m_Gear.IsReverse());
  m_RawDR.m_dVn = m_Vss.m_dVn;
  m_RawDR.m_dVe = m_Vss.m_dVe;
  m_RawDR.m_dSpeed = m_Vss.m_dVelocity;
  if (IsSpeedComparable()) m_VelocityCorrection.AddSensorData(m_RawDR, previous);

  // The mean of both velocities times the seconds passed: 10 and 12 m/s north over 100 ms give 22
  // * 0.05 = 1.1 m.
  const double half = m_nDeltaTime * 0.001 * 0.5;
  m_RawDR.m_dLat += QzDRMath::MeterToDegree((previous.m_dVn + m_RawDR.m_dVn) * half);
  m_RawDR.m_dLon += QzDRMath::MeterToDegree((previous.m_dVe + m_RawDR.m_dVe) * half) /
                    QzDRMath::GetCosLat(m_RawDR.m_dLat);
  m_bRawDRDone = true;
}

void QzDRProcessor::ProcessSensorDR() {
  ProcessRawDR();
  m_RawDRLog.WriteBatchLog(m_RawDR);

  m_KFDR.m_nFixTime = m_Gps.m_nFixTime;
  m_KFDR.m_nTimeTag = m_RawDR.m_nTimeTag;
  m_KFDR.m_dLat = m_RawDR.m_dLat - QzDRMath::MeterToDegree(m_KFStates.dN);
  m_KFDR.m_dLon = m_RawDR.m_dLon - QzDRMath::MeterToDegree(m_KFStates.dE);
  m_KFDR.m_dHeading = QzDRMath::FoldHeading(m_RawDR.m_dHeading - m_KFStates.dHeading);
  m_KFDR.m_dVn = m_RawDR.m_dVn;
  m_KFDR.m_dVe = m_RawDR.m_dVe;
  m_KFDR.EastNorthToSpeed();

  // At rest all three headings go back to the held one, so that gyroscope noise can't turn the
  // vehicle. Raw and corrected heading are then equal, hence the heading error of 0.
  if (m_Vss.m_dVelocity <= standstillSpeed) {
    m_KFDR.m_dHeading = m_Gps.m_dHeading = m_RawDR.m_dHeading = m_dHeldHeading;
    m_KF.ReSet_Xpre();
    m_KFStates.dHeading = 0;
  }

  m_Calibrator.SaveDRGps(m_KFDR);
  SetOutput(m_KFDR);
  m_RawLocation = m_RawDR;
  m_KFLog.WriteBatchLog(m_KFDR);
}

void QzDRProcessor::ProcessCalibration() {
  m_nCalibType = m_Calibrator.Proc(m_Gps, m_PrevGps, m_Match, m_History, m_RawDR, m_CalibRef);
  // Comes before ProcessKFDR, so that the new error isn't mixed with those from before the track
  // was moved.
  if (m_Calibrator.IsResetPreStates()) {
    ResetFilter();
    m_Calibrator.SetResetKFStatesFlag(false);
  }
  ProcessKFDR(m_nCalibType == DR_CALIB_GPS);
}

void QzDRProcessor::ProcessMMDRCalibration() {
  m_Calibrator.Proc(m_RawDR, m_Match.m_Matched, m_CalibRef);
  ProcessKFDR(false);
  m_nCalibType = DR_CALIB_MATCH;
}

void QzDRProcessor::ProcessKFDR(bool updateHeading) {
  m_GpsLog.WriteBatchLog(m_Gps);

  KFStates measured;
  // Errors are raw minus reference, because ProcessSensorDR subtracts them from the raw track. It
  // also converts metres back with the same scale for both axes, so the two places must change
  // together.
  measured.dE = QzDRMath::DegreeToMeter(m_RawDR.m_dLon - m_CalibRef.m_dLon);
  measured.dN = QzDRMath::DegreeToMeter(m_RawDR.m_dLat - m_CalibRef.m_dLat);
  measured.dHeading = m_RawDR.m_dHeading - m_CalibRef.m_dHeading;
  measured.dVe = m_RawDR.m_dVe - m_CalibRef.m_dVe;
  measured.dVn = m_RawDR.m_dVn - m_CalibRef.m_dVn;
  // Raw 355 against a reference of 5 gives 350, which becomes -10.
  if (std::abs(measured.dHeading) > 180) measured.dHeading -= std::copysign(360, measured.dHeading);

  if (std::abs(measured.dHeading) <= largeHeadingError) {
    m_nHeadingJumpCount = 0;
  } else if (++m_nHeadingJumpCount > maxLargeHeadingErrors) {
    m_RawDR.m_dHeading = m_CalibRef.m_dHeading;
    measured.dHeading = 0;
    m_KF.ReSet_Xpre();
    m_nHeadingJumpCount = 0;
  }

  KFStates estimate;
  m_KF.Proc(measured, estimate);
  // At rest the estimate is dropped and the earlier states stay, except for the heading that a fix
  // may still set below.
  if (m_Vss.m_dVelocity > standstillSpeed) m_KFStates = estimate;
  if (updateHeading) m_KFStates.dHeading = measured.dHeading;
  m_Zuper.SetKFDeltaWk(m_KFStates.dWk);

  if (IsSpeedComparable())
    m_VelocityCorrection.AddGps(m_Gps);
  else
    m_VelocityCorrection.Reset();
}

void QzDRProcessor::ResetFilter() {
  m_KF.ReSet_XpreAll();
  m_KFStates.Reset();
}

bool QzDRProcessor::IsSpeedComparable() const {
  constexpr int onAlignedRoad = NAV_STATUS_ROAD | NAV_STATUS_ALIGNED;
  return m_nCalibType == DR_CALIB_GPS && (m_Match.m_nNavStatus & onAlignedRoad) == onAlignedRoad;
}

}  // namespace CPNL
