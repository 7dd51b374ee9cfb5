#pragma once

#include <cstdint>

// What the numbers of road types and speed categories mean.
namespace Qz::MapDb {

constexpr bool IsFreeway(uint32_t roadType) { return roadType <= 1; }

// Sub types.
constexpr uint8_t intersectionSubType = 4, ferrySubType = 10, tunnelSubType = 11,
                  bridgeSubType = 12;
constexpr bool IsBridge(uint32_t subRoadType) { return subRoadType == bridgeSubType; }
constexpr bool IsTunnel(uint32_t subRoadType) { return subRoadType == tunnelSubType; }
// Tunnels too: whoever avoids ferries avoids both, and made databases count on it.
constexpr bool CountsAsFerry(uint32_t subRoadType) {
  return subRoadType == ferrySubType || subRoadType == tunnelSubType;
}
// Short pieces between other roads, such as ramps.
constexpr bool IsConnectionRoad(int32_t subRoadType) {
  return subRoadType >= 3 && subRoadType <= 5;
}

// Metres per second, by category; those that no road has are as slow as the slowest.
constexpr uint8_t categorySpeeds[] = {35, 32, 27, 25, 22, 20, 17, 15, 14, 12, 11, 10, 8, 6, 3, 1};
constexpr uint32_t speedCategories = sizeof categorySpeeds;
constexpr uint8_t SpeedOfCategory(uint32_t category) {
  return categorySpeeds[category >= 1 && category <= speedCategories ? category - 1
                                                                     : speedCategories - 1];
}
// The one with the nearest speed.
constexpr uint32_t CategoryOfSpeed(double speed) {
  uint32_t category = 1;
  while (category < speedCategories &&
         speed < (SpeedOfCategory(category) + SpeedOfCategory(category + 1)) / 2.0)
    ++category;
  return category;
}

}  // namespace Qz::MapDb
