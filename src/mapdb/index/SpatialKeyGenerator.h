#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/geometry/BinBandHull.h"
#include "mapdb/geometry/BinPolygon.h"
#include "mapdb/geometry/BinPolyline.h"
#include "mapdb/geometry/BinRectangle.h"
#include "mapdb/index/KeyLib.h"
#include "mapdb/index/QuadTree.h"
#include "mapdb/records/EntryExitPair.h"

namespace Qz::MapDb {

// A stretch of a polyline that is filed under one key. Neighbours share their common point.
struct PartialPolyline {
  KeyLib::Key key = KeyLib::noKey;
  uint32_t first = 0;  // points of the polyline
  uint32_t last = 0;

  bool operator==(const PartialPolyline&) const = default;
};

// The part of an area that lies in one cell.
struct PartialPolygon {
  KeyLib::Key key = KeyLib::noKey;
  BinPoint southWest, northEast;  // the cell
  // The rings that lie wholly in the cell, the outer one (0) too: the area then has no other part.
  std::vector<uint32_t> wholeRings;
  // The stretches of the other rings in the cell, each from the last point before it to the first
  // one behind. With no rings and no stretches the cell lies wholly inside the area.
  std::vector<EntryExitPair> pairs;
};

// Turns geometry into the keys of one spatial index. Constant after construction; any thread may
// call it.
class SpatialKeyGenerator {
 public:
  // Whether the settings of a file can be worked with.
  static bool IsValid(const KeyLib::Box& box, int32_t firstLevel, int32_t deepestLevel,
                      float marginFactor);

  // The settings must be valid.
  SpatialKeyGenerator(const KeyLib::Box& box, int32_t firstLevel, int32_t deepestLevel,
                      float marginFactor, float ratio);

  const KeyLib::Box& GetBox() const { return box_; }
  int32_t GetReferenceLatitude() const { return referenceLatitude_; }

  // The key that an object is filed under; noKey when it reaches out of the key box.
  KeyLib::Key IndexKey(const BinPoint& point) const;
  KeyLib::Key IndexKey(const BinRectangle& box) const;
  // Cuts a polyline into stretches, of steps of at most maxPoints points each.
  void IndexKey(const BinPolyline& line, std::vector<PartialPolyline>& pieces,
                uint32_t maxPoints) const;
  // Cuts an area into parts with at most vertexLimit points each, as far as there are cells. False
  // when it has no rings or reaches out of the key box.
  bool IndexKey(const BinPolygon& polygon, std::vector<PartialPolygon>& parts,
                uint32_t vertexLimit) const;

  // Append the key ranges that hold all objects in the area, in rising order; with a list of the
  // keys in use, as far as there are any. Areas that reach out of the key box give none, but for
  // corridors: clip them first.
  void QueryKeys(const KeyLib::PointLL& point, std::vector<SpatialKeyRange>& ranges,
                 const KeyLib::UsedKeys* used = nullptr) const;
  void QueryKeys(const KeyLib::Box& box, std::vector<SpatialKeyRange>& ranges,
                 const KeyLib::UsedKeys* used = nullptr) const;
  void QueryKeys(const BinRectangle& box, std::vector<SpatialKeyRange>& ranges,
                 const KeyLib::UsedKeys* used = nullptr) const;
  void QueryKeys(const BinBandHull& hull, std::vector<SpatialKeyRange>& ranges,
                 const KeyLib::UsedKeys* used = nullptr) const;

  // The key nearest to the point that no used range holds, and the metres to its cell; of several
  // the highest one. noKey when none is left or the point lies outside. The ranges are sorted.
  KeyLib::Key NextNearestKey(const BinPoint& point, const std::vector<SpatialKeyRange>& used,
                             uint64_t& distance) const;

  // The cell of a key, with its margin unless exact; or the cell of level depth + 1 around it.
  bool QueryQuadcell(KeyLib::Key key, BinPoint& southWest, BinPoint& northEast, unsigned& level,
                     bool exact, int depth) const;

 private:
  BinPoint ToPlane(const KeyLib::PointLL& point) const;
  int32_t ToLongitude(int32_t x) const;
  void ToCorners(const BinRectangle& cell, BinPoint& southWest, BinPoint& northEast) const;

  KeyLib::Box box_;
  int32_t referenceLatitude_ = 0;
  float ratio_ = 0;
  KeyLib::QuadTree tree_;
};

}  // namespace Qz::MapDb
