#pragma once

namespace CPNL {

// How far dead reckoning is off.
struct KFStates {
  double dE = 0;        // metres, of longitude as at the equator
  double dN = 0;        // metres
  double dHeading = 0;  // degrees
  double dVe = 0;       // metres per second
  double dVn = 0;
  double dWk = 0;  // turning rate, degrees a cycle

  KFStates operator+(const KFStates& other) const;
  KFStates operator-(const KFStates& other) const;
  void Reset() { *this = KFStates(); }
  void ResetHeading() { dHeading = dWk = 0; }
};

// A Kalman filter in its steady state: the gains are fixed.
class QzDRKalmanFilter {
 public:
  // From the measured errors the estimated ones. Expects the next call a cycle later.
  void Proc(const KFStates& measured, KFStates& estimate);

  // Both drop what is expected of the next cycle, ReSet_Xpre only for the heading and its rate.
  void ReSet_XpreAll() { m_Expected.Reset(); }
  void ReSet_Xpre() { m_Expected.ResetHeading(); }

 private:
  KFStates m_Expected;
};

}  // namespace CPNL
