#pragma once

#include <algorithm>
#include <cstdint>

namespace micro {

// A sum of costs, times or lengths. Damaged records make such sums stick at the limit, not wrap.
inline int32_t saturated(int64_t sum) {
  return static_cast<int32_t>(std::clamp<int64_t>(sum, INT32_MIN, INT32_MAX));
}

template <typename... Terms>
int32_t sumOf(Terms... terms) {
  return saturated((int64_t{terms} + ...));
}

}  // namespace micro
