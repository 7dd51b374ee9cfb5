#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "mapdb/geometry/BinPolygon.h"
#include "mapdb/geometry/BinPolyline.h"
#include "mapdb/geometry/BinRectangle.h"

namespace Qz::MapDb {

// Where a run lies in a buffer of points.
struct PointBufInfo {
  uint32_t first = 0;
  uint32_t count = 0;
};

// A run of consecutive segments of a polyline, told by its vertices, so that the inner ones can be
// copied straight from the polyline.
struct TrimPolylineResult {
  int32_t from = 0;      // the first vertex of the run's first segment
  int32_t to = 0;        // the last vertex of its last segment
  float startRatio = 0;  // where the run begins on the first segment, 0 <= ratio < 1
  float endRatio = 0;    // minus where it ends on the last segment, seen from vertex `to` backwards

  // Appends the run's points to the buffer. False when the points are not those of the polyline.
  bool CopyResult(const BinPoint* points, uint32_t count, std::vector<BinPoint>& buffer,
                  PointBufInfo& info) const;
};

// A whole area to be clipped: as BinPolygon, over ends that somebody else owns. The outer ring runs
// clockwise and the holes the other way, so that the interior lies to the right.
struct BinPolygonComplete {
  const BinPoint* points = nullptr;
  const int32_t* ends = nullptr;
  uint32_t ringCount = 0;
};

// The pieces of an area that lie in one cell of the spatial index.
struct BinPolygonPartial {
  std::vector<BinPolyline> pieces;
  std::vector<bool> closed;  // whether the piece is a whole ring, not a chain cut at the cell

  void Add(const BinPolyline& piece, bool isRing) {
    pieces.push_back(piece);
    closed.push_back(isRing);
  }
};

struct ClipPolygonResults {
  std::vector<std::vector<BinPoint>> rings;  // closed, the first point not repeated
  std::vector<bool> outer;                   // false: a hole

  void Clear() {
    rings.clear();
    outer.clear();
  }
};

}  // namespace Qz::MapDb
