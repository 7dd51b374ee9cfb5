/*
 * Checks the bytes that vertices and pixels consist of. The vertex types are held to fixed strides
 * and offsets, since a buffer of them is read by position and not by name; images are halved with
 * mip and cut with sub.
 */
#include <gmock/gmock.h>

#include "geometry/Array2.h"
#include "geometry/Vertex.h"

namespace Qz::math {
namespace {

using testing::ElementsAre;

// Compares the declared offset with the one measured on an object, so neither can drift from the
// other. Type() gives -1 for several of the layouts.
template <class V>
void expectLayout(size_t stride, uint32_t coordOffset, int kind) {
  const V vertex;
  EXPECT_EQ(sizeof(V), stride);
  EXPECT_EQ(V::coord_offset, coordOffset);
  EXPECT_EQ(reinterpret_cast<const char*>(&vertex.coord) - reinterpret_cast<const char*>(&vertex),
            coordOffset);
  EXPECT_EQ(V::Type(), kind);
}

TEST(Vertex, IsPackedAsTheGpuReadsIt) {
  expectLayout<VertexP2>(8, 0, 1);
  expectLayout<VertexP3>(12, 0, 2);
  // Two shorts of texture coordinates take 4 bytes and three floats 12: offset 4, stride 16.
  expectLayout<VertexTP3>(16, 4, 4);
  expectLayout<VertexTNP3>(24, 12, -1);
  expectLayout<VertexCP2>(12, 4, 5);
  expectLayout<VertexCTP3>(20, 8, 8);
  expectLayout<VertexTP2O>(20, 4, 12);
  expectLayout<VertexFloatTP2O>(24, 8, -1);
  expectLayout<VertexTP2OS>(28, 4, -1);
  expectLayout<Vertex<4, TexCoord<2, short>, 0, 3, true, false>>(28, 8, 17);
  expectLayout<Vertex<0, TexCoord<2, short>, 0, 3, true, true>>(32, 4, 18);
}

TEST(Vertex, TruncatesTextureCoordinatesAndKeepsTheLowestColourByteFirst) {
  std::vector<VertexCTP3> vertices;
  // 0.99999 * 32767 = 32766.67 is cut to 32766. Below, 7 is first limited to 1, and 0.5 gives
  // 16383.
  addVertex(vertices, Point3d(1, 2, 3), Point2d(0.99999, -1), 0x04030201u);
  addVertex(vertices, Point3f(), Point2f(7, 0.5));
  EXPECT_THAT(vertices[0].coord, ElementsAre(1, 2, 3));
  EXPECT_THAT(vertices[0].color, ElementsAre(1, 2, 3, 4));
  EXPECT_THAT(vertices[0].tex_coord, ElementsAre(32766, -32767));
  EXPECT_THAT(vertices[1].tex_coord, ElementsAre(32767, 16383));
}

TEST(Array2, IsReducedAndCut) {
  using Grey = ColorBytes<1>;
  const auto image = std::make_shared<Array2<Grey>>(3, 2);
  image->data = {{0}, {0}, {9}, {1}, {1}, {8}};
  // (0 + 0 + 1 + 1) / 4 = 0.5 rounds up to 1; the odd third column is dropped.
  EXPECT_THAT(mip(image)->data, ElementsAre(Grey{1}));
  // Rows -1 to 2 of column 2: those outside the image take the fill colour.
  const auto column = image->sub({200}, 2, -1, 1, 4);
  EXPECT_THAT(column->data, ElementsAre(Grey{200}, Grey{9}, Grey{8}, Grey{200}));
  // A width of 1 can't be halved, so pairs are averaged: 209 / 2 gives 105 and 208 / 2 gives 104.
  EXPECT_THAT(mip(column)->data, ElementsAre(Grey{105}, Grey{104}));
  EXPECT_THAT(image->sub({7}, -5, 0, 1, 1)->data, ElementsAre(Grey{7}));
}

}  // namespace
}  // namespace Qz::math
