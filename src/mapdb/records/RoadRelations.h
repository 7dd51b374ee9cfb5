#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/geometry/BinPoint.h"

// Records of the junctions that a road takes part in.
namespace Qz::MapDb {

struct RelationHead {
  static constexpr size_t storedSize = 6;

  uint32_t id = 0xFFFFFFFF;  // shared by the records of all roads of the relation
  uint8_t role = 4;          // the road's place in it
  uint8_t end = 2;           // 0 the road's from end, 1 its to end
};

struct TBInfo : RelationHead {};  // toll booth

struct BFInfo : RelationHead {  // bifurcation
  BinPoint point;
  uint32_t value = 0;
};

struct TSInfo : RelationHead {  // traffic signal
  BinPoint point;
  uint32_t value = 0;
};

struct GSInfo : RelationHead {  // roads that cross on bridges
  uint8_t gradeLevel = 255;
};

struct CTInfo : RelationHead {  // forbidden way, see Restriction
  uint8_t type = 0;
  std::vector<uint8_t> period;  // when it is forbidden, as ValidityPeriod reads it; empty: always
};

}  // namespace Qz::MapDb
