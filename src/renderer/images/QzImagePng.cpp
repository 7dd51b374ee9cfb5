/*
 * Decodes a PNG in memory through libpng. After the signature check a PngReader is made over the
 * bytes; guardedRead sets the jump target and read does the work, while libpng fetches its input
 * through take. An error inside libpng calls fail, which jumps back to guardedRead and becomes a
 * decode error. The bitmap is handed out only on success.
 */
#include <png.h>

#include <cstring>
#include <span>

#include "renderer/images/QzImageCodecs.h"

using namespace Qz::Graphics;

namespace {

constexpr uint32_t signatureSize = 8;
// No deflated stream unpacks to more than this many times its size.
constexpr uint64_t bestCompression = 1032;

// libpng leaves by longjmp, so whatever has a destructor lives here and not in the frames it skips.
class PngReader {
 public:
  explicit PngReader(std::span<const uint8_t> file) : rest_(file) {}
  ~PngReader() { png_destroy_read_struct(&png_, &info_, nullptr); }
  PngReader(const PngReader&) = delete;
  PngReader& operator=(const PngReader&) = delete;

  QzImageResult decode(bool forceGrayscaleToRGB) {
    const eQzImageStatus status = guardedRead(forceGrayscaleToRGB);
    return {status, status == eQzImageStatus_Success ? bitmap_ : QzBitmap()};
  }

 private:
  static void fail(png_structp png, png_const_charp) { png_longjmp(png, 1); }
  static void ignore(png_structp, png_const_charp) {}
  static void take(png_structp png, png_bytep to, size_t count) {
    auto& rest = static_cast<PngReader*>(png_get_io_ptr(png))->rest_;
    // png_error does not return, so the copy below is reached only with enough bytes left.
    if (count > rest.size()) png_error(png, "end of file");
    std::memcpy(to, rest.data(), count);
    rest = rest.subspan(count);
  }

  eQzImageStatus guardedRead(bool forceGrayscaleToRGB) {
    if (!png_ || !info_) return eQzImageStatus_OutOfMemory;
    if (setjmp(png_jmpbuf(png_))) return eQzImageStatus_DecodeError;
    return read(forceGrayscaleToRGB);
  }

  // Called from guardedRead, whose frame must still be live when fail jumps to it. Locals here are
  // skipped without destructors, so they stay plain values.
  [[gnu::noinline]] eQzImageStatus read(bool forceGrayscaleToRGB) {
    png_set_read_fn(png_, this, take);
    // Texts and profiles are of no use here, and their lengths are allocated before they are
    // checked.
    png_set_keep_unknown_chunks(png_, PNG_HANDLE_CHUNK_NEVER, nullptr, -1);
    png_read_info(png_, info_);
    const uint32_t width = png_get_image_width(png_, info_);
    const uint32_t height = png_get_image_height(png_, info_);
    if (width > QzBitmap::largestSide || height > QzBitmap::largestSide) {
      return eQzImageStatus_OutOfMemory;
    }
    // Stops a small file from asking for a huge bitmap. With 100 bytes left at most 103,200 can
    // unpack, so a header for 1000 by 1000 RGBA, 4,000,000 bytes, is refused before the
    // allocation.
    if (uint64_t(png_get_rowbytes(png_, info_)) * height > rest_.size() * bestCompression) {
      return eQzImageStatus_DecodeError;
    }

    // Transforms and interlacing must be set before png_read_update_info, which works out the row
    // size that the bitmap is built from.
    chooseTransforms(forceGrayscaleToRGB);
    const int passes = png_set_interlace_handling(png_);
    png_read_update_info(png_, info_);
    // The format follows from the bytes per pixel: 4 bytes give format 3. Grey of 16 bits arrives
    // as 2.
    const size_t pixelSize = png_get_rowbytes(png_, info_) / width;
    if (pixelSize < 1 || pixelSize > 4) return eQzImageStatus_Unsupported;
    bitmap_ = QzBitmap::Allocate(width, height, eColorFormat(pixelSize - 1));
    if (!bitmap_.pixels) return eQzImageStatus_OutOfMemory;

    for (int pass = 0; pass < passes; ++pass) {
      // PNG delivers the top row first, so filling from the last row down stores the bottom row
      // first. An interlaced file goes over the same rows in each pass and adds to the pixels
      // already there.
      for (uint32_t row = height; row-- > 0;) png_read_row(png_, bitmap_.Row(row), nullptr);
    }
    png_read_end(png_, nullptr);
    return eQzImageStatus_Success;
  }

  void chooseTransforms(bool forceGrayscaleToRGB) {
    const int type = png_get_color_type(png_, info_);
    const bool isGrey = type == PNG_COLOR_TYPE_GRAY;
    const bool hasTransparency = png_get_valid(png_, info_, PNG_INFO_tRNS);
    png_set_expand(png_);  // palettes, grey below 8 bits, and transparency
    if (isGrey && forceGrayscaleToRGB) png_set_gray_to_rgb(png_);
    // Grey of 16 bits keeps both bytes only if it is neither transparent nor forced to RGB.
    if (!isGrey || forceGrayscaleToRGB || hasTransparency) png_set_strip_16(png_);
    // Transparency already expands to an alpha channel; other colour gets an opaque one here.
    if (!isGrey && !hasTransparency) png_set_filler(png_, 0xFF, PNG_FILLER_AFTER);
  }

  std::span<const uint8_t> rest_;
  png_structp png_ = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, fail, ignore);
  // Relies on png_ being declared, and so created, first.
  png_infop info_ = png_create_info_struct(png_);
  QzBitmap bitmap_;
};

}  // namespace

QzImageResult QzDecodePNG(const QzMapBytes& bytes, uint32_t size, bool forceGrayscaleToRGB) {
  if (!bytes || size < signatureSize || png_sig_cmp(bytes.get(), 0, signatureSize) != 0) {
    return {eQzImageStatus_UnknownFormat, {}};
  }
  return PngReader({bytes.get(), size}).decode(forceGrayscaleToRGB);
}
