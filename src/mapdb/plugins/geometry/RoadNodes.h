#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "mapdb/attributes/RouteAttrsValue.h"
#include "mapdb/codecs/BitSpan.h"
#include "mapdb/codecs/FeatureId.h"
#include "mapdb/geometry/BinPoint.h"
#include "mapdb/plugins/geometry/OwnAttr.h"
#include "mapdb/plugins/geometry/RoadEndCache.h"

namespace Qz::MapDb {

class PolylineV5;

// Finds the points where roads meet. Each is stored once, with the shortest of the roads there, of
// several equally short ones the first; the others find it by going round the node. One object
// serves all shapes of a feature set that a reader decodes, and remembers the ends of as many roads
// as the cache size of the dataset leaves room for.
//
//   P ---a--> Q -----b-----> R ---------c---------> S
//
// Here a stores P and Q, b stores R, and c stores S. A last point is stored as its distance from
// the first one of the same road. So to find R for c: going round R shows b as the shortest road. R
// is b's last point and counts from Q; going round Q shows a, whose last point counts from P, which
// a stores itself. The way down leaves the chain b, a; the way back up adds their distances to P.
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
  using Road = RoadEndCache::Road;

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
    uint16_t featSet = noFeatSet;
    uint64_t key = 0;
    Plane plane;
    int64_t x = 0, y = 0;
    unsigned xBits = 0, yBits = 0;
  };

  const Road* RecordOf(const FeatureId& id);  // with the record; null when there is none

  void RememberWithNext(const DirectedEdgeId& end, const BinPoint& point);
  // Down the chain of owners to a point that is known or stored whole, and back up from there.
  bool Descend(const DirectedEdgeId& end, BinPoint& point);
  bool Ascend(BinPoint& point);
  bool GoRound(const DirectedEdgeId& start, std::vector<DirectedEdgeId>& passed, Owner& owner,
               BinPoint& point);

  // The first point is stored as its distance from the middle of the road's cell in the spatial
  // index, the last one as that from the first.
  bool ReadFirst(const FeatureId& id, BitSpan& in, BinPoint& point);
  static bool ReadLast(BitSpan& in, const BinPoint& first, uint32_t roadLength, BinPoint& point);
  const Cell& CellOf(const FeatureId& id);

  OrvikReader* reader_;
  OwnAttr<RouteAttrsValue> records_;
  OwnAttr<PolylineV5> shapes_;
  Cell cell_;  // the last one: neighbours often lie in the same
  RoadEndCache cache_;
  std::vector<DirectedEdgeId> passed_, passedLater_;  // round the wanted node, and round the others
  std::vector<Owner> chain_;
};

}  // namespace Qz::MapDb
