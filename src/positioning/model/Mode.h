#pragma once

#include <cstdint>

namespace CPNL {

// What the engine works on: the mode word is a set of these, 0 when it is idle.
enum NeMode : int32_t {
  NE_MODE_TILES = 2,
  NE_MODE_ROUTES = 4,
  NE_MODE_SIMULATION = 8,
};

// What a cycle found: the status word is a set of these.
enum NavStatus : int32_t {
  NAV_STATUS_ROAD = 0x2,
  NAV_STATUS_ROUTE = 0x4,
  // No tile covers the fix, or there was none yet. After a fix NAV_STATUS_TILES_NEEDED comes too.
  NAV_STATUS_NO_TILE = 0x10,
  // The vehicle's heading agrees with that of the matched road.
  NAV_STATUS_ALIGNED = 0x100,
  // Tiles are missing under the vehicle or near it: the user should deliver them.
  NAV_STATUS_TILES_NEEDED = 0x10000,
};

}  // namespace CPNL
