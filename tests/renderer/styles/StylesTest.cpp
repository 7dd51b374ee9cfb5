/*
 * Checks how style parameters are read from the JSON settings: where a value is looked up, how
 * tables over zoom levels are read, and what stands in for missing or odd values. Most tests build
 * a parameter object from settings, a style name and a level, and ask its getters. The later ones
 * go through the factory, which keeps what it has built until it is reset, and also check the
 * built-in settings for consistency.
 */
#include <gmock/gmock.h>

#include <thread>

#include "renderer/config/QzMapConf.h"
#include "renderer/styles/QzMapGroupIconParams.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"

namespace {

QzMapConfPtr settings(const std::string& json) { return std::make_shared<QzMapConf>(json.c_str()); }

TEST(Styles, AValueComesFromTheStyleThenFromItsDefault) {
  // All are read at level 2. A list too short for the level, or a value of the wrong type, counts
  // as missing and gives way to the default, which may be a list itself. Fractions are cut towards
  // zero, and numbers too large stop at the limit of the type.
  const std::pair<const char*, int> cases[] = {
      {R"("b.c.icon_x": 1, "b.c.icon_x.2": 2, "b.default.icon_x": 3)", 1},
      {R"("b.c.icon_x": [0, 1, 2], "b.default.icon_x": 3)", 2},
      {R"("b.c.icon_x": [1, 1], "b.default.icon_x": 3)", 3},
      {R"("b.c.icon_x": "1", "b.default.icon_x": [0, 0, 4])", 4},
      {R"("default.icon_x": 5)", 0},
      {R"("b.c.icon_x": -2.9)", -2},
      {R"("b.c.icon_x": 1e99)", INT32_MAX}};
  for (const auto& [members, expected] : cases)
    EXPECT_EQ(
        QzMapAnnotationParams(settings("{" + std::string(members) + "}"), "b.c", 2).GetIconX(),
        expected)
        << members;
  // The default sits beside the style, under the same parent: b.default for b.c, and plain default
  // only for a name without a dot. That is why the same setting gave 0 above.
  EXPECT_EQ(QzMapAnnotationParams(settings(R"({"default.icon_x": 5})"), "plain", 0).GetIconX(), 5);
}

TEST(Styles, ATableIsReadPastItsEndAtTheStylesOwnLevel) {
  // In traffic_width entry 1 is missing, so the table ends after entry 0, whatever its count says.
  const auto conf = settings(R"({"e": {
      "a": {"width1": [1, 2, 3, 4], "color1": ["red", "", "blue"], "color2": "red",
            "traffic_width": {"count": 1e18, "0": 7, "2": 9}, "traffic_shift": []},
      "b": {"outlined": [false, true], "color2": "red", "on_length_factor": 3},
      "default": {"traffic_shift": 6}}})");
  const QzMapEdgeParams a(conf, "e.a", 1);
  EXPECT_EQ(a.Width1(2), 3);
  // Past the end, the value at the style's own level is used: level 1 holds 2. If that level is
  // past the end as well, the last entry serves, as with 4 below.
  EXPECT_EQ(a.Width1(9), 2);
  EXPECT_EQ(QzMapEdgeParams(conf, "e.a", 7).Width1(), 4);
  // An empty colour does not count as one, and the lookup ends at blue.
  EXPECT_EQ(a.Color1(1), QzMapColor("blue"));
  EXPECT_EQ(a.TrafficWidth(2), 7);
  // An empty list is the same as no value, so the default applies.
  EXPECT_EQ(a.TrafficShift(), 6);
  // The same red is taken for b but not for a, which sets no outline. For b it is enough that some
  // level is outlined, although level 0 is not.
  EXPECT_EQ(a.Color2(), QzMapColor::Black());

  const QzMapEdgeParams b(conf, "e.b", 0);
  EXPECT_EQ(b.Color2(), QzMapColor("red"));
  EXPECT_EQ(b.OnLengthFactor(), 0);
}

TEST(Styles, AnAnnotationReadsItsWords) {
  const auto conf = settings(R"({
      "known": {"font_italic": true, "text_alignment": "right", "show_in_map": "3d",
                "animation_type": "dive", "text_color": "red", "texcoord_right": 0.5},
      "odd": {"text_alignment": "Left", "show_in_map": "3D", "animation_type": "x",
              "text_color": ""}})");
  QzMapAnnotationParams known(conf, "known", 0);
  EXPECT_EQ(known.GetFontFaceStyle(), 2u);
  EXPECT_EQ(known.GetTextAlignment(), QzMapTextLayout::Right);
  EXPECT_EQ(known.ShowInMapProjection(), eProjectionStyle_3D);
  EXPECT_EQ(known.GetAnimationType(), eAnnotationTransition_Dropping);
  EXPECT_TRUE(known.TextureAtlased());
  // Words are case-sensitive, so "Left" and "3D" are unknown and give the same results as having
  // no settings at all.
  for (const QzMapAnnotationParams& plain :
       {QzMapAnnotationParams(conf, "odd", 0), QzMapAnnotationParams(nullptr, "odd", 0)}) {
    EXPECT_EQ(plain.GetTextAlignment(), QzMapTextLayout::Center);
    EXPECT_EQ(plain.ShowInMapProjection(), eProjectionStyle_Both);
    EXPECT_EQ(plain.GetAnimationType(), eAnnotationTransition_Resizing);
    EXPECT_EQ(plain.GetTextColor(), QzMapColor::Black());
    EXPECT_EQ(plain.GetCullImmunityGroupName(), "sprite_annotation");
  }
  // 126 is the highest layer kept. Anything outside the range becomes -1 and is not cut to the
  // nearest limit.
  for (const auto& [layer, kept] : {std::pair{126, 126}, {127, -1}, {-2, -1}}) {
    known.SetAnnotationLayer(layer);
    EXPECT_EQ(known.GetAnnotationLayer(), kept);
  }
}

TEST(Styles, AFamilyHasOneGroupIconThatFollowsTheSettings) {
  const auto conf = QzMapConf::DefaultView();
  conf->ExtendFromJSON(R"({"traffic_annotation.default.super_group": "traffic_annotation_group",
                          "a.super_group": "edge.default", "b.super_group": "landmark.default"})");
  const auto group =
      QzMapAnnotationParams(conf, "traffic_annotation.speed trap", 0).SuperGroupPtr();
  ASSERT_TRUE(group);
  // Two styles of one family, even at different levels, share a single object and not just equal
  // values.
  EXPECT_EQ(group,
            QzMapAnnotationParams(conf, "traffic_annotation.police_major", 3).SuperGroupPtr());
  EXPECT_TRUE(group->isValid());
  conf->ExtendFromJSON(
      R"({"traffic_annotation_group": {"font_size": 9, "text_alignment": "Center"}})");
  // The group fetched earlier shows the new size without being asked for again. The capital in
  // "Center" makes it invalid, so one unknown word is enough for that.
  EXPECT_EQ(*group->fontSize, 9);
  EXPECT_FALSE(group->isValid());
  // A super_group that names an edge or landmark style yields no group icon.
  EXPECT_FALSE(QzMapAnnotationParams(conf, "a", 0).SuperGroupPtr());
  EXPECT_FALSE(QzMapAnnotationParams(conf, "b", 0).SuperGroupPtr());
}

TEST(Styles, ArrowWidthsAreTheStylesOwnAndBounded) {
  const auto conf = QzMapConf::DefaultView();
  EXPECT_EQ(QzMapArrowParams(conf, "route_arrows.default").OuterWidths().size(), 17u);
  conf->ExtendFromJSON(
      R"({"route_arrows.thin": {"outer_width": {"count": 1e30, "0": 2, "2": 4}}})");
  const QzMapArrowParams thin(conf, "route_arrows.thin");
  // Reading stops at the first gap, here at entry 1, so the huge count neither matters nor decides
  // how much is allocated.
  EXPECT_THAT(thin.OuterWidths(), testing::ElementsAre(2));
  // Widths are not filled in from the default style, unlike the length below, which thin does not
  // set either.
  EXPECT_THAT(thin.InnerWidths(), testing::IsEmpty());
  EXPECT_EQ(thin.LengthForward(), 4);
}

TEST(StyleFactory, GivesTheBuiltInLook) {
  const QzMapStyleParamsFactory styles(QzMapConf::DefaultView());
  EXPECT_EQ(styles.GetEdgeParams("edge.highway", 0).Width2(), 7.4);
  // The level picks the width: a built-in highway is 7.4 at level 0 and 4.4 at level 3.
  EXPECT_EQ(styles.GetEdgeParams("edge.highway", 3).Width2(), 4.4);
  EXPECT_EQ(styles.GetEdgeParams("edge.street", 0).Texture1(), "RoadTexture.png");
  EXPECT_EQ(styles.GetPolygonParams("polygon.water", 0).GetColor(), QzMapColor("#8fb2e0ff"));
  // An unknown name is no error; it gets a plain grey.
  EXPECT_EQ(styles.GetPolygonParams("nothing", 0).GetColor(), QzMapColor(124, 124, 124, 255));
  EXPECT_EQ(styles.GetFlatLabelParams("flat_labels.water", 0).GetPriority(), 15);
  EXPECT_TRUE(styles.GetFlatLabelParams("flat_labels.street_upright", 0).Upright());
  EXPECT_EQ(styles.GetBillboardLabelParams("billboard_labels.other", 0).GetIconBorderWidth(), 0.2);
  EXPECT_EQ(styles.GetAnnotationParams("traffic_annotation.road hazard_major", 0).GetIconName(),
            "traffic2.png");
  EXPECT_EQ(styles.GetLandmarkParams("landmark.tower").GetPriority(), 25);
}

// Between two levels the width is blended as if it grew, so one that shrinks on the ground jumps.
TEST(StyleFactory, NoBuiltInRoadShrinksOnTheGroundFromLevelToLevel) {
  const QzMapStyleParamsFactory styles(QzMapConf::DefaultView());
  for (const char* name : {"edge.smallstreet", "edge.street", "edge.ramp", "edge.highwayramp",
                           "edge.arterial", "edge.rail", "edge.waterline", "route.CLOSED_EDGE"}) {
    const QzMapEdgeParams style = styles.GetEdgeParams(name, 0);
    for (uint32_t zoom = 0; zoom < 16; ++zoom) {
      // One level up, the same number covers twice the ground, so a width may at most halve: after
      // 7.4 the next has to be 3.7 or more.
      EXPECT_GE(style.Width1(zoom + 1) * 2, style.Width1(zoom)) << name;
      EXPECT_GE(style.Width2(zoom + 1) * 2, style.Width2(zoom)) << name;
      // The second width is the wider one exactly where the style is outlined; a mismatch either
      // way fails.
      EXPECT_EQ(style.Width2(zoom) > style.Width1(zoom), style.Outlined(zoom)) << name;
    }
  }
}

TEST(StyleFactory, AResetBringsChangesToAllButTheTrafficAndSparesCopies) {
  const auto conf = settings(R"({"s": {"color1": "red"}})");
  QzMapStyleParamsFactory styles(conf);
  const QzMapEdgeParams before = styles.GetEdgeParams("s", 0);
  // Asked for once so that the factory already holds it when the colour changes.
  styles.GetTrafficParams("s");
  conf->ExtendFromJSON(R"({"s": {"color1": "blue"}})");
  // The factory still answers with what it built before the change.
  EXPECT_EQ(styles.GetEdgeParams("s", 0).Color1(), QzMapColor("red"));
  {
    // One thread builds styles while the other resets the factory, so a returned style must stay
    // usable after a reset. The thread is joined at the end of the block, and the checks below run
    // alone.
    const std::jthread builder([&] {
      for (int i = 0; i < 200; ++i) styles.GetEdgeParams("s", i).Color1();
    });
    for (int i = 0; i < 200; ++i) styles.ResetFactory();
  }
  EXPECT_EQ(styles.GetEdgeParams("s", 0).Color1(), QzMapColor("blue"));
  // The reset leaves traffic styles as they were first built, and a copy taken earlier keeps its
  // colour too.
  EXPECT_EQ(styles.GetTrafficParams("s").Color(), QzMapColor("red"));
  EXPECT_EQ(before.Color1(), QzMapColor("red"));
}

}  // namespace
