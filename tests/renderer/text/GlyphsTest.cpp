#include <thread>

#include "renderer/buffers/QzMapVBO.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/images/QzMapTextureLoader.h"
#include "renderer/shaders/QzMapShaderPack.h"
#include "renderer/text/QzMapGlyphServer.h"
#include "renderer/text/QzMapTextLayout.h"
#include "renderer/text/QzUnicode.h"
#include "support/Drawing.h"
#include "support/LogLines.h"
#include "support/RendererProxies.h"

namespace {

using namespace Qz::Graphics;
using namespace Qz::math;
using support::looksLike;

TEST(Unicode, ReplacesWhatIsMalformedAndLosesNothingElse) {
  const std::pair<std::string, std::u32string> cases[] = {
      {"A\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80", U"Aé€\U0001F600"},
      {"\xC3Z", U"\uFFFDZ"},
      {"Z\xE2\x82", U"Z\uFFFD"},
      {"\x80\x80Z", U"\uFFFDZ"},
      {"\xFFZ", U"\uFFFDZ"},
      {"\xED\xA0\x80", {0xD800}},
  };
  for (const auto& [bytes, codes] : cases) EXPECT_EQ(QzUTF8StringToUnicodeString(bytes), codes);
  EXPECT_EQ(QzMapGetString(std::u32string{'H', 0xE9, 'i', 0}), "Hi");
}

// Measured at size 10, in a cell of 20 by 20 with the pen at (6, 5) and the centre at (10, 9).
QzMapGlyphPtr glyphOf(uint32_t code, float advance) {
  const auto glyph =
      std::make_shared<QzMapGlyph>(code, "Sans", 10, 0, 0, 20, 20, eFontStyle_Regular);
  const QzMapGlyphInfo info{code, code, "Sans", 10, {0, 0}, advance, 11, {4, 4}, {{0xE9, {-1, 0}}}};
  glyph->SetData(std::make_shared<QzMapGlyphInfo>(info), {nullptr, 8, 9, eColorFormat_Alpha});
  return glyph;
}

TEST(GlyphString, IsMeasuredAndLaidOutAtAnySize) {
  const auto glyphs = std::make_shared<QzMapGlyphString>();
  *glyphs = {glyphOf('a', 10), glyphOf(0xE9, 12), nullptr, glyphOf('\t', 8)};
  EXPECT_THAT(QzMapGlyphStringGetKernings(glyphs, 20), testing::ElementsAre(-2, 0));
  EXPECT_EQ(QzMapGlyphStringGetWidth(glyphs, 20, 2), 70);
  EXPECT_EQ(QzMapGlyphStringGetHeight(glyphs, 10, 1), 36);
  EXPECT_EQ((std::ostringstream() << glyphs).str(), "a<unicode 233><null glyph pointer><char 9>");

  const QzMapTextLine line = QzMapLayOutGlyphs(glyphs, {20, 2, 100, 50, QzMapTextLayout::Center});
  ASSERT_EQ(line.quads.size(), 3u);
  EXPECT_EQ(line.height, 40);
  EXPECT_EQ(line.quads[0].lowerLeft, Point3f(65 - 12, 50 - 18, 0));
  EXPECT_EQ(line.quads[1].upperRight, Point3f(65 + 22 - 12 + 40, 50 - 18 + 40, 0));
  EXPECT_EQ(QzMapLayOutGlyphs(glyphs, {.size = 10, .yDown = true}).quads[0].upperLeft,
            Point3f(-6, 9 - 20, 0));
}

struct GlyphServer : testing::Test {
  void start(const std::string& settings) {
    conf->ExtendFromJSON(R"({"hardcodes":{"text":{)" + settings + "}}}");
    server = std::make_shared<QzMapGlyphServer>(proxies->font, loader, conf);
  }
  QzMapGlyphStringPtr get(std::u32string_view text, uint32_t size = 20) {
    return server->GetGlyphString(text, "Sans", eFontStyle_Regular, size, 3);
  }
  void frame() {
    server->ProcessQueue();
    loader->Pump();
  }

  support::Drawing drawing;
  support::LogLines log;
  const std::shared_ptr<support::Proxies> proxies = std::make_shared<support::Proxies>();
  const QzMapConfPtr conf = QzMapConf::DefaultEngine();
  const QzMapTextureLoaderPtr loader =
      std::make_shared<QzMapTextureLoader>(drawing.device, proxies, conf);
  QzMapGlyphServerPtr server;
};

TEST_F(GlyphServer, UploadsAFewGlyphsAFrameAndEachOnce) {
  start(R"("glyph_bucket_size":500, "glyph_loads_per_frame":2)");
  EXPECT_EQ(log.count("bad parameters"), 1);
  const QzMapGlyphStringPtr glyphs = get(U"abca");
  EXPECT_EQ(proxies->font->requestCount, 3);
  EXPECT_NE(get(U"a", 21)->front(), glyphs->front());
  frame();  // only the atlas itself
  frame();
  EXPECT_TRUE((*glyphs)[1]->IsLoaded());
  EXPECT_FALSE(QzMapGlyphStringIsLoaded(glyphs));
  frame();
  EXPECT_TRUE(QzMapGlyphStringIsLoaded(glyphs));
  EXPECT_EQ((*glyphs)[1]->GetUpperRightTexCoord(), Point2f(63 / 512.f, 31 / 512.f));
  EXPECT_FALSE(QzMapGlyphServer(nullptr, loader, conf).GetGlyphString(U"a", "Sans", 0, 20, 0));
}

TEST_F(GlyphServer, AFullAtlasGivesAwayOnlyCellsThatNobodyHolds) {
  start(R"("glyph_bucket_size":64, "glyph_bucket_glyphs_per_row":2)");
  const QzMapGlyphStringPtr glyphs = get(U"abcd");
  for (int i = 0; i < 3; ++i) frame();
  EXPECT_FALSE(get(U"ae"));
  (*glyphs)[2].reset();
  EXPECT_EQ(server->UnusedSlots(), 1u);
  const QzMapGlyphPtr newcomer = get(U"e")->front();
  EXPECT_EQ(std::pair(newcomer->GetColumn(), newcomer->GetRow()), std::pair(0u, 1u));
}

TEST_F(GlyphServer, ServesSeveralThreadsWhileFramesRun) {
  start(R"("glyph_bucket_size":128, "glyph_bucket_glyphs_per_row":4, "enable_fast_halo":false)");
  std::atomic<int> running = 2;
  const auto build = [&](char32_t first) {
    for (char32_t code = first; code < first + 30; ++code) {
      QzMapGlyphStringPtr glyphs;
      while (!glyphs || !QzMapGlyphStringIsLoaded(glyphs)) glyphs = get(std::u32string{code, 'x'});
      std::vector<VertexTP3> vertices;
      EXPECT_EQ(QzMapAddText(vertices, glyphs, {.size = 20}).width, 24);
    }
    --running;
  };
  const std::jthread one(build, 'A'), other(build, 'K');
  while (running > 0) frame();
}

TEST_F(GlyphServer, TextIsDrawnOverItsHalo) {
  start("");
  const QzMapGlyphStringPtr glyphs = get(U"a b");
  while (!QzMapGlyphStringIsLoaded(glyphs)) frame();
  const auto vertices = std::make_shared<std::vector<VertexTP3>>();
  QzMapAddText(*vertices, glyphs,
               {.size = 20, .x = 32, .y = 44, .alignment = QzMapTextLayout::Center});
  QzMapVBO<VertexTP3> buffer(drawing.device, vertices);

  drawing.device->EnableDepthBufferTest(false);
  drawing.device->SetBlendParam(true, eBlendFactor_SrcAlpha, eBlendFactor_OneMinusSrcAlpha);
  const QzMapUse program(QzMapShaderPack(drawing.device, proxies->resources).Get(eShdrU203));
  program->SetProjection(buildOrtho2(0.f, 64.f, 0.f, 64.f));
  program->SetModelView({});
  program->SetBuffer(buffer);
  for (const auto& [texture, color] :
       {std::pair(server->GetHaloTexture(), "blue"), {server->GetTexture(), "red"}}) {
    program->SetTexture(texture);
    program->SetColor(QzMapColor(color));
    program->DrawArray(ePrimitiveTopology_Triangles, 0, buffer.Count());
  }
  const support::Picture picture = drawing.picture();  // blocks from x = 15 and 39, and y = 10
  EXPECT_THAT(picture.mean(17, 12, 7, 16), looksLike(support::red));
  EXPECT_THAT(picture.mean(41, 12, 7, 16), looksLike(support::red));
  EXPECT_THAT(picture.at(20, 31), looksLike(support::blue, 40));
  EXPECT_THAT(picture.mean(29, 0, 6, 64), looksLike(support::black));
}

}  // namespace
