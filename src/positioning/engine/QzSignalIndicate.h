#pragma once

#include <cstdint>

namespace CPNL {

// How well the fixes come in, from 0 to 10: it rises fast, and falls the slower the lower it is.
class QzSignalIndicate {
 public:
  // Once a cycle: whether it had a measured fix.
  void UpdateGPSSignal(bool usable);
  int GetSignal() const { return m_nSignal; }

 private:
  int32_t m_nSignal = 0;
  int32_t m_nWeakCount = 0;  // updates without a fix since the last drop, at 5 or below
};

}  // namespace CPNL
