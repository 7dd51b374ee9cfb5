#pragma once

#include "positioning/support/RoadMap.h"

namespace CPNL::Test {

// The smallest map on which a vehicle can go wrong. A route comes from the west and turns right at
// the junction; the road goes straight on, too.
//
//   approach (1000 m)       ahead (300 m)
//   ----------------------+---------------
//                         | turn (300 m)
//                         |
struct TJunction {
  static constexpr int approach = 1;
  static constexpr int turn = 2;
  static constexpr int ahead = 3;
  static constexpr int64_t tileId = 77;
  static constexpr int routeId = 5;
  static constexpr int turnRight = 3;  // the approach's turn type

  static std::unique_ptr<TxEdge> makeRoad(int id) {
    switch (id) {
      case approach:
        return road(id, {{-1000, 0}, {0, 0}});
      case turn:
        return road(id, {{0, 0}, {0, -300}});
      default:
        return road(id, {{0, 0}, {300, 0}});
    }
  }
  static std::unique_ptr<TxTile> makeTile() {
    return tileOf(tileId, listOf(makeRoad(approach), makeRoad(turn), makeRoad(ahead)));
  }
  static void setRoute(TxRouteManager& manager) {
    Test::setRoute(manager, routeId,
                   listOf(segmentOf(listOf(makeRoad(approach)), turnRight),
                          segmentOf(listOf(makeRoad(turn)))));
  }
};

}  // namespace CPNL::Test
