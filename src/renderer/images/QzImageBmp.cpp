/*
 * Turns 32-bit BMP files in memory into RGBA bitmaps and bitmaps into such files. Both directions
 * share one set of header fields and one loop that exchanges red and blue. Rows keep the order in
 * which they are stored, so neither direction flips the picture. Decoding checks the header before
 * it allocates; encoding starts from a zeroed buffer and fills in the fields that differ from 0.
 */
#include <new>

#include "renderer/images/QzImageCodecs.h"

using namespace Qz::Graphics;

namespace {

constexpr uint32_t headerSize = 54;
constexpr uint32_t infoHeaderSize = 40;
constexpr uint32_t uncompressed = 0, withMasks = 3;

// A number in the header, lowest byte first.
struct Field {
  uint32_t offset, bytes;

  uint32_t read(const uint8_t* file) const {
    // Widened before the shift, so that the fourth byte, moved by 24, cannot run into the sign bit
    // of an int. The bytes 0x36 0x01 give 0x36 + 0x100 = 310.
    uint32_t value = 0;
    for (uint32_t i = 0; i < bytes; ++i) value |= uint32_t(file[offset + i]) << 8 * i;
    return value;
  }
  void write(uint8_t* file, uint32_t value) const {
    for (uint32_t i = 0; i < bytes; ++i) file[offset + i] = uint8_t(value >> 8 * i);
  }
};

constexpr Field magic{0, 2}, fileSize{2, 4}, pixelOffset{10, 4}, infoSize{14, 4}, columns{18, 4},
    rows{22, 4}, planes{26, 2}, bitsPerPixel{28, 2}, compression{30, 4}, imageSize{34, 4};
constexpr uint32_t bmpMagic = 'B' | 'M' << 8;

// Into four channels; the file has blue first.
void swapRedAndBlue(const uint8_t* from, uint32_t components, size_t pixelCount, uint8_t* to) {
  for (; pixelCount > 0; --pixelCount, from += components, to += 4) {
    to[0] = from[2];
    to[1] = from[1];
    to[2] = from[0];
    to[3] = components == 4 ? from[3] : 255;
  }
}

}  // namespace

QzImageResult QzDecodeBMP(const QzMapBytes& bytes, uint32_t size) {
  const uint8_t* file = bytes.get();
  // The size is tested before the first field is read, since read has no bounds check. The status
  // tells QzDecodeImage to try the next format.
  if (!file || size < headerSize || magic.read(file) != bmpMagic) {
    return {eQzImageStatus_UnknownFormat, {}};
  }
  // Read as signed: a height below 0 marks a file with its top row first, which is refused below.
  const auto width = int32_t(columns.read(file)), height = int32_t(rows.read(file));
  const uint32_t offset = pixelOffset.read(file);
  // The offset is compared with the size first, or size - offset would wrap. A file of 70 bytes
  // with its pixels at 54 has room for 16 / 4 = 4 of them, so 2 by 2 passes and 2 by 3 does not.
  if (planes.read(file) != 1 || bitsPerPixel.read(file) != 32 ||
      (compression.read(file) != uncompressed && compression.read(file) != withMasks) ||
      width <= 0 || height <= 0 || offset > size ||
      uint64_t(width) * height > (size - offset) / 4) {
    return {eQzImageStatus_Unsupported, {}};
  }
  const QzBitmap bitmap = QzBitmap::Allocate(width, height, eColorFormat_RGBA);
  if (!bitmap.pixels) return {eQzImageStatus_OutOfMemory, {}};
  swapRedAndBlue(file + offset, 4, size_t(width) * height, bitmap.pixels.get());
  return {eQzImageStatus_Success, bitmap};
}

std::pair<eQzImageStatus, QzMapResource> QzEncodeBMP(const QzBitmap& bitmap) {
  if (bitmap.format != eColorFormat_RGB && bitmap.format != eColorFormat_RGBA) {
    return {eQzImageStatus_UnknownFormat, {}};
  }
  // The sides are bounded before the products below, which are computed in 32 bits.
  if (bitmap.width > QzBitmap::largestSide || bitmap.height > QzBitmap::largestSide) {
    return {eQzImageStatus_OutOfMemory, {}};
  }
  const uint32_t pixelCount = bitmap.width * bitmap.height;
  const uint32_t size = headerSize + 4 * pixelCount;
  // The empty parentheses zero the buffer. The compression field is not written later and so reads
  // as uncompressed.
  const QzMapBytes bytes(new (std::nothrow) uint8_t[size]());
  uint8_t* file = bytes.get();
  if (!file) return {eQzImageStatus_OutOfMemory, {}};
  magic.write(file, bmpMagic);
  fileSize.write(file, size);
  pixelOffset.write(file, headerSize);
  infoSize.write(file, infoHeaderSize);
  columns.write(file, bitmap.width);
  rows.write(file, bitmap.height);
  planes.write(file, 1);
  bitsPerPixel.write(file, 32);
  imageSize.write(file, 4 * pixelCount);
  swapRedAndBlue(bitmap.pixels.get(), QzComponentCount(bitmap.format), pixelCount,
                 file + headerSize);
  return {eQzImageStatus_Success, {bytes, size}};
}
