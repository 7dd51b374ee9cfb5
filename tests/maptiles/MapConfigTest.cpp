#include <gtest/gtest.h>

#include "maptiles/config/MapConfig.h"
#include "messages/map/map.vector.pb.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace micro;

TEST(MapConfig, OwnCodeTablesReplaceAllDefaults) {
  MapConfig defaults;
  defaults.Setup(MapConfig::Handle());
  EXPECT_EQ(defaults.ConvertAreaType(9058), 11);
  EXPECT_EQ(defaults.ConvertAreaType(9055), 0);
  EXPECT_EQ(defaults.ConvertLineType(43), 1);

  const support::TemporaryFolder folder;
  support::writeFile(folder.path("own.xml"), R"(<Service><ProtoTypeMapping>
      <AreaType defaultType="4">
        <a dataType="1" protoType="17"/> <b dataType="2"/> <c dataType="3" protoType="99"/>
        <d protoType="5"/>
      </AreaType>
      <RoadType defaultType="77"><a dataType="1"/><a dataType="2" protoType="80"/></RoadType>
    </ProtoTypeMapping></Service>)");
  Qz::MapDb::OrvikConfigFile file;
  ASSERT_TRUE(file.Load(folder.path("own.xml")));
  MapConfig own;
  own.Setup(file.GetConfigHandle("Service"));
  for (const auto& [code, type] : {std::pair{0, 0}, {1, 17}, {2, 4}, {3, 0}, {7110, 0}})
    EXPECT_EQ(own.ConvertAreaType(code), type) << code;
  EXPECT_EQ(own.ConvertRoadType(1), 0);
  EXPECT_EQ(own.ConvertRoadType(2), 80);
  EXPECT_EQ(own.ConvertLineType(43), 0);
}

TEST(MapConfig, RoadTypesComeFromThoseOfRouting) {
  const struct {
    int routeType, routeSubType, functionClass, speed;
    const char* name;
    int type, subType;
  } cases[] = {{0, 1, 5, 30, "", 1, 5},     {1, 5, 4, 20, "", 15, 4},    {2, 5, 3, 15, "", 25, 3},
               {3, 0, 2, 8, "a%&R=", 2, 3}, {3, 0, 2, 9, "a%&R=", 3, 2}, {0, 7, 5, 30, "", 4, 5},
               {7, 1, 1, 5, "", 4, 1}};
  for (const auto& test : cases) {
    int type = 0, subType = 0;
    MapConfig::PLOMB2MMDE_Road(type, subType, test.routeType, test.routeSubType, test.functionClass,
                               test.speed, test.name);
    EXPECT_EQ(std::pair(type, subType), std::pair(test.type, test.subType));
  }
}

TEST(MapConfig, AreasHaveTheirWeights) {
  const std::tuple<int, const char*, int> cases[] = {
      {1, "2009011", 84}, {1, "2009012", 83},  {1, "2005450", 83}, {1, "2005408", 64},
      {1, "2005410", 87}, {1, "02005410", 41}, {1, "", 41},        {4, "900150", 43},
      {4, "", 12},        {17, "500116", 3},   {17, "507116", 75}, {3, "", 999999}};
  for (const auto& [type, subType, weight] : cases) {
    proto::AreaFeature area;
    area.set_maintype(proto::AreaType(type));
    area.set_subtype(subType);
    EXPECT_EQ(MapConfig::GetAfWeight(&area), weight) << type << ' ' << subType;
  }
  int known = 0;
  for (const int first : {2000000, 9990000, 200000000})
    for (int code = first; code < first + 10000; ++code)
      known += MapConfig::GetAfBuildingWeight(std::to_string(code)) != 41;
  EXPECT_EQ(known, 144);
}

}  // namespace
