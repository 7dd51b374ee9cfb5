#pragma once

#include <string>

#include "mapdb/query/OrvikReader.h"
#include "region/Region.h"
#include "region/Sets.h"

namespace region {

// Writes the region once more, with the shapes of its roads as real databases have them: packed,
// and the point of each node with one road only. The points must be rounded. Returns the path of
// the group file. The reader is one of the same region as MadeRegion wrote it with the same index
// and shortcuts: it tells the cells that the points are counted from.
std::string writePacked(const Region& region, Index index, const std::string& folder,
                        Qz::MapDb::OrvikReader& plain, bool shortcuts = false);

// Moves the nodes and bends to multiples of ten, which the packed form tells exactly.
void roundPoints(Region& region);

}  // namespace region
