/*
 * Keeps two positions side by side, the raw fix and a corrected one that starts out equal to it.
 * UpdateGPS restarts both at a fix that can't be compared with the last one, predicts the
 * corrected one on when the fix is a jump, and otherwise moves it by the step between the two
 * fixes. The offset that a jump leaves stays until Check finds the two close enough or a restart
 * clears it.
 */
#include "positioning/engine/QzLocCorrecter.h"

#include <algorithm>
#include <cmath>

#include "positioning/geometry/QzMath.h"

namespace CPNL {

namespace {

constexpr int maxGapSec = 15;           // farther apart, fixes aren't compared
constexpr int maxHeadingChange = 30;    // nor when the vehicle turned more
constexpr int maxMoveHeadingDiff = 60;  // between the heading and the direction of the move
constexpr int distMargin = 16;          // added to the expected move
constexpr int maxPredictSec = 3;
constexpr int rejoinHeading = 20;
constexpr int rejoinTenths = 10;  // of a second of travel, within which the fix is close enough

int DistanceOf(const TxLocation& from, const TxLocation& to) {
  return QzMath::DistanceEx(static_cast<long>(to.m_nLat - from.m_nLat),
                            static_cast<long>(to.m_nLon - from.m_nLon),
                            static_cast<int>(QzMath::GetCosLat(from.m_nLat)));
}

int HeadingFrom(const TxLocation& from, const TxLocation& to) {
  return QzMath::CalHeading(from.m_nLat, from.m_nLon, to.m_nLat, to.m_nLon);
}

}  // namespace

void QzLocCorrecter::Reset() {
  m_CorrectedGPS = m_RawGPS;
  m_bGPSJump = false;
}

void QzLocCorrecter::UpdateGPS(const TxVehicleLocation& fix) {
  if (m_RawGPS.m_nSecTimeTag == 0 || fix.m_nSecTimeTag - m_RawGPS.m_nSecTimeTag > maxGapSec ||
      QzMath::CalDeltaHeading(fix.m_nHeading, m_RawGPS.m_nHeading) > maxHeadingChange) {
    m_RawGPS = fix;
    // Reset copies the raw fix, so the new one has to be stored first.
    Reset();
  } else if (IsJump(fix)) {
    m_bGPSJump = true;
    Predict(fix);
  } else {
    Follow(fix);
    Check();
  }
}

bool QzLocCorrecter::IsJump(const TxVehicleLocation& fix) const {
  const int moved = DistanceOf(m_RawGPS, fix);
  const int heading = QzMath::AverageHeading(fix.m_nHeading, m_RawGPS.m_nHeading);
  if (moved > 6 &&
      QzMath::CalDeltaHeading(heading, HeadingFrom(m_RawGPS, fix)) > maxMoveHeadingDiff)
    return true;
  const int seconds = fix.m_nSecTimeTag - m_RawGPS.m_nSecTimeTag;
  // The mean speed times the seconds, over 10, is the expected move. With both speeds at 200 and 1
  // second, 400 / 20 + 16 is 36, so a move of 37 is a jump and one of 36 isn't.
  return static_cast<int>((fix.m_nSpeed + m_RawGPS.m_nSpeed) * seconds / 20 + distMargin) < moved;
}

void QzLocCorrecter::Follow(const TxVehicleLocation& fix) {
  // Both sums need the previous raw fix, so they come before it is overwritten.
  const double lat = m_CorrectedGPS.m_nLat + std::trunc(fix.m_nLat - m_RawGPS.m_nLat);
  const double lon = m_CorrectedGPS.m_nLon + std::trunc(fix.m_nLon - m_RawGPS.m_nLon);
  m_CorrectedGPS = m_RawGPS = fix;
  m_CorrectedGPS.m_nLat = std::trunc(lat);
  m_CorrectedGPS.m_nLon = std::trunc(lon);
}

void QzLocCorrecter::Predict(const TxVehicleLocation& fix) {
  // The corrected position carries the last fix's time, as the whole fix is copied into it before
  // its place is set. After a gap of 10 seconds it still moves on for 3 only.
  const int seconds = fix.m_nSecTimeTag - m_CorrectedGPS.m_nSecTimeTag;
  TxLocation moved = m_CorrectedGPS;
  moved.Predict(std::min(seconds, maxPredictSec) * 100);
  m_CorrectedGPS = m_RawGPS = fix;
  m_CorrectedGPS.m_nLat = std::trunc(moved.m_nLat);
  m_CorrectedGPS.m_nLon = std::trunc(moved.m_nLon);
}

void QzLocCorrecter::Check() {
  int turned =
      QzMath::CalDeltaHeading(HeadingFrom(m_CorrectedGPS, m_RawGPS), m_CorrectedGPS.m_nHeading);
  // Ahead and behind count alike: 170 degrees becomes 10.
  if (turned > 90) turned = 180 - turned;
  const int reach =
      static_cast<int>(rejoinTenths * m_RawGPS.m_nSpeed / 10 + 2 * m_RawGPS.m_nErrSize);
  if (DistanceOf(m_RawGPS, m_CorrectedGPS) < reach && turned < rejoinHeading) Reset();
}

}  // namespace CPNL
