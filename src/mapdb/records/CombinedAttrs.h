#pragma once

#include <cstdint>

// The words that hold the small properties of a road or a shortcut. Many roads share a word, so
// each is stored once and the routing records refer to it.
namespace Qz::MapDb {

struct WordField {
  unsigned position;
  unsigned width = 1;

  constexpr uint32_t mask() const { return (uint32_t{1} << width) - 1; }
  constexpr uint32_t get(uint32_t word) const { return word >> position & mask(); }
  // Values that are too wide lose their upper bits.
  constexpr uint32_t with(uint32_t value) const { return (value & mask()) << position; }
};

namespace BaseEdgeCombinedAttrs {
inline constexpr WordField SpeedCategory{0, 5}, FunctionClass{5, 3}, RoadType{8, 5},
    SubRoadType{13, 4}, HasRestrictions{17}, HasUpLink{18}, TrafficFlow{20, 2}, ThroughTraffic{22},
    HasGradeLevels{23}, Toll{24}, Hov{25}, DriveSide{26, 2}, Unpaved{28};
}

// Of compressed records, which hold the other properties in bits of their own.
namespace BaseEdgeCombinedAttrsEx {
inline constexpr WordField SpeedCategory{0, 5}, FunctionClass{5, 3}, RoadType{8, 5},
    SubRoadType{13, 4}, HasUpLink{17}, TrafficFlow{19, 2}, HasFromEdge{23}, HasToEdge{24},
    HasList1{25}, HasList0{26}, HasFromLevel{27}, HasToLevel{28}, Toll{30}, Hov{31};
}

namespace ShortcutCombinedAttrs {
inline constexpr WordField Speed{0, 8}, TrafficFlow{8, 2}, FunctionClass{10, 3},
    HasRestrictions{13}, HasUpLink{14}, HasHighwayLength{15}, HasBridgeLength{16},
    HasTunnelLength{17}, Toll{18}, Ferry{19}, HasGradeLevels{20}, Hov{21}, Intersection{22},
    ThroughTraffic{23}, DriveSide{24, 2}, Unpaved{26};
}

namespace FcShortcutCombinedAttrsEx {
inline constexpr WordField Speed{0, 8}, FunctionClass{8, 3}, HasUpLink{11}, TrafficFlow{13, 2},
    HasFromEdge{17}, HasToEdge{18}, HasList1{19}, HasList0{20}, HasFromLevel{21}, HasToLevel{22},
    HasHighwayLength{23}, HasBridgeLength{24}, HasTunnelLength{25}, Toll{26}, Ferry{27},
    HasDownLinkCount{29}, Hov{30}, Intersection{31};
}

}  // namespace Qz::MapDb
