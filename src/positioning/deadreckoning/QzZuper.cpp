/*
 * Averages the turning rate at standstill into the gyroscope's bias and, after later long stops,
 * adds the filter's rate error to it.
 */
#include "positioning/deadreckoning/QzZuper.h"

namespace CPNL {

namespace {

constexpr int minSamples = 50;

}  // namespace

void QzZuper::Proc(double speed, double yawRate) {
  m_bHeadingHeld = false;
  m_bKeepAndReset = false;

  if (speed <= standstillSpeed) {
    m_bHeadingHeld = m_nCount == 1;
    m_dWkSum += yawRate;
    if (m_nCount > minSamples && !m_bGyroCalibrated) {
      // m_nCount equals the number of samples summed, as driving sets it to 1; the 51st gives the
      // first mean.
      m_dGyroBias = m_dWkSum / m_nCount;
      m_bBiasValid = true;
    }
    ++m_nCount;
    return;
  }

  if (m_bBiasValid && !m_bGyroCalibrated) {
    m_bGyroCalibrated = true;
    m_bKeepAndReset = true;
  } else if (m_bBiasValid && m_nCount > minSamples) {
    m_dGyroBias += m_dKFDeltaWk;
    m_bKeepAndReset = true;
  }
  m_nCount = 1;
  m_dWkSum = 0;
}

}  // namespace CPNL
