#include "positioning/deadreckoning/QzDRProcessor.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "positioning/deadreckoning/QzDRMath.h"

namespace CPNL {

namespace {

// Milliseconds
constexpr uint32_t startDelay = 5000;
constexpr int maxSampleGap = 50;
constexpr int maxFixGap = 99;
constexpr uint32_t staleFix = 3000;
constexpr uint32_t staleCalibInterval = 1000;
constexpr uint32_t lateFix = 250;
constexpr uint32_t lateCalibInterval = 1500;

// 1e-5 degree
constexpr double jumpDistance = 10000;
constexpr double maxMatchDistance = 16;

constexpr int confirmations = 10;
constexpr double stuckSpeed = 3;  // metres per second

// Metres
constexpr double nearStored = 100;
constexpr double nearStoredFix = 50;

int32_t Difference(uint32_t later, uint32_t earlier) {
  return static_cast<int32_t>(later - earlier);
}

QzGPSData StartPlace(const QzNavParameters& parameters) {
  QzGPSData place;
  place.m_dLat = parameters.m_nStartLat / QzMath::DOUBLE_DM5_SCALE;
  place.m_dLon = parameters.m_nStartLon / QzMath::DOUBLE_DM5_SCALE;
  place.m_dHeading = parameters.m_nStartHeading;
  return place;
}

void Convert(const QzGPSData& from, TxVehicleLocation& to) {
  const auto speedUnits = [](double speed) {
    using Limits = std::numeric_limits<int16_t>;
    return static_cast<int16_t>(
        std::clamp<double>(speed * 8.9832049, Limits::min(), Limits::max()));
  };
  to.m_bIsValid = 1;
  to.m_nSysMilliSec = from.m_nTimeTag;
  to.m_nSecTimeTag = static_cast<int32_t>(from.m_nFixTime);
  to.m_nLat = from.m_dLat * QzMath::DOUBLE_DM5_SCALE;
  to.m_nLon = from.m_dLon * QzMath::DOUBLE_DM5_SCALE;
  to.m_nHeading = static_cast<int16_t>(from.m_dHeading);
  to.m_nSpeed = speedUnits(from.m_dSpeed);
  to.m_nVe = speedUnits(from.m_dVe);
  to.m_nVn = speedUnits(from.m_dVn);
}

}  // namespace

QzDRProcessor::QzDRProcessor(const QzNavParameters& parameters, const std::string& baseFolder,
                             Clock clock)
    : m_Parameters(parameters),
      m_strBaseFolder(baseFolder),
      m_Clock(clock),
      m_Stored(QzMemDRLocAccessor::ReadMemDRLocation(baseFolder).value_or(QzMemDRLocation())),
      m_dGyroBias(m_Stored.m_dGyroBias),
      m_Calibrator({parameters.m_bDRLog, parameters.m_nDRSetting1, parameters.m_bDRSetting2,
                    parameters.m_nDRSetting3, parameters.m_nDRSetting4, baseFolder}),
      m_VelocityCorrection(m_Stored.m_dVelocityScaleFactor),
      m_GpsLog("Raw_GPS_in_KF", parameters.m_bDRLog, baseFolder),
      m_RawDRLog("RawDR_Output", parameters.m_bDRLog, baseFolder),
      m_KFLog("KF_Output", parameters.m_bDRLog, baseFolder) {}

QzDRProcessor::~QzDRProcessor() { StoreMMLocation(); }

// ---- Input

void QzDRProcessor::RunYAW(double radiansPerSecond, uint32_t time, const QzMatchFeedback& match) {
  Begin(match);
  m_Yaw.Update(radiansPerSecond, time);
  m_bYawUpdated = true;
  if (MayStart() && !Proc()) SetBestGuess();
}

void QzDRProcessor::RunVSS(double kilometresPerHour, uint32_t time, const QzMatchFeedback& match) {
  Begin(match);
  m_RawVss.Update(kilometresPerHour, time);
  const double factor = kilometresPerHour > 0 ? m_VelocityCorrection.GetVelocityScaleFactor() : 1;
  const bool wasMoving = !QzMath::is_zero(m_Vss.m_dVelocity);
  m_Vss.Update(kilometresPerHour * factor, time);
  m_bVssUpdated = true;
  if (!MayStart()) return;
  if (!Proc())
    SetBestGuess();
  else if (wasMoving && QzMath::is_zero(m_Vss.m_dVelocity))
    StoreMMLocation();
}

void QzDRProcessor::Run(const TxVehicleLocation& fix, QzMatchFeedback& match) {
  Begin(match);
  m_Gps.Set(fix);
  CheckGps();
  if (m_Match.IsOnRoad())
    m_ShapeMatch.CheckGPSMMTraceSimilarity(fix, match.m_Location, m_Match.m_bTraceSimilar,
                                           m_Match.m_dTraceDistance);
  else
    m_Match.m_bTraceSimilar = false;
  if (m_Match.IsOnRoad() && m_nStuckCount >= confirmations) {
    m_Match.m_bTraceSimilar = false;
    m_Match.m_dTraceDistance = 0;
  }
  m_bGpsUpdated = true;
  if (!Proc()) SetBestGuess();
  m_PrevGps = m_Gps;
  m_VelocityCorrection.UpdateVelocityObservation(m_Gps.m_dSpeed, m_RawVss.m_dVelocity);
}

void QzDRProcessor::Begin(const QzMatchFeedback& match) {
  if (!m_nStartTick) m_nStartTick = m_Clock();
  static_cast<QzMatchFeedback&>(m_Match) = match;
  m_Match.m_Matched.Set(match.m_Location);
}

bool QzDRProcessor::MayStart() const {
  return m_Gps.HasPosition() || m_Clock() - *m_nStartTick > startDelay;
}

void QzDRProcessor::BufferDRMM(const TxVehicleLocation& matched, const TxVehicleLocation& current) {
  m_History.m_Matched.push_back(matched);
  m_History.m_Current.push_back(current);
  if (m_History.m_Matched.size() <= QzMatchHistory::maxSize) return;
  m_History.m_Matched.pop_front();
  m_History.m_Current.pop_front();
}

// ---- Fixes that can't be right

bool QzDRProcessor::IsGpsValid() const {
  constexpr double minSpeed = 30 / QzDRMath::unitsPerMPS;
  const bool plausiblePdop = m_Gps.m_dPdop != 0 && m_Gps.m_dPdop <= m_Parameters.m_nDRSetting3;
  const bool badPdop =
      m_Parameters.m_bDRSetting2 && plausiblePdop && m_Gps.m_dPdop > m_Parameters.m_nDRSetting4;
  return m_Gps.HasPosition() && m_Gps.m_dSpeed >= minSpeed && m_Gps.IsValid() && !badPdop;
}

void QzDRProcessor::CheckGps() {
  const bool hasPrevious = m_PrevGps.HasPosition();
  const double moved = DistanceInUnits(m_Gps, m_PrevGps);

  // A new place far away counts when ten fixes agree on it.
  if (!IsGpsValid())
    m_nJumpCount = 0;
  else if (hasPrevious && moved >= jumpDistance)
    m_nJumpCount = 1;
  else if (m_nJumpCount > 0 && ++m_nJumpCount == confirmations) {
    m_nJumpCount = 0;
    m_bInitialized = false;
    ResetFilter();
  }

  // The receiver repeats its last place while the vehicle moves.
  const bool frozen = hasPrevious && QzMath::is_zero(moved);
  const double speed = m_Vss.m_dVelocity;
  m_nStuckCount = frozen && speed > stuckSpeed ? std::min(m_nStuckCount + 1, confirmations) : 0;
  if (frozen && IsGpsValid() && speed >= QzDRMath::KPHToMPS(m_Parameters.m_nDRSpeedKph)) {
    m_Gps.m_dHdop = 0;
    m_Gps.m_nInferPos = 1;
  }
}

// ---- The order of things

bool QzDRProcessor::Proc() {
  if (IsSensorDataTimeSync()) {
    if (!m_bInitialized) ProcessInitialization();
    ProcessZup();
    if (m_bInitialized) ProcessSensorDR();
  }
  if (!m_bInitialized) return false;

  if (IsGpsRawDRTimeSync()) {
    ProcessCalibration();
    m_nLastCalibTime = m_Gps.m_nTimeTag;
  } else if (m_Gps.m_nTimeTag != 0 && m_nSyncTime > m_Gps.m_nTimeTag) {
    ProcWithoutFix();
  }
  return true;
}

void QzDRProcessor::ProcWithoutFix() {
  const uint32_t fixAge = m_nSyncTime - m_Gps.m_nTimeTag;
  const uint32_t calibAge = m_nSyncTime - m_nLastCalibTime;
  if (fixAge > staleFix && calibAge >= staleCalibInterval) {
    m_nLastCalibTime = m_nSyncTime;
    ProcessMMDRCalibration();
  } else if (fixAge < lateFix && calibAge >= lateCalibInterval) {
    m_nLastCalibTime = m_nSyncTime;
    ProcessCalibration();
  }
}

bool QzDRProcessor::IsSensorDataTimeSync() {
  if (!m_bVssUpdated || !m_bYawUpdated) return false;
  const int32_t gap = Difference(m_Vss.m_nTimeTag, m_Yaw.m_nTimeTag);
  if (std::abs(gap) > maxSampleGap) {
    (gap > 0 ? m_bYawUpdated : m_bVssUpdated) = false;
    return false;
  }
  const uint32_t time = gap > 0 ? m_Vss.m_nTimeTag : m_Yaw.m_nTimeTag;
  if (m_nSyncTime != 0) m_nDeltaTime = std::max(Difference(time, m_nSyncTime), 0);
  m_nSyncTime = time;
  m_bVssUpdated = false;
  m_bYawUpdated = false;
  return true;
}

bool QzDRProcessor::IsGpsRawDRTimeSync() {
  if (!m_bGpsUpdated || !m_bRawDRDone) return false;
  m_bRawDRDone = false;
  if (std::abs(Difference(m_nSyncTime, m_Gps.m_nTimeTag)) > maxFixGap) return false;
  m_bGpsUpdated = false;
  return true;
}

// ---- Where it starts

void QzDRProcessor::ProcessInitialization() {
  const QzGPSData& stored = m_Stored.m_Location;
  if (!m_Gps.HasPosition()) {
    InitPlace(stored.HasPosition() ? stored : StartPlace(m_Parameters));
  } else if (m_Gps.IsValid()) {
    InitPlace(IsSusResumeCase() ? stored : m_Gps);
    m_bInitialized = true;
  } else {
    m_bInitialized = stored.HasPosition() && GetDistOfTwoPoints(m_Gps, stored) < nearStored;
    InitPlace(m_bInitialized ? stored : m_Gps);
  }
}

// The vehicle stands where it stood when the program ended.
bool QzDRProcessor::IsSusResumeCase() const {
  return m_Stored.m_Gps.HasPosition() && m_Stored.m_Location.HasPosition() &&
         m_Stored.m_Gps.m_dSpeed <= standstillSpeed && m_Gps.m_dSpeed <= standstillSpeed &&
         GetDistOfTwoPoints(m_Gps, m_Stored.m_Gps) <= nearStoredFix &&
         GetDistOfTwoPoints(m_Gps, m_Stored.m_Location) <= nearStored;
}

void QzDRProcessor::InitPlace(const QzGPSData& source) {
  m_dHeldHeading = source.m_dHeading;
  for (QzGPSData* track : {&m_RawDR, &m_KFDR}) {
    track->m_dHeading = source.m_dHeading;
    track->m_dLat = source.m_dLat;
    track->m_dLon = source.m_dLon;
  }
}

// ---- Output

void QzDRProcessor::SetOutput(const QzGPSData& location) {
  if (!location.HasPosition()) return;
  m_Location = location;
  m_bOutputReady = true;
}

void QzDRProcessor::SetBestGuess() {
  if (m_Gps.HasPosition())
    SetOutput(m_Gps);
  else if (m_Stored.m_Location.HasPosition())
    SetOutput(m_Stored.m_Location);
  else
    SetOutput(StartPlace(m_Parameters));
}

bool QzDRProcessor::Output(TxVehicleLocation& location, QzDRCalibType& type) {
  if (!m_bOutputReady) return false;
  Convert(m_Location, location);
  type = m_nCalibType;
  m_bOutputReady = false;
  return true;
}

bool QzDRProcessor::OutputRawDR(TxVehicleLocation& location) const {
  if (!m_bOutputReady) return false;
  Convert(m_RawLocation, location);
  location.m_nLat = std::trunc(location.m_nLat);
  location.m_nLon = std::trunc(location.m_nLon);
  return true;
}

void QzDRProcessor::StoreMMLocation() const {
  const bool matched =
      m_Match.IsOnRoad() && DistanceInUnits(m_KFDR, m_Match.m_Matched) > maxMatchDistance;
  const QzGPSData& location = matched ? m_Match.m_Matched : m_KFDR;
  // A run that never knew its place keeps what the one before it stored.
  if (!location.HasPosition()) return;
  QzMemDRLocAccessor::WriteMemDRLocation(
      {location, m_dGyroBias, m_Gps, m_VelocityCorrection.GetVelocityScaleFactor()},
      m_strBaseFolder);
}

}  // namespace CPNL
