#include <gtest/gtest.h>

#include "foundation/util/FileSystem.h"
#include "mapview/sources/DerUvoFreeTypeGlyphProxy.h"
#include "renderer/text/QzMapGlyphData.h"
#include "support/Bytes.h"
#include "support/LogLines.h"
#include "support/TemporaryFolder.h"

namespace {

std::string words(std::initializer_list<size_t> values) {
  std::string bytes;
  for (const size_t value : values) bytes += {char(value >> 8), char(value)};
  return bytes;
}

// A TrueType font whose only letter, "A", is a square of this side in 64ths of the em.
std::string fontFile(size_t side) {
  const std::pair<std::string, std::string> tables[] = {
      {"cmap", words({0, 1, 3, 1, 0, 12, 6, 12, 0, 'A', 1, 1})},
      {"glyf",
       words({1, 0, 0, side, side, 3, 0, 0x101, 0x101, 0, 0, side, 0, 0, side, 0, -side, 0})},
      {"head", words({1, 0, 1, 0, 0, 0, 0x5f0f, 0x3cf5, 0, 64}) + std::string(36, 0)},
      {"hhea", words({1, 0, 64}) + std::string(28, 0) + words({2})},
      {"hmtx", words({64, 0, 48, 0})},
      {"loca", words({0, 0, 18, 0})},
      {"maxp", words({1, 0, 2, 4, 1}) + std::string(22, 0)}};
  std::string directory = words({1, 0, std::size(tables), 64, 2, 48}), contents;
  const size_t start = directory.size() + 16 * std::size(tables);
  for (const auto& [tag, table] : tables) {
    directory += tag + words({0, 0, 0, start + contents.size(), 0, table.size()});
    contents += table;
  }
  return directory + contents;
}

struct Request : QzMapGlyphData {
  uint32_t GetCode() const override { return 'A'; }
  const std::string& GetFontFace() const override { return face; }
  eQzMapFontStyle GetFontFaceStyle() const override { return eFontStyle_Regular; }
  uint32_t GetFontSize() const override { return 32; }
  uint32_t GetMaxBitmapWidth() const override { return 20; }
  uint32_t GetMaxBitmapHeight() const override { return 20; }
  bool SetGlyph(std::shared_ptr<QzMapGlyphInfo>, const QzBitmap& drawn) override {
    bitmap = drawn;
    return true;
  }
  void SetRequestResult(eQzMapRequestResult answer) override { result = answer; }

  const std::string face = "Squares";
  QzBitmap bitmap;
  std::optional<eQzMapRequestResult> result;
};

struct Fonts : testing::Test {
  Fonts() { Qz::Foundation::SimpleFileSystem::SetDataStoragePath(folder.path()); }

  // Without pixels when the request fails.
  QzBitmap letterFrom(const std::string& file) const {
    support::writeFile(folder.path("fonts/Squares.ttf"), file);
    const auto request = std::make_shared<Request>();
    Qz::Maps::DerUvoFreeTypeGlyphProxy().RequestGlyph(request);
    EXPECT_EQ(request->result,
              request->bitmap.pixels ? eQzMapRequestResult_Complete : eQzMapRequestResult_Fail);
    return request->bitmap;
  }

  const support::TemporaryFolder folder;
  support::LogLines log;
};

TEST_F(Fonts, ALetterIsCutToItsCellAndRefusedWhenItIsAbsurd) {
  for (const auto& [side, pixels] : {std::pair(32u, 16u), {128, 20}, {30000, 0}}) {
    const QzBitmap letter = letterFrom(fontFile(side));
    EXPECT_EQ(letter.width, pixels);
    EXPECT_EQ(letter.height, pixels);
    EXPECT_EQ(std::count(letter.Row(0), letter.Row(letter.height), 255), 2 * pixels * pixels);
  }
}

TEST_F(Fonts, SurviveEveryPrefixAndEveryChangedByte) {
  support::feedDamaged(fontFile(32),
                       [&](const std::string& file) { EXPECT_LE(letterFrom(file).Size(), 800u); });
}

}  // namespace
