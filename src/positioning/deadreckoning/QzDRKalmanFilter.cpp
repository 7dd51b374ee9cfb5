#include "positioning/deadreckoning/QzDRKalmanFilter.h"

namespace CPNL {

namespace {

// Gains, by what is corrected and the innovation that corrects it. That of the turning rate itself
// is 0.
constexpr double positionGain = 0.231661377;
constexpr double headingGain = 0.044793255;
constexpr double velocityGain = 0.961485051;
constexpr double velocityByPosition = 0.000293117;
constexpr double positionByVelocity = 100 * velocityByPosition;
constexpr double rateByHeading = 0.000977347;

}  // namespace

KFStates KFStates::operator+(const KFStates& other) const {
  return {dE + other.dE,   dN + other.dN,   dHeading + other.dHeading,
          dVe + other.dVe, dVn + other.dVn, dWk + other.dWk};
}

KFStates KFStates::operator-(const KFStates& other) const {
  return {dE - other.dE,   dN - other.dN,   dHeading - other.dHeading,
          dVe - other.dVe, dVn - other.dVn, dWk - other.dWk};
}

void QzDRKalmanFilter::Proc(const KFStates& measured, KFStates& estimate) {
  const KFStates innovation = measured - m_Expected;
  const KFStates correction = {
      positionGain * innovation.dE + positionByVelocity * innovation.dVe,
      positionGain * innovation.dN + positionByVelocity * innovation.dVn,
      headingGain * innovation.dHeading,
      velocityGain * innovation.dVe + velocityByPosition * innovation.dE,
      velocityGain * innovation.dVn + velocityByPosition * innovation.dN,
      rateByHeading * innovation.dHeading,
  };
  estimate = m_Expected + correction;

  m_Expected = estimate;
  m_Expected.dE += estimate.dVe;
  m_Expected.dN += estimate.dVn;
  m_Expected.dHeading += estimate.dWk;
}

}  // namespace CPNL
