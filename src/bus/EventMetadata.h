#pragma once

#include <cstdint>

namespace Qz::EventManager {

// What travels beside each delivery: the set of the parties that have seen the event, one bit each.
// The main bus is 1; the host side is 2 or 8.
struct EventMetadata {
  std::uint32_t seenByBits = 0;

  static const EventMetadata& getDefaultInstance() {
    static constexpr EventMetadata none;
    return none;
  }
};

}  // namespace Qz::EventManager
