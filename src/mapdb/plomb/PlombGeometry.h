#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "mapdb/plomb/PlombObject.h"
#include "mapdb/records/EntryExitPair.h"

namespace Qz::MapDb {

// "10.5,20.25": latitude and longitude in degrees, which nothing checks. The default lies outside
// the world.
class PlombPoint : public PlombObject {
 public:
  PlombPoint() = default;
  PlombPoint(double latitude, double longitude) : latitude_(latitude), longitude_(longitude) {}

  double GetLatitude() const { return latitude_; }
  double GetLongitude() const { return longitude_; }

  bool FromString(std::string_view text) override;
  std::string ToString() const override;
  bool operator==(const PlombPoint& other) const {
    return latitude_ == other.latitude_ && longitude_ == other.longitude_;
  }

 private:
  double latitude_ = 1000;
  double longitude_ = 1000;
};

// Points with "," between them. An odd number of fields is refused and leaves the points as they
// were.
class PlombMultiPoints : public PlombObject {
 public:
  void AddPoint(const PlombPoint& point) { points_.push_back(point); }
  void AddPoints(const PlombMultiPoints& other);
  size_t GetPointCount() const { return points_.size(); }
  const PlombPoint* GetPoint(size_t i) const { return i < points_.size() ? &points_[i] : nullptr; }

  bool FromString(std::string_view text) override;
  std::string ToString() const override { return JoinPlomb(points_, ','); }

 protected:
  std::vector<PlombPoint> points_;
};

class PlombLineString : public PlombMultiPoints {};

class PlombLinearRing : public PlombMultiPoints {
 public:
  PlombLinearRing() = default;
  explicit PlombLinearRing(const PlombMultiPoints& points) : PlombMultiPoints(points) {}

  void SetLinearRing(const PlombMultiPoints& points) { *this = PlombLinearRing(points); }
  // True also for a ring without an area.
  bool IsClockwise() const;
};

// Rings with "|" between them.
class PlombPolygon : public PlombObject {
 public:
  void AddLinearRing(const PlombMultiPoints& points) { rings_.emplace_back(points); }
  size_t GetLinearRingCount() const { return rings_.size(); }
  const PlombLinearRing& GetLinearRing(size_t i) const { return rings_[i]; }
  void Clear() { rings_.clear(); }

  bool FromString(std::string_view text) override;
  std::string ToString() const override { return JoinPlomb(rings_, '|'); }

 private:
  std::vector<PlombLinearRing> rings_;
};

// The lower and the upper corner as a list of two points.
class PlombBoundingBox : public PlombObject {
 public:
  PlombBoundingBox() = default;
  PlombBoundingBox(const PlombPoint& lower, const PlombPoint& upper)
      : lower_(lower), upper_(upper) {}

  const PlombPoint& GetLowerBoundary() const { return lower_; }
  const PlombPoint& GetUpperBoundary() const { return upper_; }

  bool FromString(std::string_view text) override;
  std::string ToString() const override { return lower_.ToString() + ',' + upper_.ToString(); }

 private:
  PlombPoint lower_;
  PlombPoint upper_;
};

// "7;0,12": the index of the whole line, and the first and last point of the part.
class PlombPartialPolyline : public PlombObject {
 public:
  PlombPartialPolyline() = default;
  PlombPartialPolyline(uint32_t reference, uint32_t begin, uint32_t end)
      : reference_(reference), begin_(begin), end_(end) {}

  uint32_t GetReferenceIndex() const { return reference_; }
  uint32_t GetBeginPointIndex() const { return begin_; }
  uint32_t GetEndPointIndex() const { return end_; }

  bool FromString(std::string_view text) override;
  std::string ToString() const override;

 private:
  uint32_t reference_ = 0x7FFFFFFF;
  uint32_t begin_ = 0;
  uint32_t end_ = 0;
};

// "7;255;10,20,11,21;2,5;0,3|4,9": the index of the whole area, the type of its cell, the cell, the
// holes in it and the stretches of the boundary through it.
class PlombPartialPolygon : public PlombObject {
 public:
  uint32_t GetReferenceIndex() const { return reference_; }
  void SetReferenceIdx(uint32_t reference) { reference_ = reference; }
  uint8_t GetQuadCellType() const { return cellType_; }
  void SetCellType(uint8_t type) { cellType_ = type; }
  const PlombBoundingBox& GetBoundingBox() const { return box_; }
  void SetBoundingBox(const PlombBoundingBox& box) { box_ = box; }

  size_t GetHoleIndexCount() const { return holes_.size(); }
  uint32_t GetHoleIndex(size_t i) const { return holes_[i]; }
  void AddHoleIndex(uint32_t hole) { holes_.push_back(hole); }
  size_t GetEntryExitPairCount() const { return pairs_.size(); }
  const EntryExitPair& GetEntryExitPair(size_t i) const { return pairs_[i]; }
  void AddEntryExitPair(const EntryExitPair& pair) { pairs_.push_back(pair); }

  bool FromString(std::string_view text) override;
  std::string ToString() const override;

 private:
  bool EntryExitPairParser(std::string_view text);

  uint32_t reference_ = 0x7FFFFFFF;
  uint8_t cellType_ = 0xFF;
  PlombBoundingBox box_;
  std::vector<uint32_t> holes_;
  std::vector<EntryExitPair> pairs_;
};

}  // namespace Qz::MapDb
