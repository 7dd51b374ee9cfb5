#include "mapview/HostMap.h"
#include "messages/public/NavigationSDKBase/LocationEvents.h"
#include "messages/public/NavigationSDKBase/NavigationEvents.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"

namespace mapview {
namespace {

using Qz::MapEngine::TouchEvent;

constexpr Rgba pin{0, 200, 200}, turnArrow{0xff, 0x90, 0};

class Views : public HostMap {
 protected:
  Views() { open(); }

  void addPin(const std::string& name, Spot spot) {
    const std::vector<Rgba> pixels(16 * 16, pin);
    publish(forView<MapViewLoadAssetRequest>()
                .setAssetName("pin")
                .setImageWidth(16)
                .setImageHeight(16)
                .setAssetData({reinterpret_cast<const char*>(pixels.data()), 4 * pixels.size()}));
    auto request = forView<MapViewAddAnnotationRequest>().setAnnotationName(name);
    request.setAssetName("pin").setIsSharedAsset(true).setZorder(10).setVisible(true);
    request.setClickable(true).setPivotX(0.5).setPivotY(0.5).setLocation(locationOf(spot));
    publish(request);
  }

  void operate(const std::string& name, AnnotationOperation operation) {
    auto request = forView<MapViewOperateAnnotationsRequest>().setOperation(operation);
    request.appendAnnotationNames(name);
    publish(request);
  }

  Spot seenAt(float x, float y) {
    support::Recorder<MapViewProjectionResponse> answers;
    auto request = forView<MapViewProjectionRequest>();
    request.addPoints().setX(static_cast<int>(x)).setY(static_cast<int>(y));
    publish(request);
    const Location place = answers.seen.at(0).getLocations(0);
    return Spot::of(place.getLatitude(), place.getLongitude());
  }
  float zoom(const std::string& view = "main") {
    support::Recorder<MapViewGetPropertiesResponse> answers;
    publish(MapViewGetPropertiesRequest().setViewName(view));
    return answers.seen.at(0).getZoomLevel();
  }
  bool looksAt(Spot spot) {
    const Spot seen = seenAt(side / 2.f, side / 2.f);
    return std::hypot(seen.east - spot.east, seen.north - spot.north) < 8;
  }
};

TEST_F(Views, AnAnnotationNearACornerIsTappedWhereItIsDrawn) {
  addPin("north-east", {100, 100});
  ASSERT_TRUE(shows(pin, 200));
  const auto [x, y] = middleOf(pin);
  EXPECT_GT(x, 200);
  EXPECT_GT(y, 200);
  EXPECT_NEAR(seenAt(x, y).north, 100, 8);

  support::Recorder<MapViewAnnotationsTouched> touched;
  const auto tap = [&](float tapX, float tapY) {
    service->HandleTouchEvent({TouchEvent::Tap, "main", tapX, tapY});
    frame();
    std::string names;
    for (const auto& event : touched.take())
      for (const auto& annotation : event.allAnnotations()) names += annotation.getAnnotationName();
    return names;
  };
  EXPECT_EQ(tap(x, y), "north-east");
  EXPECT_EQ(tap(x, side - y), "");

  operate("north-east", ANNOTATION_OPERATION_HIDE);
  ASSERT_TRUE(loses(pin));
  EXPECT_EQ(tap(x, y), "");
  operate("north-east", ANNOTATION_OPERATION_UNHIDE);
  ASSERT_TRUE(shows(pin, 200));

  auto move = forView<MapViewMoveAnnotationsRequest>();
  move.addAnnotations().setAnnotationName("north-east").setLocation(locationOf({-100, 0}));
  publish(move);
  EXPECT_TRUE(comesTo([&] { return middleOf(pin).first < 60; }));

  // Without a z-order of its own, an update keeps the annotation's.
  publish(forView<MapViewUpdateAnnotationRequest>()
              .setAnnotationName("north-east")
              .setAssetName("pin")
              .setIsSharedAsset(true)
              .setPivotX(0.5)
              .setPivotY(0.5));
  EXPECT_TRUE(comesTo([&] {
    return pixelsOf(pin) >= 200 && tap(middleOf(pin).first, middleOf(pin).second) == "north-east";
  }));
  operate("north-east", ANNOTATION_OPERATION_REMOVE);
  EXPECT_TRUE(loses(pin));
}

TEST_F(Views, TheCameraGoesWhereItIsToldAndFollowsTheVehicle) {
  ASSERT_TRUE(comesTo([&] { return looksAt({0, 0}); }));

  service->HandleTouchEvent({TouchEvent::TouchBegin, "main", 128, 128});
  service->HandleTouchEvent({TouchEvent::TouchMove, "main", 128, 178});
  EXPECT_TRUE(comesTo([&] { return seenAt(128, 128).north < -30; })) << "the map follows a finger";
  // A quick release flings the map; a finger that comes down again holds it.
  for (const auto kind : {TouchEvent::TouchEnd, TouchEvent::TouchBegin, TouchEvent::TouchEnd})
    service->HandleTouchEvent({kind, "main", 128, 178});
  frame();

  addPin("far", {3000, 2000});
  addPin("farther", {4000, 3000});
  auto both = forView<MapViewLookAtAnnotationsRequest>().setMargin(0.2f);
  both.appendAnnotationNames("far").appendAnnotationNames("farther");
  publish(both);
  EXPECT_TRUE(shows(pin, 400));

  publish(forView<MapViewSetPropertiesRequest>().setZoomLevel(5));
  ASSERT_TRUE(comesTo([&] { return zoom() == 5; }));
  publish(forView<MapViewSetPropertiesRequest>().setTransitionTime(0.3f));
  for (int quickTap = 0; quickTap < 4; ++quickTap) {
    publish(forView<MapViewZoomInRequest>());
    if (quickTap % 2) frame();
  }
  EXPECT_TRUE(comesTo([&] { return zoom() == 1; }));
  publish(forView<MapViewSetPropertiesRequest>().setTransitionTime(0));

  publish(forView<MapViewFollowVehicleRequest>());
  for (const Spot spot : {Spot{500, 500}, Spot{540, 500}}) {
    publish(VehiclePosition().setMatchedLocation(locationOf(spot)).setHeading(90));
    EXPECT_TRUE(comesTo([&] { return looksAt(spot); }));
  }
}

TEST_F(Views, TheMapStaysWhenTheFingersOfAPinchComeAndLiftOneByOne) {
  using enum TouchEvent::Kind;
  const std::vector<TouchEvent::Kind> cases[] = {
      {TouchBegin, PinchBegin, PinchMove, PinchEnd, TouchEnd},
      {TouchBegin, PinchBegin, PinchMove, PinchEnd, TouchMove, TouchEnd},
      {TouchBegin, PinchBegin, PinchMove, TouchMove, PinchEnd, TouchEnd},
      {TouchBegin, PinchBegin, PinchMove, TouchEnd, PinchEnd},
      {TouchBegin, PinchBegin, PinchMove, TouchEnd},
      {PinchBegin, TouchBegin, PinchMove, PinchMove, PinchEnd, TouchEnd},
      {TouchBegin, PinchMove, PinchMove, TouchBegin, PinchEnd, TouchEnd}};
  for (const auto& gesture : cases) {
    publish(forView<MapViewSetPropertiesRequest>().setZoomLevel(3));
    publish(forView<MapViewLookAtViewpointRequest>().setLocation(locationOf({0, 0})));
    frame();
    float pinch = 0;
    for (const auto kind : gesture) {
      // Once the pair has parted, the host can tell only where the finger is that stays.
      if (kind == PinchBegin || kind == PinchMove)
        service->HandleTouchEvent({kind, "main", 128, 128, pinch += 100});
      else
        service->HandleTouchEvent({kind, "main", 60, 128});
      frame();
    }
    EXPECT_FLOAT_EQ(zoom(), 2) << &gesture - cases;
    EXPECT_TRUE(looksAt({0, 0})) << &gesture - cases;
  }
}

TEST_F(HostMap, ANewViewStartsWhereTheVehicleWasLast) {
  const Spot spot{3000, 2000};
  publish(VehiclePosition().setMatchedLocation(locationOf(spot)).setHeading(90));
  for (const std::string name : {"first", "second", "after a lost context"}) {
    if (name != "second") service->CreateAndInitMapEngine("");
    auto request = MapViewOpenRequest().setViewName(name).setWidth(side).setHeight(side);
    publish(request.setDotsPerInch(160));
    frame();
    support::Recorder<MapViewProjectionResponse> answers;
    auto middle = MapViewProjectionRequest().setViewName(name);
    middle.addPoints().setX(side / 2).setY(side / 2);
    publish(middle);
    const Location place = answers.seen.at(0).getLocations(0);
    const Spot seen = Spot::of(place.getLatitude(), place.getLongitude());
    EXPECT_LT(std::hypot(seen.east - spot.east, seen.north - spot.north), 50) << name;
  }
}

TEST_F(Views, APreferredZoomLimitsThatOfARegion) {
  // About a kilometre a side, which fits at a zoom between 2 and 5.
  auto region = forView<MapViewLookAtRegionRequest>().setLocation(locationOf({0, 0}));
  region.setLatitudeDelta(0.01).setLongitudeDelta(0.01);
  const struct {
    bool prefersHigh;
    float preferred, least, most;
  } cases[] = {{true, 7, 7, 7}, {true, 0, 2, 5}, {false, 0, 0, 0}, {false, 7, 2, 5}};
  for (const auto& test : cases) {
    publish(region.setPreferHighZoom(test.prefersHigh).setPreferredZoomLevel(test.preferred));
    EXPECT_TRUE(comesTo([&] { return zoom() >= test.least && zoom() <= test.most; }))
        << &test - cases;
  }
}

TEST_F(Views, ARegionIsFittedIntoAViewThatHasJustBeenTurned) {
  publish(forView<MapViewResizeRequest>().setWidth(side).setHeight(side / 2));
  auto region = forView<MapViewLookAtRegionRequest>();
  region.setLatitudeDelta(0.01).setLongitudeDelta(0.01).setPreferredZoomLevel(9);
  Spot middle{0, 0};
  for (const bool hasPreference : {false, true}) {
    for (const auto orientation :
         {VIEW_ORIENTATION_LANDSCAPE_LEFT, VIEW_ORIENTATION_PORTRAIT_BOTTOM}) {
      frame();
      publish(forView<MapViewSetPropertiesRequest>().setOrientation(orientation));
      middle.east += 500;
      region.setLocation(locationOf(middle));
      if (hasPreference) region.setPreferHighZoom(true);
      publish(region);
      frame();
      const Spot seen = seenAt(side / 2.f, side / 4.f);
      EXPECT_NEAR(seen.east, middle.east, 20) << hasPreference << orientation;
      EXPECT_NEAR(seen.north, middle.north, 20) << hasPreference << orientation;
    }
  }
}

TEST_F(Views, AVehicleOffItsRouteIsShownTogetherWithTheWayBack) {
  constexpr Rgba wayBack{0, 0, 255};
  open(R"({"vehicle": {"adi_line": {"color": "#0000ffff"}}})");
  publish(forView<MapViewSetPropertiesRequest>().setShowAutoDeviationIndicator(true));
  publish(forView<MapViewFollowVehicleRequest>().setMargin(0.1f));
  const auto driveTo = [](Spot spot) {
    publish(VehiclePosition().setMatchedLocation(locationOf(spot)));
  };
  const std::function<void()> ends[] = {
      [] { publish(NavigationStatus()); },
      [] { publish(StopNavigationRequest()); },
      [] { publish(Internal::NavigationModeUpdate().setMode(Internal::NavigationMode_Stopped)); },
  };
  for (const auto& end : ends) {
    driveTo({0, 0});
    ASSERT_TRUE(loses(wayBack));
    publish(NavigationStatus().setAdiRoadLocation(locationOf({0, 900})));
    driveTo({0, 0});
    EXPECT_TRUE(comesTo([&] { return seenAt(side / 2.f, side).north > 900; }));
    EXPECT_NEAR(seenAt(side / 2.f, side).north, -seenAt(side / 2.f, 0).north, 100);
    EXPECT_TRUE(shows(wayBack));

    end();
    const float before = zoom();
    driveTo({0, -5000});
    EXPECT_TRUE(loses(wayBack));
    EXPECT_EQ(zoom(), before) << &end - ends;
  }
}

TEST_F(Views, ARingShowsTheAccuracyOfTheFixesUntilItIsSwitchedOff) {
  constexpr Rgba ring{0, 0, 255};
  open(R"({"vehicle": {"gps_accuracy_animation": {"color": "#0000ffff",
                                                  "end_width_for_accurate": 4}}})");
  publish(VehiclePosition().setMatchedLocation(locationOf({0, 0})));
  const auto ringsAt = [&](int metres) {
    publish(LocationUpdatedRequest().setLocation(Position().setVerAccuracy(float(metres))));
    const auto isOnRing = [&](int east) {
      return surface.picture().at(side / 2 + east, side / 2).isNear(ring, 24);
    };
    const auto pixels = static_cast<int>(metres * 100 / seenAt(side / 2.f + 100, side / 2.f).east);
    return comesTo([&] { return isOnRing(pixels) && isOnRing(-pixels) && !isOnRing(pixels / 2); });
  };
  ASSERT_TRUE(comesTo([&] { return looksAt({0, 0}) && zoom() == 1; }));
  EXPECT_TRUE(ringsAt(80));
  EXPECT_TRUE(ringsAt(40));
  publish(forView<MapViewSetPropertiesRequest>().setEnableCoarseAnimation(false));
  EXPECT_TRUE(loses(ring));
}

TEST_F(Views, AHiddenPinStaysSoUntilBothItsSwitchesAreOn) {
  addPin("pin", {50, 50});
  ASSERT_TRUE(shows(pin, 200));
  const auto [x, y] = middleOf(pin);
  support::Recorder<MapViewAnnotationsTouched> touched;
  const struct {
    AnnotationOperation off, on, other;
  } cases[] = {
      {ANNOTATION_OPERATION_HIDE, ANNOTATION_OPERATION_UNHIDE, ANNOTATION_OPERATION_ENABLE},
      {ANNOTATION_OPERATION_DISABLE, ANNOTATION_OPERATION_ENABLE, ANNOTATION_OPERATION_UNHIDE}};
  for (const auto& [off, on, other] : cases) {
    const auto update = [&](AnnotationType type) {
      publish(forView<MapViewUpdateAnnotationRequest>()
                  .setAnnotationName("pin")
                  .setAssetName("pin")
                  .setIsSharedAsset(true)
                  .setType(type)
                  .setPivotX(0.5)
                  .setPivotY(0.5));
    };
    operate("pin", off);
    operate("pin", other);
    for (const auto type : {ANNOTATION_TYPE_SPRITE, ANNOTATION_TYPE_SCREEN}) {
      update(type);
      ASSERT_TRUE(loses(pin)) << off;
      for (int frames = 0; frames < 5; ++frames) frame();
      EXPECT_EQ(pixelsOf(pin), 0) << off;
      service->HandleTouchEvent({TouchEvent::Tap, "main", x, y});
      frame();
      EXPECT_TRUE(touched.take().empty()) << off;
    }
    operate("pin", on);
    EXPECT_TRUE(shows(pin, 200)) << on;
    service->HandleTouchEvent({TouchEvent::Tap, "main", x, y});
    frame();
    EXPECT_EQ(touched.take().size(), 1u) << on;
  }
}

TEST_F(Views, AnnotationsAreSwitchedByTheirZOrder) {
  addPin("pin", {50, 50});
  ASSERT_TRUE(shows(pin, 200));
  for (const auto& [operation, isShown] : {std::pair{ANNOTATION_OPERATION_DISABLE, false},
                                           {ANNOTATION_OPERATION_UNHIDE, true},
                                           {ANNOTATION_OPERATION_REMOVE, false}}) {
    publish(forView<MapViewOperateAnnotationsRequest>().setZorder(10).setOperation(operation));
    ASSERT_TRUE(isShown ? shows(pin, 200) : loses(pin)) << operation;
  }
  addPin("pin", {50, 50});
  EXPECT_TRUE(shows(pin, 200)) << "its name is free again";
}

TEST_F(Views, TheVehicleIsAModelOnItsOwnLayer) {
  ASSERT_TRUE(shows(highway));
  const Rgba ground = surface.picture().at(side / 2, side / 2);
  publish(forView<MapViewSetPropertiesRequest>().setShowBlueCircle(false));
  publish(forView<MapViewLoadAssetRequest>().setAssetName("car").setAssetFileName("vehicle.mod"));
  publish(forView<MapViewAddAnnotationRequest>()
              .setAnnotationName("car")
              .setAssetName("car")
              .setZorder(65)
              .setLocation(locationOf({0, 0})));
  auto lookAtCar = forView<MapViewLookAtAnnotationsRequest>();
  publish(lookAtCar.appendAnnotationNames("car"));
  frame();
  EXPECT_TRUE(looksAt({0, 0})) << "before its first position it is where it was put";
  publish(VehiclePosition().setMatchedLocation(locationOf({0, 0})));
  EXPECT_TRUE(
      comesTo([&] { return !surface.picture().at(side / 2, side / 2).isNear(ground, 30); }));
}

TEST_F(Views, RoadsBelowSatelliteImagesReturnWithTheSettingThatHidesThem) {
  const auto hideRoads = [](bool areHidden) {
    DebugSettingsRequest settings;
    settings.addSettings().setKey("DisableRoutesInSatelliteView").setValue(areHidden ? "1" : "0");
    publish(settings);
  };
  hideRoads(true);
  ASSERT_TRUE(shows(highway));
  publish(forView<MapViewSetPropertiesRequest>().setSatelliteImagesEnabled(true));
  ASSERT_TRUE(loses(highway));
  hideRoads(false);
  EXPECT_TRUE(shows(highway));
}

TEST_F(Views, ARouteShowsWithItsArrowUntilTheNavigationStops) {
  startNavigation();
  ASSERT_TRUE(shows(highway));
  EXPECT_EQ(pixelsOf(routeColor), 0) << "until the host asks for it";
  displayRoute();
  ASSERT_TRUE(shows(routeColor, 200));
  publish(forView<MapViewEnableAllTurnArrowsRequest>().setRouteName("7"));
  ASSERT_TRUE(shows(turnArrow));
  EXPECT_GT(middleOf(turnArrow).second, 160);
  publish(forView<MapViewDisableAllTurnArrowsRequest>().setRouteName("7"));
  EXPECT_TRUE(loses(turnArrow));

  publish(forView<MapViewDisplayRoutesRequest>().setHighlightRoute("7"));
  EXPECT_TRUE(loses(routeColor));
  startNavigation();
  EXPECT_TRUE(shows(routeColor, 200)) << "a route that is only highlighted, once routes change";
  stopNavigation();
  EXPECT_TRUE(loses(routeColor));
}

TEST_F(Views, AnArrowMayBeAskedForBeforeItsRouteAndGoesWithIt) {
  auto nextTurn = forView<MapViewEnableTurnArrowsRequest>().setRouteName("7");
  nextTurn.appendSegmentIndexes(1);
  for (const bool areAllWanted : {false, true}) {
    for (const bool isHiddenBefore : {false, true}) {
      areAllWanted ? publish(forView<MapViewEnableAllTurnArrowsRequest>()) : publish(nextTurn);
      displayRoute();
      startNavigation();
      EXPECT_TRUE(shows(turnArrow));
      startNavigation();  // as whenever more of the route comes
      for (int frames = 0; frames < 5; ++frames) frame();
      EXPECT_TRUE(shows(turnArrow));

      if (isHiddenBefore) {
        publish(forView<MapViewDisplayRoutesRequest>());
        EXPECT_TRUE(loses(turnArrow));
      }
      stopNavigation();
      ASSERT_TRUE(loses(routeColor));
      displayRoute();
      startNavigation();
      EXPECT_TRUE(shows(routeColor, 200));
      EXPECT_EQ(pixelsOf(turnArrow), 0) << areAllWanted << isHiddenBefore;
      stopNavigation();
      ASSERT_TRUE(loses(routeColor));
    }
  }
  startNavigation();
  ASSERT_TRUE(shows(routeColor, 200));
  publish(StopNavigationRequest());
  publish(forView<MapViewEnableAllTurnArrowsRequest>());  // for the next trip
  publish(Internal::RoutesTaken());
  ASSERT_TRUE(loses(routeColor));
  startNavigation();
  EXPECT_TRUE(shows(turnArrow));
}

TEST_F(Views, EachShowsWhatIsAskedOfItAlone) {
  startNavigation();
  displayRoute();
  ASSERT_TRUE(shows(routeColor, 200));
  const int routePixels = pixelsOf(routeColor);

  // In the lower left corner, with the settings that the first was opened with.
  constexpr int insetSide = 100;
  publish(MapViewOpenRequest()
              .setViewName("inset")
              .setWidth(insetSide)
              .setHeight(insetSide)
              .setDotsPerInch(160));
  publish(
      MapViewSetPropertiesRequest().setViewName("inset").setVerticalOffset(0.3f).setZoomLevel(2));
  const auto pixelsInInset = [&](Rgba color) {
    const Picture seen = surface.picture();
    int count = 0;
    for (int y = side - insetSide; y < side; ++y)
      for (int x = 0; x < insetSide; ++x) count += seen.at(x, y).isNear(color, 24);
    return count;
  };
  ASSERT_TRUE(comesTo([&] { return pixelsInInset(highway) >= insetSide; }));
  publish(MapViewSetPropertiesRequest().setViewName("inset").setZoomLevel(6));
  ASSERT_TRUE(comesTo([&] { return zoom("inset") == 6; }));
  auto lookAtRoute = MapViewLookAtRoutesRequest().setViewName("inset").setMargin(0.2f);
  publish(lookAtRoute.appendRouteNames("7"));
  EXPECT_TRUE(comesTo([&] { return zoom("inset") < 4; }));
  EXPECT_EQ(pixelsInInset(routeColor), 0);
  EXPECT_EQ(pixelsOf(routeColor), routePixels);
  EXPECT_TRUE(looksAt({0, 0}));

  auto request = MapViewDisplayRoutesRequest().setViewName("inset");
  publish(request.appendRouteNames("7"));
  EXPECT_TRUE(comesTo([&] { return pixelsInInset(routeColor) > 50; }));
  displayRoute("none");
  EXPECT_TRUE(comesTo([&] {
    const int inInset = pixelsInInset(routeColor);
    return inInset > 50 && pixelsOf(routeColor) == inInset;
  }));
}

TEST_F(Views, ScreenshotsAndResizesAreAnsweredByTheNextFrame) {
  ASSERT_TRUE(shows(highway));
  support::Recorder<MapViewScreenshot> screenshots;
  publish(forView<MapViewScreenshotRequest>().setWidth(side).setHeight(side));
  EXPECT_TRUE(screenshots.seen.empty());
  ASSERT_TRUE(comesTo([&] { return !screenshots.seen.empty(); }));
  const std::string image = screenshots.seen[0].getImageData();
  ASSERT_EQ(image.size(), 4u * side * side);
  const size_t onRoad =
      4 * (static_cast<size_t>(std::lround(middleOf(highway).second)) * side + 100);
  EXPECT_EQ(image.substr(onRoad, 3), std::string("\xff\0\xff", 3));

  std::string snapshot(image.size(), 0);
  int filled = 0;
  service->GetSnapshot("main", 0, 0, side, side, snapshot.data(), filled);
  EXPECT_EQ(snapshot.substr(onRoad, 3), image.substr(onRoad, 3));

  support::Recorder<MapViewResizeResponse> resizes;
  for (const int width : {50, 100})
    publish(forView<MapViewResizeRequest>().setWidth(width).setHeight(80));
  frame();
  ASSERT_EQ(resizes.seen.size(), 1u);
  EXPECT_EQ(resizes.seen[0].getWidth(), 100);
}

TEST_F(Views, TheBuildThreadMakesTheTilesBesideTheFrames) {
  service->StartBuildThread(5);
  const auto end = worked() + std::chrono::seconds(40);
  while (pixelsOf(highway) == 0 && worked() < end) {
    support::deliverAll();
    service->UpdateAndRender();
  }
  service->StopBuildThread();
  EXPECT_GT(pixelsOf(highway), 0);
}

}  // namespace
}  // namespace mapview
