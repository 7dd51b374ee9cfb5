#include <gtest/gtest.h>

#include <cmath>
#include <thread>

#include "renderer/camera/QzMapPath.h"
#include "renderer/camera/TestView.h"

using namespace Qz::math;

namespace {

constexpr double world = MaxGlobalCoordinate();

struct CameraTest : testing::Test, TestView {
  using TestView::Run;

  void Drag(int frames, int dx, int dy, bool timed) {
    QzMapCameraManager::Pixel at(400, 300);
    const auto send = [&](eTouchEvent event) {
      timed ? cameras->HandleTouchEvent(event, milliseconds += 20, at, 0)
            : cameras->HandleTouchEvent(event, at, 0);
    };
    send(eTouchEvent_Begin);
    while (frames-- > 0) {
      at = at + Vec<2, int>(dx, dy);
      send(eTouchEvent_Move);
      Run(1);
    }
    send(eTouchEvent_End);
  }

  uint64_t milliseconds = 0;
};

TEST_F(CameraTest, PixelToGroundAndBackAgreeInEveryMode) {
  conf->SetParam("view.default_vertical_offset", -0.4);
  for (const auto mode : {eRenderingMode_3D, eRenderingMode_2D})
    for (int orientation = 0; orientation < 4; ++orientation)
      for (const float zoom : {-3.f, 2.5f, 11.f}) {
        cameras->SetRenderingMode(mode);
        cameras->SetOrientation(eOrientation(orientation));
        cameras->SetLookAtPoint(latLonToGlobal(-33.9, 179.999, 0), 37);
        cameras->SetZoom(zoom);
        Settle();
        for (const auto& [x, y] : {std::pair{400, 300}, {250, 180}, {560, 420}})
          EXPECT_TRUE(closeTo(PixelOf(GroundAt(x, y)), x, y, 0.05f))
              << mode << ' ' << orientation << ' ' << zoom;
      }
}

TEST_F(CameraTest, TheHeadingIsUpAndTheOffsetMovesThePointLookedAt) {
  cameras->SetRenderingMode(eRenderingMode_2D);
  cameras->SetLookAtPoint(Centre(), 90);
  conf->SetParam("view.default_vertical_offset", -0.5);
  conf->SetParam("view.default_horizontal_offset", 0.25);
  Settle();
  // The eye is 2048 units away, and an inch of 160 pixels spans 15 degrees.
  const float pixels = 100 * 160 / (2 * 2048 * std::tan(7.5f * 3.14159265f / 180));
  EXPECT_TRUE(closeTo(PixelOf(Centre()), 500, 450));
  EXPECT_TRUE(closeTo(PixelOf(Centre() + Vec3d(100, 0, 0)), 500, 450 - pixels));
  EXPECT_TRUE(closeTo(PixelOf(Centre() + Vec3d(0, 100, 0)), 500 - pixels, 450));
  const double metersPerUnit = 1.19432 * std::cos(globalToLat(Centre()) * M_PI / 180);
  EXPECT_NEAR(Camera().GetMetersHorizontal(), 800 / pixels * 100 * metersPerUnit, 1);
}

TEST_F(CameraTest, AnnotationsFaceTheEyeAndKeepTheirSizeAtAnyZoom) {
  cameras->SetRenderingMode(eRenderingMode_3D);
  conf->SetParam("view.default_fov_per_inch", 15.7883);  // a unit is then a pixel
  for (const float zoom : {0.f, 8.f}) {
    cameras->SetLookAtPoint(Centre(), 120);
    cameras->SetZoom(zoom);
    Settle();
    const Point3f corner(30, 20, 0);
    EXPECT_TRUE(
        closeTo(OnScreen(Camera().GetSpriteAnnotationViewMatrix(Centre()), corner), 430, 280));

    // Far away, a label keeps 30% of what it would lose.
    const Point3d far = GroundAt(400, 100);
    const auto width = [&](const Matrixf& view) { return OnScreen(view, {30, 0, 0}).x() - 400; };
    EXPECT_LT(width(Camera().GetSpriteAnnotationViewMatrix(far)),
              width(Camera().GetBillboardLabelViewMatrix(far)) - 1);
    EXPECT_LT(width(Camera().GetBillboardLabelViewMatrix(far)), 30);
  }
  const Point3d eye = Centre() + toVec(Point3d(Camera().GetTouchRay({0, 0}).origin));
  EXPECT_FALSE(Camera().GetAnnotationScreenMatrix(eye + (eye - Centre())));
}

TEST_F(CameraTest, TheTiltFollowsTheZoomUntilItIsFixed) {
  for (const auto& [zoom, tilt] : {std::pair{0.5f, -32.5f}, {2.5f, -42.5f}, {-5, -30}, {25, -45}}) {
    cameras->SetZoom(zoom);
    Settle();
    EXPECT_EQ(Camera().GetZoom(), std::clamp(zoom, -3.f, 20.f));
    EXPECT_FLOAT_EQ(Camera().GetDeclination(), tilt);
  }
  cameras->SetDeclinationTestFlg(true);
  cameras->SetDeclination3D(-5);
  Settle();
  EXPECT_FLOAT_EQ(Camera().GetDeclination(), -5);
  EXPECT_FALSE(cameras->GetTouchLatLon({400, 0}));
  cameras->BeginSmoothZoomIn();
  Run(50);
  EXPECT_NEAR(Camera().GetZoom(), 19, 0.001);
  EXPECT_FLOAT_EQ(Camera().GetDeclination(), -45);
}

TEST_F(CameraTest, ABlendIsEasedAndTurnsTheShortWay) {
  cameras->SetRenderingMode(eRenderingMode_3D);
  cameras->SetLookAtPoint(Centre(), 170);
  Settle();
  const Point3d start = Centre();
  cameras->SetLookAtPoint(start + Vec3d(1000, 0, 0), 190);
  Run(1, 0.5f);
  EXPECT_NEAR(Centre().x() - start.x(), 156.25, 1e-6);
  Run(1, 0.5f);
  EXPECT_FLOAT_EQ(std::abs(Camera().GetHeading()), 180);
  Run(1, 1);
  EXPECT_TRUE(cameras->IsAnimating());
  Run(1);
  EXPECT_FALSE(cameras->IsAnimating());
  EXPECT_FLOAT_EQ(Camera().GetHeading(), -170);
}

TEST_F(CameraTest, ValuesThatAreNoNumbersLeaveItAsItWas) {
  Settle();
  const Matrixf before = *Camera().GetProjectionMatrixPtr() * Camera().GetCameraMatrix();
  cameras->SetZoom(NAN);
  cameras->SetLookAtPoint({NAN, 0, 0}, INFINITY);
  cameras->SetElevation(NAN);
  conf->SetParam("view.default_eye_distance", double(NAN));
  Run(1, NAN);
  Settle();
  EXPECT_EQ(*Camera().GetProjectionMatrixPtr() * Camera().GetCameraMatrix(), before);

  cameras->SetLookAtPoint(latLonToGlobal(-90, 0, 0));
  Settle();
  EXPECT_NEAR(globalToLat(Centre()), -85, 1e-6);
  conf->ExtendFromJSON(R"({"view": {"default_declination_3d": [], "default_eye_distance": 1}})");
  const QzMapCameraManager bare(conf, 0, 0, 0, 256);
  EXPECT_EQ(bare.GetMasterCamera().GetDeclination(), -45);
  EXPECT_TRUE(bare.GetTouchLatLon({0, 0}).value().Valid());
}

TEST_F(CameraTest, TheGroundStaysUnderTheFingerAndAFlingRunsDown) {
  for (const auto& [timed, flying] : {std::pair{false, false}, {true, false}, {true, true}}) {
    if (flying) cameras->SetLookAtPoint(Centre() + Vec3d(5000, 0, 0));
    Run(10);
    const Point3d grabbed = GroundAt(400, 300);
    Drag(20, 5, 0, timed);
    EXPECT_TRUE(closeTo(PixelOf(grabbed), 500, 300));
    Run(1);
    EXPECT_NEAR(PixelOf(grabbed).x(), 504.6, 0.3) << flying;
    Run(90);
    EXPECT_FALSE(cameras->IsAnimating());
    EXPECT_NEAR(PixelOf(grabbed).x(), 557, 4);
  }
}

TEST_F(CameraTest, AFingerHoldsTheMapWhereAMovementHasBroughtIt) {
  for (const auto mode : {eInteractionMode_PanAndZoom, eInteractionMode_FreeLook}) {
    cameras->SetInteractionMode(mode);
    Settle();
    cameras->SetLookAtPoint(Centre() + Vec3d(5000, 0, 0));
    cameras->SetZoom(5);
    Run(10);
    const Point3d grabbed = GroundAt(400, 300);
    const float zoom = Camera().GetZoom();
    cameras->HandleTouchEvent(eTouchEvent_Begin, {400, 300}, 0);
    Run(5);
    EXPECT_TRUE(closeTo(PixelOf(grabbed), 400, 300)) << mode;
    EXPECT_FLOAT_EQ(Camera().GetZoom(), zoom);
    cameras->HandleTouchEvent(eTouchEvent_End, {400, 300}, 0);
  }
}

TEST_F(CameraTest, ATouchLetsATurnGoOn) {
  for (const auto mode : {eInteractionMode_PanAndZoom, eInteractionMode_FollowVehicle}) {
    vehicle->heading = 90;
    cameras->SetInteractionMode(eInteractionMode_FollowVehicle);
    cameras->SetRenderingMode(eRenderingMode_2DHeadingUp);
    cameras->SetOrientation(eOrientation_PortraitBottom);
    Settle();
    cameras->SetInteractionMode(mode);
    cameras->SetRenderingMode(eRenderingMode_2DNorthUp);
    cameras->SetOrientation(eOrientation_LandscapeRight);
    Run(20);
    const float heading = Camera().GetHeading();
    cameras->HandleTouchEvent(eTouchEvent_Begin, {400, 300}, 0);
    Run(1);
    EXPECT_NEAR(Camera().GetHeading(), heading, 1) << mode;
    cameras->HandleTouchEvent(eTouchEvent_End, {400, 300}, 0);
    Settle();
    EXPECT_FLOAT_EQ(Camera().GetHeading(), 0) << mode;
    EXPECT_EQ(Camera().GetAttributes().orientation, 90) << mode;
  }
}

TEST_F(CameraTest, NoMovementHoldsTheMapBackFromTheFingers) {
  for (const bool turns : {false, true}) {
    cameras->SetInteractionMode(eInteractionMode_FollowVehicle);
    cameras->SetZoom(3);
    Settle();
    if (turns) cameras->SetOrientation(eOrientation_LandscapeLeft);
    vehicle->position = DM5Position(Centre() + Vec3d(5000, 0, 0));  // with a turn, it flies there
    Run(2);
    cameras->HandleTouchEvent(eTouchEvent_Begin, {400, 300}, 100);
    Run(2);
    const Point3d grabbed = GroundAt(400, 300);
    cameras->SetInteractionMode(eInteractionMode_PanAndZoom);
    cameras->HandleTouchEvent(eTouchEvent_Move, {500, 330}, 100);
    Run(1);
    EXPECT_TRUE(closeTo(PixelOf(grabbed), 500, 330, 2)) << turns;
    cameras->HandleTouchEvent(eTouchEvent_Move, {500, 330}, 200);
    Run(1);
    EXPECT_FLOAT_EQ(Camera().GetZoom(), 2) << turns;
    cameras->HandleTouchEvent(eTouchEvent_End, {500, 330}, 200);
  }
}

TEST_F(CameraTest, APointToLookAtEndsAFling) {
  for (const int framesBetween : {0, 2}) {
    Drag(20, 5, 0, true);
    Run(framesBetween);
    cameras->SetLookAtPoint(Centre());
    Settle();
    EXPECT_TRUE(closeTo(PixelOf(Centre()), 400, 300)) << framesBetween;
  }
}

TEST_F(CameraTest, AFingerFromWhichACallSendsTheMapToAPlaceAddsItsOwnWayOnly) {
  cameras->SetRenderingMode(eRenderingMode_2D);
  const auto touch = [&](eTouchEvent event, int x) {
    cameras->HandleTouchEvent(event, milliseconds += 20, {x, 200}, 0);
  };
  for (const auto& [zoom, way, liftsOnTheWay] :
       {std::tuple(8.f, 2, true), {8.f, 2, false}, {2.f, 50, true}, {2.f, 50, false}}) {
    SCOPED_TRACE(testing::Message() << zoom << ' ' << liftsOnTheWay);
    cameras->SetZoom(zoom);
    Settle();
    const Point3d pin = GroundAt(600, 200);
    touch(eTouchEvent_Begin, 600);
    Run(5);
    cameras->SetLookAtPoint(pin);
    cameras->SetZoom(2);
    Run(5);
    const int x = 600 + way;
    touch(eTouchEvent_Move, x);
    if (liftsOnTheWay) touch(eTouchEvent_End, x);
    Settle();
    EXPECT_TRUE(closeTo(PixelOf(pin), 400.f + float(way), 300));

    const Point3d grabbed = GroundAt(x, 200);
    for (const int to : {x, x + 50}) touch(eTouchEvent_Move, to);
    Run(1);
    EXPECT_TRUE(closeTo(PixelOf(grabbed), float(x) + 50, 200));
    touch(eTouchEvent_End, x + 50);
  }
}

TEST_F(CameraTest, AZoomLeavesTheGroundUnderAFingerThatMovesAndElseTheCentre) {
  cameras->SetRenderingMode(eRenderingMode_2D);
  for (const bool moves : {true, false}) {
    Settle();
    const Point3d centre = Centre(), held = GroundAt(600, 200);
    const auto touch = [&](eTouchEvent event) {
      cameras->HandleTouchEvent(event, milliseconds, {600, 200}, 0);
    };
    touch(eTouchEvent_Begin);
    cameras->ZoomBy(-1);
    for (int frame = 0; frame < 110; ++frame) {
      Run(1);
      milliseconds += 20;
      if (moves) touch(eTouchEvent_Move);
    }
    touch(eTouchEvent_End);
    Run(1);
    EXPECT_TRUE(moves ? closeTo(PixelOf(held), 600, 200) : closeTo(PixelOf(centre), 400, 300));
  }
}

TEST_F(CameraTest, APinchKeepsTheGroundBetweenTheFingersAndFlingsNothing) {
  cameras->SetRenderingMode(eRenderingMode_2D);
  Settle();
  const Point3d grabbed = GroundAt(650, 400);
  cameras->HandleTouchEvent(eTouchEvent_Begin, milliseconds, {650, 400}, 100);
  for (const float pinch : {125.f, 150.f, 175.f, 200.f}) {
    cameras->HandleTouchEvent(eTouchEvent_Move, milliseconds += 20, {650, 400}, pinch);
    Run(1);
  }
  cameras->HandleTouchEvent(eTouchEvent_End, milliseconds += 20, {650, 400}, 200);
  Run(30);
  EXPECT_FLOAT_EQ(Camera().GetZoom(), 2);
  EXPECT_TRUE(closeTo(PixelOf(grabbed), 650, 400));
}

TEST_F(CameraTest, PinchesAndTurnsCountEveryEventOfAFrame) {
  const auto gesture = [&](int dx, float pinch) {
    cameras->HandleTouchEvent(eTouchEvent_Begin, {400, 300}, 0);
    cameras->HandleTouchEvent(eTouchEvent_Move, {400 + dx / 2, 300}, pinch / 2);
    cameras->HandleTouchEvent(eTouchEvent_End, {400 + dx, 300}, pinch);
    Run(1);
  };
  gesture(0, 100);
  EXPECT_FLOAT_EQ(Camera().GetZoom(), 2);
  cameras->SetInteractionMode(eInteractionMode_RotateAroundPt);
  gesture(10, 0);
  EXPECT_FLOAT_EQ(Camera().GetHeading(), -4);
  cameras->SetInteractionMode(eInteractionMode_None);
  gesture(10, 100);
  EXPECT_NEAR(Camera().GetHeading(), -4, 0.01) << "it only begins to turn back to the north";
}

TEST_F(CameraTest, PanningOverTheAntimeridianDoesNotJump) {
  cameras->SetPosition(DM5Position(world - 250, world / 2, 0));
  Run(1);
  const Point3d mark = Centre();
  Drag(10, -5, 0, false);
  cameras->SetZoom(3);  // a blend that runs while the fling crosses the line
  float last = PixelOf(mark).x();
  for (int frame = 0; frame < 110; ++frame) {
    Run(1);
    EXPECT_NEAR(PixelOf(mark).x(), last, 5);
    last = PixelOf(mark).x();
  }
  EXPECT_LT(Centre().x(), 1000);
  EXPECT_EQ(cameras->GetSlaveCamera().GetOrigin().X(), Centre().x() + world);
}

TEST_F(CameraTest, ItFollowsTheVehicleAndComesToRest) {
  cameras->SetInteractionMode(eInteractionMode_FollowVehicle);
  cameras->SetRenderingMode(eRenderingMode_3DHeadingUp);
  vehicle->position = DM5Position(Centre() + Vec3d(300, 400, 0));
  vehicle->headingAhead = 270;
  vehicle->speed = 50;
  Settle();
  EXPECT_EQ(Camera().GetOrigin(), vehicle->position);
  EXPECT_FLOAT_EQ(Camera().GetHeading(), -90);
  EXPECT_FLOAT_EQ(Camera().GetBiasedZoom(), 3.4f);
  EXPECT_FLOAT_EQ(Camera().GetDeclination(), -40);
  EXPECT_FALSE(cameras->IsAnimating());

  Drag(5, 10, 0, true);
  EXPECT_FLOAT_EQ(Camera().GetHeading(), -110);
  Settle();
  EXPECT_FLOAT_EQ(Camera().GetHeading(), -90);

  cameras->HandleTouchEvent(eTouchEvent_Begin, {400, 300}, 0);  // whose end never comes
  cameras->SetInteractionMode(eInteractionMode_FollowVehicle);
  vehicle->headingAhead = 45;
  Settle();
  EXPECT_FLOAT_EQ(Camera().GetHeading(), 45);

  vehicle->position = DM5Position(Centre() + Vec3d(1, 0, 0));
  Run(1);
  EXPECT_TRUE(cameras->IsAnimating());
  cameras->SetInteractionMode(eInteractionMode_None);
  Settle();
  EXPECT_FALSE(cameras->IsAnimating());
}

TEST_F(CameraTest, ARegionIsFittedIntoItsRectangle) {
  conf->SetParam("view.default_fov_per_inch", 2.0);  // the fit is exact only for narrow views
  cameras->SetRenderingMode(eRenderingMode_2DNorthUp);
  const Point3d southWest = Centre(), northEast = Centre() + Vec3d(4000, 1000, 0);
  const auto show = [&](const Point3d& corner, double width) {
    Settle();
    const auto fit = cameras->CalcLookAtDiagonal(southWest, corner, 100, 50, width, 200, true);
    cameras->SetLookAtPoint(fit.lookAt);
    cameras->SetZoom(fit.zoom);
    Settle();
  };
  show(northEast, 400);
  EXPECT_TRUE(closeTo(PixelOf(southWest), 100, 500, 2));
  EXPECT_TRUE(closeTo(PixelOf(northEast), 500, 400, 2));

  cameras->SetOrientation(eOrientation_PortraitTop);
  show(northEast, 400);
  EXPECT_TRUE(closeTo(PixelOf(southWest), 700, 100, 2));
  cameras->SetOrientation(eOrientation_LandscapeRight);
  show(northEast, 200);
  EXPECT_TRUE(closeTo(PixelOf(midpoint(southWest, northEast)), 650, 400, 2));

  show(southWest, 0);
  EXPECT_EQ(Camera().GetZoom(), -3);
  EXPECT_EQ(Centre(), southWest);
  cameras->SetOrientation(eOrientation_PortraitBottom);
  Settle();
  cameras->SetLookAtDiagonal(southWest, northEast, 100, 50, 400, 200);
  Settle();
  EXPECT_NEAR(PixelOf(northEast).x(), 500, 2);
}

TEST_F(CameraTest, APathTakesTheBlendTimeHoweverManySegmentsItHas) {
  for (const int segments : {1, 1000}) {
    const Point3d start = Centre();
    QzMapPath path;
    for (int i = 0; i <= segments; ++i)
      for (int twice = 0; twice < 2; ++twice) path.Add(start + Vec3d(8000.0 * i / segments, 0, 0));
    path.CalculateControlPoints();
    EXPECT_EQ(path.Lengths().size(), size_t(segments));
    cameras->PanAlongPath(path);
    Run(25);
    EXPECT_NEAR(Centre().x() - start.x(), 2000, 15);
    Run(76);
    EXPECT_EQ(Centre(), path.Edge().back());
    EXPECT_FALSE(cameras->IsAnimating());
  }
}

TEST_F(CameraTest, AnotherThreadMayAskAndWishWhileFramesRun) {
  {
    const std::jthread host([&] {
      for (int i = 1; i <= 300; ++i) {
        cameras->NotifyVerticalOffsetChange(i / 1000.0);
        conf->SetParam("view.default_vertical_offset", i / 1000.0);
        cameras->SetDeclination3D(-50);
        EXPECT_TRUE(cameras->GetTouchLatLon({400, 500}));
      }
    });
    Run(300);
  }
  Settle();
  cameras->NotifyVerticalOffsetChange(0.5);
  conf->SetParam("view.default_vertical_offset", 0.5);
  Run(1, 1);
  EXPECT_FLOAT_EQ(Camera().GetVerticalOffset(), 0.4f);
}

}  // namespace
