#pragma once

#include <array>
#include <cstddef>

// A star of the night sky.
struct QzMapStar {
  static constexpr size_t count = 3140;
  // The brightest first.
  static const std::array<QzMapStar, count> brightest;

  float rightAscension, declination;  // radians
  float magnitude;
};
