/*
 * Translates the types and codes of map features into the names of styles. Codes are searched for
 * as whole strings in constant tables, while road and area types serve as indexes into arrays.
 * What a road, line or area is called follows from its type and, for some, a subtype; a point's
 * main type first decides which table its code is looked up in. Unknown input ends in a fallback
 * name or an empty string, not in an error, and nothing here changes after compilation.
 */
#include "mapview/tiles/TileStyles.h"

#include <algorithm>
#include <span>
#include <string_view>

namespace Qz::Maps {
namespace {

using namespace com::quilfex::proto;
using Row = std::pair<std::string_view, const char*>;

// By the codes of the map data.
constexpr Row metroLines[] = {
    {"86010001", "metro_38"}, {"86010002", "metro_33"}, {"86010004", "metro_21"},
    {"86010005", "metro_19"}, {"86010008", "metro_24"}, {"86010010", "metro_25"},
    {"86010013", "metro_1"},  {"86010021", "metro_7"},  {"86010031", "metro_38"},
    {"86010032", "metro_27"}, {"86010033", "metro_11"}, {"86010034", "metro_35"},
    {"86010095", "metro_19"}, {"86020001", "metro_22"}, {"86020002", "metro_33"},
    {"86020003", "metro_16"}, {"86020004", "metro_18"}, {"86020005", "metro_32"},
    {"86020008", "metro_10"}, {"86020021", "metro_16"}, {"86020031", "metro_15"},
    {"86021000", "metro_23"}, {"86021001", "metro_37"}, {"86021002", "metro_26"},
    {"86021003", "metro_9"},  {"86021004", "metro_19"}, {"86021005", "metro_8"},
    {"86021006", "metro_34"}, {"86021007", "metro_6"},  {"86021008", "metro_17"},
    {"86021009", "metro_30"}, {"86021010", "metro_2"},  {"86021011", "metro_3"},
    {"86021013", "metro_28"}, {"86021021", "metro_3"},  {"86022000", "metro_12"},
    {"86022001", "metro_20"}, {"86022009", "metro_31"}, {"86024001", "metro_36"},
    {"86025001", "metro_20"}, {"86025002", "metro_13"}, {"86025021", "metro_14"},
    {"86027001", "metro_29"}, {"86411003", "metro_5"},  {"86431003", "metro_14"},
    {"86755001", "metro_4"},  {"86755002", "metro_5"},  {"86755004", "metro_33"}};
// A code that is not listed gives an empty name here, whereas an unlisted metro line still becomes
// "rail".
constexpr Row borders[] = {{"909996", "stateborder"},
                           {"907196", "nationborder"},
                           {"100000003", "cn_country_border_special"},
                           {"100000005", "cn_country_border"},
                           {"100000006", "cn_province_border"},
                           {"100000007", "cn_disputed_country_border"},
                           {"100000008", "cn_disputed_province_border"},
                           {"100000009", "cn_hongkong_border"},
                           {"100000010", "cn_south_sea_border"}};
// Long and short codes for similar places lead to different names: "200000019" is
// "golf_course_ground", "2000123" is "golf_course".
constexpr Row buildings[] = {{"200000002", "cemetery_ground"},
                             {"200000019", "golf_course_ground"},
                             {"200000023", "shopping_center_ground"},
                             {"200000027", "industrial_area"},
                             {"200000028", "industrial_harbor_area"},
                             {"200000033", "stadium_ground"},
                             {"2000123", "golf_course"},
                             {"2000124", "shopping_centre"},
                             {"2000420", "cemetery"}};
// The names stand without their prefix, which PoiTypeTo2dLabel adds: "7311" ends as
// "poi_annotations.petrol_station".
constexpr Row placeIcons[] = {{"7310", "vehicle_repair_facility"},
                              {"7311", "petrol_station"},
                              {"7313", "parking_garage"},
                              {"7314", "hotel_or_motel"},
                              {"7315", "restaurant"},
                              {"7316", "tourist_office"},
                              {"7317", "museum"},
                              {"7318", "theatre"},
                              {"7321", "hospital_or_polyclinic"},
                              {"7322", "police_station"},
                              {"7324", "post_office"},
                              {"7328", "bank"},
                              {"7332", "supermarkets_and_hypermarkets"},
                              {"7339", "place_of_worship"},
                              {"7352", "ferry_terminal"},
                              {"7356", "airline_access"},
                              {"7365", "embassy"},
                              {"7369", "open_parking_area"},
                              {"7372", "school"},
                              {"7373", "shopping_centre"},
                              {"7374", "stadium"},
                              {"7375", "toll_booth"},
                              {"7376", "tourist_attraction"},
                              {"7377", "university_or_college"},
                              {"7380", "railway_station"},
                              {"7383", "airport"},
                              {"7385", "exhibition_or_conference_centre"},
                              {"7391", "medical_service"},
                              {"7392", "fire_brigade"},
                              {"7395", "rest_area"},
                              {"9101", "golf_course"},
                              {"9107", "library"},
                              {"9110", "commuter_rail_station"},
                              {"9112", "amusement_park"},
                              {"9126", "automobile_dealership"},
                              {"9139", "industrial_zone"},
                              {"9200", "point_address"},
                              {"9352", "company"},
                              {"9357", "beach"},
                              {"9362", "park_and_recreation_area"},
                              {"9364", "mountain_peak"},
                              {"9377", "convention_centre"},
                              {"9382", "commercial_building"},
                              {"9383", "industrial_building"},
                              {"9387", "forest_area"},
                              {"9525", "government_office"},
                              {"9591", "cemetery"},
                              {"9904", "building"},
                              {"9906", "church"},
                              {"9910", "car_dealer"},
                              {"9918", "natural_reserve"},
                              {"9919", "prison"},
                              {"9942", "public_transport_stop"},
                              {"9989", "taxi_stand"},
                              {"9998", "bar_or_pub"}};

constexpr Row roadLabels[] = {{"h", "flat_labels.highway"},
                              {"a", "flat_labels.arterial"},
                              {"s", "flat_labels.street"},
                              {"f", "flat_labels.ferryboat"}};
// The letters mean something only within their table: "c" is "flat_labels.other" here but
// "flat_labels.country" among the regions, so the tables can't be merged.
constexpr Row areaLabels[] = {{"p", "flat_labels.park"},
                              {"w", "flat_labels.water"},
                              {"b", "flat_labels.building"},
                              {"c", "flat_labels.other"}};
constexpr Row regionLabels[] = {{"c", "flat_labels.country"}, {"s", "flat_labels.state"}};
// Middle parts of a shield's name; the underscore separates them from the length that follows.
constexpr Row shieldClasses[] = {
    {"f.a", "A_"}, {"f.b", "B_"}, {"f.c", "C_"}, {"f.d", "D_"}, {"f.e", "E_"}};

// The rows below are filled in by position, so the order of these fields counts. An empty
// flatLabel means that the type has no flat label, as with the ramps.
struct RoadStyles {
  const char *edge, *flatLabel, *billboardLabel;
};

// By RoadType.
constexpr RoadStyles roads[] = {
    {"unknown", "", "billboard_labels.other"},
    {"highway", "flat_labels.highway", "billboard_labels.highway"},
    {"arterial", "flat_labels.arterial", "billboard_labels.arterial"},
    {"street", "flat_labels.street", "billboard_labels.street"},
    {"smallstreet", "flat_labels.street", "billboard_labels.other"},
    {"highwayramp", "", "billboard_labels.other"},
    {"ramp", "", "billboard_labels.other"},
    {"ferryboat", "flat_labels.ferryboat", "billboard_labels.other"},
    {"localramp", "", "billboard_labels.other"},
    {"smallramp", "", "billboard_labels.other"},
};

// By AreaType.
constexpr const char* areas[] = {"unknown",       "building",   "woodland",        "beach",
                                 "park",          "island",     "airport",         "aircraft_road",
                                 "pedestrian",    "military",   "reservation",     "ELEVATION",
                                 "colonia",       "congestion", "hurricane_prone", "flood_prone",
                                 "tsunami_prone", "water",      "builtup",         "cn_expo"};

// Returns the pointer from the table or the fallback itself, without a copy, so a fallback must
// outlive the use of the result. The first match wins, and part of a code doesn't match: "8601"
// does not find "86010001".
const char* lookUp(std::span<const Row> table, std::string_view code, const char* otherwise = "") {
  const auto row = std::ranges::find(table, code, &Row::first);
  return row == table.end() ? otherwise : row->second;
}

RoadStyles stylesOf(RoadType type) {
  // The cast turns a negative value into a huge one, so a single comparison covers both ends. With
  // ten rows, 0 to 9 are known; a row added to the table widens the range by itself.
  const bool isKnown = static_cast<size_t>(type) < std::size(roads);
  // An edge name of "" differs from row 0, whose edge is called "unknown"; the billboard label is
  // the same in both.
  return isKnown ? roads[type] : RoadStyles{"", "", "billboard_labels.other"};
}

// Joins country, class and length: "A9" in "DE" with the code "f.a" gives "DEA_2", and "101"
// without a country and with "f.b" gives "USB_3".
std::string RoadIconStyleName(const std::string& text, const std::string& country,
                              const std::string& code) {
  // The length is in bytes, not characters, and stops at 7, so a text of nine bytes takes the same
  // shield as one of seven.
  const std::string size = std::to_string(std::min<size_t>(text.size(), 7));
  // This class ignores the country and is missing from shieldClasses, so it has to be answered
  // before the lookup.
  if (code == "f.h") return "HK_" + size;
  const std::string shieldClass = lookUp(shieldClasses, code);
  // An unlisted class gives an empty name even when a country is present; the caller tests for
  // that.
  return shieldClass.empty() ? "" : (country.empty() ? "US" : country) + shieldClass + size;
}

// The code is "<size>.<rank>".
std::string CityTypeToLabelStyle(const std::string& code) {
  constexpr const char* sizes[] = {"town_small", "town_large", "city_small", "city_medium",
                                   "city_large"};
  // The third rank adds nothing to the name: "1.3" is "city_annotations.town_small", while "4.2"
  // is "city_annotations.state_capital_city_medium".
  constexpr const char* ranks[] = {"capital_", "state_capital_", ""};
  // The length is tested first, so the three characters exist when they are read. The digit limits
  // must match the five sizes and three ranks, because they index those arrays below; "6.1" or
  // "10.1" falls back to the plain city style.
  const bool isKnown = code.size() == 3 && code[0] >= '1' && code[0] <= '5' && code[1] == '.' &&
                       code[2] >= '1' && code[2] <= '3';
  if (!isKnown) return "city_annotations.city";
  return std::string("city_annotations.") + ranks[code[2] - '1'] + sizes[code[0] - '1'];
}

}  // namespace

std::string RoadTypeToEdge(RoadType type) { return stylesOf(type).edge; }
std::string RoadTypeTo2dLabel(RoadType type) { return stylesOf(type).flatLabel; }
std::string RoadTypeTo3dLabel(RoadType type) { return stylesOf(type).billboardLabel; }

// The subtype counts only for railways and borders and is ignored for the rest.
std::string LineTypeToEdge(LineType type, const std::string& subType) {
  switch (type) {
    case LineType_Unknown:
      return "unknown";
    case LineType_Canal:
      return "canal";
    case LineType_Railway:
      return lookUp(metroLines, subType, "rail");
    case LineType_Border:
      return lookUp(borders, subType);
    default:
      return "";
  }
}

std::string AreaTypeToPolygon(AreaType type, const std::string& subType) {
  // Buildings are the one type whose subtype matters. A subtype that isn't listed falls back to
  // the type's own name from areas.
  if (type == AreaType_Building) return lookUp(buildings, subType, areas[type]);
  // Twenty names, so 0 to 19 are valid; anything else, a negative value included, gives an empty
  // name.
  return static_cast<size_t>(type) < std::size(areas) ? areas[type] : "";
}

// The main type must be settled first, since the code alone is ambiguous: "s" is a street as a
// road name and a state as a region label.
std::string PoiTypeTo2dLabel(const PointFeature& point) {
  const std::string& code = point.subtype();
  switch (point.maintype()) {
    case PointType_RoadName:
      return lookUp(roadLabels, code);
    case PointType_RoadShield: {
      const std::string shield = RoadIconStyleName(point.name(), point.country(), code);
      // Tested before the prefix goes on, or an unknown shield would become the bare
      // "annotations.highway_". A known one reads "annotations.highway_DEA_2".
      return shield.empty() ? "" : "annotations.highway_" + shield;
    }
    case PointType_LineSymbol:
      // Any code other than "t" counts as an arrow.
      return code == "t" ? "line" : "arrow";
    case PointType_AreaLabel:
      return lookUp(areaLabels, code);
    case PointType_PlaceLabel:
      return CityTypeToLabelStyle(code);
    case PointType_PlaceOfInterest:
      // An unlisted code becomes "poi_annotations.default", so a place of interest always gets a
      // style. The prefix is made a std::string first because two character pointers can't be
      // added.
      return std::string("poi_annotations.") + lookUp(placeIcons, code, "default");
    case PointType_RegionLabel:
      return lookUp(regionLabels, code);
    default:
      return "";
  }
}

std::string PoiTypeTo3dLabel(const PointFeature& point) {
  // The code is not consulted, so all road names share this style here, unlike in the flat
  // version.
  if (point.maintype() == PointType_RoadName) return "billboard_labels.default";
  // Shields take the same style as in the flat view; other points get an empty name.
  return point.maintype() == PointType_RoadShield ? PoiTypeTo2dLabel(point) : "";
}

}  // namespace Qz::Maps
