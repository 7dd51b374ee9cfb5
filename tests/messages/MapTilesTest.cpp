#include <gtest/gtest.h>

#include "messages/MapTiles.h"

namespace {

using namespace Qz::Events::Internal;

TEST(MapTiles, AKeyJoinsIdAndZoom) {
  const std::int64_t id = (std::int64_t{0xffffff} << 24) | 5;
  const std::int64_t key = tileKey(id, 255);
  EXPECT_EQ(key, 0xffffff000005ff);
  EXPECT_EQ(tileIdOfKey(key), id);
  EXPECT_EQ(zoomOfKey(key), 255);
}

}  // namespace
