#include <regex>

#include "../camera/TestView.h"
#include "BuildersFixture.h"
#include "renderer/annotations/QzMapAnnotationModel.h"
#include "renderer/builders/QzMap3DModelBuilder.h"
#include "renderer/images/QzImageCodecs.h"
#include "renderer/models/QzMapModel.h"
#include "renderer/shaders/QzMapShaderPack.h"
#include "support/Folders.h"

namespace {

using namespace Qz::Graphics;
using namespace Qz::math;
using support::looksLike;

std::string shipped(const std::string& name) {
  return support::readFile(support::resourcePath(name));
}

QzBitmap textureNamed(const std::string& name) {
  const QzMapResource file = QzMapResource::CopyOf(shipped("textures/" + name));
  return QzDecodeImage(file.data, file.size, false).second;
}

std::set<std::string> inBuiltInSettings(const std::regex& pattern) {
  const std::string text = std::string(configs_default_engine_json) + configs_default_view_json;
  std::set<std::string> found(std::sregex_token_iterator(text.begin(), text.end(), pattern, 1), {});
  EXPECT_FALSE(found.empty());
  return found;
}

TEST(ShippedResources, HoldEveryImageAndFontThatTheBuiltInSettingsName) {
  for (const std::string& name : inBuiltInSettings(std::regex(R"re("(\w+\.png)")re"))) {
    const QzBitmap image = textureNamed(name);
    ASSERT_EQ(image.format, eColorFormat_RGBA) << name;
    int opacity = 0;
    for (size_t i = 3; i < image.Size(); i += 4) opacity += image.pixels[i];
    EXPECT_GT(opacity, 255 * 100) << name;
  }
  for (const std::string& face : inBuiltInSettings(std::regex(R"re("font_face": "(\w+)")re")))
    EXPECT_TRUE(shipped("fonts/" + face + ".ttf").starts_with(std::string("\0\1\0\0", 4))) << face;
}

TEST(ShippedResources, TheRoadIsASoftDiscThatIsWhiteEvenWhereItIsInvisible) {
  const QzBitmap disc = textureNamed("RoadTexture.png");
  const auto alphaAt = [&](int row, int column) { return disc.Row(row)[4 * column + 3]; };
  EXPECT_EQ(alphaAt(32, 8), 255);
  EXPECT_NEAR(alphaAt(32, 2), 128, 40);
  EXPECT_EQ(alphaAt(5, 5), 0);
  for (size_t i = 0; i < disc.Size(); i += 4) ASSERT_EQ(disc.pixels[i], 255) << i;
}

struct ModelBuilder : BuildersFixture {
  const std::shared_ptr<int> canvas = std::make_shared<int>();
  const std::shared_ptr<QzMapModel> model = std::make_shared<QzMapModel>();
  std::shared_ptr<QzMapAnnotationModel> annotation =
      std::make_shared<QzMapAnnotationModel>(Point3d(5, 6, 0), eAnnotationLayer_Vehicle);
};

TEST_F(ModelBuilder, TheShippedVehiclePointsWhereItDrives) {
  struct Vehicle : TestVehicle {
    float GetScale() const override { return 89; }
  };
  TestView view;
  const auto vehicle = std::make_shared<Vehicle>();
  vehicle->position = view.Camera().GetOrigin();
  vehicle->heading = 90;
  QzMap3DModelBuilder builder(device, canvas, model, annotation, vehicle);
  EXPECT_FALSE(builder.Deliver());
  const QzMapResource file = QzMapResource::CopyOf(shipped("models/vehicle.mod"));
  model->AddBinaryData(loader, file.data, file.size);
  ASSERT_TRUE(builder.Deliver());
  loader->Pump();

  // The middle of the tilted view, twice as large: the tip is on the right, the notch on the left.
  const Matrixf magnify(Scale<float>(2 * 800 / 128.f, 2 * 600 / 128.f, 1));
  QzMapShaderPack shaders(device, proxies->resources);
  QzMapUse program(shaders.Select(eShdr0203));
  program->SetProjection(magnify * *view.Camera().GetProjectionMatrixPtr());
  program->SetModelView(annotation->GetCullObject()->ViewMatrix(view.Camera()));
  program->SetTexture(annotation->GetTexture());
  ASSERT_TRUE(program->SetBuffer(*annotation->GetRenderData()->GetVBO()));
  program->DrawArray(ePrimitiveTopology_Triangles, 0, annotation->GetRenderData()->VertexCount());

  const support::Picture picture = drawing.picture();
  EXPECT_THAT(picture.at(108, 61), looksLike(support::white));
  EXPECT_THAT(picture.at(70, 64), looksLike({0x12, 0x57, 0xc4, 255}));
  EXPECT_THAT(picture.at(20, 61), looksLike(support::black));
}

TEST_F(ModelBuilder, WaitsForATextureWithoutGrowingAndEndsWithItsAnnotation) {
  for (const Point3f& corner : {Point3f(-2, 0, 0), {3, 0, 0}, {0, 1, 10}})
    model->AddVertex(corner, {});
  QzMap3DModelBuilder builder(device, canvas, model, annotation);
  for (int frame = 0; frame < 3; ++frame) EXPECT_FALSE(builder.Deliver());
  model->AddTexture(
      loader->AsyncLoad("poi.png", eColorFormat_RGBA, false, eSamplerAddressMode_Clamp));
  EXPECT_TRUE(builder.Deliver());
  EXPECT_EQ(annotation->GetRenderData()->VertexCount(), 3u);
  const QzMapCullObjectPtr object = annotation->GetCullObject();
  EXPECT_EQ(object->RawRectBounds().at(0).center, Point3f(0.5, 0.5, 5));
  EXPECT_EQ(object->GetPositionDM5(), Point3d(5, 6, 0));
  EXPECT_TRUE(object->AlwaysShow());

  QzMap3DModelBuilder neverFilled(device, canvas, std::make_shared<QzMapModel>(), annotation);
  annotation.reset();
  EXPECT_TRUE(neverFilled.Deliver());
}

}  // namespace
