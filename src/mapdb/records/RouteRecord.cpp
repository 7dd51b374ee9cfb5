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
  constexpr uint8_t kHighway = 0, kOtherRoad = 4, kPlain = 1, kNoCategory = 255;
  roadType = hasHighway ? kHighway : kOtherRoad;
  subRoadType = isIntersection ? kIntersection : hasBridge ? kBridge : hasTunnel ? kTunnel : kPlain;
  speedCategory = kNoCategory;
}

}  // namespace Qz::MapDb
