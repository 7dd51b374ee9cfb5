/*
 * Builds triangle strips from short lines and compares them vertex by vertex, or by count and area
 * where the list would be long. The variants that keep position and offset apart go through
 * widened, so that they can be held against the plain variant's text. The area is signed, so a
 * triangle that faces down lowers the sum and shows up as a wrong total.
 */
#include <sstream>

#include "Near.h"
#include "geometry/Strips.h"
#include "support/LogLines.h"

namespace Qz::math {
namespace {

const Polyline straight{{0, 0, 0}, {10, 0, 0}}, leftTurn{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}};

// Each vertex as "x,y:u,v".
std::string text(const StripPtr<TexturedPoint>& strip) {
  std::ostringstream out;
  for (const auto& [p, uv] : *strip) {
    // Adding 0.0 turns a negative zero into a plain one, which would otherwise print as "-0".
    out << (out.tellp() > 0 ? " " : "") << p.x() + 0.0 << "," << p.y() + 0.0 << ":" << uv.x() << ","
        << uv.y();
  }
  return out.str();
}

template <class V>
StripPtr<TexturedPoint> widened(const StripPtr<V>& strip) {
  auto absolute = std::make_shared<std::deque<TexturedPoint>>();
  for (const V& v : *strip) absolute->emplace_back(v.position + v.offset, v.texCoord);
  return absolute;
}

// Of the triangles that face up, less those that face down.
double area(const StripPtr<TexturedPoint>& strip) {
  double sum = 0;
  for (size_t i = 2; i < strip->size(); ++i) {
    const Point3d &a = (*strip)[i - 2].first, &b = (*strip)[i - 1].first, &c = (*strip)[i].first;
    // Every second triangle of a strip runs the other way round, so its sign is flipped.
    sum += cross(noZ(b - a), noZ(c - a)) / (i % 2 ? -2 : 2);
  }
  return sum;
}

TEST(Strips, HaveSquareCapsAndMitredJoints) {
  const std::string expected =
      "-1,-1:0,1 -1,-1:0,1 -1,1:0,0 0,-1:0.5,1 0,1:0.5,0 11,-1:0.5,1 9,1:0.5,0 "
      "11,10:0.5,1 9,10:0.5,0 11,11:1,1 9,11:1,0 9,11:1,0";
  EXPECT_EQ(text(edgeToTriStrip(leftTurn, 1, 90)), expected);
  EXPECT_EQ(text(widened(edgeToTriStripWithVectorOffset(leftTurn, 1, 90))), expected);
  const auto shifted = edgeToTriStripWithVectorOffsetAndShift(leftTurn, 1, 90);
  EXPECT_EQ(text(widened(shifted)), expected);
  // These four vertices are on the left; their shift points to the right of the line, and at a cap
  // also outwards along it. At the joint it follows the second side.
  EXPECT_THAT((*shifted)[2].shift, isAt(-1, -1));
  EXPECT_THAT((*shifted)[4].shift, isAt(0, -1));
  EXPECT_THAT((*shifted)[6].shift, isAt(1, 0));
  EXPECT_THAT((*shifted)[11].shift, isAt(1, 1));
}

TEST(Strips, AreCutAtSharpTurnsAndAllFaceUp) {
  const auto cut = edgeToTriStrip(leftTurn, 1, 45);
  // A turn of 90 exceeds the limit of 45, so there are two strips of 10 vertices: four pairs, with
  // the first and last vertex doubled. Each is 10 + 2 caps long and 2 wide.
  EXPECT_EQ(cut->size(), 20u);
  EXPECT_DOUBLE_EQ(area(cut), 2 * 12 * 2);
}

TEST(Strips, RepeatATextureAcrossCuts) {
  const Polyline edge{{0, 0, 0}, {3, 0, 0}, {3, 4, 0}};
  // The texture repeats every 4 units, so 3 units along gives 0.75 and 7 gives 1.75.
  EXPECT_EQ(text(edgeToTriStripWithTexture(edge, 1, 100, 64, 32, 1)),
            "0,-1:0,0 0,-1:0,0 0,1:0,1 4,-1:0.75,0 2,1:0.75,1 4,4:1.75,0 2,4:1.75,1 2,4:1.75,1");
  // The first piece takes 6 vertices, so vertex 6 opens the second, where the texture must carry
  // on instead of starting again at 0.
  const auto cut = edgeToTriStripWithTextureAndVectorOffset(edge, 2, 45, 64, 32, 0.5);
  EXPECT_EQ((*cut)[6].texCoord.x(), 0.75);
  EXPECT_THAT((*cut)[6].offset, isAt(1, 0));

  support::LogLines log;
  EXPECT_TRUE(edgeToTriStripWithTexture(edge, 1, 45, 64, 0, 1)->empty());
  EXPECT_EQ(log.count("LogLevel_Warning(QzMapTriangulater): The texture width or height"), 1);
}

TEST(Strips, DashesLeaveGapsThatTheCompanionFills) {
  const auto dashes = edgeToDashed(straight, 1, 45, 2, 1);
  // Dashes of 1.5, 2, 2 and 1.5 with three gaps of 1 fill the 10 units. The outer two have a cap
  // and take 8 vertices, the inner two take 6.
  EXPECT_EQ(dashes->size(), 28u);
  EXPECT_THAT(text(dashes),
              testing::StartsWith("-1,-1:1,0 -1,-1:1,0 -1,1:0,0 0,-1:1,0.5 0,1:0,0.5 "
                                  "1.5,-1:1,0.5 1.5,1:0,0.5 1.5,1:0,0.5 2.5,-1:1,0.5"));
  EXPECT_DOUBLE_EQ(area(dashes), 2 * (12 - 3));
  EXPECT_EQ(text(widened(edgeToDashedWithVectorOffset(straight, 1, 45, 2, 1))), text(dashes));

  const auto companion = edgeToUnDashed(straight, 1, 0.5, 45, 2, 1);
  // The 10 vertices of an undashed strip, and 4 more for each of the three gaps.
  EXPECT_EQ(companion->size(), 22u);
  EXPECT_DOUBLE_EQ(area(companion), 12);
  EXPECT_EQ(text(widened(edgeToUnDashedWithVectorOffset(straight, 1, 0.5, 45, 2, 1))),
            text(companion));

  EXPECT_DOUBLE_EQ(area(edgeToDashed(straight, 1, 45, 2, 0)), 2 * 12) << "gaps of no length";
  EXPECT_EQ(edgeToDashed(straight, 1, 45, 1e-9, 1e-9)->size(), 10u) << "too fine: one dash";
  EXPECT_TRUE(edgeToDashed(straight, 1, 45, 0, 0)->empty());
  const Polyline back{{0, 0, 0}, {3, 0, 0}, {1, 0, 0}};  // turns where its gap ends
  EXPECT_EQ(edgeToUnDashed(back, 1, 1, 45, 3, 1)->size(), 10u + 2 * (2 + 2));
}

TEST(Strips, OddLinesGiveNumbers) {
  const Point3d a(0, 0, 0), b(5, 0, 0), above(5, 0, 3), c(5, 5, 0);
  EXPECT_EQ(text(edgeToTriStrip({a, a, b, b, b, c, c}, 1, 100)),
            text(edgeToTriStrip({a, b, c}, 1, 100)));
  EXPECT_EQ(edgeToTriStrip({a, a}, 1, 45)->size(), 10u);
  // These include lines too short to draw, a full turn back, and a side that goes straight up and
  // so has no direction in the plane.
  for (const Polyline& edge : {Polyline(), {a}, {a, a}, {a, a, b}, {a, b, a}, {a, b, above, c}}) {
    for (const auto& strip :
         {edgeToTriStrip(edge, 1, 180), edgeToTriStripWithTexture(edge, 1, 180, 1, 1, 1),
          edgeToDashed(edge, 1, 180, 0, 1), edgeToUnDashed(edge, 1, 1, 180, 1, 0)}) {
      EXPECT_EQ(strip->empty(), edge.size() < 2);
      // A NAN or an infinite value fails this comparison too.
      for (const auto& [p, uv] : *strip) ASSERT_LT(magnitude(toVec(p)) + uv.x(), 20) << text(strip);
    }
  }
}

}  // namespace
}  // namespace Qz::math
