/*
 * Checks how turn restrictions and whole roads become routing records. The first test hands loose
 * restriction records to the converter. The second writes a small map and its group file to disk,
 * opens them as a dataset and sends two roads through the codec registered for the road
 * attributes. Both roads take the same path, from reading to text, shared data and packed bytes,
 * and the shared data is written out after the second one.
 */
#include <gmock/gmock.h>

#include "mapdb/attributes/AttrImplBase.h"
#include "mapdb/common/Bits.h"
#include "mapdb/common/OrvikMemoryFile.h"
#include "mapdb/geometry/TextOutputStream.h"
#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/helpers/RouteRecordBuilders.h"
#include "mapdb/plugins/Registry.h"
#include "mapdb/query/OrvikDataset.h"
#include "mapdb/query/SmallDatabase.h"
#include "support/Bytes.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::MapDb;
using namespace small_database;
using testing::ElementsAre;

TEST(RouteRecordBuilders, SortsRestrictionsByEndAndKey) {
  // Role and type are the same for each record, so the results can differ just by id, end and
  // period.
  const auto record = [](uint32_t id, uint8_t end, std::vector<uint8_t> period = {}) {
    CTInfo info;
    info.id = id;
    info.role = 6;
    info.end = end;
    info.type = 0x12;
    info.period = std::move(period);
    return info;
  };
  std::vector<Restriction> one, zero;
  TimeRelatedInfo times;
  // The ids arrive as 9, 3, 5, 4 and 7. End 1 sends 9, 3 and 5 to the first list, sorted to 3, 5,
  // 9; end 0 sends 4 to the second; end 2 puts 7 in neither.
  OrvikHelperEx::ConvertRestriction(
      {record(9, 1), record(3, 1, {1, 2}), record(5, 1), record(4, 0), record(7, 2)}, one, zero,
      &times);
  EXPECT_THAT(one, ElementsAre(MakeRestriction(2, 3, 2, true), MakeRestriction(2, 5, 2, false),
                               MakeRestriction(2, 9, 2, false)));
  EXPECT_THAT(zero, ElementsAre(MakeRestriction(2, 4, 2, false)));
  // Record 3 is the one with a period. That sets the last argument of its restriction and also
  // puts an entry with its key into the time list.
  ASSERT_EQ(times.restrictions.size(), 1u);
  EXPECT_EQ(times.restrictions[0].key, 3u);
}

// A road with everything that goes into its routing record, and one with nothing.
TEST(RouteRecordBuilders, MakesRoutingRecords) {
  using support::bytes;
  FeatureSet roads{.type = "RF",
                   .columns = {{"RA", "RouteAttrs", 0x3010000},
                               {"RT", "RT"},
                               {"RST", "RST"},
                               {"Speed Category", "SC"},
                               {"FC", "FC"},
                               {"DF", "DF", 0x3000100},
                               {"Distance", "RoadDistance"},
                               {"Road Angle", "RoadAngle"},
                               {"Fwd", "DirectedEdge"},
                               {"UpLink", "UpLinks"},
                               {"GS", "GS"},
                               {"CT", "CT"}},
                   .masks = {bytes("fe 0f"), bytes("00 00")}};
  roads.features.push_back({0, bytes("04 00 00 00  01  09  03  07  e8 03 00 00  2d 5a"
                                     "00 00 05 00 00 00 01  01 00 07 00 00 00 05"
                                     "01  01 00 00 00 02 01  02"
                                     "01 00 00 00  09 00 00 00 01 01  01  00 00 00 00")});
  roads.features.push_back({1, ""});
  const std::string file = dataFile({roads});
  const support::TemporaryFolder folder;
  support::writeFile(folder.path("map.dat"), file);
  // The group file has to name the columns of the data file, so both are built from the same list.
  std::vector<std::string> names;
  for (const Column& column : roads.columns) names.push_back(column.name);
  support::writeFile(folder.path("map.grp"), groupFile({{"map.dat", file}}, {{"RF", names}}));

  // The inner block ends the dataset's life before the environment it was built on is released.
  OrvikEnv* const environment = CreateEnvWithStaticPlugins();
  {
    OrvikDataset dataset(environment);
    ASSERT_EQ(dataset.OpenGrpFile(folder.path("map.grp"), ORVIK_OPEN_MODE::File), 0u)
        << dataset.GetLastErrorInfo().GetLastErrorDetail();
    OrvikReader* const reader = dataset.GetOrvikReader();

    // Name and number repeat those of column RA, whose codec is wanted here.
    const EncodingInfo encoding{"RouteAttrs", 0x3010000, 0, 0};
    const RegisterAttrImpl* const plugin = environment->GetAttrMgr().FindEncoding(encoding);
    ASSERT_TRUE(plugin);
    AttrImplBase* const codec = plugin->create();
    // Takes one road through the codec and returns its text and its packed bytes. The codec
    // outlives the call, so what AddToCommonData hands it is still there for WriteCommonData
    // below.
    const auto made = [&](const FeatureId& id) {
      const AttrValuePtr value = MakeAttrValue(codec, reader);
      EXPECT_EQ(value->FromFeature(id), 0u);
      TextOutputStream text;
      // The cast to a reference throws std::bad_cast if the codec makes another kind of value.
      OrvikHelperEx::RouteAttrToPlomb(id, dynamic_cast<RouteAttrsValue&>(*value), &text, reader);
      EXPECT_TRUE(codec->AddToCommonData(reader, id, value.get()));
      OrvikMemoryFile packed(1024);
      // The size counts bits: 256, for instance, gives the 32 bytes of the bare record.
      const int32_t size = value->ToOrvik(&packed);
      EXPECT_GT(size, 0);
      return std::pair(text.Text(), std::string(reinterpret_cast<const char*>(packed.GetBuffer()),
                                                static_cast<size_t>(size) / 8));
    };

    const auto [text, packed] = made({0, 0});
    EXPECT_EQ(
        text,
        "\r\n\tFeatureID=(0,0)\r\n\tRoad Type=4\r\n\tRoad SubType=1\r\n\tSpeed=14\n"
        "FunctionClass=3\r\n\tLength=1000\r\n\tIs Forward open=1\r\n\tIs backward open=1\r\n\t"
        "Forward turn cost=180\r\n\tBackward turn cost=90\r\n\t"
        "Forward uplink=(1,7,0)\r\n\tBackward uplink=(1,7,1)\r\n\t");
    EXPECT_EQ(packed, bytes("00 00 00 00  b2 16 b4 00  00 00  00 00  e8 03 00 00  00 00 00 00"
                            "05 00 00 00  00 00 00 00  00 00 00 00"
                            "01  25 00 00 08  00 00 00 00"
                            "00 00 02 00  05  01 00 07 00 00 00"));
    // What is missing fills its field; so does the length.
    const std::string bare = made({0, 1}).second;
    EXPECT_EQ(bare,
              bytes("01 00 00 00  c0 ff ff 03  00 00 00 00  ff ff ff ff") + std::string(16, 0));
    OrvikMemoryFile words(1024);
    EXPECT_EQ(codec->WriteCommonData(&words), 12);
    uint32_t word = 0;
    // The third word runs from byte 8 to byte 12, the size just checked. The mask keeps its low 17
    // bits, which must be ones throughout.
    std::memcpy(&word, words.GetBuffer() + 8, sizeof word);
    EXPECT_EQ(word & 0x1FFFF, 0x1FFFFu);
    // The plugin that created the codec also destroys it, after the values made with it are gone:
    // each lived within one call of the lambda.
    plugin->destroy(codec);
  }
  environment->Release();
}

}  // namespace
