#pragma once

namespace Qz::Navigation {

// In degrees.
struct Point {
  double latitude = 0;
  double longitude = 0;

  bool operator==(const Point&) const = default;
};

}  // namespace Qz::Navigation
