/*
 * Checks the steps that set text along a line: placing glyphs on a path, closing gaps between
 * joined letters, judging whether the result bends too much, and breaking text into lines. The
 * glyphs are made here with fixed advances and no font, so anchors can be worked out by hand.
 * Reshaping works on the placements that PlaceGlyphs has returned.
 */
#include <gmock/gmock.h>

#include "geometry/Angle.h"
#include "renderer/builders/QzMapGlyphPlacement.h"

namespace {

using namespace Qz::math;

// Each glyph advances by 10 sideways and by 20 downwards.
QzMapGlyphStringPtr glyphsOf(std::u32string_view text) {
  const auto glyphs = std::make_shared<QzMapGlyphString>();
  for (const char32_t code : text) {
    glyphs->push_back(std::make_shared<QzMapGlyph>(code, "", 10, 0, 0, 8, 8, eFontStyle_Regular));
    const QzMapGlyphInfo info{code, code, "", 10, {}, 10, 20, {}, {}};
    glyphs->back()->SetData(std::make_shared<QzMapGlyphInfo>(info),
                            {nullptr, 4, 4, Qz::Graphics::eColorFormat_Alpha});
  }
  return glyphs;
}

void expectAnchors(const GlyphPlacements& placements, const std::vector<Point2d>& anchors) {
  // Stops here on a wrong number, as the loop would otherwise read past the placements.
  ASSERT_EQ(placements.size(), anchors.size());
  for (size_t i = 0; i < anchors.size(); ++i) {
    EXPECT_NEAR(magnitude(noZ(placements[i].anchor) - anchors[i]), 0, 1e-4) << "glyph " << i;
    EXPECT_NEAR(magnitude(placements[i].direction), 1, 1e-9) << "glyph " << i;
  }
}

TEST(GlyphPlacement, SetsGlyphsOnChordsFromTheMiddleOfThePath) {
  const Polyline straight{{0, 0, 0}, {100, 0, 0}};
  // The text is centred on the path: three glyphs of 10 on 100 start at (100 - 30) / 2 = 35, and
  // against the points at 65. Stacked glyphs take 20 each, so two start at 30. Text longer than
  // its path runs on straight past both ends: 40 on a path of 4 starts at -18. At a corner the
  // step is a straight chord, as from (50, 0) to (56, 8), where 6 and 8 give 10.
  const struct {
    const char* what;
    Polyline path;
    eSplineLabelDirection direction;
    std::vector<Point2d> anchors;
  } cases[] = {
      {"centred", straight, eSplineLabelRight, {{35, 0}, {45, 0}, {55, 0}}},
      {"against the points", straight, eSplineLabelLeft, {{65, 0}, {55, 0}, {45, 0}}},
      {"stacked", straight, eSplineLabelDown, {{30, 0}, {50, 0}}},
      {"one glyph", straight, eSplineLabelUp, {{60, 0}}},
      {"beyond both ends",
       {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}},
       eSplineLabelRight,
       {{-18, 0}, {-8, 0}, {2, 0}, {2, 10}}},
      {"across a corner, with repeated points",
       {{0, 0, 0}, {0, 0, 0}, {56, 0, 0}, {56, 0, 0}, {56, 44, 0}, {56, 44, 0}},
       eSplineLabelRight,
       {{30, 0}, {40, 0}, {50, 0}, {56, 8}, {56, 18}}},
  };
  for (const auto& [what, path, direction, anchors] : cases) {
    SCOPED_TRACE(what);
    const auto glyphs = glyphsOf(std::u32string(anchors.size(), 'a'));
    // A null glyph is skipped and takes no room, so the anchors stay the same.
    glyphs->push_front(nullptr);
    expectAnchors(PlaceGlyphs(glyphs, path, {10, 1, direction, 0}), anchors);
  }
  // A path without length has no direction to set a glyph in, so nothing is placed.
  const Polyline point{{1, 1, 0}, {1, 1, 0}};
  EXPECT_TRUE(PlaceGlyphs(glyphsOf(U"a"), point, {10, 1, eSplineLabelRight, 0}).empty());
}

TEST(GlyphPlacement, ClosesTheGapsOnlyWithinARunOfJoiningLetters) {
  // An isolated form, three joining ones, a Latin letter, and a joining one alone.
  const auto glyphs = glyphsOf(U"\uFE8F\uFE91\u0640\uFEFCa\uFE90");
  const GlyphSetting spaced{10, 2, eSplineLabelRight, 5};
  GlyphPlacements placements = PlaceGlyphs(glyphs, {{0, 0, 0}, {180, 0, 0}}, spaced);
  ReshapingForContextualGlyphs(placements, spaced);
  // Each glyph takes (10 + 5) * 2 = 30, which puts them at 0, 30, 60, 90, 120 and 150. The three
  // joining ones lose the spacing and stand 20 apart, still around their middle at 60: 40, 60, 80.
  // The last one has no joining neighbour and stays.
  expectAnchors(placements, {{0, 0}, {40, 0}, {60, 0}, {80, 0}, {120, 0}, {150, 0}});
}

TEST(GlyphPlacement, JudgesKinksBeforeWinding) {
  // A turn of more than 45 between neighbours is a kink, and then winding is not judged: -50 is
  // kinky and not windy. Winding is the spread of the headings, here -15 to 20, so 35 against a
  // limit of 30. From 170 to -170 counts as 20, across the half turn. No glyphs at all fail both.
  const struct {
    std::vector<double> headings;
    bool kinky, windy;
  } cases[] = {
      {{}, true, true},        {{170, -170, 175}, false, false}, {{0, 40}, false, true},
      {{0, -50}, true, false}, {{0, 20, 0, -15}, false, true},
  };
  for (const auto& [headings, kinky, windy] : cases) {
    GlyphPlacements placements;
    for (const double heading : headings)
      placements.push_back(
          {{}, {}, {std::cos(toRadians(heading)), std::sin(toRadians(heading)), 0}});
    const CurveVerdict verdict = TooKinkyOrWindy(placements, 45, 30);
    EXPECT_EQ(std::pair(verdict.tooKinky, verdict.tooWindy), std::pair(kinky, windy))
        << testing::PrintToString(headings);
  }
}

TEST(GlyphPlacement, BreaksLinesAtTheNearestSpaces) {
  // A text as long as the limit is already broken: 13 characters stay whole at 14, but 14 do not.
  // The break is at the space nearest to the middle, and of two equally near ones at the first. A
  // word without spaces stays whole however long it is, and two spaces in a row leave an empty
  // line.
  const struct {
    std::u32string_view text;
    size_t longest;
    std::vector<std::u32string_view> lines;
  } cases[] = {
      {U"Lake of Tears", 14, {U"Lake of Tears"}},
      {U"Lakes of Tears", 14, {U"Lakes of", U"Tears"}},
      {U"abcdef g hijkl", 14, {U"abcdef", U"g hijkl"}},
      {U"Donaudampfschifffahrt", 7, {U"Donaudampfschifffahrt"}},
      {U"A B", 1, {U"A", U"B"}},
      {U"ab  cde", 3, {U"ab", U"", U"cde"}},
  };
  for (const auto& [text, longest, lines] : cases) EXPECT_EQ(LineBreak(text, longest), lines);
}

}  // namespace
