/*
 * Makes, crops and edits bitmaps whose copies share one pixel buffer. Functions that return a
 * changed picture therefore fill a new buffer, while QzSetChannel writes into the shared one.
 */
#include "renderer/images/QzBitmap.h"

#include <algorithm>
#include <new>

using namespace Qz::Graphics;

QzBitmap::QzBitmap(const uint8_t* source, uint32_t columns, uint32_t rows, eColorFormat colorFormat)
    : width(columns), height(rows), format(colorFormat) {
  pixels.reset(new uint8_t[Size()]());
  if (source) std::copy_n(source, Size(), pixels.get());
}

QzBitmap QzBitmap::Allocate(uint32_t columns, uint32_t rows, eColorFormat colorFormat) {
  // Checked before any size is computed from the sides; the empty bitmap returned here looks the
  // same to callers as a failed allocation.
  if (columns > largestSide || rows > largestSide) return {};
  QzBitmap bitmap;
  bitmap.width = columns;
  bitmap.height = rows;
  bitmap.format = colorFormat;
  bitmap.pixels.reset(new (std::nothrow) uint8_t[bitmap.Size()]);
  return bitmap.pixels ? bitmap : QzBitmap();
}

void QzSetChannel(QzBitmap& bitmap, uint32_t channel, uint8_t value) {
  const uint32_t components = QzComponentCount(bitmap.format);
  if (channel >= components) return;
  for (size_t i = channel; i < bitmap.Size(); i += components) bitmap.pixels[i] = value;
}

QzImageResult QzSubImage(const QzBitmap& source, int32_t x, int32_t y, int32_t width,
                         int32_t height) {
  const uint32_t components = QzComponentCount(source.format);
  if (components == 0 || !source.pixels || width < 0 || height < 0) {
    return {eQzImageStatus_InvalidArgument, {}};
  }
  const QzBitmap part = QzBitmap::Allocate(width, height, source.format);
  if (!part.pixels) return {eQzImageStatus_OutOfMemory, {}};
  std::fill_n(part.pixels.get(), part.Size(), 0);
  const int32_t left = std::max(x, 0);
  // Zero or negative when the rectangle misses the source. With a source 10 wide, x = -2 and width
  // = 5 give left 0 and 3 columns, copied to column 2 of the part. The 64-bit sum keeps x + width
  // from overflowing.
  const int64_t columns = std::min<int64_t>(int64_t(x) + width, source.width) - left;
  const int64_t top = std::min<int64_t>(int64_t(y) + height, source.height);
  for (int32_t row = std::max(y, 0); row < top && columns > 0; ++row) {
    std::copy_n(source.Row(row) + left * components, columns * components,
                part.Row(row - y) + (left - x) * components);
  }
  return {eQzImageStatus_Success, part};
}

QzBitmap QzWidenHeightmap(const QzBitmap& heights) {
  if (heights.format != eColorFormat_Alpha) return heights;
  const QzBitmap wide(nullptr, heights.width, heights.height, eColorFormat_LuminanceAlpha);
  // The constructor has zeroed the buffer, so only the high bytes are written: 0x12 becomes 0x12,
  // 0x00.
  for (size_t i = 0; i < heights.Size(); ++i) wide.pixels[2 * i] = heights.pixels[i];
  return wide;
}
