/*
 * Spreads the pixels of a picture outwards, channel by channel, to form a halo. QzConvolve does it
 * with any kernel of odd sides, such as one from QzGenerateKernel, and visits the whole kernel for
 * each byte. QzGenerateHaloBackground needs only a size and makes one pass along rows and one
 * along columns. Both treat what lies outside the picture as zero and clamp sums to 255.
 */
#include "renderer/images/QzHalo.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// Limits the reach to 127, which keeps a row sum below 8.4 million and so within 32 bits.
constexpr uint32_t largestHalo = 255;

bool hasPixels(const QzBitmap& bitmap) {
  return bitmap.pixels && QzComponentCount(bitmap.format) != 0;
}

QzBitmap blankLike(const QzBitmap& bitmap) {
  return {nullptr, bitmap.width, bitmap.height, bitmap.format};
}

// From -1 to 1 across a side.
float across(uint32_t i, uint32_t count) { return count == 1 ? 0 : i * (2.0f / (count - 1)) - 1; }

// By the distance from the centre.
std::vector<uint32_t> haloWeights(uint32_t reach) {
  std::vector<uint32_t> weights{255};
  // The nearest neighbour weighs as much as the centre: a reach of 2 gives 255, 255, 127.
  for (uint32_t d = 1; d <= reach; ++d) weights.push_back(255 * (reach + 1 - d) / reach);
  return weights;
}

// The weighted sum around a value that has this place on a line of values lying a stride apart.
template <class T>
uint64_t spread(const T* value, int place, int count, ptrdiff_t stride,
                const std::vector<uint32_t>& weights) {
  const int reach = int(weights.size()) - 1;
  uint64_t sum = 0;
  // The bounds cut the window off at both ends of the line, so no value outside it is read.
  for (int d = std::max(-reach, -place); d <= std::min(reach, count - 1 - place); ++d) {
    sum += uint64_t(weights[std::abs(d)]) * value[d * stride];
  }
  return sum;
}

}  // namespace

QzBitmap QzGenerateKernel(uint32_t width, uint32_t height, Qz::Graphics::eColorFormat format) {
  const QzBitmap kernel(nullptr, width, height, format);
  for (uint32_t row = 0; row < height; ++row) {
    for (uint32_t column = 0; column < width; ++column) {
      const float x = across(column, width), y = across(row, height);
      // A cone, 255 at the centre and 0 from a distance of 1 on: the middle row of a 5 by 5 kernel
      // is 0, 127, 255, 127, 0.
      std::fill_n(kernel.pixels.get() + QzBitmapIndex(kernel, row, column, 0),
                  QzComponentCount(format),
                  uint8_t(std::max(1 - std::sqrt(y * y + x * x), 0.0f) * 255));
    }
  }
  return kernel;
}

QzImageResult QzConvolve(const QzBitmap& source, const QzBitmap& kernel) {
  // Only odd sides have a middle pixel to lay over the source pixel.
  if (!hasPixels(source) || kernel.format != source.format || kernel.width % 2 == 0 ||
      kernel.height % 2 == 0) {
    return {eQzImageStatus_Unsupported, {}};
  }
  const int32_t rx = kernel.width / 2, ry = kernel.height / 2;
  // With a border of half a kernel, the window below stays inside the padded copy and needs no
  // edge tests.
  const auto [status, padded] =
      QzSubImage(source, -rx, -ry, source.width + 2 * rx, source.height + 2 * ry);
  if (status != eQzImageStatus_Success) return {status, {}};

  const uint32_t components = QzComponentCount(source.format);
  const QzBitmap result = blankLike(source);
  for (uint32_t row = 0; row < source.height; ++row) {
    for (size_t i = 0; i < source.RowSize(); ++i) {
      // Rounds the division by 256 to the nearest, an exact half downwards.
      uint64_t sum = 127;
      for (uint32_t l = 0; l < kernel.height; ++l) {
        const uint8_t* values = padded.Row(row + l) + i;
        const uint8_t* weights = kernel.Row(l) + i % components;
        for (size_t m = 0; m < kernel.RowSize(); m += components) sum += values[m] * weights[m];
      }
      result.Row(row)[i] = uint8_t(std::min<uint64_t>(sum >> 8, 255));
    }
  }
  return {eQzImageStatus_Success, result};
}

QzImageResult QzGenerateHaloBackground(const QzBitmap& source, uint32_t size) {
  if (!hasPixels(source)) return {eQzImageStatus_Unsupported, {}};
  const uint32_t reach = std::min(size, largestHalo) / 2;
  // A deep copy, since a plain one would share its pixels and the last loop would overwrite the
  // source.
  const QzBitmap halo(source.pixels.get(), source.width, source.height, source.format);
  if (reach == 0) return {eQzImageStatus_Success, halo};

  const std::vector<uint32_t> weights = haloWeights(reach);
  const uint32_t components = QzComponentCount(source.format);
  std::vector<uint32_t> rowSums(source.Size());
  for (size_t i = 0; i < rowSums.size(); ++i) {
    const int column = i / components % source.width;
    rowSums[i] = uint32_t(spread(&source.pixels[i], column, source.width, components, weights));
  }
  for (size_t i = 0; i < rowSums.size(); ++i) {
    const int row = i / source.RowSize();
    const uint64_t sum = spread(&rowSums[i], row, source.height, source.RowSize(), weights);
    // Two weights of up to 255 were multiplied in, hence 16 bits: a lone 255 keeps 255 * 255 * 255
    // >> 16 = 253.
    halo.pixels[i] = uint8_t(std::min<uint64_t>(sum >> 16, 255));
  }
  return {eQzImageStatus_Success, halo};
}
