#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "mapdb/attributes/RouteAttrsValue.h"
#include "mapdb/codecs/BitSpan.h"
#include "mapdb/codecs/FeatureId.h"
#include "mapdb/geometry/BinPoint.h"
#include "mapdb/plugins/geometry/OwnAttr.h"

namespace Qz::MapDb {

class PolylineV5;

// Finds the points where roads meet. Each is stored once, with the shortest of the roads there, of
// several equally short ones the first; the others find it by going round the node. One object
// serves all shapes of a feature set that a reader decodes, and remembers the ends of as many roads
// as the cache size of the dataset leaves room for.
class RoadNodes {
 public:
  explicit RoadNodes(OrvikReader* reader);

  using Ends = std::optional<BinPoint>[2];

  // The point at an end of a road, whichever road stores it.
  bool Find(const DirectedEdgeId& end, BinPoint& point);
  // Passes the ends that a road stores itself, of which it has at least one: bit 0 the first point,
  // bit 1 the last one. Gives them and the other one if that is known.
  bool ReadEnds(const FeatureId& id, uint32_t stored, BitSpan& in, Ends& ends);

 private:
  static constexpr DirectedEdgeId kNoEnd{{}, 2};

  // What is remembered of a road.
  struct Road {
    FeatureId id;
    uint16_t storedBits = 0;  // that its own ends take; 0 when they were not read yet
    uint8_t known = 0;        // the ends, a bit for each
    bool hasRecord = false;   // whether the next two are known
    uint32_t length = 0;
    DirectedEdgeId next[2] = {kNoEnd, kNoEnd};  // around the nodes at both ends; none at a dead end
    BinPoint ends[2];
  };
  // The road that stores a node.
  struct Owner {
    uint32_t length = INT32_MAX;
    DirectedEdgeId end;

    bool operator<(const Owner& other) const {
      return length != other.length ? length < other.length : end.id < other.end.id;
    }
  };
  // Coordinates counted from the south-west corner of the box that the keys of a feature set
  // divide, also across the 180th meridian.
  struct Plane {
    Plane() = default;
    Plane(const BinPoint& southWest, const BinPoint& northEast);
    int64_t x(int64_t longitude) const;
    BinPoint toWorld(int64_t x, int64_t y) const;

    int64_t west = 0, south = 0;
    bool isCrossing = false;
  };
  // The middle of a cell, and the bits that a distance from there takes.
  struct Cell {
    uint16_t featSet = kNoFeatSet;
    uint64_t key = 0;
    Plane plane;
    int64_t x = 0, y = 0;
    unsigned xBits = 0, yBits = 0;
  };

  Road& slotOf(const FeatureId& id);
  Road& roadOf(const FeatureId& id);          // until another road takes its slot
  const Road* recordOf(const FeatureId& id);  // with the record; null when there is none

  bool isKnown(const DirectedEdgeId& end, BinPoint& point);
  void remember(const DirectedEdgeId& end, const BinPoint& point);
  void rememberWithNext(const DirectedEdgeId& end, const BinPoint& point);
  bool findOwner(const DirectedEdgeId& end, BinPoint& point);
  bool goRound(const DirectedEdgeId& start, std::vector<DirectedEdgeId>& passed, Owner& owner,
               BinPoint& point);

  // The first point is stored as its distance from the middle of the road's cell in the spatial
  // index, the last one as that from the first.
  bool readFirst(const FeatureId& id, BitSpan& in, BinPoint& point);
  static bool readLast(BitSpan& in, const BinPoint& first, uint32_t roadLength, BinPoint& point);
  const Cell& cellOf(const FeatureId& id);

  OrvikReader* reader_;
  OwnAttr<RouteAttrsValue> records_;
  OwnAttr<PolylineV5> shapes_;
  Cell cell_;  // the last one: neighbours often lie in the same
  // The slots, by the lower bits of the roads' indexes. Neighbours have similar ones, so that few
  // blocks are made for a small area.
  static constexpr size_t kPerBlock = 64;
  std::vector<std::unique_ptr<Road[]>> blocks_;  // a power of two; null until needed
  std::vector<DirectedEdgeId> passed_, passedLater_;
  std::vector<Owner> chain_;
};

}  // namespace Qz::MapDb
