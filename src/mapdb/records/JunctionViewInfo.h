#pragma once

#include <string>
#include <vector>

#include "mapdb/geometry/BinPoint.h"
#include "mapdb/records/RoadRelations.h"
#include "mapdb/records/SingleName.h"

namespace Qz::MapDb {

// A picture or a sound of a junction.
struct JVItem {
  SingleName name;
  char kind = 0;       // a digit
  std::string format;  // such as "JPG"
  std::string text;
};

// What is shown before a junction. Role 1 or 4 is the road where the view begins, 3 where it ends.
struct JunctionViewInfo : RelationHead {
  BinPoint point;
  std::vector<JVItem> items;
};

}  // namespace Qz::MapDb
