#pragma once

#include <cstdint>

namespace Qz::MapDb {

// A stretch of an area's boundary through a cell of the spatial index: the points from entry on to
// exit, both included. When entry >= exit it runs on through the ring's last point to its first.
struct EntryExitPair {
  uint32_t entry = 0;
  uint32_t exit = 0;

  bool operator==(const EntryExitPair&) const = default;
};

}  // namespace Qz::MapDb
