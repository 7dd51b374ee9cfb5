#pragma once

#include <atomic>

#include "maneuvers/records/Records.h"

namespace ruvadav {

// The instruction generator: makes maneuvers from the edges of a route, by the rules of a market.
// It keeps nothing between runs, and any number may go on at once.
class RuvadavProxy {
 public:
  enum Result { Done = 1, NoContext = -10, Aborted = -18 };

  // The flag's owner clears it.
  explicit RuvadavProxy(std::atomic<bool>& abortFlag) : abortFlag_(abortFlag) {}

  // `segments` must be empty. Names, signs, classes and shapes of the edges may be rewritten.
  // Mode 0 tells all that is known, mode 1 uses fewer turn types. The address may be null.
  int GenerateGuidance(Edges& edges, Segments& segments, const RUVADAV_ADDRESS* address,
                       const RUVADAV_CONTEXT* context, int mode) const;

  // From any thread.
  void Abort() { abortFlag_ = true; }

 private:
  std::atomic<bool>& abortFlag_;
};

}  // namespace ruvadav
