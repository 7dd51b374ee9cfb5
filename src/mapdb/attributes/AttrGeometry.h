#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"
#include "mapdb/geometry/BinPolyline.h"
#include "mapdb/geometry/BinRectangle.h"
#include "mapdb/records/EntryExitPair.h"

// The geometry of features. Pointers lead into the value: they last until its next getter call or
// the next decode. Ranges of points include both ends.
namespace Qz::MapDb {

class AttrPoint : public AttrValue {
 public:
  const char* TypeName() const override { return "point"; }
  virtual double GetLongitude() = 0;  // degrees
  virtual double GetLatitude() = 0;
};

class AttrBoundingBox : public AttrValue {
 public:
  const char* TypeName() const override { return "BoudingBox"; }
  virtual const BinRectangle* GetBoundingBox() = 0;
};

class AttrPolyline : public AttrValue {
 public:
  const char* TypeName() const override { return "polyline"; }
  virtual const BinPoint* GetPoints(uint32_t first, uint32_t last) = 0;  // null: no such range
  virtual const BinPolyline* GetPolyline() = 0;                          // null on failure
  virtual uint32_t GetNumberOfPoints() = 0;
  virtual BinPoint GetFirstPoint() = 0;
  virtual BinPoint GetLastPoint() = 0;
};

// An area: ring 0 is the outer one, the others are holes. A value has at least one ring, and its
// rings end in rising order at or before the last point: the decode makes sure of that.
class AttrPolygon : public AttrValue {
 public:
  const char* TypeName() const override { return "polygon"; }
  virtual uint32_t GetNumberOfRings() = 0;
  virtual uint32_t GetPointsInRing(uint32_t ring, const BinPoint** points) = 0;
  // Copies the stretch of one ring from first to last, around its end when first >= last; a null
  // buffer only asks for the number of points.
  virtual uint32_t GetRangePoints(uint32_t first, uint32_t last, BinPoint* buffer) = 0;
  virtual uint32_t GetPoints(const BinPoint** points) = 0;
  virtual const BinRectangle* GetBoundary() = 0;
  // The number of rings; each ends before the point that its end names.
  virtual uint32_t GetRings(const uint32_t** ends) = 0;
  // The next decode, and only that, gives 0 and no points when the area lies apart from the box.
  virtual void PreCheck(const BinRectangle&) {}
};

// The piece of a long line in one cell of the spatial index.
class AttrPartialPolyline : public AttrValue {
 public:
  const char* TypeName() const override { return "partial polyline"; }
  virtual uint32_t GetReferenceId() = 0;  // the index of the whole line in the same feature set
  virtual uint32_t GetBeginPointIdx() = 0;
  virtual uint32_t GetEndPointIdx() = 0;
};

// The piece of a large area in one cell of the spatial index.
class AttrPartialPolygon : public AttrValue {
 public:
  // What GetQuadCellType answers beside the cells that hold a part of the boundary.
  enum CellType : uint8_t { Full = 0, Empty = 2 };

  const char* TypeName() const override { return "partial polygon"; }
  virtual uint32_t GetReferenceId() = 0;  // the index of the whole area in the same feature set
  virtual uint8_t GetQuadCellType() = 0;
  virtual BinPoint GetLowerBoundary() = 0;  // the cell's south-west corner
  virtual BinPoint GetUpperBoundary() = 0;
  // The numbers of the rings that lie wholly in the cell; both lists null when empty.
  virtual uint32_t GetHoleIndexes(const uint32_t** rings) = 0;
  virtual uint32_t GetEntryExitPairs(const EntryExitPair** pairs) = 0;
};

}  // namespace Qz::MapDb
