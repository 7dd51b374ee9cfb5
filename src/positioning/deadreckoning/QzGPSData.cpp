/*
 * Converts locations and sensor samples into the units of dead reckoning and judges how good a fix
 * is. Set fills a position and derives its velocity parts from speed and heading; EastNorthToSpeed
 * goes the other way. The samples of wheels and gyroscope are stored by Update first and then
 * turned into a velocity or a new heading.
 */
#include "positioning/deadreckoning/QzGPSData.h"

#include <cmath>

#include "positioning/deadreckoning/QzDRMath.h"
#include "positioning/geometry/QzMath.h"

namespace CPNL {

void QzGPSData::Set(const TxVehicleLocation& location) {
  m_nTimeTag = location.m_nSysMilliSec;
  m_nFixTime = static_cast<uint32_t>(location.m_nSecTimeTag);
  m_dLat = location.m_nLat / QzMath::DOUBLE_DM5_SCALE;
  m_dLon = location.m_nLon / QzMath::DOUBLE_DM5_SCALE;
  m_dHeading = location.m_nHeading;
  m_dSpeed = location.m_nSpeed / QzDRMath::unitsPerMPS;
  m_dHdop = location.m_nHdop / 10.0;
  m_dPdop = location.m_nPdop;
  m_nNumSats = location.m_NumSats;
  m_nInferPos = location.m_nActualVsInferPos;
  m_nDimension = location.m_nDimension;
  // Comes last because it reads the heading and speed set above: 10 m/s at heading 90 gives 10
  // east and 0 north.
  SpeedToEastNorth();
}

void QzGPSData::SpeedToEastNorth() {
  const double heading = QzDRMath::DegreeToRadians(m_dHeading);
  m_dVe = m_dSpeed * std::sin(heading);
  m_dVn = m_dSpeed * std::cos(heading);
}

void QzGPSData::EastNorthToSpeed() { m_dSpeed = std::sqrt(m_dVn * m_dVn + m_dVe * m_dVe); }

bool QzGPSData::HasPosition() const { return !QzMath::is_zero(m_dLat) || !QzMath::is_zero(m_dLon); }

bool QzGPSData::HasGoodSignal() const { return m_dHdop > 0 && m_dHdop <= 3 && m_nNumSats > 3; }

bool QzGPSData::IsValid() const { return HasGoodSignal() && m_nInferPos == 0 && m_nDimension == 2; }

bool QzGPSData::IsValid(bool checkPdop, int pdopMax, int pdopLimit) const {
  // With pdopMax 50 and pdopLimit 6, a dilution of 4 passes, 10 fails, and 60 leaves the choice to
  // the horizontal dilution and the satellites.
  if (!checkPdop || m_dPdop < 0 || m_dPdop > pdopMax) return IsValid();
  return m_dPdop <= pdopLimit && m_nInferPos == 0 && m_nDimension == 2;
}

double GetDistOfTwoPoints(const QzGPSData& a, const QzGPSData& b) {
  const double north = QzDRMath::DegreeToMeter(b.m_dLat - a.m_dLat);
  const double east = QzDRMath::DegreeToMeter(b.m_dLon - a.m_dLon) * QzDRMath::GetCosLat(a.m_dLat);
  return std::sqrt(north * north + east * east);
}

double DistanceInUnits(const QzGPSData& a, const QzGPSData& b) {
  return QzMath::distance_DM(a.m_dLat, a.m_dLon, b.m_dLat, b.m_dLon) * QzMath::DOUBLE_DM5_SCALE;
}

void QzVssData::Update(double kilometresPerHour, uint32_t time) {
  m_nTimeTag = time;
  m_dVelocity = QzDRMath::KPHToMPS(kilometresPerHour);
}

void QzVssData::ConvertSpeedToEastNorth(double heading, bool reverse) {
  // In reverse the speed stays positive and its direction is turned around instead.
  const double direction = QzDRMath::DegreeToRadians(reverse ? heading - 180 : heading);
  m_dVe = m_dVelocity * std::sin(direction);
  m_dVn = m_dVelocity * std::cos(direction);
}

void QzYawData::Update(double radiansPerSecond, uint32_t time) {
  m_nTimeTag = time;
  m_dWk = QzDRMath::RadiansToDegree(radiansPerSecond);
}

double QzYawData::CalculateHeading(double heading, int milliseconds) const {
  // From 358 degrees, 500 ms at 10 degrees per second lead to 363, which folds to 3.
  return QzDRMath::FoldHeading(heading + milliseconds * m_dWk / 1000);
}

}  // namespace CPNL
