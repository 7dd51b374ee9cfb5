#include <gtest/gtest.h>

#include <filesystem>

#include "foundation/util/FileSystem.h"
#include "mapview/sources/DerUvoFreeTypeGlyphProxy.h"
#include "renderer/text/QzMapGlyphData.h"
#include "support/Folders.h"
#include "support/TemporaryFolder.h"

namespace {

struct Glyph : QzMapGlyphData {
  uint32_t GetCode() const override { return code; }
  const std::string& GetFontFace() const override { return face; }
  eQzMapFontStyle GetFontFaceStyle() const override { return {}; }
  uint32_t GetFontSize() const override { return 30; }
  uint32_t GetMaxBitmapWidth() const override { return largestSide; }
  uint32_t GetMaxBitmapHeight() const override { return largestSide; }
  bool SetGlyph(std::shared_ptr<QzMapGlyphInfo> given, const QzBitmap& image) override {
    info = *given;
    bitmap = image;
    return true;
  }
  void SetRequestResult(eQzMapRequestResult given) override { result = given; }

  // How many pixels of a row are more than half covered.
  int inkOf(uint32_t row) {
    int count = 0;
    for (uint32_t column = 0; column < bitmap.width; ++column)
      count += bitmap.Row(row)[2 * column + 1] > 127;
    return count;
  }

  uint32_t code = 0, largestSide = 0;
  std::string face;
  QzMapGlyphInfo info;
  QzBitmap bitmap;
  std::optional<eQzMapRequestResult> result;
};

TEST(Glyphs, ComeFromTheFirstUsableFontBottomRowFirst) {
  const support::TemporaryFolder folder;
  const std::string root = folder.path("100%s");
  std::filesystem::create_directories(root + "/fonts");
  std::filesystem::copy(support::resourcePath("fonts/Arial.ttf"), root + "/fonts/plain.ttf");
  support::writeFile(root + "/fonts/plain.otf", "no font");
  Qz::Foundation::SimpleFileSystem::SetDataStoragePath(root);
  Qz::Maps::DerUvoFreeTypeGlyphProxy proxy;
  const auto draw = [&](char code, uint32_t largestSide = 64, const char* face = "plain") {
    auto glyph = std::make_shared<Glyph>();
    glyph->code = code;
    glyph->largestSide = largestSide;
    glyph->face = face;
    proxy.RequestGlyph(glyph);
    return glyph;
  };

  const auto letter = draw('L');
  ASSERT_EQ(letter->result, eQzMapRequestResult_Complete);
  EXPECT_GT(letter->inkOf(1), 2 * letter->inkOf(letter->bitmap.height - 2));
  EXPECT_EQ(letter->info.origin.y(), 0);
  EXPECT_GT(draw('g')->info.origin.y(), 3);
  EXPECT_EQ(draw('L', 8)->inkOf(1), letter->inkOf(letter->bitmap.height - 7)) << "its top is kept";
  EXPECT_GT(draw(' ')->info.horizontalAdvance, 3);
  EXPECT_EQ(draw('L', 64, "none")->result, eQzMapRequestResult_Fail);
}

}  // namespace
