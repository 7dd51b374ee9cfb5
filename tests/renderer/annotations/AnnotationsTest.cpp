/*
 * Checks where annotations appear, where they are hit, and how they are reached through handles.
 * The fixture joins a test view of 800 by 600 pixels with annotation parameters placed on its
 * centre, so the expected corners can be worked out from (400, 300). Drawing is replaced by
 * sending vertices through the cull object's matrix, and the annotations get no device. The later
 * tests go through the registry, which turns annotations into numbered handles and passes calls on
 * to them.
 */
#include <gtest/gtest.h>

#include <thread>

#include "renderer/annotations/QzMapAnnotation2D.h"
#include "renderer/annotations/QzMapAnnotation3D.h"
#include "renderer/annotations/QzMapAnnotationModel.h"
#include "renderer/annotations/QzMapAnnotationScreen.h"
#include "renderer/annotations/QzMapAnnotationUtils.h"
#include "renderer/camera/TestView.h"
#include "renderer/culling/QzMapCullObjectKinds.h"

using namespace Qz::math;

namespace {

// An icon of 40 by 40 pixels that stands with the middle of its foot on the view's centre.
struct AnnotationsTest : testing::Test, TestView {
  AnnotationsTest() {
    conf->SetParam("view.default_fov_per_inch", 15.7883);  // a sprite's unit is then a pixel
    cameras->SetRenderingMode(eRenderingMode_2D);
    Settle();
    params.SetLatitudeLongitude(globalToLat(Centre()), globalToLon(Centre()));
  }

  auto Flat() { return std::make_shared<QzMapAnnotation2D>(nullptr, params, nullptr, ""); }
  auto InScene() {
    return std::make_shared<QzMapAnnotation3D>(nullptr, params, vehicle, nullptr, "");
  }
  auto Screen(const std::shared_ptr<IQzMapVehicle>& follows = nullptr) {
    return std::make_shared<QzMapAnnotationScreen>(nullptr, params, nullptr, "",
                                                   std::weak_ptr<QzMapGlyphServer>(), follows);
  }
  // Where the picture's upper right corner is drawn.
  Point2f CornerOf(const QzMapAnnotation3D& annotation) {
    // The first vertex has to be the upper right corner; the largest texture coordinate in both
    // directions proves that it is.
    const VertexTP3& corner = annotation.GetVBO()->GetVertices()->front();
    EXPECT_EQ(corner.tex_coord, (std::array<short, 2>{32767, 32767}));
    return OnScreen(annotation.GetCullObject()->ViewMatrix(Camera()),
                    {corner.coord[0], corner.coord[1], 0});
  }

  QzMapAnnotationParams params{conf, "traffic_annotation.default", 0};
  QzMapAnnotationUtils registry;
};

TEST_F(AnnotationsTest, EachKindStandsInItsOwnWayOnAMapTurnedToTheEast) {
  cameras->SetLookAtPoint(Centre(), 90);
  Settle();
  params.SetRotation(180);
  // From the foot at (400, 300) the corner lies 20 right and 40 up, which the sprite keeps: (420,
  // 260). The quarter turn of the map makes that 40 left and 20 up, (360, 280), and the rotation
  // of 180 on top of it 40 right and 20 down, (440, 320). The billboard shows almost none of its
  // height.
  const std::pair<eQzMapAnnotationType, Point2f> cases[] = {
      {eAnnotationType_Sprite, {420, 260}},
      {eAnnotationType_Fixed, {360, 280}},
      {eAnnotationType_Splatted, {440, 320}},
      {eAnnotationType_Billboard, {421.5f, 299.25f}}};
  for (const auto& [type, corner] : cases) {
    params.SetAnnotationType(type);
    EXPECT_TRUE(closeTo(CornerOf(*InScene()), corner.x(), corner.y(), 0.7f)) << type;
  }
}

TEST_F(AnnotationsTest, OnTheVehiclesLayerTheyFollowIt) {
  params.SetAnnotationLayer(eAnnotationLayer_Vehicle);
  const auto inScene = InScene();
  const auto screen = Screen(vehicle);
  // Only the screen annotation is told the new place, yet the one in the scene is then drawn
  // there, at 100 + 20 and 300 - 40: on this layer the position belongs to the vehicle that both
  // were given.
  screen->SetLocation(DM5Position(GroundAt(100, 300)));
  EXPECT_TRUE(closeTo(CornerOf(*inScene), 120, 260, 1));
  EXPECT_EQ(inScene->GetCullObject()->ImmunityGroupName(), "vehicle");

  // A model's nose points along its -y axis.
  vehicle->heading = 90;
  const QzMapVehicleCullObject model(vehicle, 0, "vehicle");
  // The vehicle now stands at (100, 300), and a heading of 90 turns its nose to the right, so 50
  // units ahead is x = 150.
  EXPECT_TRUE(closeTo(OnScreen(model.ViewMatrix(Camera()), {0, -50, 0}), 150, 300));
}

TEST_F(AnnotationsTest, AFlatPictureIsHitWhereItIsDrawnInEveryOrientation) {
  const auto flat = Flat();
  flat->Reposition(100, 50, 80, 40);
  for (int orientation = 0; orientation < 4; ++orientation) {
    cameras->SetOrientation(eOrientation(orientation));
    Settle();
    // Takes a point in the picture's own coordinates through the matrix it is drawn with and on to
    // whole pixels, with y turned to run downwards. The same spot of the picture is thus asked for
    // in every orientation.
    const auto hitAt = [&](float x, float y) {
      const Point3f device = transform(Camera().GetAnnotation2DMatrix(), Point3f(x, y, 0));
      return flat->Hit(std::lround((device.x() + 1) * 400), std::lround((1 - device.y()) * 300),
                       Camera());
    };
    const AnnotationSearchResult inside = hitAt(120, 60);
    EXPECT_EQ(inside.distance, 0);
    // The picture covers 100 to 180 by 50 to 90. hitX counts from the left, 120 - 100, but hitY
    // from the foot, 90 - 60. hitU and hitV count from the upper left corner: 20 / 80 and 10 / 40.
    EXPECT_TRUE(closeTo({inside.hitX, inside.hitY}, 20, 30, 0.01f));
    EXPECT_TRUE(closeTo({inside.hitU, inside.hitV}, 0.25f, 0.25f, 0.01f));
    // This point is 3 past the right edge and 4 past the lower one, so 5 away. A near miss has a
    // distance but no place in the picture.
    EXPECT_NEAR(hitAt(183, 94).distance, 5, 0.01);
    EXPECT_EQ(hitAt(183, 94).hitX, AnnotationSearchResult::unset);
  }
  // The vertices stay in the picture's coordinates after all the turns; the orientation is in the
  // matrix alone.
  EXPECT_EQ(flat->GetVBO()->GetVertices()->front().coord, (std::array<float, 3>{180, 50, 0}));
}

TEST_F(AnnotationsTest, AScreenIconIsHitAroundItsAnchor) {
  params.SetText("no glyphs to be had");
  const auto screen = Screen();
  // The glyph server is gone, so the text adds nothing and the icon's four vertices are there at
  // once.
  EXPECT_EQ(screen->GetVBO()->Count(), 4u);
  const AnnotationSearchResult inside = screen->Hit(390, 269, Camera());
  EXPECT_EQ(inside.innerDistance, 0);
  // The left edge is at 380 and the foot at row 299, which gives 390 - 380 and 299 - 269, and
  // below a distance of 309 - 299.
  EXPECT_TRUE(closeTo({inside.hitX, inside.hitY}, 10, 30, 0.1f));
  EXPECT_NEAR(screen->Hit(400, 309, Camera()).distance, 10, 0.1);
  // With its anchor raised this far the icon cannot be hit, which shows as an unset distance and
  // not as a large one.
  screen->SetLocation(DM5Position(Centre() + Vec3d(0, 0, 5000)));
  EXPECT_EQ(screen->Hit(400, 290, Camera()).distance, AnnotationSearchResult::unset);
}

TEST_F(AnnotationsTest, HandlesReachTheirAnnotationsWhileTheseLive) {
  auto flat = Flat();
  const auto inScene = InScene();
  const auto flatId = registry.CreateAnnotationId(flat);
  const auto modelId = registry.CreateCanvasModelId(nullptr);
  const auto sceneId = registry.CreateAnnotationId(inScene);
  // Annotations and canvas models draw from one count that starts at 1, so the model in between
  // has taken 2.
  EXPECT_EQ(reinterpret_cast<uintptr_t>(flatId), 1u);
  EXPECT_EQ(reinterpret_cast<uintptr_t>(sceneId), 3u);
  EXPECT_EQ(registry.IdToAnnotation<QzMapAnnotation2D>(flatId), flat);
  // Asking for the wrong type gives null, even though the handle itself is valid.
  EXPECT_FALSE(registry.IdToAnnotation<QzMapAnnotation3D>(flatId));
  EXPECT_EQ(registry.AnnotationToId(inScene), sceneId);

  EXPECT_TRUE(registry.HideAnnotation(flatId));
  EXPECT_FALSE(flat->IsVisible());
  EXPECT_FALSE(registry.SetLocation(flatId, {}));
  EXPECT_TRUE(registry.DisableAnnotation(sceneId));
  EXPECT_FALSE(inScene->GetCullObject()->IsEnabled());

  // The registry does not keep an annotation alive: this was the last reference, and the handle
  // now leads nowhere.
  flat.reset();
  EXPECT_FALSE(registry.UnhideAnnotation(flatId));
  // Destroying a handle ends the handle alone. The annotation lives on in inScene but has no id
  // any more, and a second attempt fails.
  EXPECT_TRUE(registry.DestroyAnnotationId(sceneId));
  EXPECT_FALSE(registry.DestroyAnnotationId(sceneId));
  EXPECT_EQ(registry.AnnotationToId(inScene), nullptr);
  EXPECT_TRUE(registry.DestroyCanvasModelId(modelId));
}

TEST_F(AnnotationsTest, AModelRemembersWhatWasAskedBeforeItWasBuilt) {
  const auto model = std::make_shared<QzMapAnnotationModel>(Centre(), 3);
  const auto id = registry.CreateAnnotationId(model);
  // There is no cull object yet, so the model itself has to keep both wishes and hand them over in
  // SetCullObject, where they replace the object's own position. Later calls go straight through.
  registry.HideAnnotation(id);
  registry.SetLocation(id, {1, 2, 3});
  const auto object = std::make_shared<QzMapSpriteAnnotationCullObject>(Centre(), 0, "");
  model->SetCullObject(object);
  EXPECT_TRUE(object->IsHidden());
  EXPECT_EQ(object->GetPositionDM5(), Point3d(1, 2, 3));
  registry.SetLocation(id, {4, 5, 6});
  EXPECT_EQ(object->GetPositionDM5(), Point3d(4, 5, 6));
}

TEST_F(AnnotationsTest, AMoveFromAnotherThreadIsSeenWhole) {
  const auto inScene = InScene();
  const auto id = registry.CreateAnnotationId(inScene);
  // Gives the position equal coordinates before the first read; the place it was made at need not
  // have them, and the comparison below would fail without any tear.
  registry.SetLocation(id, {});
  // Writes the same number to all three coordinates, so a read that mixes two moves shows as x
  // differing from z. The thread is declared last and joins when it goes, so id and the annotation
  // outlive it even if the assertion leaves the test early.
  const std::jthread host([&] {
    for (double i = 0; i < 5000; ++i) registry.SetLocation(id, {i, i, i});
  });
  for (int i = 0; i < 5000; ++i) {
    const Point3d position = inScene->GetCullObject()->GetPositionDM5();
    ASSERT_EQ(position.x(), position.z());
  }
}

}  // namespace
