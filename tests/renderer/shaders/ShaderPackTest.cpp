/*
 * Draws real squares with the shader programs and compares the pixels, so programs, vertex
 * layouts, buffers, textures and framebuffers are tested together. The fixture owns a surface of
 * 30 by 30, the log, the source files and one pack. A test enables modes on the pack, selects a
 * program, binds it through QzMapUse and calls drawSquare, then reads the picture back. The last
 * two tests cover what happens around compiling: waiting after a failure, and reusing stored
 * binaries.
 */
#include "foundation/util/FileSystem.h"
#include "renderer/buffers/QzMapIBO.h"
#include "renderer/buffers/QzMapVBO.h"
#include "renderer/images/QzBitmap.h"
#include "renderer/shaders/QzMapShaderPack.h"
#include "support/Drawing.h"
#include "support/LogLines.h"
#include "support/RendererProxies.h"

namespace {

using namespace Qz::Graphics;
using namespace Qz::math;
using support::looksLike;

constexpr QzMapColor yellow(255, 255, 0, 255);

struct Shaders : testing::Test {
  // Three texels wide, and so padded: cyan, faint cyan, red.
  QzMapTexturePtr stripes() {
    // The faint texel has an alpha of 64 / 255, about 0.25, so an alpha test at 0.5 removes it and
    // keeps its neighbours.
    const uint8_t texels[] = {0, 255, 255, 255, 0, 255, 255, 64, 255, 0, 0, 255};
    const auto texture = std::make_shared<QzMapTexture>(
        drawing.device, QzBitmap(texels, 3, 1, eColorFormat_RGBA).pixels, 3, 1,
        QzMapTexture::eMipPolicy_Software, eSamplerAddressMode_Clamp, eColorFormat_RGBA, false);
    texture->Init();
    return texture;
  }

  // Draws the unit square, which fills the surface at a distance of 10, in yellow and with the
  // stripes, as far as the layout has colours and texture coordinates.
  template <class V>
  void drawSquare(QzMapShdr& program) {
    std::vector<V> corners;
    for (const Point2f& corner : {Point2f(0, 0), {1, 0}, {0, 1}, {1, 1}}) {
      // Layouts with an offset start with all corners in one point and are spread by the shader:
      // half a corner times the edge width of 2 gives the corner. With a shift they start at x =
      // -3, and 1 * 3 brings them back. The square fills the surface only if both multipliers
      // arrive.
      addVertex(corners, V::hasOffset ? Point2f(V::hasShift ? -3 : 0, 0) : corner);
      V& vertex = corners.back();
      if constexpr (V::TexCoordType::count > 0) detail::setField(vertex, corner);
      if constexpr (V::colorCount > 0) vertex.color = {255, 255, 0, 255};
      if constexpr (V::hasOffset) vertex.offset_vec = {corner.x() / 2, corner.y() / 2};
      if constexpr (V::hasShift) vertex.shift_vec = {1, 0};
    }
    QzMapVBO<V> buffer(drawing.device, 4, eGpuBufferUsage_Dynamic);
    // One half is written before Bake and the other after it, so both ways of filling the buffer
    // have to work for the square to be whole.
    buffer.Update(std::span(corners).first(2), 0);
    buffer.Bake();
    buffer.Update(std::span(corners).last(2), 2);
    QzMapIBO indices(drawing.device);
    for (uint16_t i = 0; i < 4; ++i) indices.Add(i);

    drawing.device->EnableDepthBufferTest(false);
    drawing.device->ClearFramebuffer(0, 0, 0, 1, false);
    if (V::hasOffset) program.SetEdgeWidthMultiplier(2);
    if (V::hasShift) program.SetEdgeShiftMultiplier(3);
    // The near plane at distance 1 spans 0 to 0.1, which becomes 0 to 1 at distance 10, exactly
    // the unit square.
    program.SetProjection(buildFrustum(0.f, 0.1f, 0.f, 0.1f, 1.f, 20.f));
    program.SetModelView(buildTranslate(Vec3f(0, 0, -10)));
    // A failed assertion leaves only this function; the caller goes on and reads whatever the
    // surface holds.
    ASSERT_TRUE(program.SetBuffer(buffer) && program.SetBuffer(indices));
    program.DrawIndexed(indices.Topology(), indices.Count());
  }

  support::Rgba drawnInYellow(QzMapShaderPack& from) {
    QzMapUse program(from.Select(eShdrU003));
    program->SetColor(yellow);
    drawSquare<VertexP3>(*program);
    return drawing.picture().at(15, 15);
  }

  // The order matters: the pack is built from the device and the resources, and is destroyed
  // before them.
  support::Drawing drawing{30, 30};
  support::LogLines log;
  const std::shared_ptr<support::Resources> resources = std::make_shared<support::Resources>();
  QzMapShaderPack pack{drawing.device, resources};
};

// One row of expectations. takesColor means the yellow is set on the program, while isYellow also
// holds where it comes with the vertices.
struct Family {
  eShdrFamily family;
  void (Shaders::*draw)(QzMapShdr&);
  bool takesColor, isYellow, isTextured, hasAlphaTest;
};

struct EachFamily : Shaders, testing::WithParamInterface<Family> {};

TEST_P(EachFamily, DrawsInEveryMode) {
  const Family& f = GetParam();
  // Bit 1 of the mode is fog and bit 2 the alpha test, so 0 to 3 covers each combination.
  for (int mode = 0; mode < eShdrVariantCount; ++mode) {
    SCOPED_TRACE(mode);
    pack.Enable(mode & 1, mode & 2);
    pack.SetFogProperties({255, 0, 0, 255}, 5, 15);
    QzMapUse program(pack.Select(f.family, 0.5));
    if (f.takesColor) program->SetColor(yellow);
    if (f.isTextured) program->SetTexture(stripes());
    (this->*f.draw)(*program);

    // The square lies half way between the fog's 5 and 15, where a quarter of the fog colour is
    // expected and not a half. The terrain is fogged even when the mode is off.
    const float clear = mode & 1 || f.family == eShdrTerrain ? 0.75 : 1;
    // The fog is pure red, so red moves towards 255 while green and blue fade: yellow becomes
    // (255, 191, 0).
    const auto fogged = [&](int red, int green, int blue) {
      return looksLike(
          {uint8_t(255 - (255 - red) * clear), uint8_t(green * clear), uint8_t(blue * clear)});
    };
    // The texture is multiplied by the colour: cyan times yellow leaves green, cyan alone stays
    // cyan, and without a texture only the colour counts.
    const auto left = fogged(f.isTextured ? 0 : 255, 255, f.isYellow ? 0 : 255);
    const support::Picture picture = drawing.picture();
    EXPECT_THAT(picture.at(1, 1), left);
    // The middle shows the faint texel. The alpha test discards it and the black background
    // remains; otherwise it is drawn like the left one, as its alpha is not blended.
    EXPECT_THAT(picture.at(15, 15), mode & 2 && f.hasAlphaTest ? looksLike(support::black) : left);
    EXPECT_THAT(picture.at(28, 28), f.isTextured ? fogged(255, 0, 0) : left);
  }
  EXPECT_EQ(log.count(), 0);
}

INSTANTIATE_TEST_SUITE_P(
    Shaders, EachFamily,
    testing::Values(
        Family{eShdr0203, &Shaders::drawSquare<VertexTP3>, false, false, true, true},
        Family{eShdr4003, &Shaders::drawSquare<VertexCP3>, false, true, false, false},
        Family{eShdr4203, &Shaders::drawSquare<VertexCTP3>, false, true, true, true},
        Family{eShdrU003, &Shaders::drawSquare<VertexP3>, true, true, false, false},
        Family{eShdrU203, &Shaders::drawSquare<VertexTP3>, true, true, true, true},
        Family{eShdrU202VectorOffset, &Shaders::drawSquare<VertexTP2O>, true, true, true, true},
        Family{eShdrU202VectorOffsetFloatUV, &Shaders::drawSquare<VertexFloatTP2O>, true, true,
               true, false},
        Family{eShdrU202Traffic, &Shaders::drawSquare<VertexTP2OS>, true, true, true, true},
        Family{eShdrTerrain, &Shaders::drawSquare<VertexP3>, false, false, true, false}));

TEST_F(Shaders, ThePackHoldsTheProgramsOfItsModeAndLoadsNone) {
  // Nine programs are held without a mode. Fog adds 8, and the alpha test 5, one for each family
  // marked for it above, so both together give 9 + 8 + 5 = 22. The order also takes modes away
  // again, which has to shrink the pack.
  for (const auto& [mode, expected] : {std::pair(1, 17), {3, 22}, {2, 14}, {0, 9}}) {
    pack.Enable(mode & 1, mode & 2);
    int count = 0;
    for (int i = 0; i < eShdrFamilyCount * 4; ++i)
      count += bool(pack.Get(eShdrFamily(i / 4), eShdrVariant(i % 4)));
    EXPECT_EQ(count, expected);
    // With a threshold of 0 no alpha test is needed, so the variant depends on the fog alone, even
    // where the test is enabled.
    EXPECT_EQ(pack.Select(eShdrU203, 0)->Variant(), mode & 1);
  }
  // Selecting a program reads no source file; that waits until it is used.
  EXPECT_TRUE(resources->asked.empty());
}

TEST_F(Shaders, DrawAPartOfATextureAndIntoATexture) {
  const auto target = std::make_shared<QzMapTexture>(
      drawing.device, QzMapTexture::eMipPolicy_Disable, eSamplerAddressMode_Clamp, false);
  const auto fbo = pack.CreateFBO(0, 0);
  // The texture has no size before Load, so it cannot be attached yet.
  EXPECT_FALSE(fbo->SetFBOTexture(target));
  target->Load(std::vector<uint8_t>(30 * 30 * 4).data(), 30, 30, eColorFormat_RGBA);
  EXPECT_FALSE(QzMapFBO(nullptr, 30, 30).SetFBOTexture(target));
  ASSERT_TRUE(fbo->SetFBOTexture(target));
  QzMapUse program(pack.Select(eShdr0203));
  {
    const QzMapUse offScreen(fbo);
    const QzMapTexturePtr texture = stripes();
    // The matrix maps the square onto the last third of the texture, which is the red texel.
    program->SetTexture(*texture, texture->GetSubTextureMatrix(2 / 3.f, 1, 0, 1));
    drawSquare<VertexTP3>(*program);
  }
  // All 30 * 30 pixels of the surface are still black: the drawing went to the texture, and the
  // end of the block gave the surface back.
  EXPECT_EQ(drawing.picture().count(support::black), 900);
  program->SetTexture(target);
  drawSquare<VertexTP3>(*program);
  EXPECT_EQ(drawing.picture().count(support::red), 900);
}

TEST_F(Shaders, ABrokenProgramDrawsNothingAndIsTriedAgainLater) {
  // An entry here stands in for the file of that name, and clearing the entries brings the real
  // source back.
  resources->files["shaders/shader_U003.frag.glsl"] = "broken";
  QzMapClock::advance(std::chrono::seconds(0));
  EXPECT_EQ(drawnInYellow(pack), support::black);
  resources->files.clear();
  // The source is sound again, but after 4 s the failure still holds and is not logged twice. At 6
  // s the program is tried anew.
  QzMapClock::advance(std::chrono::seconds(4));
  EXPECT_EQ(drawnInYellow(pack), support::black);
  EXPECT_EQ(log.count("Failure for shader pair"), 1);
  QzMapClock::advance(std::chrono::seconds(2));
  EXPECT_EQ(drawnInYellow(pack), (support::Rgba{255, 255, 0}));
}

TEST_F(Shaders, AStoredBinarySparesTheCompilerUnlessItIsRefused) {
  const support::TemporaryFolder root;
  // Binaries are stored next to the sources, so the test works on a copy in a temporary folder.
  std::filesystem::copy(resources->folder + "/shaders", root.path("shaders"));
  resources->folder = root.path();
  Qz::Foundation::SimpleFileSystem::SetDataStoragePath(root.path());
  drawing.device->InitGraphicsLibrary(support::Surface::lookUp);
  // A fresh pack has no program in memory and must read either sources or a stored binary. The
  // last file asked for tells which, since a binary ends in .glslo and not in .glsl.
  const auto startCompiles = [&] {
    QzMapShaderPack fresh(drawing.device, resources);
    EXPECT_EQ(drawnInYellow(fresh), (support::Rgba{255, 255, 0}));
    return resources->asked.back().ends_with(".glsl");
  };
  EXPECT_TRUE(startCompiles());
  EXPECT_FALSE(startCompiles());
  const std::string binary = root.path("shaders/shader_U003.vert_shader_U003.frag.glslo");
  // Five bytes near the start are overwritten and the length is kept. The binary is then refused,
  // the sources are compiled, and a new binary replaces it, as the next start shows.
  support::writeFile(binary, support::readFile(binary).replace(8, 5, "older"));
  EXPECT_TRUE(startCompiles());
  EXPECT_FALSE(startCompiles());
}

}  // namespace
