#pragma once

#include <cstdint>

namespace CPNL {

// At most this speed, in metres per second, is standing.
inline constexpr double standstillSpeed = 0.1;

// Learns the gyroscope's bias while the vehicle stands, when it shouldn't show any turning.
class QzZuper {
 public:
  // A sample: metres per second, degrees per second.
  void Proc(double speed, double yawRate);

  // Degrees per second, 0 until it is known.
  double GetGyroBias() const { return m_dGyroBias; }
  // The vehicle has moved off with a known bias.
  bool IsGyroCalibrated() const { return m_bGyroCalibrated; }
  // At the last sample the vehicle came to a stop, or moved off after a stop that was long enough.
  bool IsHeadingHeld() const { return m_bHeadingHeld; }
  bool IsKeepAndReset() const { return m_bKeepAndReset; }
  // The filter's idea of what the bias lacks, for the next time that the vehicle moves off.
  void SetKFDeltaWk(double delta) { m_dKFDeltaWk = delta; }

 private:
  int32_t m_nCount = 1;  // one more than the samples of this stop
  bool m_bBiasValid = false;
  bool m_bGyroCalibrated = false;
  bool m_bKeepAndReset = false;
  bool m_bHeadingHeld = false;
  double m_dWkSum = 0;
  double m_dKFDeltaWk = 0;
  double m_dGyroBias = 0;
};

}  // namespace CPNL
