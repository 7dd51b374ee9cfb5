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
  BinPoint GetFirstPoint() override { return PointAt(0); }
  BinPoint GetLastPoint() override { return PointAt(count_ - 1); }
  bool ToPlomb(OutputStream* out) final;

  void Clear() {
    count_ = 0;
    range_.Clear();
  }

 protected:
  // Writes the points of a range that exists.
  virtual bool ReadPoints(uint32_t first, uint32_t last, BinPoint* out) = 0;
  // Takes the whole shape of another value, which may be this one.
  uint32_t CopyShape(AttrPolyline* other);

  uint32_t count_ = 0;
  PointRange range_;

 private:
  BinPoint PointAt(uint32_t i) {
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
  BinPoint GetFirstPoint() final { return EndOrUnset(false); }
  BinPoint GetLastPoint() final { return EndOrUnset(true); }

  void Clear() {
    StoredPolyline::Clear();
    ends_[0] = ends_[1] = {};
  }

 protected:
  // Finds an end that is stored elsewhere.
  virtual bool FindEnd(bool last, BinPoint& point) = 0;
  virtual PointSteps Steps() const = 0;

  bool ReadEnd(bool last, BinPoint& point) {
    if (!ends_[last] && FindEnd(last, point)) ends_[last] = point;
    if (ends_[last]) point = *ends_[last];
    return ends_[last].has_value();
  }

  bool ReadPoints(uint32_t first, uint32_t last, BinPoint* out) final {
    const uint32_t lastInner = std::min(last, count_ - 2);
    if (first <= lastInner) {
      BinPoint start;
      if (first < perGroup && !ReadEnd(false, start)) return false;
      const auto groupStart = [&](BitSpan& in, uint32_t i) {
        return i == 0 ? start : ReadPoint(in);
      };
      if (lastInner == 0)
        *out = start;
      else if (!groups_.Read<perGroup>(first, lastInner, Steps(), groupStart, out))
        return false;
      out += lastInner - first + 1;
    }
    return last < count_ - 1 || ReadEnd(true, *out);
  }

  uint32_t CopyShape(AttrPolyline* other) {
    const uint32_t result = StoredPolyline::CopyShape(other);
    if (result != ResultCode::success) return result;
    ends_[0] = range_.TakeAll().front();
    ends_[1] = range_.TakeAll().back();
    return result;
  }

  std::optional<BinPoint> ends_[2];  // those that are known
  PointGroups groups_;

 private:
  BinPoint EndOrUnset(bool last) {
    BinPoint point;
    return ReadEnd(last, point) ? point : BinPoint();
  }
};

// As many roads are tried at a node whose roads don't lead round it.
inline constexpr int maxRoadsOfNode = 64;

}  // namespace Qz::MapDb
