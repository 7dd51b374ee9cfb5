/*
 * Ranks areas for drawing, where the lighter of two goes first and a heavier one that overlaps it
 * ends up on top. GetAfWeight chooses by main type and, for parks, water and buildings, by sub
 * type too. Buildings go on to GetAfBuildingWeight, which searches a table of code ranges. Nothing
 * here reads the state of a MapConfig, so the weights don't depend on Initialize or Setup.
 */
#include <algorithm>
#include <charconv>
#include <cstdint>

#include "maptiles/config/MapConfig.h"
#include "messages/map/map.vector.pb.h"

namespace micro {
namespace {

// Sub types from the first to the last. The first row that holds one counts.
struct Buildings {
  // A row for one code gives only weight and first, as last then equals first. The step divides in
  // the search, so it must not be 0.
  int weight;
  uint32_t first, last = first, step = 1;
};

// Ranges overlap, so a row for a single code must stand above the range that holds it: 200000010
// weighs 48, though the later range from 200000004 to 200000018 would give 87.
constexpr Buildings buildings[] = {{42, 2000403},
                                   {42, 200000009},
                                   {45, 2000420},
                                   {45, 200000002, 200000003},
                                   {47, 2000123},
                                   {47, 200000019},
                                   {48, 200000010},
                                   {50, 2000124},
                                   {50, 200000023},
                                   {52, 2000408},
                                   {52, 200000016},
                                   {55, 9997008},
                                   {58, 9997007},
                                   {60, 2005414},
                                   {62, 2005407},
                                   {62, 200000017},
                                   {64, 2005408},
                                   {66, 2005409},
                                   {68, 2000457},
                                   {68, 200000033},
                                   {69, 2000200},
                                   {69, 200000027, 200000028},
                                   {82, 2005850},
                                   {82, 200000001},
                                   {84, 2009011},
                                   {83, 2009000, 2009013},
                                   {83, 2005000, 2005700, 50},
                                   {87, 2000000},
                                   {87, 2009014},
                                   {87, 2005001, 2005007},
                                   {87, 2005101, 2005104},
                                   {87, 2005151, 2005152},
                                   {87, 2005201},
                                   {87, 2005251, 2005256},
                                   {87, 2005301},
                                   {87, 2005351, 2005352},
                                   {87, 2005401, 2005413},
                                   {87, 2005451},
                                   {87, 2005501, 2005514},
                                   {87, 2005551, 2005552},
                                   {87, 2005601, 2005602},
                                   {87, 2005651, 2005656},
                                   {87, 2005750, 2005755},
                                   {87, 2005800, 2005801},
                                   {87, 200000004, 200000018},
                                   {87, 200000022, 200000035}};

// Weight 3 lies under all but built-up land; 80 lies over woodland and over buildings up to 69.
int waterWeight(const std::string& subType) {
  if (subType == "500116") return 3;
  for (const char* const middle : {"500412", "500421", "507116", "500414"})
    if (subType == middle) return 75;
  return 80;
}

}  // namespace

int MapConfig::GetAfBuildingWeight(const std::string& subType) {
  constexpr int otherBuilding = 41;
  uint32_t code = 0;
  const char* const end = subType.data() + subType.size();
  // Text such as "12a" or "-5" stops the parser before the end and gets 41, as does a leading
  // zero. Empty text or a number beyond 32 bits passes this test with code still 0, which no row
  // holds, so it gets 41 as well.
  if (subType.starts_with('0') || std::from_chars(subType.data(), end, code).ptr != end)
    return otherBuilding;
  const auto found = std::ranges::find_if(buildings, [code](const Buildings& row) {
    // The first comparison keeps the unsigned subtraction from wrapping. In the row from 2005000
    // with step 50, 2005650 matches because 650 % 50 is 0, while 2005101 leaves 1 and finds 87
    // further down.
    return code >= row.first && code <= row.last && (code - row.first) % row.step == 0;
  });
  return found == std::end(buildings) ? otherBuilding : found->weight;
}

int MapConfig::GetAfWeight(const proto::AreaFeature* area) {
  // A null area is treated as unknown and gets the default, the heaviest weight.
  switch (area ? area->maintype() : proto::AreaType_Unknown) {
    case proto::AreaType_Building:
      return GetAfBuildingWeight(area->subtype());
    case proto::AreaType_Woodland:
      return 40;
    case proto::AreaType_Park:
      return area->subtype() == "900130" ? 15 : area->subtype() == "900150" ? 43 : 12;
    case proto::AreaType_Island:
      return 20;
    case proto::AreaType_Airport:
      return 25;
    case proto::AreaType_AircraftRoad:
      return 26;
    case proto::AreaType_Pedestrian:
    case proto::AreaType_Reservation:
      return 24;
    case proto::AreaType_Military:
      return 27;
    case proto::AreaType_Water:
      return waterWeight(area->subtype());
    case proto::AreaType_BuiltUp:
      return 1;
    default:
      return 999999;
  }
}

}  // namespace micro
