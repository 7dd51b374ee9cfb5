/*
 * Compares the speed of the wheels' sensor with that of GPS in two ways and keeps the ratio as a
 * factor. While no factor is known, AddGps and AddSensorData collect a straight drive; Reset ends
 * it, compares the two distances and clears it. UpdateVelocityObservation needs no drive: it adds
 * each pair of speeds to a density over speed and difference, and fits a line to the peaks. Both
 * ways end in Learn, which stops the collecting for good.
 */
#include "positioning/deadreckoning/QzDRVelocityCorrection.h"

#include <algorithm>
#include <cmath>

#include "positioning/deadreckoning/Kde2d.h"
#include "positioning/deadreckoning/QzDRMath.h"
#include "positioning/geometry/QzMath.h"

namespace CPNL {

namespace {

// The straight drive
constexpr double maxTurn = 5;
constexpr int maxFixes = 300;
constexpr size_t maxStepsPerFix = 50;
constexpr int minMovingFixes = 61;
constexpr double minDistancePerFix = 2.22;
constexpr double minFactor = 0.95;
constexpr double maxFactor = 1.05;

// The cloud of speeds
constexpr double minSpeed = 8.94;  // 20 miles per hour
constexpr double maxSpeed = 40;
constexpr double maxDifference = 2;
// Each new pair fades the ones before it; after 10000 pairs about 37 % of a weight is left.
constexpr double fading = 0.9999;
constexpr double minDensity = 50;

// 350 and 10 differ by 20, not 340. Both have to lie within 0 to 360.
double FoldedDifference(double a, double b) {
  const double difference = std::abs(a - b);
  return difference > 180 ? 360 - difference : difference;
}

}  // namespace

QzDRVelocityCorrection::QzDRVelocityCorrection(double factor)
    : m_dVelocityScaleFactor(factor), m_bCollecting(factor == 1) {
  Kde2d::seq(minSpeed, maxSpeed, 36, m_SpeedGrid);
  Kde2d::seq(-maxDifference, maxDifference, 100, m_DiffGrid);
  m_Density.setZero(m_SpeedGrid.size(), m_DiffGrid.size());
}

void QzDRVelocityCorrection::AddGps(const QzGPSData& fix) {
  if (!m_bCollecting) return;
  // A fix that turned too far closes the drive without being part of it, and becomes the first fix
  // of the next.
  if (m_nFixes > 0 && FoldedDifference(m_FirstFix.m_dHeading, fix.m_dHeading) > maxTurn) Reset();
  if (m_nFixes == 0) m_FirstFix = fix;
  m_LastFix = fix;
  ++m_nFixes;
  m_nMovingFixes += fix.m_dSpeed != 0;
  if (m_nFixes >= maxFixes) Reset();
}

void QzDRVelocityCorrection::AddSensorData(const QzGPSData& current, const QzGPSData& previous) {
  if (!m_bCollecting || m_nFixes == 0 || current.m_nTimeTag < m_LastFix.m_nTimeTag) return;
  if (m_vSteps.size() >= maxStepsPerFix * static_cast<size_t>(m_nFixes)) return;
  m_vSteps.push_back(
      {{current.m_nTimeTag, current.m_dSpeed}, {previous.m_nTimeTag, previous.m_dSpeed}});
}

void QzDRVelocityCorrection::Reset() {
  // Has to come before the clearing, as it reads the collected drive.
  CaculateVelocityScaleFactorUsingDistanceDiff();
  m_nFixes = 0;
  m_nMovingFixes = 0;
  m_vSteps.clear();
}

void QzDRVelocityCorrection::Learn(double factor) {
  m_dVelocityScaleFactor = factor;
  m_bCollecting = false;
}

void QzDRVelocityCorrection::CaculateVelocityScaleFactorUsingDistanceDiff() {
  if (m_nMovingFixes < minMovingFixes) return;
  const double byGps = GetGPSDist();
  // At least 61 fixes got this far, so m_nFixes isn't 0. With 100 fixes, 250 m by GPS and 240 m by
  // the sensors, the factor becomes 1.042.
  if (byGps / m_nFixes <= minDistancePerFix) return;
  // Without a distance by the sensors the ratio is infinite, and so the largest factor.
  Learn(std::clamp(byGps / GetSensorDist(), minFactor, maxFactor));
}

// Takes the straight line between the first and last fix and counts its part along the first
// heading: 400 m at 60 degrees to it count as 200.
double QzDRVelocityCorrection::GetGPSDist() const {
  const int bearing = QzMath::CalHeading(
      m_FirstFix.m_dLat * QzMath::DOUBLE_DM5_SCALE, m_FirstFix.m_dLon * QzMath::DOUBLE_DM5_SCALE,
      m_LastFix.m_dLat * QzMath::DOUBLE_DM5_SCALE, m_LastFix.m_dLon * QzMath::DOUBLE_DM5_SCALE);
  const double turned = FoldedDifference(bearing, m_FirstFix.m_dHeading);
  if (turned > 90) return 0;
  return QzDRMath::DegreeToMeter(QzMath::distance_DM(m_FirstFix.m_dLat, m_FirstFix.m_dLon,
                                                     m_LastFix.m_dLat, m_LastFix.m_dLon) *
                                 std::cos(QzDRMath::DegreeToRadians(turned)));
}

double QzDRVelocityCorrection::GetSensorDist() const {
  double distance = 0;
  for (const Step& step : m_vSteps) {
    const bool first = &step == &m_vSteps.front();
    const bool last = &step == &m_vSteps.back();
    const bool reachesEnd = step.m_Current.m_nTimeTag >= m_LastFix.m_nTimeTag;
    if (!first && reachesEnd && step.m_Previous.m_nTimeTag >= m_LastFix.m_nTimeTag) break;

    // The ends are cut to the fixes, so that both distances cover the same time. With fixes at
    // 1000 and 2000, a first step from 950 to 1050 and a later one from 1950 to 2050 count 50 ms
    // each.
    const uint32_t from = first ? m_FirstFix.m_nTimeTag : step.m_Previous.m_nTimeTag;
    const uint32_t to =
        !first && (last || reachesEnd) ? m_LastFix.m_nTimeTag : step.m_Current.m_nTimeTag;
    distance += static_cast<int32_t>(to - from) * 0.001 *
                (step.m_Current.m_dSpeed + step.m_Previous.m_dSpeed) * 0.5;
  }
  return distance;
}

void QzDRVelocityCorrection::UpdateVelocityObservation(double gpsSpeed, double sensorSpeed) {
  // Written as a negation so that a speed that isn't a number is turned away too.
  if (!(gpsSpeed > minSpeed && sensorSpeed > minSpeed)) return;
  Eigen::MatrixXd observation;
  Kde2d::kde2d(Eigen::VectorXd::Constant(1, sensorSpeed),
               Eigen::VectorXd::Constant(1, gpsSpeed - sensorSpeed), Eigen::Vector2d(6.4, 0.3),
               m_SpeedGrid, m_DiffGrid, observation);
  m_Density = m_Density * fading + observation;

  // The line through 0 that fits each speed's most frequent difference best.
  double products = 0;
  // Weighted least squares for difference = k * speed: a single peak of 0.4 at 20 m/s gives k =
  // 0.02 and so the factor 1.02.
  double squares = 0;
  for (Eigen::Index row = 0; row < m_Density.rows(); ++row) {
    Eigen::Index column = 0;
    const double weight = m_Density.row(row).maxCoeff(&column);
    if (weight <= minDensity) continue;
    const double speed = m_SpeedGrid(row);
    products += speed * m_DiffGrid(column) * weight;
    squares += speed * speed * weight;
  }
  if (squares > 0) Learn(products / squares + 1);
}

}  // namespace CPNL
