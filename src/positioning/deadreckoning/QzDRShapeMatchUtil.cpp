/*
 * Scores how alike the recent fixes and the recent matched positions run, and gives up on them
 * only after several poor scores in a row. CheckGPSMMTraceSimilarity adds to two traces that last
 * as long as the object and hands them to DoShapeMatch, which weighs the pieces that
 * DoPartShapeMatch rates. Both traces grow together, but a match is compared with the fix accepted
 * one call earlier.
 */
#include "positioning/deadreckoning/QzDRShapeMatchUtil.h"

#include <algorithm>
#include <cmath>

#include "positioning/deadreckoning/QzDRMath.h"
#include "positioning/geometry/QzMath.h"
#include "positioning/model/Distance.h"

namespace CPNL {

namespace {

constexpr size_t traceSize = 5;
constexpr double minMove = 3;  // 1e-5 degree
constexpr double minScore = 0.7;
constexpr int maxDissimilar = 4;

int Bearing(const TxVehicleLocation& from, const TxVehicleLocation& to) {
  return QzMath::CalHeading(from.m_nLat, from.m_nLon, to.m_nLat, to.m_nLon);
}

bool SamePlace(const TxVehicleLocation& a, const TxVehicleLocation& b) {
  return QzMath::is_zero(a.m_nLat - b.m_nLat) && QzMath::is_zero(a.m_nLon - b.m_nLon);
}

void Append(QzDRShapeMatchUtil::Trace& trace, const TxVehicleLocation& location, size_t maxSize) {
  trace.push_back(location);
  if (trace.size() > maxSize) trace.pop_front();
}

// How far a fix lies beside the matched line of travel.
double Offset(const TxVehicleLocation& gps, const TxVehicleLocation& match) {
  const int angle = QzMath::CalDeltaHeading(Bearing(gps, match), match.m_nHeading);
  return DistanceBetween(gps, match) * std::sin(QzDRMath::DegreeToRadians(angle));
}

// Of the pieces from index - 1 to index. Adds the offsets of both ends to a sum that is 0, and else
// that of the later one.
double DoPartShapeMatch(const QzDRShapeMatchUtil::Trace& gps,
                        const QzDRShapeMatchUtil::Trace& matches, size_t index, double& offsets) {
  const TxVehicleLocation& gpsFrom = gps[index - 1];
  const TxVehicleLocation& gpsTo = gps[index];
  const TxVehicleLocation& matchFrom = matches[index - 1];
  const TxVehicleLocation& matchTo = matches[index];

  const int turned = QzMath::CalDeltaHeading(Bearing(gpsTo, gpsFrom), Bearing(matchTo, matchFrom));
  // Pieces 15 degrees apart get 45 / 60 + 0.01 = 0.76; from 60 degrees on only 0.01 is left.
  const double direction = (60 - std::min(turned, 60)) / 60.0 + 0.01;

  const auto [shorter, longer] =
      std::minmax({DistanceBetween(gpsFrom, gpsTo), DistanceBetween(matchFrom, matchTo)});
  // Lengths 6 and 8 give 0.76. Equal lengths take the 1 without dividing, which also covers two
  // pieces of length 0.
  const double length = shorter < longer ? shorter / longer + 0.01 : 1;

  const double offsetFrom = Offset(gpsFrom, matchFrom);
  const double offsetTo = Offset(gpsTo, matchTo);
  offsets += QzMath::is_zero(offsets) ? offsetFrom + offsetTo : offsetTo;
  // A fix trace that drifts away from the road lowers the score: offsets of 2 and then 4 give 1.5
  // as divisor.
  const double growth = offsetFrom < offsetTo ? (offsetTo - offsetFrom) / offsetTo + 1 : 1;

  return direction * length / growth;
}

// Moves a location a little along its heading.
void PredictMMLocation(TxVehicleLocation& location) {
  const double shrink = QzMath::GetCosLat(location.m_nLat) / 8192;
  const double heading = QzDRMath::DegreeToRadians(location.m_nHeading);
  location.m_nLat += (2 * location.m_nSpeed * std::cos(heading) + 50) / 100;
  if (shrink != 0)
    location.m_nLon += (2 * location.m_nSpeed * std::sin(heading) + 50) / 100 / shrink;
}

}  // namespace

void QzDRShapeMatchUtil::CheckGPSMMTraceSimilarity(const TxVehicleLocation& gps,
                                                   TxVehicleLocation& match, bool& similar,
                                                   double& distance) {
  if (!m_GpsTrace.empty()) {
    // A fix at rest or too close to the last one is dropped before either trace grows. Both
    // results then keep what the caller had in them.
    if (gps.m_nSpeed <= 0 || DistanceBetween(gps, m_GpsTrace.back()) < minMove) return;
    if (SamePlace(match, m_MMTrace.back())) PredictMMLocation(match);
  }
  // The match lags a fix behind.
  Append(m_GpsTrace, gps, traceSize + 1);
  Append(m_MMTrace, match, traceSize);
  // The sixth accepted fix is the first to bring results: fixes 1 to 5 meet matches 2 to 6.
  if (m_GpsTrace.size() <= traceSize) return;

  const Trace older(m_GpsTrace.begin(), m_GpsTrace.end() - 1);
  if (DoShapeMatch(older, m_MMTrace, distance) >= minScore)
    m_nDissimilarCount = 0;
  else
    ++m_nDissimilarCount;
  // Four poor scores in a row still count as similar, the fifth doesn't.
  similar = m_nDissimilarCount <= maxDissimilar;
}

double QzDRShapeMatchUtil::DoShapeMatch(const Trace& gps, const Trace& matches, double& distance) {
  if (gps.size() != matches.size()) return 0;
  const size_t size = gps.size();
  // For five points this is 10, and the pieces weigh 0.4, 0.3, 0.2 and 0.1 from the newest back.
  // With fewer than two points the loop never runs, so a 0 never divides.
  const double weights = static_cast<double>(size * (size - 1) / 2);
  double score = 0;
  distance = 0;
  for (size_t i = size; i-- > 1;)
    score += DoPartShapeMatch(gps, matches, i, distance) * static_cast<double>(i) / weights;
  if (size > 0) distance /= static_cast<double>(size);
  return score;
}

}  // namespace CPNL
