#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace region {

// Longitude and latitude in millionths of a degree.
struct Point {
  int32_t x = 0, y = 0;

  bool operator==(const Point&) const = default;
};

struct Box {
  int32_t west = INT32_MAX, south = INT32_MAX, east = INT32_MIN, north = INT32_MIN;

  void extend(const Point& point);
  void extend(const Box& box);
  void widen(int32_t by);
  bool isEmpty() const { return west > east; }
  Point centre() const { return {west / 2 + east / 2, south / 2 + north / 2}; }
};

struct HouseNumbers {
  uint32_t first = 0, last = 0;  // first 0: none

  bool isEmpty() const { return first == 0; }
};

// What a road has to do with others at a junction, as guidance needs it: lanes that lead on, forks,
// signs, toll booths, pictures. All roads of one relation name its id.
struct Relation {
  enum Kind { Lanes, Fork, Sign, TollBooth, View };
  enum Role : uint8_t { Begin = 1, Middle = 2, End = 3 };

  Kind kind;
  uint32_t id = 0;
  Role role = Begin;
  uint8_t end = 1;         // of the road: 0 where it begins, 1 where it ends
  std::string text = {};   // lanes as "1/1,2/2"; what a sign says; the name of a picture
  std::string exit = {};   // number, on a sign
  std::string route = {};  // number, on a sign
};

// One stretch of road between two nodes.
struct Road {
  uint32_t from = 0, to = 0;  // nodes; its shape runs from the one to the other
  std::vector<Point> bends;   // between the nodes

  uint8_t functionClass = 1;  // 1 local to 5 motorway
  uint8_t type = 4;           // 0 motorway, 2 arterial, 4 local
  uint8_t subType = 1;        // 0 roundabout, 1 ordinary, 5 ramp, 11 tunnel, 12 bridge
  uint8_t speedCategory = 9;  // 1 (35 m/s) to 16 (1 m/s)
  bool forward = true, backward = true;
  bool through = true;
  bool toll = false, hov = false, unpaved = false;
  uint8_t driveSide = 0;  // 2: on the left
  uint16_t fromLevel = 0, toLevel = 0;

  std::vector<uint32_t> names, otherNames, routeNumbers;  // streets
  HouseNumbers left, right;
  uint8_t speedLimit = 0;         // km/h; 0: none
  std::vector<uint32_t> lanes;    // from the right: turn marks, and from bit 24 the direction
  std::vector<uint32_t> cameras;  // on the road
  std::vector<Relation> relations;
  // By which traffic messages name the road, such as "112+01234": a country, two digits of a table,
  // a direction and the number of a place. For those who drive forward, and backward.
  std::vector<std::string> trafficCodes[2];

  // The street by which it is called.
  std::optional<uint32_t> mainStreet() const;
};

// It is forbidden to drive these roads one after the other.
struct Turn {
  std::vector<uint32_t> roads;
  std::vector<bool> forward;  // how each is driven
  uint8_t type = 1;           // 5 and 6 are only to be avoided
  std::string period;         // the validity period as it is stored; empty: always
};

struct Admin {
  std::string country = "USA", state = "CALIFORNIA", city, language = "ENG";
  std::string zip;
  std::string otherCity = {}, otherLanguage = {};  // the city's name in a second language
  std::optional<Point> centre;
  Box box;
};

// All roads of one name in one city.
struct Street {
  std::string name;
  uint32_t admin = 0;
};

// One that has its own place on a street.
struct House {
  Point at;
  uint32_t street = 0;
  uint32_t number = 0;
  std::string suffix = {};  // the "A" of 12A
};

inline constexpr size_t longestPhone = 62;

struct Place {
  Point at;
  std::string name;
  std::vector<uint16_t> categories;
  std::string phone;
  std::string street;
  uint32_t houseNumber = 0;
};

// A name that the map shows.
struct Label {
  Point at;
  std::string text;
  uint8_t mainType = 2;
  std::string subType = "1";
  std::string country = {};
  std::vector<uint16_t> directions = {};  // in which it may be written
};

// A name that is written along a line.
struct LineLabel : Label {
  std::vector<Point> line;
};

struct Airport {
  Point at;
  std::string code, name;
  uint32_t admin = 0;
  std::string phone = {}, street = {};
  uint32_t houseNumber = 0;
};

struct Camera {
  Point at;
  uint16_t angle = 0xFFFF, limit = 0xFFFF, category = 0xFFFF;  // 0xFFFF: not known
};

struct Area {
  std::vector<std::vector<Point>> rings;  // the outer one clockwise, then the holes
  std::string name;
  uint16_t featureCode = 7110;
  uint8_t displayClass = 1;
  std::string subType = {};  // digits
};

// A railway, a river or a border.
struct Line {
  std::vector<Point> points;
  std::string name;
  uint8_t themeCode = 42;    // 43 is a waterway, 11 a border
  std::string subType = {};  // digits
};

// All that a small part of the world consists of. References are positions in these lists.
struct Region {
  std::string market =
      "NA";  // whose way of guidance is used: EU, SA, CN or GCC; else North America
  std::vector<Point> nodes;
  std::map<char, uint32_t> letters;  // of the nodes, when the region was drawn
  std::vector<Road> roads;
  std::vector<Turn> turns;
  std::vector<Admin> admins;
  std::vector<Street> streets;
  std::vector<House> houses;
  std::vector<Place> places;
  std::vector<Area> areas, states;  // states have their full names
  std::vector<Line> lines;
  std::vector<Label> labels;
  std::vector<LineLabel> lineLabels, curvedLabels;
  std::vector<Airport> airports;
  std::vector<Camera> cameras;
  std::map<uint16_t, std::string> categories;  // names of the places' categories
  // Where there is one, all data lie in a file that opens only for those who ask for this province.
  std::string province;
  int32_t utcOffset = 0;  // of the time in which turns are forbidden, as it is stored

  // The street of this name; a new one where there is none.
  uint32_t street(const std::string& name, uint32_t admin);

  // The road that was drawn between two nodes; the first of several.
  std::optional<uint32_t> findRoad(char from, char to) const;
  // Makes the box of each city hold its roads, and sets its centre where there is none.
  void placeAdmins();

  std::vector<Point> shape(const Road& road) const;
  uint32_t length(const Road& road) const;  // metres, at least 1
  std::vector<std::vector<uint32_t>> roadsOfStreets() const;
  // The city of each road. One without a name lies in that of a neighbour, else in the nearest.
  std::vector<uint32_t> adminsOfRoads() const;
  std::vector<uint32_t> mainRoads() const;  // which maps of large areas show
  Box bounds() const;
  std::vector<Point> outline() const;  // a ring around all

 private:
  std::map<std::pair<std::string, uint32_t>, uint32_t> streetNumbers_;
};

// Metres between two points.
double distance(const Point& a, const Point& b);
// The compass bearing from one point to another in whole degrees, 0 to 359.
uint32_t bearing(const Point& from, const Point& to);

}  // namespace region
