#include <gtest/gtest.h>

#include "maptiles/TileCache.h"
#include "messages/map/map.vector.pb.h"

namespace {

using namespace micro;

ServiceMapTileResp answer(char name, size_t bytes = 0) {
  const auto tile = std::make_shared<com::quilfex::proto::VectorMapTile>();
  tile->add_rf()->set_roadname(std::string(bytes, name));
  return {{name, 0, 0}, TileResult::success, tile};
}

TEST(TileCache, TheTileUsedLongestAgoMakesRoom) {
  const struct {
    size_t count, bytes;
    std::string steps;  // a capital inserts, a small letter finds, "-" compresses, "0" clears
    std::string left;
  } cases[] = {{2, 0, "ABC", "BC"},       {2, 0, "ABaC", "AC"},  {2, 0, "ABAC", "BC"},
               {0, 0, "ABC", "ABC"},      {0, 0, "-ABC-", "BC"}, {0, 25000, "ABaC", "AC"},
               {0, 25000, "AB0CA", "AC"}, {0, 5000, "A", ""}};
  for (const auto& test : cases) {
    TileCache cache(test.count, test.bytes);
    ServiceMapTileResp found;
    for (const char step : test.steps) {
      if (step == '-') cache.Compress();
      if (step == '0') cache.Clear();
      if (std::isupper(step)) cache.InsertTile(answer(step, 10000));
      if (std::islower(step)) cache.FindTile({std::toupper(step), 0, 0}, found);
    }
    std::string left;
    for (const char name : {'A', 'B', 'C'})
      if (cache.FindTile({name, 0, 0}, found)) left += found.tile->rf(0).roadname()[0];
    EXPECT_EQ(left, test.left) << test.steps;
  }
}

}  // namespace
