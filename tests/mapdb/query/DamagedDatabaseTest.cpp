#include <gtest/gtest.h>

#include <cstdio>

#include "mapdb/common/Bits.h"
#include "mapdb/query/OrvikDataset.h"
#include "mapdb/query/SmallDatabase.h"
#include "mapdb/query/TestPlugins.h"
#include "support/Bytes.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace small_database;
using namespace test_plugins;

std::string countedPoints(std::initializer_list<int> numbers) {
  return u8({static_cast<int>(numbers.size() / 2)}) + u16(numbers);
}

// The attribute "Bits", and then a field that begins inside a byte.
std::string behindBits(const std::string& field) {
  BitWriter record;
  record.write(7, 3);
  for (const char byte : field) record.write(static_cast<uint8_t>(byte), 8);
  return record.bytes();
}

// Asks for everything that a file may hold, and counts the shapes that come.
int readAll(OrvikEnv* env, const std::string& path) {
  OrvikReader reader(env, true);
  if (ResultCode::failed(reader.OpenFile(path, ORVIK_OPEN_MODE::File))) return 0;
  reader.SetCacheSize(16384, 4096, 0);
  reader.GetNotes(0);
  ResultSet results;
  int shapes = 0;
  const auto walk = [&](auto next) {
    for (int left = 50; left > 0 && next(); --left) {
      const FeatureId id = results.GetFeatureId();
      for (uint32_t attr = 0; attr < 4; ++attr) reader.GetFeatureAttribute(id, attr);
      reader.CheckFeatId(id);
      const BinPolyline* lines;
      const BinRing* rings;
      BinPoint point;
      shapes += results.GetGeometry(lines, true) > 0;
      shapes += results.GetGeometry(rings, true) > 0;
      results.GetGeometry(rings, false);
      results.GetGeometry(point);
    }
  };
  for (const FeatType& type : reader.GetFeatTypeList()) {
    reader.Query(results, type, false);
    walk([&] { return results.Next(true); });
    reader.Query(results, type, BinRectangle(0, 0, 100, 100));
    walk([&] { return results.Next(true); });
    reader.QueryContain(results, type, {20, 20});
    walk([&] { return results.NextContain(); });
  }
  return shapes;
}

class DamagedDatabaseTest : public testing::TestWithParam<bool> {};

TEST_P(DamagedDatabaseTest, NeverReadsWhatIsNotThere) {
  const support::TemporaryFolder folder;
  const Environment environment;
  const FeatureSet lines{
      .type = "LF",
      .kind = 1,
      .columns = {{"Bits", "TestBits"},
                  {"ShapeLine", "TestLine"},
                  {"Partial Polyline", "TestLinePart"}},
      .features = {{0, behindBits(countedPoints({10, 10, 50, 150}))},
                   {1, u8({3, 0, 1})},
                   {1, u8({3, 1, 2})},
                   {0, behindBits(countedPoints({10, 50, 20, 50, 30, 50})), 0xFFFFFFFE}},
      .masks = {"\x03", "\x04"},
      .twoLevels = GetParam()};
  const FeatureSet areas{
      .type = "AF",
      .kind = 2,
      .columns = {{"ShapeRing", "TestArea"}, {"Partial Polygon", "TestAreaPart"}},
      .features = {{0, u8({1, 4}) + countedPoints({10, 10, 10, 90, 90, 90, 90, 10})},
                   {1, u8({2, 1}) + u16({0, 0, 50, 50}) + u8({1, 1, 1, 3, 1})},
                   {0, u8({2, 4, 7}) +
                           countedPoints({0, 0, 0, 99, 99, 99, 99, 0, 9, 9, 12, 9, 9, 12})}},
      .masks = {"\x01", "\x02"},
      .twoLevels = GetParam()};
  const std::string good = dataFile({lines, areas}, std::string("\1\0n\0v\0", 6));
  const std::string path = folder.path("data");
  support::writeFile(path, good);
  ASSERT_EQ(readAll(environment, path), 5) << "two lines, two areas and a part of one";
  support::feedDamaged(good, [&](const std::string& damaged) {
    std::remove(path.c_str());  // a file that is cut and written again waits for the disk
    support::writeFile(path, damaged);
    readAll(environment, path);
  });
}

INSTANTIATE_TEST_SUITE_P(Levels, DamagedDatabaseTest, testing::Bool(),
                         [](const auto& test) { return test.param ? "Two" : "One"; });

}  // namespace
