#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/geometry/BinRectangle.h"
#include "mapdb/records/EntryExitPair.h"

namespace Qz::MapDb {

// A piece of a large area in one cell of the spatial index, or several of them joined.
struct PolygonPart {
  uint32_t reference = 0;  // the whole area's index in the feature set
  bool partial = true;     // cleared when the stretches cover the whole outer ring
  int cellType = -1;       // AttrPartialPolygon::CellType
  BinRectangle cell;
  std::vector<uint32_t> holes;       // rings that lie wholly in the cell
  std::vector<EntryExitPair> pairs;  // stretches of the boundary through the cell

  // Takes over another piece of the same area; false for one of another area.
  bool Group(const PolygonPart& other);

  // Joins the stretches that touch or overlap. A hole that they cover becomes a whole ring. The
  // area has ringCount rings, each ending before the point that its end names. False, and the part
  // is useless, when it names points or rings that the area does not have.
  bool ConnectEntryExitPairs(const uint32_t* ends, uint32_t ringCount);
};

// The ring that holds the point, ringCount when the point lies beyond them all.
uint32_t PointIndex2RingIndex(const uint32_t* ends, uint32_t ringCount, uint32_t point);

}  // namespace Qz::MapDb
