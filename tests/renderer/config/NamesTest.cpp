#include <gtest/gtest.h>

#include <set>

#include "renderer/config/QzEnumToString.h"
#include "renderer/config/QzMapCRC.h"
#include "renderer/config/QzMapClock.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/config/QzRenderable.h"
#include "renderer/config/ViewShowConfig.h"

namespace {

TEST(Color, IsReadFromNamesAndDigits) {
  const std::pair<const char*, QzMapColor> cases[] = {{"RED", {255, 0, 0, 255}},
                                                      {"AliceBlue", {240, 248, 255, 255}},
                                                      {"yellowgreen", {154, 205, 50, 255}},
                                                      {"lightgrey", {211, 211, 211, 255}},
                                                      {"lightgray", {0, 0, 0, 255}},
                                                      {"#C03319ff", {192, 51, 25, 255}},
                                                      {"#00ff00", {0, 0, 255, 0}},
                                                      {"#", {0, 0, 0, 255}},
                                                      {"#123456789", {0, 0, 0, 255}}};
  for (const auto& [text, color] : cases) EXPECT_EQ(QzMapColor(text), color) << text;
}

TEST(CRC, StartsAtZeroAndCoversWholeCodePoints) {
  EXPECT_EQ(QzMapCRC("abc").Value(), 0xCA6598D0);
  EXPECT_TRUE(QzMapCRC::null(QzMapCRC("")));
  const QzMapCRC wide(U"\u00e91");
  EXPECT_EQ(wide.Text(), "1");
  EXPECT_EQ(wide, QzMapCRC(std::string_view("\xe9\0\0\0\x31\0\0\0", 8)));
}

TEST(Clock, StandsStillBetweenTheJumpsOfATest) {
  QzMapClock::advance({});
  const auto start = QzMapClock::now();
  QzMapClock::advance(std::chrono::seconds(5));
  EXPECT_EQ(QzMapClock::now() - start, std::chrono::seconds(5));
}

TEST(BuiltInSettings, HoldEveryParameterOfTheEngine) {
  const auto conf = QzMapConf::DefaultView();
  for (int i = 0; i <= 35; ++i)
    EXPECT_EQ(conf->SetParam(QzEnumToString::toJSONLocation(eParameterBool(i)), true), i < 35) << i;
  for (int i = 0; i <= 14; ++i)
    EXPECT_EQ(conf->SetParam(QzEnumToString::toJSONLocation(eParameterDouble(i)), 1.0),
              i < 14 && i != eParameterDouble_Declination3D)
        << i;
  EXPECT_EQ(*QzMapConf::DefaultEngine()->GetParam<double>("hardcodes.base_tile_size"), 256);
}

TEST(BuiltInSettings, DrawEveryKindOfContentOnce) {
  std::set<QzRenderable::eRenderable> kinds;
  for (const auto& name : QzMapConf::DefaultView()->GetArray<std::string>("view.render_order"))
    EXPECT_TRUE(kinds.insert(RenderHelper::ToRenderable(*name).value()).second);
  EXPECT_EQ(kinds.size(), 23u);
  EXPECT_EQ(RenderHelper::ToRenderable("terrain"), 20);
  EXPECT_FALSE(RenderHelper::ToRenderable("roads"));
}

TEST(EnumTexts, BeginAndEndWithTheirEnumerations) {
  EXPECT_STREQ(QzEnumToString::toString(eOrientation_Invalid), "Invalid");
  EXPECT_STREQ(QzEnumToString::toString(eOrientation(4)), "Invalid enum specified for Orientation");
  EXPECT_STREQ(QzEnumToString::toString(eRenderingMode_2DHeadingUp), "2DHeadingUp");
  EXPECT_STREQ(QzEnumToString::toString(eTileDataTypeEnd), "End tile data enumerations");
  EXPECT_STREQ(QzEnumToString::toString(eRasterEnable(-1)), "Error in toString(eRasterEnable)");
}

TEST(ViewShowConfig, ItsMaskFollowsTheSettings) {
  const auto conf = QzMapConf::DefaultView();
  const ViewShowConfig show(conf);
  EXPECT_EQ(ViewShowHelper::toMask(show), 0x1D75FEu);
  conf->SetParam("view.defaults.show_screen_annotations", false);
  EXPECT_EQ(ViewShowHelper::toMask(show), 0x1D75FEu);
  conf->SetParam("view.defaults.show_billboard_label_annotations", false);
  conf->SetParam("view.defaults.show_heightmap_as_raster", true);
  EXPECT_EQ(ViewShowHelper::toMask(show), 0x9D74FEu);
  EXPECT_TRUE(ShowTerrain(ViewShowHelper::toMask(show)));
  EXPECT_FALSE(show.ShowTerrain());
}

}  // namespace
