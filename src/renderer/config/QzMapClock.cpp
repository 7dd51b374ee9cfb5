/*
 * Gives the steady clock's time until advance first stores a held one, and then only that.
 */
#include "renderer/config/QzMapClock.h"

#include <atomic>

namespace {

// Zero while the clock runs by itself.
std::atomic<QzMapClock::rep> heldAt = 0;

}  // namespace

QzMapClock::time_point QzMapClock::now() {
  const rep held = heldAt;
  return time_point(held != 0 ? duration(held)
                              : std::chrono::steady_clock::now().time_since_epoch());
}

void QzMapClock::advance(std::chrono::duration<double> time) {
  rep running = 0;
  // This succeeds only while nothing is held; later calls just add to the held time.
  heldAt.compare_exchange_strong(running, now().time_since_epoch().count());
  heldAt += std::chrono::round<duration>(time).count();
}
