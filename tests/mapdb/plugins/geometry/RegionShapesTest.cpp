#include <gmock/gmock.h>

#include <map>
#include <numeric>
#include <optional>

#include "mapdb/attributes/AttrGeometry.h"
#include "mapdb/attributes/AttrRoad.h"
#include "mapdb/attributes/RouteAttrsValue.h"
#include "mapdb/files/FeatSetBase.h"
#include "mapdb/files/OrvikEnv.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/PluginTable.h"
#include "mapdb/plugins/Registry.h"
#include "mapdb/query/OrvikDataset.h"
#include "mapdb/query/OrvikReader.h"
#include "region/Database.h"
#include "region/Drawing.h"
#include "region/Maker.h"
#include "region/PackedShapes.h"
#include "region/Tables.h"
#include "region/Town.h"
#include "support/Bytes.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::MapDb;

// The shapes of a town whose roads store each node once.
class RegionShapesTest : public testing::TestWithParam<region::Index> {
 protected:
  // Roads of all lengths in points, those of one street equally long.
  static region::Region town() {
    region::Region town = region::Town{25, 25}.make();
    for (uint32_t i = 0; i < town.roads.size(); ++i) {
      region::Road& road = town.roads[i];
      const region::Point from = town.nodes[road.from], to = town.nodes[road.to];
      const auto bends = static_cast<int32_t>(i % 7 == 0 ? i % 50 : 0);
      road.bends.clear();
      for (int32_t k = 1; k <= bends; ++k)
        road.bends.push_back({from.x + (to.x - from.x) / (bends + 1) * k + k % 3 * 20,
                              from.y + (to.y - from.y) / (bends + 1) * k - k % 4 * 20});
    }
    region::roundPoints(town);
    return town;
  }

  void SetUp() override {
    ASSERT_EQ(map_.error(), "");
    OrvikDataset plain(environment_);
    ASSERT_EQ(plain.OpenGrpFile(map_.groupPath(), ORVIK_OPEN_MODE::File), 0u);
    const std::string packed =
        region::writePacked(map_.region(), GetParam(), folder_.path(), *plain.GetOrvikReader());
    dataset_.emplace(environment_);
    // What is remembered of roads has room for all of them here, but not there.
    dataset_->featureCacheBytes = GetParam() == region::Index::Flat ? 1 << 20 : 1 << 16;
    ASSERT_EQ(dataset_->OpenGrpFile(packed, ORVIK_OPEN_MODE::File), 0u)
        << dataset_->GetLastErrorInfo().GetLastErrorDetail();
  }
  void TearDown() override {
    dataset_.reset();
    environment_->Release();
  }

  FeatureId idOf(uint32_t road) const {
    const region::Feature feature = map_.feature("RF", road);
    return {feature.set, feature.index};
  }
  std::vector<BinPoint> shapeOf(uint32_t road) const {
    std::vector<BinPoint> points;
    for (const region::Point& point : map_.region().shape(map_.region().roads[road]))
      points.emplace_back(point.x, point.y);
    return points;
  }
  template <typename Family>
  static Family* read(OrvikReader& reader, const FeatureId& id, const char* name) {
    return dynamic_cast<Family*>(reader.GetFeatureAttribute(id, reader.GetAttrId("RF", name)));
  }

  support::TemporaryFolder folder_;
  const region::MadeRegion map_{town(), folder_.path(), region::Options{GetParam()}};
  OrvikEnv* const environment_ = CreateEnvWithStaticPlugins();
  std::optional<OrvikDataset> dataset_;
};

TEST_P(RegionShapesTest, RoadsHaveAllTheirPoints) {
  const auto count = static_cast<uint32_t>(map_.region().roads.size());
  std::vector<uint32_t> order(count);
  std::iota(order.begin(), order.end(), 0);
  for (const bool backwards : {false, true}) {
    OrvikReader& reader = *dataset_->GetOrvikReader();  // one that knows no node yet
    if (backwards) std::reverse(order.begin(), order.end());
    for (const uint32_t road : order) {
      SCOPED_TRACE(road);
      const std::vector<BinPoint> shape = shapeOf(road);
      auto* const line = read<AttrPolyline>(reader, idOf(road), PlombSymbol::SHAPE_LINE);
      ASSERT_TRUE(line);
      const auto last = static_cast<uint32_t>(shape.size() - 1);
      const BinPoint* const end = line->GetPoints(last / 2, last);
      ASSERT_TRUE(end);
      EXPECT_EQ(std::vector<BinPoint>(end, end + last - last / 2 + 1),
                std::vector<BinPoint>(shape.begin() + last / 2, shape.end()));
      const BinPolyline* const whole = line->GetPolyline();
      ASSERT_TRUE(whole);
      EXPECT_EQ(std::vector<BinPoint>(whole->points, whole->points + whole->count), shape);
      EXPECT_EQ(line->GetFirstPoint(), shape.front());
      EXPECT_EQ(line->GetLastPoint(), shape.back());
    }
  }
}

// A caller may hold the record of a road while he asks for its shape, and the record does that
// itself for its end points.
TEST_P(RegionShapesTest, OtherValuesOfTheReaderStay) {
  OrvikReader& reader = *dataset_->GetOrvikReader();
  for (uint32_t road = 0; road < map_.region().roads.size(); ++road) {
    auto* const record = read<RouteAttrsValue>(reader, idOf(road), PlombSymbol::ATTRNAME_RA);
    ASSERT_TRUE(record);
    BinPoint first, last;
    ASSERT_TRUE(record->GetEndPoint(first, false) && record->GetEndPoint(last, true));
    EXPECT_EQ(first, shapeOf(road).front());
    EXPECT_EQ(last, shapeOf(road).back());
    EXPECT_EQ(record->GetLength(), map_.region().length(map_.region().roads[road]));
  }
}

TEST_P(RegionShapesTest, DamagedShapesAreNoHarm) {
  OrvikReader& reader = *dataset_->GetOrvikReader();
  const FeatureId id = idOf(49);
  const AttrImplBase* const codec = reader.GetFeatSet(id.featSet)->GetCodec(0);
  const EncodedFeature feature = reader.GetEncodedFeature(id);
  const std::string record(reinterpret_cast<const char*>(feature.data) + 1, feature.length - 1);
  support::feedDamaged(record.substr(0, 60), [&](const std::string& damaged) {
    const AttrValuePtr value = MakeAttrValue(codec, &reader);
    if (value->FromOrvik(id, BitSpan(damaged)) >= 0)
      dynamic_cast<AttrPolyline&>(*value).GetPolyline();
  });
}

// The older form, in which any road at a node may store it: here the last one of all.
TEST_P(RegionShapesTest, OlderRoadsShareTheirEndsToo) {
  const region::Region& region = map_.region();
  std::map<uint32_t, std::pair<uint32_t, bool>> owners;
  for (uint32_t road = 0; road < region.roads.size(); ++road) {
    owners[region.roads[road].from] = {road, false};
    owners[region.roads[road].to] = {road, true};
  }
  region::Sets sets(region, GetParam(), false);
  for (region::Column& column : sets.edit("RF").columns) {
    if (column.name != "ShapeLine") continue;
    const std::string counts = region::groupTable(8), steps = region::groupTable(32);
    region::Bytes common;
    for (const std::string* table : {&counts, &steps, &steps})
      common.u32(static_cast<uint32_t>(table->size())).append(*table);
    column.common = common.data();
    column.version = 0x3010000;
    column.pack = [&](region::Bytes& out, uint32_t road) {  // without the bends
      const uint32_t nodes[] = {region.roads[road].from, region.roads[road].to};
      for (const bool last : {false, true})
        out.bits(owners[nodes[last]] == std::pair(road, last), 1);
      for (const bool last : {false, true})
        if (owners[nodes[last]] == std::pair(road, last))
          out.i32(region.nodes[nodes[last]].x).i32(region.nodes[nodes[last]].y);
      out.u8(2);
    };
  }
  const std::string data = region::dataFile(sets);
  support::writeFile(folder_.path("old.orvik"), data);
  support::writeFile(folder_.path("old.grp"), region::groupFile("old.orvik", data, sets));
  OrvikDataset old(environment_);
  ASSERT_EQ(old.OpenGrpFile(folder_.path("old.grp"), ORVIK_OPEN_MODE::File), 0u);
  for (uint32_t road = 0; road < region.roads.size(); ++road) {
    auto* const line =
        read<AttrPolyline>(*old.GetOrvikReader(), idOf(road), PlombSymbol::SHAPE_LINE);
    ASSERT_TRUE(line && line->GetPolyline());
    EXPECT_EQ(line->GetPolyline()->points[0], shapeOf(road).front());
    EXPECT_EQ(line->GetPolyline()->points[1], shapeOf(road).back());
  }
}

TEST_P(RegionShapesTest, OtherFormsTakeAShapeOver) {
  OrvikReader& reader = *dataset_->GetOrvikReader();
  for (const RegisterAttrImpl& plugin : AllAttrPlugins()) {
    const std::string name = plugin.name;
    if ((name != "Polyline" || plugin.version == 0x3000000) && name != "RoadDistance") continue;
    AttrImplBase* const codec = plugin.create();
    {
      const AttrValuePtr value = MakeAttrValue(codec, &reader);
      ASSERT_EQ(value->FromFeature(idOf(49)), 0u);
      if (auto* const line = dynamic_cast<AttrPolyline*>(value.get())) {
        EXPECT_EQ(line->GetNumberOfPoints(), shapeOf(49).size());
        EXPECT_EQ(line->GetLastPoint(), shapeOf(49).back());
      } else {
        const double length = map_.region().length(map_.region().roads[49]);
        EXPECT_NEAR(dynamic_cast<AttrRoadDistance&>(*value).GetDistance(), length, length / 100);
      }
    }
    plugin.destroy(codec);
  }
}

// Some values count from the feature's cell in the spatial index.
TEST_P(RegionShapesTest, CellsAreWhereValuesCountFrom) {
  OrvikReader& reader = *dataset_->GetOrvikReader();
  const region::Feature place = map_.feature("PF", 1);
  const FeatureId id{place.set, place.index};
  BinRectangle loose, exact;
  unsigned level = 0;
  ASSERT_TRUE(reader.QuadCell(id, loose.min, loose.max, level, false, INT32_MAX));
  ASSERT_TRUE(reader.QuadCell(id, exact.min, exact.max, level, true, INT32_MAX));
  const auto corner = [](int32_t coordinate) { return (coordinate - 9) / 10 * 10; };
  const std::string table = region::groupTable(0);
  const auto size = static_cast<uint32_t>(table.size());
  std::string common;
  for (const uint32_t number : {12 + 3 * size, size, size, size}) AppendLittle(common, number);

  using namespace plugin_table;
  const auto isAt = [](const BinPoint& point) {
    return [point](AttrValue& value) {
      EXPECT_EQ(dynamic_cast<AttrPoint&>(value).GetLongitude(), point.GetLongitude());
      EXPECT_EQ(dynamic_cast<AttrPoint&>(value).GetLatitude(), point.GetLatitude());
    };
  };
  run(RegisterGeometryAttrs(),
      {{"Point",
        0x3020000,
        bits({{255, 8}, {1, 8}}),
        {},
        isAt({corner(loose.min.x) + 5100, corner(loose.min.y) + 20}),
        {},
        id,
        &reader},
       {"Point",
        0x3000001,
        bits({{5, 8}, {2, 8}}),
        {},
        isAt({loose.min.x - 6, loose.min.y + 2}),
        {},
        id,
        &reader},
       {"PartialPolygon",
        0x3010101,
        bits({{1, 2}, {0, 1}}),
        {},
        [&](AttrValue& value) {
          EXPECT_EQ(dynamic_cast<AttrPartialPolygon&>(value).GetLowerBoundary(), exact.min);
          EXPECT_EQ(dynamic_cast<AttrPartialPolygon&>(value).GetUpperBoundary(), exact.max);
        },
        common + table + table + table,
        id,
        &reader}});
}

// The key box of these roads is moved until it reaches over the 180th meridian: the points that are
// stored by their place in it go along.
TEST(RegionShapes, GoOverTheEndOfTheWorld) {
  const support::TemporaryFolder folder;
  region::Region town;
  ASSERT_EQ(region::readDrawing(R"(
      A---B---C
      |   |   |
      D---E---F
      origin 51 179.8 )",
                                town),
            "");
  region::roundPoints(town);
  const region::MadeRegion map(town, folder.path());
  OrvikEnv* const environment = CreateEnvWithStaticPlugins();
  OrvikDataset plain(environment), moved(environment);
  environment->Release();
  ASSERT_EQ(plain.OpenGrpFile(map.groupPath(), ORVIK_OPEN_MODE::File), 0u);
  const std::string group =
      region::writePacked(town, region::Index::Flat, folder.path(), *plain.GetOrvikReader());

  const region::KeyBox box = region::Sets(town, region::Index::Flat, false).keyBox();
  const int32_t east = (BinPoint::maxX - box.centre().x) / 10 * 10;
  const auto stored = [&box](int32_t west, int32_t farEast) {
    std::string bytes;
    for (const int32_t edge : {box.south, west, box.north, farEast}) AppendLittle(bytes, edge);
    return bytes;
  };
  const std::string from = stored(box.west, box.east),
                    to = stored(box.west + east, box.east + east - 360000000);
  std::string data = support::readFile(folder.path("packed.orvik"));
  for (size_t at = 0; (at = data.find(from, at)) != data.npos;) data.replace(at, to.size(), to);
  support::writeFile(folder.path("packed.orvik"), data);
  ASSERT_EQ(moved.OpenGrpFile(group, ORVIK_OPEN_MODE::File), 0u);

  OrvikReader& reader = *moved.GetOrvikReader();
  for (uint32_t road = 0; road < town.roads.size(); ++road) {
    const region::Feature feature = map.feature("RF", road);
    auto* const line = dynamic_cast<AttrPolyline*>(reader.GetFeatureAttribute(
        {feature.set, feature.index}, reader.GetAttrId("RF", PlombSymbol::SHAPE_LINE)));
    ASSERT_TRUE(line);
    const std::pair<BinPoint, region::Point> ends[] = {
        {line->GetFirstPoint(), town.nodes[town.roads[road].from]},
        {line->GetLastPoint(), town.nodes[town.roads[road].to]}};
    for (const auto& [point, node] : ends) {
      EXPECT_EQ((int64_t{point.x} - node.x - east) % 360000000, 0);
      EXPECT_EQ(point.y, node.y);
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Indexes, RegionShapesTest,
                         testing::Values(region::Index::Flat, region::Index::Deep,
                                         region::Index::Blocks),
                         [](const auto& test) { return std::to_string(test.index); });

}  // namespace
