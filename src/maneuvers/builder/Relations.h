#pragma once

#include <algorithm>
#include <vector>

#include "maneuvers/records/Records.h"
#include "mapdb/records/JunctionViewInfo.h"
#include "mapdb/records/LCInfo.h"
#include "mapdb/records/RoadLanes.h"

namespace micro {

// A road's place in a relation of several; junction views and lanes know two kinds of beginning.
namespace role {
inline constexpr int begin = 1, middle = 2, end = 3, otherBegin = 4;
}

// A signpost, as one of its roads knows it.
struct CVexSignage {
  std::uint32_t id = 0;
  std::uint8_t role = 0;
  std::vector<ruvadav::RUVADAV_SIGN> signs;  // route numbers, names, exits, places, others
};

// The lane connections of a branch that may be taken.
struct FAN_LANE_CONNECT {
  int angle = 0;
  std::vector<Qz::MapDb::LCInfo> connections;
};

// The records of one edge that make sense only together with those of other edges.
struct Relations {
  bool backward = false;                          // driven against its shape
  std::vector<Qz::MapDb::LaneInformation> lanes;  // from the right, as it is driven
  std::vector<Qz::MapDb::LCInfo> laneConnections;
  std::vector<FAN_LANE_CONNECT> branchLanes;  // at its start
  std::vector<CVexSignage> signs;
  std::vector<Qz::MapDb::JunctionViewInfo> views;
  std::vector<Qz::MapDb::BFInfo> forks;
  std::vector<Qz::MapDb::TBInfo> tollBooths;
};

// Whether one relation has records in both lists that pass the test.
template <typename Record, typename Test>
bool related(const std::vector<Record>& first, const std::vector<Record>& second, Test test) {
  return std::ranges::any_of(first, [&](const Record& a) {
    return std::ranges::any_of(second, [&](const Record& b) { return a.id == b.id && test(a, b); });
  });
}

}  // namespace micro
