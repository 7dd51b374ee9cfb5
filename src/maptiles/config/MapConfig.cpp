/*
 * Fills the tables that the readers consult and holds the conversions too long for the header.
 * Initialize stores for each level the feature type of each kind and the road types whose names
 * are hidden; Setup stores how database codes become tile types. Both must have run before threads
 * share the object, since nothing here locks. The road conversion and the state lookup are static
 * and need neither.
 */
#include "maptiles/config/MapConfig.h"

#include <string_view>
#include <vector>

#include "mapdb/common/Utf8Case.h"
#include "messages/map/map.vector.pb.h"

namespace micro {
namespace {

// Indexed by Kind, so the order must follow that enum; an entry out of place would make a level
// read the wrong features.
constexpr const char* kindKeys[MapConfig::KindCount] = {"AF",  "LF",  "RF", "PLF",
                                                        "LLF", "SPF", "SB"};

// Each row maps a dataType to a protoType, or to defaultType if it names none. A row whose type
// the enum doesn't know is dropped rather than given the default, so its code later converts to 0.
// When a dataType is repeated, the last valid row wins.
std::map<int, int> readCodes(const MapConfig::Handle& table, bool (*isValid)(int)) {
  int32_t fallback = 0;
  if (table.GetSetting("defaultType", fallback) && !isValid(fallback)) fallback = 0;
  std::map<int, int> codes;
  for (auto row = table.GetChildHandle(); !row.IsEmpty(); row = row.GetSiblingHandle()) {
    int32_t code = 0, type = fallback;
    row.GetSetting("protoType", type);
    if (row.GetSetting("dataType", code) && isValid(type)) codes[code] = type;
  }
  return codes;
}

struct State {
  // In capitals, since the lookup compares it with a name turned to upper case.
  std::string_view name;
  const char* code;
};

constexpr State states[] = {
    {"ALABAMA", "AL"},        {"ALASKA", "AK"},       {"ARIZONA", "AZ"},
    {"ARKANSAS", "AR"},       {"CALIFORNIA", "CA"},   {"COLORADO", "CO"},
    {"CONNECTICUT", "CT"},    {"DELAWARE", "DE"},     {"DISTRICT OF COLUMBIA", "DC"},
    {"FLORIDA", "FL"},        {"GEORGIA", "GA"},      {"HAWAII", "HI"},
    {"IDAHO", "ID"},          {"ILLINOIS", "IL"},     {"INDIANA", "IN"},
    {"IOWA", "IA"},           {"KANSAS", "KS"},       {"KENTUCKY", "KY"},
    {"LOUISIANA", "LA"},      {"MAINE", "ME"},        {"MARYLAND", "MD"},
    {"MASSACHUSETTS", "MA"},  {"MICHIGAN", "MI"},     {"MINNESOTA", "MN"},
    {"MISSISSIPPI", "MS"},    {"MISSOURI", "MO"},     {"MONTANA", "MT"},
    {"NEBRASKA", "NE"},       {"NEVADA", "NV"},       {"NEW HAMPSHIRE", "NH"},
    {"NEW JERSEY", "NJ"},     {"NEW MEXICO", "NM"},   {"NEW YORK", "NY"},
    {"NORTH CAROLINA", "NC"}, {"NORTH DAKOTA", "ND"}, {"OHIO", "OH"},
    {"OKLAHOMA", "OK"},       {"OREGON", "OR"},       {"PENNSYLVANIA", "PA"},
    {"PUERTO RICO", "PR"},    {"RHODE ISLAND", "RI"}, {"SOUTH CAROLINA", "SC"},
    {"SOUTH DAKOTA", "SD"},   {"TENNESSEE", "TN"},    {"TEXAS", "TX"},
    {"UTAH", "UT"},           {"VERMONT", "VT"},      {"VIRGIN ISLANDS", "VI"},
    {"VIRGINIA", "VA"},       {"WASHINGTON", "WA"},   {"WEST VIRGINIA", "WV"},
    {"WISCONSIN", "WI"},      {"WYOMING", "WY"},
};

}  // namespace

// Stops at the first missing level and returns 0; the levels before it and the region's states are
// then already stored, so the object is only partly filled.
int MapConfig::Initialize(const Handle& vectorMap, const Handle& dataInfo) {
  std::vector<std::string> codes;
  dataInfo.GetChildHandle("region_content").GetSetting("value", codes);
  regionStates_.insert(codes.begin(), codes.end());
  vectorMap.GetChildHandle("BoundaryCheck").GetSetting("value", isBoundaryCheckOn_);

  const Handle mapping = vectorMap.GetChildHandle("LevelMapping");
  for (int level = 0; level < levelCount; ++level) {
    const Handle element = mapping.GetChildHandle(("Level" + std::to_string(level)).c_str());
    if (element.IsEmpty()) return 0;
    for (int kind = 0; kind < KindCount; ++kind)
      levels_[level].types[kind] = element.GetSetting(kindKeys[kind]);
    int32_t mask = 0;
    element.GetSetting("FilterRoadName", mask);
    // Bit n hides the names of road type n as the tile numbers it, not as the database does: a
    // mask of 24 has bits 3 and 4, so types 3 and 4 lose their names.
    levels_[level].namelessRoadTypes = static_cast<uint32_t>(mask);
  }
  return 1;
}

int MapConfig::Setup(const Handle& service) {
  // The first call that fills a table decides; later calls change nothing.
  if (!areaTypes_.empty() || !lineTypes_.empty() || !roadTypes_.empty() || !roadSubTypes_.empty())
    return 1;
  // The service's own mapping replaces the built-in one as a whole. A table without valid rows
  // stays empty, and all its codes convert to 0.
  if (const Handle own = service.GetChildHandle("ProtoTypeMapping"); !own.IsEmpty()) {
    areaTypes_ = readCodes(own.GetChildHandle("AreaType"), proto::AreaType_IsValid);
    lineTypes_ = readCodes(own.GetChildHandle("LineType"), proto::LineType_IsValid);
    roadTypes_ = readCodes(own.GetChildHandle("RoadType"), proto::RoadType_IsValid);
    roadSubTypes_ = readCodes(own.GetChildHandle("RoadSubType"), proto::RoadSubType_IsValid);
    return 1;
  }
  areaTypes_ = {{7110, 1},  {7120, 2},  {7165, 3},  {7170, 4},  {7180, 5},  {9050, 6},  {9051, 7},
                {9052, 8},  {9053, 9},  {9054, 10}, {9058, 11}, {9067, 12}, {9070, 13}, {9072, 14},
                {9073, 15}, {9074, 16}, {4310, 17}, {3110, 18}, {7199, 19}};
  lineTypes_ = {{43, 1}, {42, 2}, {11, 3}};
  roadTypes_ = {{1, 1}, {2, 2}, {3, 3}, {4, 4}, {15, 5}, {25, 6}, {10, 7}, {35, 8}, {45, 9}};
  roadSubTypes_ = {{1, 1}, {3, 2}, {5, 3}};
  return 1;
}

// Yields codes that still have to pass through ConvertRoadType and ConvertRoadSubType. Take route
// type 3, function class 2 and speed 8: a name with "%&R" gives sub type 3 and so Arterial, any
// other name gives sub type 2 and Street.
void MapConfig::PLOMB2MMDE_Road(int& type, int& subType, int routeType, int routeSubType,
                                int functionClass, int speed, const std::string& name) {
  enum { Highway = 1, Arterial = 2, Street = 3, Small = 4, HighwayRamp = 15, Ramp = 25 };
  constexpr int rampSubType = 5, smallSubType = 7, lastHighwayType = 1, lastPublicType = 6;
  const bool isNumberedRoute = speed <= 8 && functionClass == 2 && name.find("%&R") != name.npos;
  subType = isNumberedRoute ? 3 : functionClass;
  const bool isRamp = routeSubType == rampSubType;
  // Tested before the ramps, so that sub type 7 or a route type outside 0 to 6 is Small whatever
  // else holds.
  if (routeSubType == smallSubType || routeType < 0 || routeType > lastPublicType)
    type = Small;
  else if (routeType <= lastHighwayType)
    type = isRamp ? HighwayRamp : Highway;
  else
    type = isRamp ? Ramp : subType <= 2 ? Street : Arterial;
}

// Ignores case but needs the whole name: "New York" gives "NY". When nothing matches, code keeps
// its old value.
bool MapConfig::GetAbbrOfStateName(const std::string& name, std::string& code) {
  const std::string upper = Qz::MapDb::StringToUpper(name);
  for (const State& state : states) {
    if (state.name != upper) continue;
    code = state.code;
    return true;
  }
  return false;
}

}  // namespace micro
