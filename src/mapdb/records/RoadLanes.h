#pragma once

#include <cstdint>

namespace Qz::MapDb {

struct SpeedLimit {
  uint8_t limit = 0;
  uint8_t direction = 0;  // 1 both, 2 forward, 3 backward

  bool appliesTo(bool forward) const { return direction == 1 || direction == (forward ? 2 : 3); }
};

struct LaneInformation {
  uint32_t turns = 0;     // a bit for each kind of turn mark, 18 of them
  uint8_t kind = 0;       // 6 bits
  uint8_t direction = 3;  // 1 forward, 2 backward, 3 both
};

}  // namespace Qz::MapDb
