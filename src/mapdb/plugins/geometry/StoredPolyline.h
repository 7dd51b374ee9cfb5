#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>

#include "mapdb/attributes/AttrGeometry.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/geometry/PointGroups.h"
#include "mapdb/plugins/geometry/Stored.h"

namespace Qz::MapDb {

// The getters that the polylines of all encodings share. Points are read when they are asked for;
// one that cannot be read is given as a point that was never set.
class StoredPolyline : public AttrPolyline {
 public:
  const BinPoint* GetPoints(uint32_t first, uint32_t last) final;
  const BinPolyline* GetPolyline() final;
  uint32_t GetNumberOfPoints() final { return count_; }
  BinPoint GetFirstPoint() override { return pointAt(0); }
  BinPoint GetLastPoint() override { return pointAt(count_ - 1); }
  bool ToPlomb(OutputStream* out) final;

  void Clear() {
    count_ = 0;
    range_.Clear();
  }

 protected:
  // Writes the points of a range that exists.
  virtual bool readPoints(uint32_t first, uint32_t last, BinPoint* out) = 0;
  // Takes the whole shape of another value, which may be this one.
  uint32_t copyShape(AttrPolyline* other);

  uint32_t count_ = 0;
  PointRange range_;

 private:
  BinPoint pointAt(uint32_t i) {
    const BinPoint* const point = GetPoints(i, i);
    return point ? *point : BinPoint();
  }

  BinPolyline line_;
};

// A polyline whose ends may be stored with other roads that meet it there. Its groups hold the
// points between them; the first group starts at the first point.
template <uint32_t perGroup>
class PolylineWithoutEnds : public StoredPolyline {
 public:
  BinPoint GetFirstPoint() final { return endOrUnset(false); }
  BinPoint GetLastPoint() final { return endOrUnset(true); }

  void Clear() {
    StoredPolyline::Clear();
    ends_[0] = ends_[1] = {};
  }

 protected:
  // Finds an end that is stored elsewhere.
  virtual bool findEnd(bool last, BinPoint& point) = 0;
  virtual PointSteps steps() const = 0;

  bool readEnd(bool last, BinPoint& point) {
    if (!ends_[last] && findEnd(last, point)) ends_[last] = point;
    if (ends_[last]) point = *ends_[last];
    return ends_[last].has_value();
  }

  bool readPoints(uint32_t first, uint32_t last, BinPoint* out) final {
    const uint32_t lastInner = std::min(last, count_ - 2);
    if (first <= lastInner) {
      BinPoint start;
      if (first < perGroup && !readEnd(false, start)) return false;
      const auto groupStart = [&](BitSpan& in, uint32_t i) {
        return i == 0 ? start : ReadPoint(in);
      };
      if (lastInner == 0)
        *out = start;
      else if (!groups_.Read<perGroup>(first, lastInner, steps(), groupStart, out))
        return false;
      out += lastInner - first + 1;
    }
    return last < count_ - 1 || readEnd(true, *out);
  }

  uint32_t copyShape(AttrPolyline* other) {
    const uint32_t result = StoredPolyline::copyShape(other);
    if (result != ResultCode::success) return result;
    ends_[0] = range_.TakeAll().front();
    ends_[1] = range_.TakeAll().back();
    return result;
  }

  std::optional<BinPoint> ends_[2];  // those that are known
  PointGroups groups_;

 private:
  BinPoint endOrUnset(bool last) {
    BinPoint point;
    return readEnd(last, point) ? point : BinPoint();
  }
};

// As many roads are tried at a node whose roads don't lead round it.
inline constexpr int maxRoadsOfNode = 64;

}  // namespace Qz::MapDb
