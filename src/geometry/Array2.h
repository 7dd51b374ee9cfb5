#pragma once

#include <algorithm>
#include <array>
#include <cassert>
#include <cstdint>
#include <memory>
#include <vector>

namespace Qz::math {

// A pixel of N channels.
template <int N>
using ColorBytes = std::array<uint8_t, N>;

// An image, row after row without gaps.
template <class T>
struct Array2 {
  using ptr = std::shared_ptr<Array2>;

  Array2(int32_t columns, int32_t rows, const T& fill = {})
      : width(columns), height(rows), data(size_t(columns) * rows, fill) {}

  T& at(int32_t x, int32_t y) { return data[size_t(y) * width + x]; }
  const T& at(int32_t x, int32_t y) const { return data[size_t(y) * width + x]; }

  // A window of w by h at (x, y), filled where it leaves the image.
  ptr sub(const T& fill, int32_t x, int32_t y, int32_t w, int32_t h) const {
    assert((w >= 0) && (h >= 0));
    auto window = std::make_shared<Array2>(w, h, fill);
    const int32_t left = std::max(x, 0);
    const int64_t columns = std::min<int64_t>(int64_t(x) + w, width) - left;
    const int64_t top = std::min<int64_t>(int64_t(y) + h, height);
    for (int32_t row = std::max(y, 0); row < top && columns > 0; ++row) {
      std::copy_n(&at(left, row), columns, &window->at(left - x, row - y));
    }
    return window;
  }

  int32_t width, height;
  std::vector<T> data;
};

// The mean, halves rounded up.
template <size_t N>
std::array<uint8_t, N> blend(const std::array<uint8_t, N>& a, const std::array<uint8_t, N>& b,
                             const std::array<uint8_t, N>& c, const std::array<uint8_t, N>& d) {
  std::array<uint8_t, N> mean;
  for (size_t i = 0; i < N; ++i) mean[i] = uint8_t((a[i] + b[i] + c[i] + d[i] + 2) >> 2);
  return mean;
}

// The next smaller mip level. An odd last row or column is dropped.
template <class T>
std::shared_ptr<Array2<T>> mip(const std::shared_ptr<Array2<T>>& image) {
  if (!image) return nullptr;
  assert((image->width > 0) && (image->height > 0));
  const int32_t dx = image->width > 1, dy = image->height > 1;
  auto level = std::make_shared<Array2<T>>(image->width >> dx, image->height >> dy);
  for (int32_t y = 0; y < level->height; ++y) {
    for (int32_t x = 0; x < level->width; ++x) {
      level->at(x, y) = blend(image->at(2 * x, 2 * y), image->at(2 * x + dx, 2 * y),
                              image->at(2 * x, 2 * y + dy), image->at(2 * x + dx, 2 * y + dy));
    }
  }
  return level;
}

}  // namespace Qz::math
