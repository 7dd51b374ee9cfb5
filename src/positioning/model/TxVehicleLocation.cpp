/*
 * Carries a position along its velocity, converts between speed with heading and the velocity
 * parts, and derives the heading as it appears on a grid where degrees of longitude and latitude
 * are equally long.
 */
#include "positioning/model/TxVehicleLocation.h"

#include <cmath>

#include "positioning/geometry/QzMath.h"

namespace CPNL {

namespace {

// An angle folded into the half turn, and back from beyond the right angle.
int Fold(int degrees) {
  degrees %= 180;
  return degrees > 90 ? 180 - degrees : degrees;
}

}  // namespace

void TxLocation::Predict(int milliseconds) {
  if (milliseconds == 0) return;
  const int64_t time = milliseconds / 10;
  // The shift rounds down, so a southward step would come out longer than a northward one: -200
  // over 1000 ms gives -20, and the added one makes it -19, matching the 19 of +200.
  const int64_t north = (m_nVn * time >> 10) + (m_nVn < 0);
  const int cosLat = static_cast<int>(QzMath::GetCosLat(m_nLat));
  const int64_t east = (cosLat ? m_nVe * time * 8 / cosLat : 0) + (m_nVe < 0);
  m_nLat += static_cast<double>(north);
  m_nLon += static_cast<double>(east);
}

int TxLocation::AdjustHeadingwithoutCoslat() {
  const int heading = m_nHeading;
  const int quadrant = heading / 90;
  m_nHeadingNoCoslat = m_nHeading;

  const int cosine = QzMath::CosY(heading);
  const int cosLat = static_cast<int>(QzMath::GetCosLat(m_nLat));
  // Due east or west and at a pole the heading copied above stands.
  if (cosine == 0 || cosLat == 0) return quadrant;

  int tangent = (QzMath::SinY(heading) * 8192 + (cosine >> 1)) / cosine;
  int scale = 8192;
  if (tangent > 262144 || tangent < -262144) {
    tangent >>= 13;
    scale = 1;
  }
  const int stretched = static_cast<int>(int64_t{tangent} * 8192 / cosLat);
  const int turned = Fold(QzMath::Atan2(stretched, scale) / 256) - Fold(heading);
  // In even quadrants the angle from the meridian grows with the heading, in odd ones it shrinks:
  // a turn of 14 makes 74 of 60, but 106 of 120.
  m_nHeadingNoCoslat =
      static_cast<int16_t>(quadrant % 2 == 0 ? heading + turned : heading - turned);
  return quadrant;
}

void TxLocation::SpeedToVelocity() {
  const int speed = static_cast<int>(m_nSpeed);
  m_nVe = static_cast<int16_t>(QzMath::xSinY(speed, m_nHeading));
  m_nVn = static_cast<int16_t>(QzMath::xCosY(speed, m_nHeading));
}

int TxLocation::VelocityToSpeed() {
  const int speed = static_cast<int16_t>(QzMath::RootSquareSum(m_nVn, m_nVe));
  m_nSpeed = speed;
  return speed;
}

bool TxLocation::CloseTo(const TxLocation& other, int distance) const {
  return std::abs(m_nLat - other.m_nLat) < distance && std::abs(m_nLon - other.m_nLon) < distance;
}

}  // namespace CPNL
