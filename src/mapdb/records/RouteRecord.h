#pragma once

#include <cstdint>

#include "mapdb/codecs/FeatureId.h"
#include "mapdb/geometry/BinPoint.h"

namespace Qz::MapDb {

// What the routing records of roads and shortcuts tell, however they are stored.
struct RouteRecord {
  struct End {
    bool isConnected = false;
    DirectedEdgeId edge;  // across this end, when there is one
    uint16_t angle = 0;   // degrees
    uint16_t gradeLevel = 0;
  };

  End ends[2];  // the from end, the to end
  uint8_t roadType = 0;
  uint8_t subRoadType = 0;
  uint8_t functionClass = 0;
  uint8_t speedCategory = 0;
  uint8_t speed = 0;
  uint8_t trafficFlow = 0;
  uint8_t driveSide = 0;
  bool isThroughTraffic = false;
  bool isToll = false;
  bool isFerry = false;
  bool isHov = false;
  bool isUnpaved = false;
  uint8_t upLinkStatus = 0;
  FeatureId upLink;
  uint32_t length = 0;
  uint32_t highwayLength = 0;
  uint32_t bridgeLength = 0;
  uint32_t tunnelLength = 0;

  // Of shortcuts only.
  uint32_t downLinkCount = 0;
  DirectedEdgeId downLink;
  BinPoint endPoints[2];

  // What roads do not store but show by their type. The type, length and speed category are set.
  void deriveOfRoad();
  // The types that a shortcut shows in place of those of its many roads.
  void deriveOfShortcut(bool hasHighway, bool hasBridge, bool hasTunnel, bool isIntersection);
};

}  // namespace Qz::MapDb
