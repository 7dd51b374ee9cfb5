#include <gtest/gtest.h>

#include "mapdb/codecs/FeatureId.h"
#include "support/Bytes.h"

namespace Qz::MapDb {
namespace {

TEST(FeatureId, IsSixLittleEndianBytes) {
  const std::string stored = support::bytes("03 00 15 04 00 00 01");
  const auto* const data = reinterpret_cast<const uint8_t*>(stored.data());
  EXPECT_EQ(FeatureId::Load(data), (FeatureId{3, 1045}));
  const DirectedEdgeId edge = DirectedEdgeId::Load(data);
  EXPECT_EQ(edge, (DirectedEdgeId{{3, 1045}, 1}));
  EXPECT_NE(edge, (DirectedEdgeId{{3, 1045}, 0}));
  uint8_t written[DirectedEdgeId::storedSize];
  edge.Store(written);
  EXPECT_EQ(std::string(written, written + sizeof written), stored);
}

TEST(DirectedEdgeId, IsOrderedByDirectionFirst) {
  const DirectedEdgeId rising[] = {{{1, 9}, 0}, {{2, 3}, 0}, {{2, 4}, 0}, {{0, 0}, 1}};
  for (size_t i = 1; i < std::size(rising); ++i)
    EXPECT_TRUE(rising[i - 1] < rising[i] && !(rising[i] < rising[i - 1])) << i;
}

TEST(FeatType, HoldsFourteenCharacters) {
  EXPECT_STREQ(FeatType("ABCDEFGHIJKLMNOPQ").c_str(), "ABCDEFGHIJKLMN");
  EXPECT_TRUE(FeatType("RF") == "RF");
  EXPECT_TRUE(FeatType(nullptr) == FeatType());
  EXPECT_FALSE(FeatType() == static_cast<const char*>(nullptr));
  const std::string unended(15, 'x');
  EXPECT_STREQ(FeatType::Load(reinterpret_cast<const uint8_t*>(unended.data())).c_str(),
               "xxxxxxxxxxxxxx");
}

}  // namespace
}  // namespace Qz::MapDb
