#pragma once

#include <compare>
#include <cstdint>
#include <string_view>

// A colour of four bytes; opaque white unless told otherwise.
struct QzMapColor {
  constexpr QzMapColor() = default;
  constexpr QzMapColor(uint8_t r, uint8_t g, uint8_t b, uint8_t a)
      : red(r), green(g), blue(b), alpha(a) {}
  // From a colour's name in any letter case, or "#RRGGBBAA". Fewer digits are read as a smaller
  // number, so "#00ff00" is transparent blue. Any other text gives opaque black.
  explicit QzMapColor(std::string_view text);

  static constexpr QzMapColor FromRgba(uint32_t rgba) {
    return {uint8_t(rgba >> 24), uint8_t(rgba >> 16), uint8_t(rgba >> 8), uint8_t(rgba)};
  }
  static constexpr QzMapColor Black() { return {0, 0, 0, 255}; }
  // As a vertex takes it, red lowest.
  constexpr uint32_t Packed() const {
    return red | green << 8 | blue << 16 | uint32_t(alpha) << 24;
  }

  friend auto operator<=>(const QzMapColor&, const QzMapColor&) = default;

  uint8_t red = 255;
  uint8_t green = 255;
  uint8_t blue = 255;
  uint8_t alpha = 255;
};
