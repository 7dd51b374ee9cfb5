/*
 * Compares, prints and averages colours, and saves a picture as a PNG file for a person to look
 * at.
 */
#include "support/Picture.h"

#include <png.h>

#include <algorithm>
#include <ostream>

namespace support {

bool Rgba::isNear(const Rgba& other, int tolerance) const {
  return std::max({std::abs(red - other.red), std::abs(green - other.green),
                   std::abs(blue - other.blue), std::abs(alpha - other.alpha)}) <= tolerance;
}

std::ostream& operator<<(std::ostream& stream, const Rgba& c) {
  // The plus makes an int of each channel; a uint8_t would be printed as a character.
  return stream << "rgba(" << +c.red << ", " << +c.green << ", " << +c.blue << ", " << +c.alpha
                << ")";
}

Rgba Picture::mean(int x, int y, int columns, int rows) const {
  const auto meanOf = [&](uint8_t Rgba::*channel) {
    const int count = columns * rows;
    // Half the count, added first, rounds to the nearest value: channels 1 and 2 give (1 + 1 + 2)
    // / 2 = 2, where a plain division gives 1. The rectangle must not be empty, as its count is
    // the divisor.
    int64_t sum = count / 2;
    for (int i = 0; i < count; ++i) sum += at(x + i % columns, y + i / columns).*channel;
    return uint8_t(sum / count);
  };
  return {meanOf(&Rgba::red), meanOf(&Rgba::green), meanOf(&Rgba::blue), meanOf(&Rgba::alpha)};
}

int Picture::count(const Rgba& color, int tolerance) const {
  return std::ranges::count_if(pixels, [&](const Rgba& p) { return p.isNear(color, tolerance); });
}

void Picture::write(const std::string& path) const {
  std::vector<uint8_t> bytes;
  for (const Rgba& p : pixels) bytes.insert(bytes.end(), {p.red, p.green, p.blue});
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = width;
  image.height = height;
  image.format = PNG_FORMAT_RGB;
  png_image_write_to_file(&image, path.c_str(), 0, bytes.data(), 0, nullptr);
}

}  // namespace support
