#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "mapdb/geometry/BinPolyline.h"
#include "mapdb/geometry/BinSegment.h"

namespace Qz::MapDb {

struct BinPolygonComplete;
struct BinPolygonPartial;
struct ClipPolygonResults;
struct TrimPolylineResult;

// A box of the map with its boundary. The boundary counts clockwise from the south-west: corner 0
// is (min.x, min.y) and edge 0 the west one, corner 1 (min.x, max.y) and edge 1 the north one, and
// so on.
struct BinRectangle {
  // What GetRelationship answers.
  enum Relation { Disjoint = 1, Inside = 2, Around = 3, Partial = 4 };
  // What GetPositionCode adds up.
  enum Side { West = 1, East = 2, South = 4, North = 8 };

  BinPoint min, max;  // lower left and upper right

  BinRectangle() = default;
  BinRectangle(const BinPoint& lowerLeft, const BinPoint& upperRight)
      : min(lowerLeft), max(upperRight) {}
  BinRectangle(int32_t west, int32_t south, int32_t east, int32_t north)
      : min(west, south), max(east, north) {}
  bool operator==(const BinRectangle&) const = default;

  BinPoint Corner(int number) const {
    return {number == 0 || number == 1 ? min.x : max.x, number == 0 || number == 3 ? min.y : max.y};
  }

  // The outer sides that the point lies on, 0 for inside or on the boundary.
  int GetPositionCode(const BinPoint& p) const {
    return (p.x < min.x   ? West
            : p.x > max.x ? East
                          : 0) |
           (p.y < min.y   ? South
            : p.y > max.y ? North
                          : 0);
  }
  // The endless boundary lines that the point lies on: 1 west, 2 north, 4 east, 8 south.
  int OnBoxEdge2(const BinPoint& p) const {
    return (p.x == min.x ? 1 : p.x == max.x ? 4 : 0) | (p.y == min.y ? 8 : p.y == max.y ? 2 : 0);
  }
  int OnBoxCorner(const BinPoint& p) const;  // 5 for no corner
  int OnBoxEdge(const BinPoint& p) const;    // of a boundary point; 6 for none

  bool Contains(const BinPoint& p) const { return GetPositionCode(p) == 0; }
  bool Contains(const BinPolyline& line) const;

  // Touching boxes don't overlap.
  bool IsOverlap(const BinRectangle& other) const {
    return min.x < other.max.x && min.y < other.max.y && other.min.x < max.x && other.min.y < max.y;
  }
  bool Overlap(const BinRectangle& other, BinRectangle& common) const;

  // Grows to hold the other one, which counts only with an extent in both directions.
  void Union(const BinRectangle& other);
  // Grows to hold the point; an unset box becomes the point.
  void Union(const BinPoint& point);
  void Union(const BinPoint* points, size_t count);

  // How the other thing lies to this box: apart, inside it, around it, or partly inside. Only a box
  // can lie around; only boxes are apart when they touch.
  Relation GetRelationship(const BinRectangle& other) const;
  Relation GetRelationship(const BinSegment& segment) const;
  Relation GetRelationship(const BinPolyline& line) const;
  bool IsEdgeIntersected(const BinSegment& segment) const;

  // The part of a segment inside the box. False, and nothing more said, when the segment misses the
  // box or leaves a single point, and also when it lies inside and needs no clipping. All of them
  // answer alike; they differ in the method.
  bool Trim(const BinSegment& segment, BinSegment& piece) const;
  bool DGR_Clip(const BinSegment& segment, BinSegment& piece) const { return Trim(segment, piece); }
  bool CS_Clip(const BinSegment& segment, BinSegment& piece) const { return Trim(segment, piece); }
  bool LB_Clip(const BinSegment& segment, BinSegment& piece) const;
  static bool LB_Clip_One(int64_t p, int64_t q, double& t0, double& t1);
  // These two clip nothing.
  bool NLN_Clip(const BinSegment&, BinSegment&) const { return false; }
  bool SH_Clip(const BinSegment&, BinSegment&) const { return false; }

  // The part of a segment inside the box, all of it included; a part that runs along the boundary
  // is none.
  bool TrimEx(const BinSegment& segment, BinSegment& piece) const;

  // Appends the runs of the polyline inside the box; false when there is none.
  bool Trim(const BinPolyline& line, std::vector<TrimPolylineResult>& runs) const;

  // The rings of an area inside the box: their number, or a negative code when the area's chains
  // don't join into rings or, for the pieces of an area, when none comes into the box.
  int Clip(const BinPolygonComplete& polygon, ClipPolygonResults& results) const;
  int Clip(const BinPolygonPartial& polygon, ClipPolygonResults& results) const;
  // The core of both, over chains of points; see Clipping.h.
  int Clip(const std::vector<const BinPoint*>& points, const std::vector<uint32_t>& counts,
           const std::vector<bool>& closed, std::vector<std::vector<BinPoint>>& rings,
           int& firstHole) const;
};

}  // namespace Qz::MapDb
