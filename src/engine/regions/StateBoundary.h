#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "mapdb/geometry/BinRectangle.h"

namespace micro {

// One state and its outline.
struct StateRecord {
  int id = -1;
  std::string name, secondName;
  Qz::MapDb::BinRectangle box;
  std::vector<Qz::MapDb::BinPoint> points;  // the last leads back to the first

  // Each answers how many bytes its record has; 0 when the bytes end before it does.
  size_t ReadBasicInfo(std::string_view bytes);
  size_t ReadBoundingBox(std::string_view bytes);
  size_t ReadShapePoints(std::string_view bytes);

  bool IsPtInBoundingBox(const Qz::MapDb::BinPoint& point) const { return box.Contains(point); }
  bool IsPtInPolygon(const Qz::MapDb::BinPoint& point) const;
};

// The states of "cn_boundary.dat", by which the region of a position is found.
class StateBoundary {
 public:
  // 1, or 0 and no states.
  int Initialize(const std::string& path);
  // All states at a position in degrees, in the file's order; false for none.
  bool GetRegionByLatLon(double lat, double lon, std::vector<const StateRecord*>& states) const;

 private:
  std::vector<StateRecord> states_;
};

}  // namespace micro
