#pragma once

#include <cstdint>
#include <iosfwd>
#include <string>
#include <vector>

namespace support {

struct Rgba {
  // Whether no channel differs by more than the tolerance.
  bool isNear(const Rgba& other, int tolerance) const;
  bool operator==(const Rgba&) const = default;

  uint8_t red = 0, green = 0, blue = 0, alpha = 255;
};
std::ostream& operator<<(std::ostream& stream, const Rgba& color);

constexpr Rgba black{0, 0, 0}, white{255, 255, 255}, red{255, 0, 0}, green{0, 255, 0},
    blue{0, 0, 255};

// What was drawn. Pixels count from the upper left corner, as one looks at it.
struct Picture {
  Rgba at(int x, int y) const { return pixels.at(y * width + x); }
  Rgba mean(int x, int y, int columns, int rows) const;
  // How many pixels have about this colour.
  int count(const Rgba& color, int tolerance = 2) const;
  // As a PNG without alpha.
  void write(const std::string& path) const;

  bool operator==(const Picture&) const = default;

  int width = 0, height = 0;
  std::vector<Rgba> pixels;
};

}  // namespace support
