#pragma once

#include "follower/FollowerState.h"

namespace Qz::Navigation {

// Asks the service for the tiles that the engine lacks. Under the route lock.
class TileSupply {
 public:
  explicit TileSupply(const FollowerState& state) : state_(state) {}

  // Those around a fix.
  void GetMapTileSync(const NavLocation& fix);
  // Those about 500 m ahead on the route, at every sixth call.
  void PrefetchMapTile();

 private:
  void RequestAround(const Point& position, const char* logText);

  const FollowerState& state_;
  int callsSincePrefetch_ = 0;
  Point lastPrefetched_;
};

}  // namespace Qz::Navigation
