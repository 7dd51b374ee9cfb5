#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "mapdb/codecs/FeatureId.h"
#include "mapdb/geometry/BinPoint.h"

namespace Qz::MapDb {

// What RoadNodes remembers of roads, in slots by the lower bits of their indexes. A road drives out
// the one that had its slot, so anything may be forgotten by the next call. An end of a road is a
// DirectedEdgeId: direction 0 is its first point, 1 its last.
class RoadEndCache {
 public:
  static constexpr DirectedEdgeId noEnd{{}, 2};

  struct Road {
    FeatureId id;
    uint16_t storedBits = 0;  // that its own ends take; 0 when they were not read yet
    uint8_t known = 0;        // the ends, a bit for each
    bool hasRecord = false;   // whether the next two are known
    uint32_t length = 0;
    DirectedEdgeId next[2] = {noEnd, noEnd};  // around the nodes at both ends; none at a dead end
    BinPoint ends[2];
  };

  explicit RoadEndCache(size_t bytes)
      : blocks_(std::bit_floor(std::max(leastBlocks, bytes / (perBlock * sizeof(Road))))) {}

  // Empty but for its id when the road is not remembered.
  Road& roadOf(const FeatureId& id) {
    Road& road = slotOf(id);
    if (road.id != id) {
      if (road.id != FeatureId()) road = Road();  // a new slot needs no clearing
      road.id = id;
    }
    return road;
  }

  bool find(const DirectedEdgeId& end, BinPoint& point) {
    const Road& road = slotOf(end.id);
    if (road.id != end.id || !(road.known >> end.direction & 1)) return false;
    point = road.ends[end.direction];
    return true;
  }

  void remember(const DirectedEdgeId& end, const BinPoint& point) {
    Road& road = roadOf(end.id);
    road.known |= static_cast<uint8_t>(1 << end.direction);
    road.ends[end.direction] = point;
  }

 private:
  // Neighbours have similar indexes, so that few blocks are made for a small area.
  static constexpr size_t perBlock = 64;
  static constexpr size_t leastBlocks = 16;

  Road& slotOf(const FeatureId& id) {
    std::unique_ptr<Road[]>& block = blocks_[id.index / perBlock & (blocks_.size() - 1)];
    if (!block) block = std::make_unique<Road[]>(perBlock);
    return block[id.index % perBlock];
  }

  std::vector<std::unique_ptr<Road[]>> blocks_;  // a power of two; null until needed
};

}  // namespace Qz::MapDb
