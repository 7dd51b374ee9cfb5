#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <vector>

namespace micro {

// A region as cells of a tenth of a degree, counted from -180 on both axes.
class StateChecker {
 public:
  // Adds the cells of a file of lines such as "2177,575,": latitude, then longitude.
  bool Initialize(const std::string& path);
  // Whether the box around a circle touches a cell. In degrees, and metres.
  bool InsideQC(double latitude, double longitude, int32_t radius) const;

 private:
  struct IdLatLon {
    int32_t lat, lon;
    auto operator<=>(const IdLatLon&) const = default;  // NOLINT(modernize-use-nullptr)
  };

  std::vector<IdLatLon> cells_;  // sorted
};

}  // namespace micro
