/*
 * Fills in fields of a route record that follow from other facts: a road's from its types, length
 * and speed category, a shortcut's types from flags about what it contains.
 */
#include "mapdb/records/RouteRecord.h"

#include "mapdb/records/RoadKinds.h"

namespace Qz::MapDb {

void RouteRecord::deriveOfRoad() {
  speed = SpeedOfCategory(speedCategory);
  highwayLength = IsFreeway(roadType) ? length : 0;
  bridgeLength = IsBridge(subRoadType) ? length : 0;
  tunnelLength = IsTunnel(subRoadType) ? length : 0;
  isFerry = CountsAsFerry(subRoadType);
}

void RouteRecord::deriveOfShortcut(bool hasHighway, bool hasBridge, bool hasTunnel,
                                   bool isIntersection) {
  constexpr uint8_t highway = 0, otherRoad = 4, plain = 1, noCategory = 255;
  roadType = hasHighway ? highway : otherRoad;
  // The first match wins: a shortcut with both a bridge and a tunnel shows as a bridge.
  subRoadType = isIntersection ? intersectionSubType
                : hasBridge    ? bridgeSubType
                : hasTunnel    ? tunnelSubType
                               : plain;
  speedCategory = noCategory;
}

}  // namespace Qz::MapDb
