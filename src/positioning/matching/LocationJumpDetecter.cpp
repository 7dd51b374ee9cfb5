/*
 * Measures each fix against the last accepted one and calls it a jump when the errors and speeds
 * of both don't explain the distance. The comparison starts with the first fix whose coordinates
 * are both nonzero. A jump changes neither the stored fix nor the heading, so the next fix is
 * measured from the same place.
 */
#include "positioning/matching/LocationJumpDetecter.h"

#include <algorithm>
#include <cmath>

#include "positioning/geometry/QzMath.h"
#include "positioning/model/Distance.h"

namespace CPNL {

namespace {

constexpr double minCourseSpeed = 64;  // 7 m/s: below it two fixes tell no course

// Whether a step along one axis is the one that the velocity predicts, within a third of it.
bool IsExpected(double step, int velocity, int seconds) {
  // A velocity of 300 over one second predicts a step of 30, and steps from 20 to 40 pass. For
  // small steps the tolerance stays at 5.
  const int64_t expected = (int64_t{velocity} * seconds + 5) / 10;
  return std::abs(static_cast<int>(step) - expected) <= std::max<int64_t>(expected / 3, 5);
}

}  // namespace

void LocationJumpDetecter::UpdateGPS(const TxVehicleLocation& fix) {
  if (!m_bStarted) {
    m_bJump = false;
    m_nLatchedHeading = fix.m_nHeading;
    m_bStarted = !QzMath::is_zero(fix.m_nLat) && !QzMath::is_zero(fix.m_nLon);
    if (m_bStarted) m_LastFix = fix;
    return;
  }
  int seconds = fix.m_nSecTimeTag - m_LastFix.m_nSecTimeTag;
  // When time runs back, one second is assumed, so that the fix is still tested.
  if (seconds < 0) seconds = 1;
  // The speeds are added, not averaged, which allows twice the way: 100 and 140 over 2 seconds
  // give 48, on top of both errors.
  const double reach = m_LastFix.m_nErrSize + fix.m_nErrSize +
                       std::trunc((fix.m_nSpeed + m_LastFix.m_nSpeed) * seconds / 10);
  m_bJump = seconds <= m_nMaxGap && DistanceBetween(m_LastFix, fix) > reach;
  if (m_bJump) return;
  // A fix with the same or an earlier time replaces the stored one but tells no course.
  if (fix.m_nSecTimeTag > m_LastFix.m_nSecTimeTag) LatchHeading(fix);
  m_LastFix = fix;
}

void LocationJumpDetecter::LatchHeading(const TxVehicleLocation& fix) {
  const double speed = m_LastFix.m_nSpeed;
  if (speed < minCourseSpeed)
    m_nLatchedHeading = fix.m_nHeading;
  else if (speed > minCourseSpeed && DistanceBetween(m_LastFix, fix) > 0.07 * speed)
    m_nLatchedHeading =
        QzMath::CalHeading(m_LastFix.m_nLat, m_LastFix.m_nLon, fix.m_nLat, fix.m_nLon);
}

bool LocationJumpDetecter::g_bWalkable(const TxVehicleLocation& from, const TxVehicleLocation& to) {
  const int seconds = to.m_nSecTimeTag - from.m_nSecTimeTag;
  if (seconds == 0) return true;
  const double shrink = QzMath::GetCosLat(from.m_nLat) / 8192;
  return IsExpected(to.m_nLat - from.m_nLat, from.m_nVn, seconds) &&
         IsExpected((to.m_nLon - from.m_nLon) * shrink, from.m_nVe, seconds);
}

}  // namespace CPNL
