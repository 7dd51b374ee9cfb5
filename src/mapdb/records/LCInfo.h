#pragma once

#include <string>

#include "mapdb/records/RoadRelations.h"

namespace Qz::MapDb {

// Which lanes lead into which of the next road: pairs such as "1/2,2/3"; an absent lane is empty.
struct LCInfo : RelationHead {
  std::string lanes;
};

}  // namespace Qz::MapDb
