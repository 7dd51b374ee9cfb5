/*
 * Rates a match by weighted shares for distance, shape and heading, and separately by mixing the
 * fix's signal quality with the candidate's lead, from the arguments alone.
 */
#include "positioning/matching/MatchQuality.h"

#include <algorithm>
#include <cmath>

#include "positioning/geometry/QzMath.h"

namespace CPNL {

namespace {

double Rate(double value, double limit, double weight) {
  return std::max(QzMath::CalScore(value, limit, weight), 0.0);
}

}  // namespace

double MatchProbability(const QzStepCandidate& candidate) {
  return Rate(std::trunc(candidate.m_dDistance), 20, 0.3) + Rate(candidate.m_dShapeDevB, 10, 0.3) +
         Rate(candidate.m_nDeltaHeading, 90, 0.4);
}

double MatchConfidence(const TxTrack& fix, double positionConfidence) {
  const bool measured = fix.m_nActualVsInferPos == 0 && fix.m_nDimension == 2;
  // An m_nHdop of 80 and 8 satellites give 1 - 0.8 + 1 = 1.2, of which an unmeasured fix keeps a
  // fifth as much as a measured one.
  const double signal = 1 - fix.m_nHdop / 100.0 + fix.m_NumSats * 0.125;
  return 0.5 * (measured ? 0.5 : 0.1) * signal + 0.5 * positionConfidence;
}

}  // namespace CPNL
