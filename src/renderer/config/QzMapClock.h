#pragma once

#include <chrono>

// The renderer's time: steady, and the same for all threads. Everything that waits, retries or
// fades reads it, so that a test can let time pass without sleeping.
struct QzMapClock {
  using duration = std::chrono::steady_clock::duration;
  using rep = duration::rep;
  using period = duration::period;
  using time_point = std::chrono::time_point<QzMapClock>;
  static constexpr bool is_steady = true;

  static time_point now();
  // The same in seconds; only differences mean something.
  static double seconds() {
    return std::chrono::duration<double>(now().time_since_epoch()).count();
  }

  // For tests: jumps ahead. From the first call on, time moves by such jumps alone.
  static void advance(std::chrono::duration<double> time);
};
