/*
 * Draws annotations on a real device and compares pixels, and follows images through the texture
 * loader. The fixture builds a chain in which the loader needs the device and the glyph server
 * needs the loader, with a picture of 2 by 2 texels queued from the start. Loading moves on when a
 * test calls Pump, so it can look at the state before and after.
 */
#include "renderer/annotations/QzMapAnnotation3D.h"
#include "renderer/annotations/QzMapAnnotationScreen.h"
#include "renderer/annotations/QzMapAnnotationUtils.h"
#include "renderer/camera/TestView.h"
#include "renderer/images/QzImageCodecs.h"
#include "renderer/images/QzMapTextureLoader.h"
#include "renderer/models/QzMapModel.h"
#include "renderer/shaders/QzMapShaderPack.h"
#include "renderer/shaders/QzMapUse.h"
#include "renderer/text/QzMapGlyphServer.h"
#include "support/Drawing.h"
#include "support/RendererProxies.h"

using namespace Qz::Graphics;
using support::looksLike;

namespace {

struct DrawnAnnotations : testing::Test, TestView {
  DrawnAnnotations() { params.SetLatitudeLongitude(globalToLat(Centre()), globalToLon(Centre())); }

  void Pump() {
    loader->Pump();
    glyphs->ProcessQueue();
  }

  // Red below, blue above.
  static constexpr uint8_t texels[] = {255, 0, 0,   255, 255, 0, 0,   255,
                                       0,   0, 255, 255, 0,   0, 255, 255};

  // Members are made in this order and destroyed in reverse, so the device outlives the loader,
  // and the loader the glyphs and the picture.
  support::Drawing drawing{800, 600};
  std::shared_ptr<support::Proxies> proxies = std::make_shared<support::Proxies>();
  QzMapConfPtr engine = QzMapConf::DefaultEngine();
  QzMapTextureLoaderPtr loader =
      std::make_shared<QzMapTextureLoader>(drawing.device, proxies, engine);
  QzMapGlyphServerPtr glyphs = std::make_shared<QzMapGlyphServer>(proxies->font, loader, engine);
  QzMapTexturePtr picture =
      loader->AsyncLoad(texels, 2, 2, eColorFormat_RGBA, false, eSamplerAddressMode_Clamp, false);
  // 40 by 40 pixels, standing on the middle of its foot.
  QzMapAnnotationParams params{conf, "traffic_annotation.default", 0};
};

TEST_F(DrawnAnnotations, AScreenIconWaitsForItsGlyphsAndStandsUprightUnderItsText) {
  params.SetText("a b");
  params.SetTextY(60);
  params.SetRenderSize(26);
  params.SetTextColor(QzMapColor("lime"));
  QzMapAnnotationScreen annotation(drawing.device, params, picture, "", glyphs, nullptr);
  // There are no vertices until the glyphs have come, so the icon is not shown ahead of its text.
  EXPECT_FALSE(annotation.GetVBO());
  Pump();
  ASSERT_TRUE(annotation.GetVBO());
  const auto [icon, halo, text] = annotation.GetSegment();
  // Three characters, the space included, take two triangles of three vertices each: 3 * 6 = 18.
  // The icon's 4 vertices come first, so the text starts at 4 + 18 = 22.
  EXPECT_EQ(halo.count, 18u);
  EXPECT_EQ(text.first, 22u);

  drawing.device->SetCullFaceParam(eCullFaceOption_None);
  const QzMapShaderPack shaders(drawing.device, proxies->resources);
  QzMapUse program(shaders.Select(eShdr4203));
  program->SetProjection(
      Camera().GetAnnotationScreenMatrix(annotation.GetWorldPos().Raw()).value());
  program->SetModelView({});
  ASSERT_TRUE(program->SetBuffer(*annotation.GetVBO()));
  program->SetTexture(picture);
  // The icon is a strip and the text separate triangles from another texture, so they need two
  // draws. The halo between them is left out here.
  program->DrawArray(ePrimitiveTopology_TriangleStrip, icon.first, icon.count);
  program->SetTexture(glyphs->GetTexture());
  program->DrawArray(ePrimitiveTopology_Triangles, text.first, text.count);

  const auto drawn = drawing.picture();
  // The icon covers 380 to 420 by 260 to 300, so these are its lower left and upper right parts,
  // and row 305 is below its foot. The text is centred 60 above the foot, at row 240, with a
  // letter on both sides of x = 400 and the space between them.
  EXPECT_THAT(drawn.at(385, 295), looksLike(support::red));
  EXPECT_THAT(drawn.at(415, 265), looksLike(support::blue));
  EXPECT_THAT(drawn.at(400, 305), looksLike(support::black));
  for (const int x : {384, 416}) EXPECT_THAT(drawn.at(x, 240), looksLike(support::green));
}

TEST_F(DrawnAnnotations, AHitInTheSceneNamesItsTexel) {
  Pump();
  QzMapAnnotationUtils registry;
  const auto annotation =
      std::make_shared<QzMapAnnotation3D>(drawing.device, params, vehicle, picture, "");
  const QzMapAnnotationId id = registry.CreateAnnotationId(annotation);
  // A hit can name the annotation and its texel because the cull object is told the handle and the
  // picture here.
  annotation->GetCullObject()->SetAnnotationInfo(id, picture);
  // The hit test works on what was last rebuilt for a camera, so this has to come first.
  annotation->CullPresentation()->Rebuild(Camera());
  // Here y counts from the bottom, so 332 is above the foot. 390 is 10 pixels from the left edge
  // of a picture 40 wide, and with 20 pixels to a texel that is 0.5; the upper row of texels has
  // its middle at 1.5.
  const AnnotationSearchResult hit = annotation->CullPresentation()->Hit(390, 332, 800, 600);
  EXPECT_EQ(hit.annotation, id);
  EXPECT_EQ(hit.distance, 0);
  EXPECT_TRUE(closeTo({hit.hitX, hit.hitY}, 0.5f, 1.5f, 0.05f));
}

TEST_F(DrawnAnnotations, AModelsImageBecomesItsTexture) {
  const QzMapResource file = QzEncodeBMP(QzBitmap(texels, 2, 2, eColorFormat_RGBA)).second;
  // The size goes into the message as a single char, which holds the same value signed or unsigned
  // only below 128.
  ASSERT_LT(file.size, 128u);
  const auto message =
      QzMapResource::CopyOf(std::string{'\x52', char(file.size)}.append(file.View()));
  QzMapModel model;
  model.AddBinaryData(loader, message.data, message.size);
  // The model's image goes through the loader, so its texture is there only after the queue has
  // been worked off.
  Pump();
  ASSERT_TRUE(model.GetTexture());
  EXPECT_EQ(model.GetTexture()->GetImageWidth(), 2u);
}

}  // namespace
