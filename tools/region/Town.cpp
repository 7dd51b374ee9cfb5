/*
 * Makes a region for a town laid out as a grid, with features at places that follow from row and
 * column numbers. Town::make() hands over to a Builder, which fills one Region step by step and
 * gives it away. Crossings and cities come first, then the blocks between crossings, whose road
 * indexes are kept by crossing in two maps. Districts and the street label look roads up there, so
 * they must come after the blocks. Motorways have nodes and roads of their own and join the grid
 * by ramps.
 */
#include "region/Town.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>

namespace region {
namespace {

constexpr int32_t block = 900;  // millionths of a degree of latitude, 100 metres
constexpr Point corner{-122000000, 37400000};
constexpr uint32_t citySize = 50;  // blocks, at most

const char* const Trees[] = {"ACACIA", "ASH",     "BEECH",  "BIRCH",  "CEDAR",  "CHERRY", "ELM",
                             "HAZEL",  "JUNIPER", "LAUREL", "LINDEN", "MAPLE",  "OAK",    "OLIVE",
                             "PALM",   "POPLAR",  "SPRUCE", "WALNUT", "WILLOW", "YEW"};
const char* const Cities[] = {"SPRINGTOWN", "LAKEVIEW", "FAIRMONT", "KINGSTON", "RIVERDALE"};

struct Shop {
  const char* name;
  uint16_t category;
};
const Shop Shops[] = {{"CAFE", 102}, {"DINER", 101}, {"GAS STATION", 200}, {"HOTEL", 300}};

// A name out of a list, with a number once they have all been used.
template <size_t N>
std::string pick(const char* const (&names)[N], uint32_t number) {
  // With the 20 trees, 5 gives CHERRY and 45 gives CHERRY 3, since 45 % 20 is 5 and 45 / 20 + 1 is
  // 3.
  const std::string name = names[number % N];
  return number < N ? name : name + ' ' + std::to_string(number / N + 1);
}

class Builder {
 public:
  explicit Builder(const Town& town) : town_(town) {}

  Region build() {
    // The crossings must be the first nodes and in this order, because town_.node() is used as
    // their index from here on.
    for (uint32_t row = 0; row < town_.rows; ++row)
      for (uint32_t column = 0; column < town_.columns; ++column)
        region_.nodes.push_back(at(column, row));
    addCities();
    for (uint32_t row = 0; row < town_.rows; ++row)
      for (uint32_t column = 0; column < town_.columns; ++column) {
        // The last column has no block to its east and the last row none to its south, so the maps
        // of roads get no entry there.
        if (column + 1 < town_.columns) addBlock(column, row, false);
        if (row + 1 < town_.rows) addBlock(column, row, true);
      }
    for (uint32_t row = 0; row < town_.rows; row += 10)
      for (uint32_t column = 0; column < town_.columns; column += 10) addDistrict(column, row);
    // Rows 3, 103, 203 and so on, the same for which addBlock() turns avenues into bridges; the
    // two must change together.
    for (uint32_t row = 3; row + 1 < town_.rows; row += 100) addMotorway(row);
    addDeadEnd();
    addRailway();
    region_.categories = {
        {100, "Food"}, {101, "Restaurant"}, {102, "Cafe"}, {200, "Fuel"}, {300, "Hotel"}};
    region_.airports.push_back(
        {at(town_.columns, 0), "SPT", "SPRINGTOWN AIRPORT", 0, "4085559000", "STREET 1", 1});
    region_.states.push_back({{region_.outline()}, region_.admins[0].state});
    region_.placeAdmins();
    // Moves the member out, so a Builder can build only once.
    return std::move(region_);
  }

 private:
  // Metres are steps to the east and to the south of the crossing.
  static Point at(uint32_t column, uint32_t row, double east = 0, double south = 0) {
    // A block is 900 units of latitude but about 1133 of longitude. The scale is that of the
    // corner for all rows, which keeps the avenues straight. Rows count southward, hence the minus
    // for y.
    const double scale = std::cos(corner.y * M_PI / 180e6);
    return {corner.x + static_cast<int32_t>(std::lround((column + east / 100) * block / scale)),
            corner.y - static_cast<int32_t>(std::lround((row + south / 100) * block))};
  }

  uint32_t addNode(const Point& point) {
    region_.nodes.push_back(point);
    return static_cast<uint32_t>(region_.nodes.size() - 1);
  }
  uint32_t addRoad(Road road) {
    region_.roads.push_back(std::move(road));
    return static_cast<uint32_t>(region_.roads.size() - 1);
  }
  uint32_t street(const std::string& name, uint32_t column, uint32_t row) {
    return region_.street(name, city(column, row));
  }

  // --- Cities

  uint32_t citiesAcross() const { return std::max(2u, (town_.columns + citySize - 1) / citySize); }
  // Cities are numbered row by row, and the columns are shared out evenly. With 120 columns there
  // are 3 across, each 40 wide, so column 70 in row 60 lies in city 1 * 3 + 1 = 4.
  uint32_t city(uint32_t column, uint32_t row) const {
    return row / citySize * citiesAcross() + column * citiesAcross() / town_.columns;
  }

  void addCities() {
    // The last crossing lies in the city with the highest number.
    const uint32_t count = city(town_.columns - 1, town_.rows - 1) + 1;
    for (uint32_t i = 0; i < count; ++i) {
      Admin admin;
      admin.city = pick(Cities, i);
      admin.zip = std::to_string(94001 + i);
      region_.admins.push_back(admin);
    }
    // A city's label goes to its first crossing in this scan, which leaves out the town's edge at
    // the north and west. With 120 columns, city 0 gets column 1 and city 1 gets column 40, both
    // in row 2.
    std::vector<bool> hasLabel(count);
    for (uint32_t row = citySize / 20; row < town_.rows; ++row)
      for (uint32_t column = 1; column < town_.columns; ++column)
        if (const uint32_t i = city(column, row); !hasLabel[i]) {
          hasLabel[i] = true;
          region_.labels.push_back({at(column, row), region_.admins[i].city, 2, "1", "USA"});
        }
  }

  // --- Streets

  static uint8_t classOf(uint32_t line) {
    return line % 40 == 12 ? 4 : line % 10 == 2 ? 3 : line % 5 == 2 ? 2 : 1;
  }

  void addBlock(uint32_t column, uint32_t row, bool isAvenue) {
    const uint32_t line = isAvenue ? column : row, along = isAvenue ? row : column;
    Road road;
    road.from = town_.node(column, row);
    road.to = isAvenue ? town_.node(column, row + 1) : town_.node(column + 1, row);
    road.functionClass = classOf(line);
    road.type = road.functionClass >= 3 ? 2 : road.functionClass == 2 ? 3 : 4;
    road.speedCategory = road.functionClass >= 3 ? 7 : road.functionClass == 2 ? 8 : 9;
    road.speedLimit = road.functionClass >= 3 ? 60 : 50;
    road.forward = isAvenue || line % 10 != 5;
    road.backward = isAvenue || line % 10 != 4;
    if (isAvenue && row % 100 == 3) road.subType = Bridge;  // over the motorway
    road.names = {
        street(isAvenue ? pick(Trees, line) + " AVENUE" : "STREET " + std::to_string(line + 1),
               column, row)};
    // Odd numbers are on the left and even ones on the right, a hundred per block: the fourth
    // block has 301 to 399 and 302 to 398.
    road.left = {100 * along + 1, 100 * along + 99};
    road.right = {100 * along + 2, 100 * along + 98};
    (isAvenue ? avenues_ : streets_)[road.from] = addRoad(road);
  }

  // What there is once in ten blocks each way.
  void addDistrict(uint32_t column, uint32_t row) {
    // The roundabout at column + 4 needs a block to its east, so a town of 12 columns has
    // districts at column 0 but none at 10.
    if (column + 5 >= town_.columns || row + 5 >= town_.rows) return;
    addRoundabout(column + 4, row + 1);

    const auto node = [&](uint32_t c, uint32_t r) { return town_.node(column + c, row + r); };
    Turn turn;
    // The three roads join end to end: east, south, then east again. All are driven as they were
    // drawn.
    turn.roads = {streets_[node(0, 0)], avenues_[node(1, 0)], streets_[node(1, 1)]};
    turn.forward = {true, true, true};
    region_.turns.push_back(std::move(turn));

    const uint32_t number = static_cast<uint32_t>(region_.places.size());
    for (uint32_t i = 0; i < 4; ++i) {
      const Shop& shop = Shops[i];
      Place place;
      place.at = at(column + i, row + i, 50, 10);
      place.name = pick(Trees, number + i) + ' ' + shop.name;
      place.categories = {shop.category};
      place.phone = std::to_string(4085550000 + number + i);
      place.street = region_.streets[region_.roads[streets_[node(i, i)]].names[0]].name;
      // The middle of the block, as the place lies 50 metres along it. The number is even, which
      // fits its spot south of the street, the right side of a road drawn eastward.
      place.houseNumber = 100 * (column + i) + 50;
      region_.places.push_back(place);
    }
    Area park;
    park.name = pick(Trees, number) + " PARK";
    park.featureCode = 7170;
    park.rings = {{at(column + 2, row + 4, 10, 90), at(column + 2, row + 4, 10, 10),
                   at(column + 2, row + 4, 90, 10), at(column + 2, row + 4, 90, 90)}};
    region_.areas.push_back(park);
  }

  // Puts a ring of four one-way roads in the place of a crossing.
  void addRoundabout(uint32_t column, uint32_t row) {
    const uint32_t crossing = town_.node(column, row);
    const std::array<uint32_t, 4> ring = {
        // against the clock from the south
        addNode(at(column, row, 0, 15)), addNode(at(column, row, 15, 0)),
        addNode(at(column, row, 0, -15)), crossing};
    // The crossing itself becomes the western node, so the street that arrives from the west can
    // stay as it is. The other three roads are moved to the nodes on their sides, which is why all
    // blocks must exist by now.
    region_.nodes[crossing] = at(column, row, -15, 0);
    region_.roads[avenues_[crossing]].from = ring[0];
    region_.roads[streets_[crossing]].from = ring[1];
    region_.roads[avenues_[town_.node(column, row - 1)]].to = ring[2];
    for (size_t i = 0; i < 4; ++i) {
      Road road;
      road.from = ring[i];
      road.to = ring[(i + 1) % 4];
      road.subType = Roundabout;
      road.backward = false;
      addRoad(road);
    }
  }

  void addDeadEnd() {
    Road road;
    road.from = town_.node(town_.columns - 1, town_.rows - 1);
    road.to = addNode(at(town_.columns - 1, town_.rows - 1, 0, 60));
    road.names = {street("LAST COURT", town_.columns - 1, town_.rows - 1)};
    road.left = {1, 9};
    // House 1 stands 6 metres down the road and house 9 stands 54, just short of its end at 60.
    // They lie to the east, the left side of a road drawn southward.
    for (uint32_t number = 1; number <= 9; number += 2)  // its houses are known one by one
      region_.houses.push_back(
          {at(town_.columns - 1, town_.rows - 1, 10, 6.0 * number), road.names[0], number});
    addRoad(road);
  }

  // North of the town, with its name beside it; and the name of a street along that.
  void addRailway() {
    const std::vector<Point> railway = {at(0, 0, 0, -50), at(town_.columns - 1, 0, 0, -50)};
    region_.lines.push_back({railway, "RAILWAY"});
    region_.curvedLabels.push_back({{railway[0], "RAILWAY", 1, "a"}, railway});
    const uint32_t row = 2, first = streets_[town_.node(0, row)];
    region_.lineLabels.push_back({{at(1, row), region_.streets[region_.roads[first].names[0]].name},
                                  {at(1, row), at(town_.columns - 2, row)}});
  }

  // --- The motorway

  // Between two streets, a carriageway each way. At some avenues there are a way off and a way on.
  void addMotorway(uint32_t row) {
    for (const bool isEastbound : {true, false}) {
      std::vector<uint32_t> exits;
      // With 30 columns the exits are at 2, 12, 22 and 28. An exit that fits both conditions is
      // listed once.
      for (uint32_t c = 2; c < town_.columns; ++c)
        if (c % 10 == 2 || c == town_.columns - 2) exits.push_back(c);
      if (!isEastbound) std::reverse(exits.begin(), exits.end());

      // Eastbound runs 60 metres south of the street and westbound 40, so traffic keeps to the
      // right. The sign of ahead turns offsets along the road into the direction of driving.
      const double side = isEastbound ? 60 : 40, ahead = isEastbound ? 40 : -40;
      const uint32_t first = isEastbound ? 0 : town_.columns - 1;
      uint32_t last = addNode(at(first, row, -10 * ahead, side));
      for (const uint32_t exit : exits) {
        const uint32_t off = addNode(at(exit, row, -ahead, side));
        const uint32_t on = addNode(at(exit, row, ahead, side));
        // Each carriageway uses the crossing on its own right side: the street to the south for
        // eastbound, the one to the north for westbound.
        const uint32_t crossing = town_.node(exit, isEastbound ? row + 1 : row);
        const uint32_t before = addCarriageway(last, off, exit, row);
        const uint32_t ramp = addRamp(off, crossing);
        addExit(before, ramp, exit, row);
        // This carriageway and then the ramp must remain the last roads made for an exit, because
        // addTollBooth() finds the carriageway by counting back from the final one.
        addCarriageway(off, on, exit, row);
        addRamp(crossing, on);
        last = on;
      }
      const uint32_t end = addNode(at(town_.columns - 1 - first, row, 10 * ahead, side));
      addTollBooth(addCarriageway(last, end, town_.columns - 1 - first, row));
    }
  }

  uint32_t addCarriageway(uint32_t from, uint32_t to, uint32_t column, uint32_t row) {
    Road road;
    road.from = from;
    road.to = to;
    road.functionClass = 5;
    road.type = 0;
    road.speedCategory = 3;
    road.speedLimit = 100;
    road.backward = false;
    road.routeNumbers = {street("I " + std::to_string(80 + row / 100), column, row)};
    // The counter runs through 1 to 65535 and starts again, so the number has at most five digits
    // and the padding below cannot go negative. The first becomes 00001.
    std::string place = std::to_string(trafficCodes_++ % 65535 + 1);
    place.insert(0, 5 - place.size(), '0');
    road.trafficCodes[0] = {"112+" + place};
    return addRoad(road);
  }

  uint32_t addRamp(uint32_t from, uint32_t to) {
    Road road;
    road.from = from;
    road.to = to;
    road.functionClass = 3;
    road.type = 0;
    road.subType = Ramp;
    road.speedCategory = 8;
    road.backward = false;
    return addRoad(road);
  }

  // Three lanes, of which the right one leads off; a sign; a fork; a picture; a camera before it.
  void addExit(uint32_t motorway, uint32_t ramp, uint32_t column, uint32_t row) {
    constexpr uint32_t straight = 1, toTheRight = 4, runsAlong = 1u << 24;
    // The reference holds only while no road is added, as that may reallocate the vector; the ramp
    // must exist before this call.
    Road& road = region_.roads[motorway];
    road.lanes = {runsAlong | toTheRight, runsAlong | straight,
                  runsAlong | straight};  // from the right
    const std::string number = std::to_string(column);
    const std::string avenue = pick(Trees, column) + " AVENUE";
    for (const auto& [kind, text] : {std::pair{Relation::Lanes, std::string("1/1")},
                                     {Relation::Sign, avenue},
                                     {Relation::Fork, std::string()},
                                     {Relation::View, "EXIT" + number + ".JPG"}}) {
      // Each kind gets a number of its own, shared by both halves. The motorway has the beginning
      // at its end, 1, and the ramp has the end at its start, 0, so both halves meet at the node
      // where the ramp leaves.
      Relation relation{kind, ++relations_, Relation::Begin, 1, text};
      if (kind == Relation::Sign) relation.exit = number;
      road.relations.push_back(relation);
      relation.role = Relation::End;
      relation.end = 0;
      region_.roads[ramp].relations.push_back(relation);
    }
    // Holds only at the first exit of the first motorway, which is eastbound, so 0 is the index of
    // the camera added next. It stands 20 metres before the ramp.
    if (row == 3 && region_.cameras.empty()) {
      road.cameras = {0};
      region_.cameras.push_back({at(column, row, -60, 60), 90, 100, 1});
    }
  }

  void addTollBooth(uint32_t last) {
    region_.roads[last].toll = true;
    const uint32_t id = ++relations_;
    // Both halves meet at one node: the start of the last road, 0, is the end of the road before
    // it, 1.
    region_.roads[last].relations.push_back({Relation::TollBooth, id, Relation::End, 0});
    // The road before it was made just before the last ramp.
    region_.roads[last - 2].relations.push_back({Relation::TollBooth, id, Relation::Begin, 1});
  }

  enum SubType : uint8_t { Roundabout = 0, Ramp = 5, Bridge = 12 };

  const Town& town_;
  Region region_;
  // Looking up a crossing without such a road by [] would add an entry for road 0, so ask only
  // where addBlock() has made one. The indexes stay valid because roads are only appended.
  std::map<uint32_t, uint32_t> streets_, avenues_;  // roads to the east and south, by their node
  uint32_t relations_ = 0, trafficCodes_ = 0;
};

}  // namespace

Region Town::make() const { return Builder(*this).build(); }

}  // namespace region
