#include <gmock/gmock.h>

#include <random>

#include "renderer/camera/TestView.h"
#include "renderer/culling/QzMapCullObjectKinds.h"
#include "renderer/culling/QzMapCullSystem.h"
#include "renderer/styles/QzMapGroupIconParams.h"

using namespace Qz::math;
using testing::ElementsAre;

namespace {

struct Tile : IQzMapCullTile {
  const QzMapCullObjects& GetBillboardLabelCullObjects() const override { return labels; }
  const QzMapCullObjects& GetBillboardIconCullObjects() const override { return icons; }
  const QzMapCullObjects& GetFlatLabelCullObjects() const override { return flat; }
  QzMapCullObjects GetAndReleaseExpiredFlatLabelCullObjects() override {
    return std::move(expired);
  }
  float GetTextZoomLevel() const override { return textZoom; }

  QzMapCullObjects labels, icons, flat, expired;
  float textZoom = noTextZoom;
};

// A flat map of one tile, on which a unit of a sprite is a pixel.
struct CullSystemTest : testing::Test, TestView {
  CullSystemTest() {
    conf->SetParam("view.default_fov_per_inch", 15.7883);
    cameras->SetRenderingMode(eRenderingMode_2D);
    Settle();
    frame.seconds = 0.05f;
    frame.sceneTiles = {{coord, &tile}};
  }

  // A square of 40 pixels.
  QzMapCullObjectPtr Square(int x, int y, float priority = 1, const char* group = "shields") {
    auto object =
        std::make_shared<QzMapSpriteAnnotationCullObject>(GroundAt(x, y), priority, group);
    object->AddRect({Point3f(-20, -20, 0), Point3f(20, 20, 0)});
    object->SetTransitionDuration(0);
    return object;
  }
  QzMapCullObjectPtr Icon(int x, int y, float priority = 1, const char* group = "shields") {
    tile.icons.push_back(Square(x, y, priority, group));
    tile.icons.back()->SetTileSpecific(coord);
    return tile.icons.back();
  }
  QzMapCullObjectPtr Named(const QzMapCullObjectPtr& object, const char32_t* text) {
    object->SetCheckSum(QzMapCRC(text));
    return object;
  }
  QzMapPresentationPtr Annotate(const QzMapCullObjectPtr& object) {
    auto presentation = std::make_shared<QzMapCullObjectPresentation>(object);
    cull.AddCullObjectPresentation(presentation);
    return presentation;
  }
  void Frames(int count = 20) {
    while (count-- > 0) cull.Update(frame);
  }
  bool Shown(const QzMapCullObjectPtr& object) const { return cull.FindVisible(object) != nullptr; }
  // Of the tile's icons, in order: "#" for a shown one.
  std::string Picture() const {
    std::string picture;
    for (const auto& icon : tile.icons) picture += Shown(icon) ? '#' : '.';
    return picture;
  }

  const QuadCoord coord{1, 2, 14};
  Tile tile;
  QzMapCullFrame frame;
  QzMapCullSystem cull{conf, cameras, vehicle, nullptr};
};

TEST_F(CullSystemTest, OfTwoThatOverlapTheRulesChoose) {
  const struct {
    float priority;  // of the second; the first has 1
    bool firstAlways, secondAlways;
    const char *firstGroup, *secondGroup;
    const char* picture;
  } cases[] = {{1, false, false, "a", "a", "#."},
               {2, false, false, "a", "b", ".#"},
               {2, true, false, "a", "b", "#."},
               {0, false, true, "a", "b", ".#"},
               {1, true, true, "a", "b", "##"},
               {1, false, false, "street_labels", "landmark", "##"},
               {1, false, false, "vehicle", "point_labels", "##"},
               {1, false, false, "vehicle", "landmark", "#."},
               {1, false, false, "", "landmark", "#."}};
  for (const auto& each : cases) {
    tile.icons.clear();
    Icon(400, 300, 1, each.firstGroup)->SetAlwaysShow(each.firstAlways);
    Frames();
    Icon(435, 300, each.priority, each.secondGroup)->SetAlwaysShow(each.secondAlways);
    Frames();
    EXPECT_EQ(Picture(), each.picture) << &each - cases;
  }
}

TEST_F(CullSystemTest, TwoThatAreShownMayComeCloserThanTheyCouldAppear) {
  for (const int x : {400, 450}) Icon(x, 300)->SetRoomFactor(2);  // itself 20 pixels wide
  const auto place = [&](int x) {
    tile.icons[1]->SetPositionDM5(DM5Position(GroundAt(x, 300)));
    Frames();
    return Picture();
  };
  EXPECT_EQ(place(450), "##");
  EXPECT_EQ(place(430), "##");
  EXPECT_NE(place(415), "##");
  EXPECT_NE(place(430), "##");
  EXPECT_EQ(place(450), "##");
}

TEST_F(CullSystemTest, ACrowdSettlesWithoutOverlapOrNeedlessGapAndStaysStill) {
  std::mt19937 random(1);
  std::vector<Point2f> places;
  for (int i = 0; i < 150; ++i) {
    const int x = 40 + random() % 720, y = 40 + random() % 520;
    Icon(x, y, random() % 4);
    places.emplace_back(x, y);
  }
  Frames(800);
  const std::string settled = Picture();
  for (size_t a = 0; a < places.size(); ++a) {
    float nearestRival = 1000;
    for (size_t b = 0; b < places.size(); ++b) {
      if (a == b || settled[b] != '#' ||
          tile.icons[b]->GetPriority() < tile.icons[a]->GetPriority())
        continue;
      const Vec2f way = places[a] - places[b];
      nearestRival = std::min(nearestRival, std::max(std::abs(way.x()), std::abs(way.y())));
    }
    EXPECT_TRUE(settled[a] == '#' ? nearestRival > 39 : nearestRival < 41) << a;
  }
  for (int i = 0; i < 100; ++i) {
    Frames(1);
    ASSERT_EQ(Picture(), settled);
  }
}

TEST_F(CullSystemTest, AdmitsAtItsRateAndThenCallsTheSceneComplete) {
  for (int i = 0; i < 4; ++i) Icon(100 + 100 * i, 300);
  frame.sceneOptimal = true;
  frame.seconds = 0.0625f;
  conf->SetParam("cull.adds_per_second", 0.5);
  Frames(100);
  EXPECT_EQ(Picture(), "....");
  conf->SetParam("cull.adds_per_second", 8.0);
  Frames(5);
  EXPECT_EQ(Picture(), "##..");
  EXPECT_FALSE(cull.SceneComplete());
  Frames(3);
  EXPECT_EQ(Picture(), "####");
  EXPECT_TRUE(cull.SceneComplete());
  EXPECT_FALSE(cull.TrafficComplete());
  frame.sceneOptimal = false;
  Frames(1);
  EXPECT_FALSE(cull.SceneComplete());
}

TEST_F(CullSystemTest, WhatIsOutOfViewRangeOrFavourStaysAway) {
  Icon(400, 300);
  Icon(900, 300);
  Icon(400, 100)->SetCullDistance(100);
  Icon(100, 100)->SetProjectionStyle(eProjectionStyle_3D);
  Icon(200, 100)->SetAnnotationLayer(3);
  Icon(300, 100, 1, "off");
  Named(Icon(500, 100), U"Caf\u00e9");
  const auto upsideDown = Icon(600, 100);
  upsideDown->SetUpVector({0, -1, 0});
  upsideDown->SetCullRange(180);
  frame.layerShown[3] = false;
  cull.DisableAnnotationByGroup("off");
  cull.SetRejectionStrings({"Caf\xc3\xa9"});
  Frames();
  EXPECT_EQ(Picture(), "#.......");

  frame.layerShown[3] = true;
  cull.EnableAnnotationByGroup("off");
  cull.SetRejectionStrings({});
  cull.DisableAnnotationByGroup("shields");
  Frames();
  EXPECT_EQ(Picture(), ".....#..");
  cull.EnableAnnotationByGroup("shields");
  Frames();
  EXPECT_EQ(Picture(), "#...###.");
}

TEST_F(CullSystemTest, ATextIsRepeatedOnlySoOftenInALayer) {
  conf->SetParam("cull.road_label_count", 2.0);
  for (int i = 0; i < 4; ++i) Named(Icon(100 + 100 * i, 300), U"Main");
  tile.icons[3]->SetAnnotationLayer(1);
  Frames();
  EXPECT_EQ(Picture(), "##.#");
  tile.icons[0]->SetEnabled(false);
  Frames();
  EXPECT_EQ(Picture(), ".###");
}

TEST_F(CullSystemTest, WhatATileReplacesOrTakesAlongMakesRoomAndIsLetGo) {
  const std::weak_ptr<QzMapCullObject> old = Named(Icon(400, 300), U"Jam");
  Frames();
  tile.icons.clear();
  const std::weak_ptr<QzMapCullObject> next = Named(Icon(400, 300), U"Jam");
  Frames(1);
  EXPECT_EQ(Picture(), "#");
  EXPECT_TRUE(old.expired());

  frame.textTiles = std::exchange(frame.sceneTiles, QzMapCullFrame::Tiles());
  Frames();
  EXPECT_EQ(Picture(), "#");
  frame.textTiles->clear();
  tile.icons.clear();
  Frames();
  EXPECT_TRUE(next.expired());
}

TEST_F(CullSystemTest, ANameStaysWhereItStandsWhenOthersTakeTheTilesPlace) {
  const auto name = Named(Icon(400, 300), U"Main"), waiting = Named(Icon(410, 300), U"Low");
  const auto incident = Icon(100, 100);
  Frames();
  EXPECT_EQ(Picture(), "#.#");
  Tile finer;
  const QuadCoord place(2 * coord.x, 2 * coord.y, coord.level + 1);
  const auto successor = Named(Square(500, 300), U"Main");
  successor->SetTileSpecific(place);
  finer.labels = {successor};
  frame.textTiles = std::exchange(frame.sceneTiles, QzMapCullFrame::Tiles{{place, &finer}});
  Frames();
  EXPECT_EQ(Picture(), "#..");
  EXPECT_TRUE(cull.ShowsNamesOf(coord));
  EXPECT_FALSE(Shown(successor));
  name->SetEnabled(false);
  Frames();
  EXPECT_EQ(Picture(), "...") << "what did not show before stays away";
  EXPECT_FALSE(cull.ShowsNamesOf(coord));
  EXPECT_TRUE(Shown(successor));
}

TEST_F(CullSystemTest, AnIconThatAFinerTileHasTooIsTakenOnce) {
  const auto family = std::make_shared<QzMapGroupIconParams>(conf, "traffic_annotation_group");
  const double side = double(MaxGlobalCoordinate()) / (1 << 16);
  const QuadCoord coarse(0, 0, 0),
      fine(uint32_t(Centre().x() / side), uint32_t(Centre().y() / side), 16);
  Tile finer;
  for (const auto& [owner, place] : {std::pair(&tile, coarse), {&finer, fine}}) {
    const auto icon = owner->icons.emplace_back(Square(400, 300));
    icon->SetTileSpecific(place);
    icon->SetSuperGroupParams(family);
  }
  frame.sceneTiles = {{coarse, &tile}, {fine, &finer}};
  Frames();
  EXPECT_EQ(Picture(), ".");
  EXPECT_TRUE(Shown(finer.icons[0]));
  EXPECT_TRUE(cull.GetAndClearGroupIconsBuildData().empty());
}

TEST_F(CullSystemTest, NamesKeepClearOfATurnArrow) {
  Named(Icon(400, 300), U"Main");
  Icon(100, 300);
  Frames();
  EXPECT_EQ(Picture(), "##");
  const QzMapCullObject::Rect everywhere(Point3f(-1, -1, 0), Point3f(1, 1, 0));
  frame.keptClear.emplace_back(OrientedBoundingRect2<float>(everywhere));
  Frames();
  EXPECT_EQ(Picture(), ".#");
  frame.keptClear.clear();
  Frames();
  EXPECT_EQ(Picture(), "##");
}

TEST_F(CullSystemTest, FlatLabelsLastOnlyNearTheZoomTheyWereBuiltFor) {
  const auto label = Square(400, 300);
  tile.flat = {label};
  for (const auto& [textZoom, shown] :
       {std::pair{Tile::noTextZoom, false}, {5, true}, {5.2, false}, {1, true}}) {
    tile.textZoom = textZoom;
    Frames();
    EXPECT_EQ(Shown(label), shown) << textZoom;
  }
  frame.textTiles = std::exchange(frame.sceneTiles, QzMapCullFrame::Tiles());
  tile.expired = std::exchange(tile.flat, {});
  Frames(1);
  EXPECT_FALSE(Shown(label));
}

TEST_F(CullSystemTest, ALabelFadesInAndDownToItsAlphaOverTheVehicle) {
  const auto label = Square(400, 300, 1, "street_labels");
  label->SetTransitionDuration(0.5f);
  label->SetTransitionType(eAnnotationTransition_Fading);
  label->SetAlpha(0.3f);
  const auto shown = Annotate(label);
  Frames(3);
  EXPECT_FLOAT_EQ(shown->Transparency(), 0.2f);
  Frames();
  EXPECT_EQ(shown->Transparency(), 1);

  const auto marker = std::make_shared<QzMapVehicleCullObject>(vehicle, 0, "vehicle");
  marker->AddRect({Point3f(-5, -5, 0), Point3f(5, 5, 0)});
  marker->SetAnnotationLayer(eAnnotationLayer_Vehicle);
  Annotate(marker);
  Frames();
  EXPECT_EQ(shown->Transparency(), 0.3f);
  vehicle->position = DM5Position(GroundAt(2000, 300));
  Frames();
  EXPECT_EQ(shown->Transparency(), 1);
  EXPECT_TRUE(Shown(marker));

  label->SetPositionDM5(DM5Position(GroundAt(2000, 300)));
  Frames(3);
  EXPECT_FALSE(Shown(label)) << "out of view it is gone at once";
}

TEST_F(CullSystemTest, ANameThatGaveWayComesBackOnlyToAMapThatStandsOrThatTheUserMoves) {
  const auto marker = std::make_shared<QzMapVehicleCullObject>(vehicle, 0, "vehicle");
  marker->AddRect({Point3f(-5, -5, 0), Point3f(5, 5, 0)});
  marker->SetAnnotationLayer(eAnnotationLayer_Vehicle);
  marker->SetAlwaysShow(true);
  Annotate(marker);
  const auto move = [&](int pixelsAFrame, int frames = 20) {
    while (frames-- > 0) {
      vehicle->position = DM5Position(GroundAt(400 + pixelsAFrame, 300));
      cameras->SetPosition(vehicle->position);
      cameras->Update(frame.seconds, vehicle);
      Frames(1);
    }
  };
  const QzMapCullObject::Rect everywhere(Point3f(-1, -1, 0), Point3f(1, 1, 0));
  const struct {
    eInteractionMode mode;
    float zoomBy;
    int pixelsAFrame, frames;
    bool comesBack;
  } cases[] = {{eInteractionMode_FollowVehicle, 0, 4, 20, false},
               {eInteractionMode_FollowVehicle, 0, 0, 20, false},  // until the next fix
               {eInteractionMode_FollowVehicle, 0, 0, 60, true},
               {eInteractionMode_FollowVehicle, -0.5f, 4, 20, true},
               {eInteractionMode_PanAndZoom, 0, 4, 20, true}};
  for (const bool isForArrow : {false, true}) {
    for (const auto& each : cases) {
      SCOPED_TRACE(testing::Message() << isForArrow << ' ' << &each - cases);
      cameras->SetInteractionMode(eInteractionMode_FollowVehicle);
      Settle();
      tile.icons.clear();
      for (int i = 0; i < 2; ++i)  // as two tiles may have it
        Named(Icon(isForArrow ? 700 : 460, 300), U"Main");
      move(1, 3);
      EXPECT_NE(Picture(), "..");
      if (isForArrow) frame.keptClear.emplace_back(OrientedBoundingRect2<float>(everywhere));
      move(4);
      frame.keptClear.clear();
      move(4, 10);
      EXPECT_EQ(Picture(), "..");

      cameras->SetInteractionMode(each.mode);
      cameras->ZoomBy(each.zoomBy);
      Settle();
      move(each.pixelsAFrame, each.frames);
      EXPECT_EQ(Picture() != "..", each.comesBack);
    }
  }
}

TEST_F(CullSystemTest, AResetKeepsTheAnnotationsAndTheConesGroups) {
  conf->SetParam("view.danger_cone.enabled", true);
  const auto pin = Square(100, 100);
  Annotate(pin);
  Icon(420, 100, 1, "traffic_annotation");
  Icon(600, 300, 1, "traffic_annotation");
  Icon(400, 500);
  for (const auto& [heading, picture] : {std::pair{355, "#.#"}, {90, ".##"}}) {
    vehicle->heading = heading;
    Frames();
    EXPECT_EQ(Picture(), picture);
    EXPECT_TRUE(Shown(pin));
    cull.Reset();
    EXPECT_TRUE(Shown(pin)) << "the vehicle would vanish with each change of colours";
  }
  EXPECT_TRUE(cull.RemoveCullObject(pin));
  Frames();
  EXPECT_FALSE(Shown(pin));
}

TEST_F(CullSystemTest, ShownObjectsStandOnTheTerrain) {
  const auto icon = Icon(400, 300);
  frame.elevationOf = [](const QzMapCullObject&) { return 48.0; };
  Frames();
  EXPECT_NEAR(cull.FindVisible(icon)->EyeDistance(), 2000, 0.5);
  frame.elevationOf = nullptr;
  Frames(1);
  EXPECT_EQ(icon->GetPositionDM5().z(), 0);
}

TEST_F(CullSystemTest, ATapFindsTheNearestFirst) {
  Icon(400, 100)->SetPickable(std::make_shared<QzMapPickable>(1));
  Icon(460, 100)->SetPickable(std::make_shared<QzMapPickable>(2));
  Icon(400, 500);
  Frames();
  const auto hits = cull.GetNearest(445, 100, 30);
  ASSERT_EQ(hits.size(), 2u);
  EXPECT_EQ(hits[0].pickable->Id(), 2);
  EXPECT_EQ(hits[0].distance, 0);
  EXPECT_NEAR(hits[1].distance, 25, 0.5);
}

TEST_F(CullSystemTest, IconsOfAFamilyGatherUnderOneThatLastsAsLongAsThey) {
  const auto family = std::make_shared<QzMapGroupIconParams>(conf, "traffic_annotation_group");
  for (int i = 0; i < 3; ++i) {
    Icon(400 + 5 * i, 300)->SetSuperGroupParams(family);
    tile.icons.back()->SetPickable(std::make_shared<QzMapPickable>(i));
  }
  QzMapCullObjects groups;
  const auto buildAndRun = [&] {
    for (const QzMapGroupIcon& icon : cull.GetAndClearGroupIconsBuildData()) {
      const auto& group = groups.emplace_back(Square(405, 300, 21));
      group->SetIsGroupOf(icon.params);
      group->SetPickable(icon.pickable);
      for (const auto& member : icon.members) group->AddMember(member);
      cull.AddGroupIconRenderData(nullptr, {std::make_shared<QzMapCullObjectPresentation>(group)});
    }
    Frames(1);
  };
  for (int i = 0; i < 20; ++i) buildAndRun();
  groups.clear();
  for (int i = 0; i < 50; ++i) {
    buildAndRun();
    ASSERT_EQ(Picture(), "...");
    ASSERT_EQ(cull.GetGroupIconRenderData().size(), 1u);
  }
  EXPECT_TRUE(groups.empty());

  const auto hits = cull.GetNearest(405, 300, 0);
  ASSERT_EQ(hits.size(), 1u);
  std::multiset<int64_t> ids;
  for (const auto& member :
       dynamic_cast<const QzMapPickableGroupIcon&>(*hits[0].pickable).GetMembers())
    ids.insert(member->Id());
  EXPECT_THAT(ids, ElementsAre(0, 1, 2));

  // The next zoom's tile brings two of them anew, while the cache keeps the old one.
  const QzMapCullObjects old = std::exchange(tile.icons, {});
  Icon(400, 300)->SetSuperGroupParams(family);
  buildAndRun();
  EXPECT_TRUE(cull.GetGroupIconRenderData().empty());
  for (int i = 0; i < 20; ++i) buildAndRun();
  EXPECT_EQ(Picture(), "#") << "a lone one stands for itself";

  // Their next group icon would touch the other two, and has to give way to the last.
  Icon(400, 300)->SetSuperGroupParams(family);
  Icon(442, 280)->SetSuperGroupParams(family);
  Icon(442, 321, 30);
  for (int i = 0; i < 20; ++i) buildAndRun();
  for (int i = 0; i < 50; ++i) {
    buildAndRun();
    ASSERT_EQ(Picture().substr(2), "##");
  }

  // Two of one batch have both gathered the icon in the middle.
  tile.icons.clear();
  for (int i = 0; i < 3; ++i) Icon(100 + 30 * i, 100)->SetSuperGroupParams(family);
  Frames();
  std::vector<QzMapPresentationPtr> batch;
  for (int i = 0; i < 2; ++i) {
    const auto group = Square(115 + 30 * i, 100, 21);
    group->SetIsGroupOf(family);
    for (int k = i; k < i + 2; ++k) group->AddMember(tile.icons[k]);
    batch.push_back(std::make_shared<QzMapCullObjectPresentation>(group));
  }
  cull.AddGroupIconRenderData(nullptr, batch);
  EXPECT_EQ(batch[0]->CullObjectModel()->Members().size(), 2u);
  EXPECT_EQ(batch[1]->CullObjectModel()->Members().size(), 1u);
}

TEST_F(CullSystemTest, ALabelNearTheEndOfItsRangeKeepsItsLastAnswer) {
  const auto label = Square(400, 300);
  label->SetCullRange(90);
  QzMapCullObjectPresentation presentation(label, Camera());
  for (const auto& [degrees, outside] :
       {std::pair{46.f, false}, {48, true}, {44, true}, {42, false}}) {
    const float angle = degrees * float(M_PI) / 180;
    EXPECT_EQ(presentation.OutsideValidCullRange(Vec2f(std::sin(angle), std::cos(angle))), outside);
  }
}

TEST_F(CullSystemTest, AnObjectGrowsOrDropsIntoView) {
  const auto icon = Square(400, 300);
  icon->SetTransitionDuration(1);
  const auto cornerAfter = [&](QzMapCullObjectPresentation& presentation, float seconds) {
    presentation.UpdateTransition(Camera(), seconds);
    return OnScreen(presentation.ViewMatrix(), {20, 0, 0});
  };
  QzMapCullObjectPresentation grows(icon, Camera()), drops(icon, Camera());
  grows.SetCulled(false);
  EXPECT_TRUE(closeTo(cornerAfter(grows, 0.5f), 410, 300));
  EXPECT_TRUE(closeTo(cornerAfter(grows, 0.5f), 420, 300));

  icon->SetTransitionType(eAnnotationTransition_Dropping);
  drops.SetCulled(false);
  EXPECT_TRUE(closeTo(cornerAfter(drops, 0.875f), 420, 300 - 2048 / 8));
  EXPECT_TRUE(closeTo(cornerAfter(drops, 0.5f), 420, 300));
  drops.SetCulled(true);
  EXPECT_TRUE(closeTo(cornerAfter(drops, 0.5f), 420, 300));
}

TEST_F(CullSystemTest, ABoxThatReachesTheNearPlaneIsNotShown) {
  for (const float height : {100.f, 1700.f}) {
    tile.icons.push_back(std::make_shared<QzMapModelAnnotationCullObject>(Centre(), 1, "landmark"));
    tile.icons.back()->AddBox({Point3f(-50, -50, 0), Point3f(50, 50, height)});
  }
  Frames();
  EXPECT_EQ(Picture(), "#.");
  conf->SetParam("view.defaults.cull_by_near", false);
  Frames();
  EXPECT_EQ(Picture(), "##");
}

}  // namespace
