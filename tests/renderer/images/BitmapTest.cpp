/*
 * Checks decoding of PNG, JPEG and BMP, writing of BMP, and then the cutting and blurring of
 * bitmaps. Inputs are built in memory: PNGs by the helper header, JPEGs by libjpeg, the BMP as
 * literal bytes. The decoding tests go through decode, whose result pairs a status with a bitmap,
 * and valuesOf flattens the bitmap for comparison. Row 0 of a decoded PNG or JPEG is the bottom of
 * the picture, so expected values list the lower row first.
 */
#include <gmock/gmock.h>
#include <jpeglib.h>

#include "ImageFiles.h"
#include "renderer/images/QzHalo.h"
#include "renderer/images/QzImageCodecs.h"

namespace {

using namespace Qz::Graphics;
using namespace std::string_literals;
using testing::ElementsAre;
using Values = std::vector<uint8_t>;

// Row(height) points just past the last row, so the two pointers form a range. It must be empty
// for a refused image, since the damage test flattens failed results too.
Values valuesOf(const QzBitmap& bitmap) { return {bitmap.Row(0), bitmap.Row(bitmap.height)}; }

QzImageResult decode(const std::string& file, bool forceRgb = false) {
  // These bytes live only until the function returns, so the bitmap handed back must not point
  // into them.
  const QzMapResource resource = QzMapResource::CopyOf(file);
  return QzDecodeImage(resource.data, resource.size, forceRgb);
}

// 16 by 32 pixels, with only the first channel above and only the third below.
std::string jpegFile(J_COLOR_SPACE space = JCS_RGB, eColorFormat format = eColorFormat_RGB) {
  jpeg_compress_struct jpeg;
  jpeg_error_mgr errors;
  jpeg.err = jpeg_std_error(&errors);
  jpeg_create_compress(&jpeg);
  unsigned char* bytes = nullptr;
  unsigned long size = 0;
  // libjpeg allocates the buffer and may replace it as it grows; bytes and size are final only
  // after jpeg_finish_compress.
  jpeg_mem_dest(&jpeg, &bytes, &size);
  jpeg.image_width = 16;
  jpeg.image_height = 32;
  jpeg.input_components = QzComponentCount(format);
  jpeg.in_color_space = space;
  // The defaults depend on in_color_space, so it must be set before. For RGB they halve the colour
  // resolution, which makes blocks of 16 by 16 pixels, and the change at row 16 falls between two
  // blocks.
  jpeg_set_defaults(&jpeg);
  jpeg_start_compress(&jpeg, TRUE);
  for (int y = 0; y < 32; ++y) {
    QzBitmap line(nullptr, 16, 1, format);
    QzSetChannel(line, y < 16 ? 0 : 2, 255);
    JSAMPROW row = line.Row(0);
    jpeg_write_scanlines(&jpeg, &row, 1);
  }
  jpeg_finish_compress(&jpeg);
  jpeg_destroy_compress(&jpeg);
  const std::string file(bytes, bytes + size);
  // The buffer came from malloc inside libjpeg, and jpeg_destroy_compress does not free it.
  free(bytes);
  return file;
}

// A 54-byte header, then two 32-bit pixels stored as blue, green, red, alpha: 62 bytes, the 0x3e
// after BM.
const std::string bmpFile =
    "BM\x3e\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\2\0\0\0\1\0\0\0\1\0\x20\0\0\0\0\0\x08\0\0\0"s +
    std::string(16, 0) + "\3\2\1\xff\6\5\4\xff";

TEST(ImageCodecs, PngComesBottomRowFirstInTheFormatOfItsKind) {
  // For grey, tRNS names the one 16-bit sample, here 7, that is transparent; for a palette it
  // lists alphas by entry.
  const std::string greyIsClear = pngChunk("tRNS", "\0\7"s),
                    palette = pngChunk("PLTE", "\1\2\3\4\5\6");
  // Sixteen-bit grey keeps both bytes of its sample, 7 and 1. With forced RGB or an alpha channel
  // only the high byte of each sample stays.
  const struct {
    std::string file;
    bool forceRgb;
    Values pixel;
  } cases[] = {
      {pngFile(1, 1, 8, Grey, "\0\7"s), false, {7}},
      {pngFile(1, 1, 8, Grey, "\0\7"s), true, {7, 7, 7}},
      {pngFile(1, 1, 8, Grey, "\0\7"s, greyIsClear), false, {7, 0}},
      {pngFile(1, 1, 8, Grey, "\0\7"s, greyIsClear), true, {7, 7, 7, 0}},
      {pngFile(1, 1, 1, Grey, "\0\x80"s), false, {255}},
      {pngFile(1, 1, 16, Grey, "\0\7\1"s), false, {7, 1}},
      {pngFile(1, 1, 16, Grey, "\0\7\1"s), true, {7, 7, 7}},
      {pngFile(1, 1, 16, GreyAlpha, "\0\7\1\5\1"s), false, {7, 5}},
      {pngFile(1, 1, 8, Rgb, "\0\1\2\3"s), false, {1, 2, 3, 255}},
      {pngFile(1, 1, 16, Rgba, "\0\1\7\2\7\3\7\4\7"s), false, {1, 2, 3, 4}},
      {pngFile(1, 1, 8, Palette, "\0\1"s, palette), false, {4, 5, 6, 255}},
      {pngFile(1, 1, 8, Palette, "\0\0"s, palette + pngChunk("tRNS", "\7")), false, {1, 2, 3, 7}},
  };
  for (const auto& [file, forceRgb, pixel] : cases)
    EXPECT_EQ(valuesOf(decode(file, forceRgb).second), pixel);

  EXPECT_THAT(valuesOf(decode(pngFile(2, 2, 8, Grey, "\0\1\2\0\3\4"s)).second),
              ElementsAre(3, 4, 1, 2));
  // Interlaced, the same picture comes in passes: pixel 1, pixel 2, then the row 3 4, each led by
  // its own filter byte.
  EXPECT_THAT(valuesOf(decode(pngFile(2, 2, 8, Grey, "\0\1\0\2\0\3\4"s, "", true)).second),
              ElementsAre(3, 4, 1, 2));
}

TEST(ImageCodecs, JpegComesBottomRowFirstEvenWhenItEndsEarly) {
  for (const auto& [space, format] : {std::pair(JCS_GRAYSCALE, eColorFormat_Alpha),
                                      {JCS_RGB, eColorFormat_RGB},
                                      {JCS_CMYK, eColorFormat_RGBA}}) {
    const std::string file = jpegFile(space, format);
    const QzBitmap bitmap = decode(file).second;
    ASSERT_EQ(bitmap.format, format);
    // JPEG is lossy, hence the margins. The first channel is lit only in the upper half, which
    // ends at Row(31).
    EXPECT_LT(bitmap.Row(0)[0], 10);
    EXPECT_GT(bitmap.Row(31)[0], 245);
    // Cuts off the two-byte end marker and the last four bytes of image data.
    EXPECT_EQ(decode(file.substr(0, file.size() - 6)).first, eQzImageStatus_Success);
  }
  EXPECT_GT(decode(jpegFile()).second.Row(0)[2], 245);
}

TEST(ImageCodecs, BmpIsWrittenAndRead) {
  const uint8_t pixels[] = {1, 2, 3, 4, 5, 6};
  EXPECT_EQ(QzEncodeBMP({pixels, 2, 1, eColorFormat_RGB}).second.View(), bmpFile);
  EXPECT_THAT(valuesOf(decode(bmpFile).second), ElementsAre(1, 2, 3, 255, 4, 5, 6, 255));
  EXPECT_EQ(QzEncodeBMP({pixels, 2, 1, eColorFormat_Alpha}).first, eQzImageStatus_UnknownFormat);
}

TEST(ImageCodecs, SayWhyTheyRefuse) {
  const std::string png = pngFile(1, 1, 8, Grey, "\0\7"s);
  EXPECT_EQ(decode("some words").first, eQzImageStatus_OutOfMemory);
  // Byte 28 is the low byte of the bit depth, so 32 becomes 24.
  EXPECT_EQ(decode(std::string(bmpFile).replace(28, 1, "\x18")).first, eQzImageStatus_Unsupported);
  EXPECT_EQ(decode(bmpFile.substr(0, 61)).first, eQzImageStatus_Unsupported);
  EXPECT_EQ(decode(png.substr(0, png.size() - 1)).first, eQzImageStatus_DecodeError);
  // 65536 x 65536 x 4 bytes is 16 GiB, refused by size. The next picture, at 1 GiB, passes that
  // check and fails for want of rows.
  EXPECT_EQ(decode(pngFile(65536, 65536, 8, Rgba, "")).first, eQzImageStatus_OutOfMemory);
  EXPECT_EQ(decode(pngFile(16384, 16384, 8, Rgba, "")).first, eQzImageStatus_DecodeError);
  std::string jpeg = jpegFile();
  // After the two marker bytes come a two-byte length and a one-byte precision, so height and
  // width start at offset 5.
  jpeg.replace(jpeg.find("\xff\xc0") + 5, 4, "\x40\0\x40\0"s);  // 16384 a side
  EXPECT_EQ(decode(jpeg).first, eQzImageStatus_OutOfMemory);
}

TEST(ImageCodecs, SurviveEveryPrefixAndEveryChangedByte) {
  const auto expectSound = [](const std::string& file) {
    const auto [status, bitmap] = decode(file);
    ASSERT_EQ(status == eQzImageStatus_Success, bitmap.pixels != nullptr);
    // Damage must not yield a huge bitmap: a JPEG height of 0x0020 turned into 0xff20 would mean
    // 65312 rows of 48 bytes, about 3 MB.
    EXPECT_LT(valuesOf(bitmap).size(), 1u << 20);
  };
  for (const std::string& file :
       {bmpFile, jpegFile(),
        pngFile(1, 2, 8, Rgb, "\0\1\2\3\0\4\5\6"s, pngChunk("tEXt", "a\0b"s))}) {
    for (size_t i = 0; i < file.size(); ++i) {
      expectSound(file.substr(0, i));
      for (const int bits : {0x01, 0x10, 0xff})
        expectSound(std::string(file).replace(i, 1, 1, file[i] ^ bits));
    }
  }
}

TEST(Bitmap, IsCutWithZerosAroundIt) {
  const uint8_t pixels[] = {1, 2, 3, 4, 5, 6, 7, 8};
  const QzBitmap bitmap(pixels, 2, 2, eColorFormat_LuminanceAlpha);
  // The cut covers columns -1 and 0 of rows 1 and 2; only column 0 of row 1, the pair 5 6, lies
  // inside.
  EXPECT_THAT(valuesOf(QzSubImage(bitmap, -1, 1, 2, 2).second),
              ElementsAre(0, 0, 5, 6, 0, 0, 0, 0));
  // Adding the size to INT32_MAX would overflow 32 bits, yet the result must be plain zeros.
  EXPECT_THAT(valuesOf(QzSubImage(bitmap, INT32_MAX, INT32_MIN, 1, 1).second), ElementsAre(0, 0));
  EXPECT_EQ(QzSubImage(bitmap, 0, 0, -1, 1).first, eQzImageStatus_InvalidArgument);
}

TEST(Halo, SpreadsEachChannelAndSaturates) {
  QzBitmap dot(nullptr, 7, 5, eColorFormat_LuminanceAlpha);
  // The dot sits at row 2, column 3, in the second channel only; the first must stay 0 in each
  // halo row checked below.
  dot.pixels[QzBitmapIndex(dot, 2, 3, 1)] = 255;
  const auto alphasInRow = [](const QzImageResult& halo, uint32_t row) {
    Values alphas;
    for (uint32_t x = 0; x < 7; ++x) {
      EXPECT_EQ(halo.second.Row(row)[2 * x], 0);
      alphas.push_back(halo.second.Row(row)[2 * x + 1]);
    }
    return alphas;
  };
  EXPECT_THAT(alphasInRow(QzGenerateHaloBackground(dot, 1), 2), ElementsAre(0, 0, 0, 255, 0, 0, 0));
  EXPECT_THAT(alphasInRow(QzGenerateHaloBackground(dot, 2), 1),
              ElementsAre(0, 0, 253, 253, 253, 0, 0));
  EXPECT_THAT(alphasInRow(QzGenerateHaloBackground(dot, 5), 0),
              ElementsAre(0, 62, 126, 126, 126, 62, 0));
  EXPECT_THAT(alphasInRow(QzConvolve(dot, QzGenerateKernel(5, 5, dot.format)), 1),
              ElementsAre(0, 0, 74, 127, 74, 0, 0));
  // A kernel of even width has no middle column to centre on a pixel.
  EXPECT_EQ(QzConvolve(dot, QzGenerateKernel(4, 3, dot.format)).first, eQzImageStatus_Unsupported);

  QzBitmap full(nullptr, 64, 64, eColorFormat_Alpha);
  QzSetChannel(full, 0, 255);
  EXPECT_THAT(valuesOf(QzGenerateHaloBackground(full, 300).second), testing::Each(255));
}

}  // namespace
