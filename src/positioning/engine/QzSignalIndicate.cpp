/*
 * Adds 2 for a usable fix and takes off up to 2 for a miss, down to 5, from where a count of
 * misses decides each drop by 1.
 */
#include "positioning/engine/QzSignalIndicate.h"

#include <algorithm>

namespace CPNL {

void QzSignalIndicate::UpdateGPSSignal(bool usable) {
  constexpr int best = 10;
  constexpr int weak = 5;
  if (usable) {
    m_nWeakCount = 0;
    m_nSignal = std::min(m_nSignal + 2, best);
  } else if (m_nSignal > weak) {
    m_nSignal = std::max(m_nSignal - 2, weak);
  } else if (m_nSignal > 0 && ++m_nWeakCount >= weak + 2 - m_nSignal) {
    // At a level of 5 the second miss gets here, at 1 the sixth.
    m_nWeakCount = 0;
    --m_nSignal;
  }
}

}  // namespace CPNL
