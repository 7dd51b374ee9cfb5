#include "positioning/matching/CourseEstimator.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "positioning/geometry/QzMath.h"
#include "positioning/model/Distance.h"

namespace CPNL {

namespace {

constexpr int longestBaseline = 16;  // seconds; an older fix says little about the present course
constexpr size_t longestTrail = 16;
constexpr double fastest = 900;         // 100 m/s
constexpr int widestDisagreement = 45;  // degrees between a measured heading and the way
constexpr double twoStrides = 1.75;  // of the noise's length each, with a bend of up to 60 degrees
constexpr double mostStrides = 4;    // of the second one's length; else the first was a jump

// How far apart two fixes of a standing vehicle may lie.
int NoiseOf(const TxVehicleLocation& fix) {
  constexpr int least = 15, most = 40, unknownError = 0xFFFF;
  return fix.m_nErrSize == unknownError ? least : std::clamp(2 * fix.m_nErrSize, least, most);
}

// Whether the way before says nothing about the course from here on: after a gap in the fixes, and
// when a measured speed falls to 0, since the vehicle may drive off in any direction.
bool BeginsAnew(const TxVehicleLocation& last, const TxVehicleLocation& fix) {
  const int64_t seconds = int64_t{fix.m_nSecTimeTag} - last.m_nSecTimeTag;
  return seconds < 0 || seconds > longestBaseline || (fix.m_nSpeed <= 0 && last.m_nSpeed > 0);
}

}  // namespace

bool CourseEstimator::TellsLess(const TxVehicleLocation& fix) const {
  constexpr int usualError = 6;  // of satellites; smaller ones differ by more than twice
  if (m_vTrail.empty() || fix.m_nSpeed > 0) return false;
  const TxVehicleLocation& last = m_vTrail.back();
  if (fix.m_nSpeed == 0 && last.m_nSpeed > 0) return false;  // it has stopped
  return (fix.m_nSpeed < 0 && last.m_nSpeed == 0) ||
         fix.m_nErrSize > 2 * std::max<int>(last.m_nErrSize, usualError);
}

bool CourseEstimator::Complete(TxVehicleLocation& fix) {
  const bool hasSpeed = fix.m_nSpeed > 0;
  const bool hasHeading = fix.m_nHeading >= 0;
  if (!m_vTrail.empty() && BeginsAnew(m_vTrail.back(), fix)) {
    m_vTrail.clear();
    m_nHeading = -1;
    m_Departure.reset();
    m_bMoves = false;
  }
  const bool jumps = !m_vTrail.empty() && DistanceBetween(m_vTrail.back(), fix) > NoiseOf(fix);
  const std::optional<Course> course = Track(fix);
  if (course && fix.m_nSpeed == 0 && !RefutesStanding(*course, fix)) return jumps;
  m_bMoves = course.has_value();
  fix.m_nSpeed = std::max(fix.m_nSpeed, 0.0);
  if (hasSpeed && hasHeading) m_nHeading = fix.m_nHeading;
  if (hasSpeed ? hasHeading : !course) return false;

  if (course) m_nHeading = course->heading;
  if (!hasSpeed) fix.m_nSpeed = course->speed;
  // The speed of the way outlasts a stop by some seconds, in which a receiver's heading is noise.
  if (!hasHeading || QzMath::CalDeltaHeading(fix.m_nHeading, m_nHeading) > widestDisagreement)
    fix.m_nHeading = m_nHeading;
  fix.m_nVn = fix.m_nVe = 0;
  if (fix.m_nHeading >= 0) fix.SpeedToVelocity();
  return true;
}

bool CourseEstimator::RefutesStanding(const Course& course, const TxVehicleLocation& fix) {
  const std::optional<TxLocation> before = std::exchange(m_Departure, course.from);
  if (m_bMoves) return true;
  const double way = before ? DistanceBetween(*before, fix) : 0;
  if (way > twoStrides * NoiseOf(fix) && way < mostStrides * DistanceBetween(course.from, fix))
    return true;
  m_vTrail = {fix};
  return false;
}

std::optional<CourseEstimator::Course> CourseEstimator::Track(const TxVehicleLocation& fix) {
  const auto from = std::find_if(m_vTrail.rbegin(), m_vTrail.rend(), [&](const auto& earlier) {
    return earlier.m_nSecTimeTag < fix.m_nSecTimeTag &&
           DistanceBetween(earlier, fix) > NoiseOf(fix);
  });
  std::optional<Course> course;
  if (from != m_vTrail.rend()) {
    const double seconds = static_cast<double>(fix.m_nSecTimeTag) - from->m_nSecTimeTag;
    const int heading = QzMath::CalHeading(from->m_nLat, from->m_nLon, fix.m_nLat, fix.m_nLon);
    const double speed = std::round(10 * DistanceBetween(*from, fix) / seconds);
    course = {static_cast<int16_t>(heading % 360), std::clamp(speed, 1.0, fastest), *from};
    m_vTrail.erase(m_vTrail.begin(), seconds > longestBaseline ? m_vTrail.end() : from.base() - 1);
  }
  // The oldest one stays, so that even a crawl is noticed in the end.
  if (m_vTrail.size() == longestTrail) m_vTrail.erase(m_vTrail.begin() + 1);
  m_vTrail.push_back(fix);
  return course;
}

}  // namespace CPNL
