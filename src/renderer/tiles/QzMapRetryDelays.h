#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>

// How long the tiles of the process wait before they ask again for data that failed, in seconds.
// Any thread may set and read it.
struct QzMapRetryDelays {
  // After so many failures in a row, from 1.
  static int64_t After(int64_t failures) {
    if (failures == 1) return initial;
    return std::min<int64_t>(initial + (failures - 1) * increase, longest);
  }

  static inline std::atomic<int32_t> initial = 5;
  static inline std::atomic<int32_t> increase = 5;
  static inline std::atomic<int32_t> longest = INT32_MAX;
};
