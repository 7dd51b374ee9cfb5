#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>

#include "gl/RenderTypes.h"

// Callers log a status as its number.
enum eQzImageStatus : int32_t {
  eQzImageStatus_Success = 0,
  eQzImageStatus_OutOfMemory = 2,  // also too large, and anything fatal in a JPEG
  eQzImageStatus_UnknownFormat = 3,
  eQzImageStatus_Unsupported = 4,
  eQzImageStatus_DecodeError = 5,
  eQzImageStatus_InvalidArgument = 6,
};

constexpr uint32_t QzComponentCount(Qz::Graphics::eColorFormat format) {
  return Qz::Graphics::componentCount(format);
}

// A picture with a byte for each channel, in rows without gaps from the bottom one upwards. Copies
// share the pixels.
struct QzBitmap {
  // What GPUs take at most; it also bounds what a small file can make us allocate.
  static constexpr uint32_t largestSide = 16384;

  QzBitmap() = default;
  // Copies the pixels; a null source gives zeros.
  QzBitmap(const uint8_t* source, uint32_t columns, uint32_t rows,
           Qz::Graphics::eColorFormat colorFormat);
  // With undefined pixels, or without any when it is too large.
  static QzBitmap Allocate(uint32_t columns, uint32_t rows, Qz::Graphics::eColorFormat colorFormat);

  size_t RowSize() const { return size_t(width) * QzComponentCount(format); }
  size_t Size() const { return RowSize() * height; }
  uint8_t* Row(uint32_t row) const { return pixels.get() + row * RowSize(); }

  Qz::Graphics::SharedBytes pixels;
  uint32_t width = 0;
  uint32_t height = 0;
  Qz::Graphics::eColorFormat format = Qz::Graphics::eColorFormat_None;
};

// The bitmap is empty unless the status is success.
using QzImageResult = std::pair<eQzImageStatus, QzBitmap>;

inline size_t QzBitmapIndex(const QzBitmap& bitmap, uint32_t row, uint32_t column,
                            uint32_t channel) {
  return (size_t(row) * bitmap.width + column) * QzComponentCount(bitmap.format) + channel;
}

// A channel that the bitmap lacks changes nothing.
void QzSetChannel(QzBitmap& bitmap, uint32_t channel, uint8_t value);
// A copy of a rectangle, with zeros where it leaves the source.
QzImageResult QzSubImage(const QzBitmap& source, int32_t x, int32_t y, int32_t width,
                         int32_t height);
// Heights have two bytes a pixel, high first: one of a single byte gets a low byte of 0.
QzBitmap QzWidenHeightmap(const QzBitmap& heights);
