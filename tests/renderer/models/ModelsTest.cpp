/*
 * Checks how a model is read from a binary message, whole, cut short or with one bit flipped, and
 * how the landmark manager holds its sets. The model tests go through verticesOf, which parses
 * without a texture loader and moves the vertices out. The manager test shows that sets are held
 * weakly.
 */
#include <gtest/gtest.h>

#include "renderer/models/QzMapLandmarkManager.h"
#include "renderer/models/QzMapModel.h"

using namespace std::string_literals;

namespace {

std::vector<Qz::math::VertexTP3> verticesOf(const std::string& message) {
  const QzMapResource bytes = QzMapResource::CopyOf(message);
  QzMapModel model;
  model.AddBinaryData(nullptr, bytes.data, bytes.size);
  EXPECT_FALSE(model.GetTexture());
  std::vector<Qz::math::VertexTP3> vertices;
  model.MoveToBuffer(vertices);
  return vertices;
}

// The fields X = 1, Y = 2, Z = -1; then S = 0.5, T = 1.
const std::string position = "\x0d\0\0\x80\x3f\x15\0\0\0\x40\x1d\0\0\x80\xbf"s;
// A tag byte, the field number times 8 plus 5, precedes each little-endian float: 0x25 is field 4.
// The s suffix keeps the zero bytes, at which a plain literal would end.
const std::string texCoord = "\x25\0\0\0\x3f\x2d\0\0\x80\x3f"s;
// An id, two vertices, and an image that is none.
const std::string message =
    "\x08\x07\x5a\x19" + position + texCoord + "\x5a\x0f" + position + "\x52\x03xyz";

TEST(Model, IsReadFromItsMessageEvenWithoutAUsableImage) {
  const auto vertices = verticesOf(message);
  ASSERT_EQ(vertices.size(), 2u);
  EXPECT_EQ(vertices[0].coord, (std::array<float, 3>{1, 2, -1}));
  // Texture coordinates are scaled by 32767 and cut, so 0.5 gives 16383; missing ones become 0.
  EXPECT_EQ(vertices[0].tex_coord, (std::array<short, 2>{16383, 32767}));
  EXPECT_EQ(vertices[1].tex_coord, (std::array<short, 2>{0, 0}));
}

TEST(Model, KeepsWhatCanBeReadOfADamagedMessage) {
  for (size_t i = 0; i < message.size(); ++i) {
    // The first vertex is complete after 29 bytes: 2 of id, 2 of tag and length, 25 of content.
    EXPECT_GE(verticesOf(message.substr(0, i)).size(), i >= 29 ? 1u : 0u);
    for (int bit = 0; bit < 8; ++bit) {
      std::string damaged = message;
      damaged[i] = char(damaged[i] ^ 1 << bit);
      EXPECT_LE(verticesOf(damaged).size(), 4u);
    }
  }
}

TEST(LandmarkManager, SharesASetWhileItLivesAndThenItsSuccessor) {
  const auto makeSet = [] {
    const auto owner = std::make_shared<int>();
    // Shares the count of the int, so the set has a lifetime but is never dereferenced.
    return std::shared_ptr<QzMapLandmarks>(owner, reinterpret_cast<QzMapLandmarks*>(owner.get()));
  };
  QzMapLandmarkManager manager;
  auto first = makeSet();
  const auto second = makeSet();
  manager.AddLandmarks(7, first);
  manager.AddLandmarks(7, second);
  // These sets die at once, so asking for 8 finds nothing, while 7 stays with its first, still
  // living set.
  for (int id = 8; id < 600; ++id) manager.AddLandmarks(id, makeSet());
  EXPECT_EQ(manager.GetLandmarks(7), first);
  EXPECT_FALSE(manager.GetLandmarks(8));
  first.reset();
  manager.AddLandmarks(7, second);
  EXPECT_EQ(manager.GetLandmarks(7), second);
}

}  // namespace
