/*
 * Pins down the set of attribute codecs that the library registers. Each plugin's codec is created
 * once, asked for its names and version, and destroyed; what was found must then match a fixed
 * table entry for entry. At the end an environment is built with the static plugins, and its
 * attribute manager must count as many. A codec added, dropped or given another version therefore
 * fails here until the table and both counts are changed with it.
 */
#include <gmock/gmock.h>

#include <string>
#include <tuple>

#include "mapdb/plugins/Registry.h"

namespace {

using namespace Qz::MapDb;

// Name, version and the type name of the codec, in the order in which they were introduced.
using Encoding = std::tuple<std::string, uint32_t, std::string>;
// An encoding is told apart by its name and version together, so a name may come back with other
// versions, as SingleName does with seven. The type name is no key: four encodings share
// "RouteAttrs", and DisplayClass and FC share "Priority". Strings are compared letter by letter,
// so a type name must be spelled here just as its codec returns it, "BoudingBox" included. The
// order is for the reader only, since the comparison below ignores it.
const std::vector<Encoding> encodings = {
    // clang-format off
    {"DisplayClass", 0x3000000, "Priority"},
    {"MultiName", 0x3000000, "Multi Name"},
    {"MultiName", 0x3020000, "Multi Name"},
    {"MultiName", 0x3010000, "Multi Name"},
    {"SimpleValueString", 0x3000000, "Simple Value String"},
    {"SingleName", 0x3000000, "Single Name"},
    {"SingleName", 0x3020000, "Single Name"},
    {"SingleName", 0x3010100, "Single Name"},
    {"SingleName", 0x3030000, "Single Name"},
    {"Speed", 0x3000000, "Speed"},
    {"FeatureId", 0x3000000, "feature id"},
    {"ActualAddress", 0x3000000, "Actual Address"},
    {"CT", 0x3000000, "CT"},
    {"DirectedEdge", 0x3000000, "directed edge"},
    {"GS", 0x3000000, "GS"},
    {"RoadAngle", 0x3000000, "Road Angle"},
    {"RoadDistance", 0x3000000, "Distance"},
    {"SR", 0x3000000, "SR"},
    {"SR", 0x3010000, "SR"},
    {"BF", 0x3000000, "BF"},
    {"JV", 0x3000001, "JV"},
    {"TB", 0x3000000, "TB"},
    {"TS", 0x3000000, "TS"},
    {"LaneConnectivity", 0x3000000, "LC"},
    {"LaneConnectivity", 0x3010000, "LC"},
    {"AdminInfo", 0x3010000, "Admin Info"},
    {"AdminInfo", 0x3000000, "Admin Info"},
    {"AdminArea", 0x3000001, "admin area"},
    {"AdminInfo", 0x3020000, "Admin Info"},
    {"AdminInfo", 0x3030000, "Admin Info"},
    {"SingleName", 0x3050000, "Single Name"},
    {"SingleName", 0x3070100, "Single Name"},
    {"SingleName", 0x3080000, "Single Name"},
    {"FeatureId", 0x3010000, "feature id"},
    {"MultiFeatureIds", 0x3000001, "Multi feature id"},
    {"MultiFeatureIds", 0x3010100, "Multi feature id"},
    {"ZipCode", 0x3000000, "Zip Code"},
    {"ZipCode", 0x3010000, "Zip Code"},
    {"AirportCode", 0x3000000, "Airport"},
    {"PointAddress", 0x3000000, "Point Address"},
    {"MultiLangAdmin", 0x3000101, "Multi Lang Admin"},
    {"BoundingBox", 0x3000000, "BoudingBox"},
    {"Point", 0x3010000, "point"},
    {"Point", 0x3020000, "point"},
    {"Point", 0x3000001, "point"},
    {"Polygon", 0x3000000, "polygon"},
    {"Polygon", 0x3010000, "polygon"},
    {"Polyline", 0x3000000, "polyline"},
    {"Polyline", 0x3010000, "polyline"},
    {"Polyline", 0x3020000, "polyline"},
    {"Polyline", 0x3030001, "polyline"},
    {"ImgPoiAttrs", 0x3000000, "ImgPoiAttrs"},
    {"FeatureCode", 0x3010000, "Feature Code"},
    {"PST", 0x3010000, "PST"},
    {"CameraInfoComp", 0x3000000, "Camera Info Comp"},
    {"CameraInfo", 0x3000000, "Camera Info"},
    {"CategoryType", 0x3000000, "category type"},
    {"CategoryType", 0x3010000, "category type"},
    {"ImgContent", 0x3000000, "ImgContent"},
    {"ImgContent", 0x3010000, "ImgContent"},
    {"Country", 0x3000000, "Country"},
    {"Country", 0x3010000, "Country"},
    {"Direction", 0x3000100, "Direction"},
    {"Font", 0x3000100, "Font"},
    {"Font", 0x3010000, "Font"},
    {"ImgRdName", 0x3000002, "Multi Name"},
    {"ImgRdName", 0x3010001, "Multi Name"},
    {"ImgRdAttrs", 0x3000000, "AttrImgRdAttrs"},
    {"ImgShareAttrs", 0x3000000, "AttrImgShareAttrs"},
    {"@4", 0x3010000, "@4"},
    {"@4", 0x3000000, "@4"},
    {"FeatureCode", 0x3000000, "Feature Code"},
    {"ThemeCode", 0x3000000, "Theme Code"},
    {"ThemeCode", 0x3010000, "Theme Code"},
    {"PartialPolygon", 0x3000000, "partial polygon"},
    {"PartialPolygon", 0x3010101, "partial polygon"},
    {"PartialPolyline", 0x3000000, "partial polyline"},
    {"BrandName", 0x3000100, "Name"},
    {"BrandName", 0x3010200, "Name"},
    {"CategoryComp", 0x3000000, "category comp"},
    {"CategoryID", 0x3000000, "category id"},
    {"PhoneNumber", 0x3000100, "Phone Number"},
    {"PoiAddress", 0x3000000, "POI Address"},
    {"PoiAddress", 0x3010000, "POI Address"},
    {"PhoneNumber", 0x3010201, "Phone Number"},
    {"PhoneNumber", 0x3020001, "Phone Number"},
    {"PoiMultiAddress", 0x3010003, "POI Multi Address"},
    {"CategoryString", 0x3000001, "category string"},
    {"CategoryString", 0x3010001, "category string"},
    {"MultiBrandName", 0x3000000, "multi brand name"},
    {"MultiBrandName", 0x3010100, "multi brand name"},
    {"MultiBrandName", 0x3030000, "multi brand name"},
    {"BorderPointType", 0x3000000, "Border"},
    {"EdgeId", 0x3000000, "Edge Id"},
    {"FC", 0x3000000, "Priority"},
    {"LaneCategory", 0x3000000, "Lane Category"},
    {"NewRoad", 0x3000000, "New Road"},
    {"RST", 0x3000000, "RST"},
    {"RT", 0x3000000, "RT"},
    {"SC", 0x3000000, "Speed Category"},
    {"SpeedLimit", 0x3000000, "Speed Limit"},
    {"StreetAddress", 0x3010001, "StreetAddress"},
    {"StreetAddress", 0x3020002, "StreetAddress"},
    {"RawTMCID", 0x3000000, "TMCID Raw"},
    {"TMCRefId", 0x3000000, "TMC Reference ID"},
    {"TMCID", 0x3000000, "TMCID"},
    {"DF", 0x3000100, "DF"},
    {"ScExpand", 0x3000100, "ScExpand"},
    {"LaneInfo", 0x3000000, "Lane Info"},
    {"RouteAttrsEx", 0x3020001, "RouteAttrs"},
    {"RouteAttrs", 0x3010000, "RouteAttrs"},
    {"DriveSide", 0x3000000, "Drive Side"},
    {"FcShortcutAttrsEx", 0x3020001, "RouteAttrs"},
    {"FcShortcutAttrs", 0x3010000, "RouteAttrs"},
    {"Existence", 0x3000000, "existence"},
    {"DownLinks", 0x3000001, "down links"},
    {"UpLinks", 0x3000000, "up links"},
    // clang-format on
};

TEST(Registry, HoldsEveryEncodingOnce) {
  std::vector<Encoding> found;
  for (const RegisterAttrImpl& plugin : AllAttrPlugins()) {
    // A plugin hands out a bare pointer, which must go back through the destroy function of the
    // same plugin and not through delete.
    AttrImplBase* const codec = plugin.create();
    // The version is held twice, in the plugin's entry and in the codec. They must agree, which is
    // why the entry's version can stand for both in the next line.
    EXPECT_EQ(codec->EncodingVersion(), plugin.version);
    // The name comes from the codec and not from the plugin's entry. The tuple holds strings of
    // its own, so they stay valid after the codec is destroyed below.
    found.emplace_back(codec->EncodingName(), plugin.version, codec->TypeName());
    plugin.destroy(codec);
  }
  // The count is checked apart from the contents, so that a plugin too many or too few shows as a
  // plain number before the long list of differences.
  EXPECT_EQ(found.size(), 117u);
  // Every entry must pair with exactly one found codec. A plugin listed twice fails just as one
  // that is absent, even though the order is free.
  EXPECT_THAT(found, testing::UnorderedElementsAreArray(encodings));

  OrvikEnv* const env = CreateEnvWithStaticPlugins();
  // This looks at the other way in: the first part walks the plugin list itself, while this one
  // counts what reached the manager of a new environment.
  EXPECT_EQ(env->GetAttrMgr().GetCount(), 117u);
  env->Release();
}

}  // namespace
