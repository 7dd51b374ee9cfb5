/*
 * Measures and looks up what a region holds. Lengths and city boxes rest on shape, which joins a
 * road's nodes and bends into one line, and the city of a road rests first on its main street.
 * placeAdmins has to run before adminsOfRoads, which may need the centre of each city. Nothing
 * checks that the numbers of nodes, streets and cities lie within their lists.
 */
#include "region/Region.h"

#include <algorithm>
#include <cmath>

namespace region {
namespace {

constexpr double earthRadius = 6378137;
constexpr double radian = M_PI / 180e6;  // of a millionth of a degree

}  // namespace

// A new box has its limits the wrong way round, so the first point sets all four sides.
void Box::extend(const Point& point) {
  west = std::min(west, point.x);
  south = std::min(south, point.y);
  east = std::max(east, point.x);
  north = std::max(north, point.y);
}

void Box::extend(const Box& box) {
  // The limits of an empty box are the extremes of the number range; taken as points they would
  // stretch this one over everything.
  if (box.isEmpty()) return;
  extend(Point{box.west, box.south});
  extend(Point{box.east, box.north});
}

void Box::widen(int32_t by) {
  west -= by;
  south -= by;
  east += by;
  north += by;
}

// The haversine formula, which stays exact for points close together. A difference of 1000 in
// latitude alone gives about 111.3 metres.
double distance(const Point& a, const Point& b) {
  const double lat1 = a.y * radian, lat2 = b.y * radian;
  const double dLat = std::sin((lat2 - lat1) / 2), dLon = std::sin((b.x - a.x) * radian / 2);
  const double h = dLat * dLat + std::cos(lat1) * std::cos(lat2) * dLon * dLon;
  return 2 * earthRadius * std::asin(std::sqrt(h));
}

uint32_t bearing(const Point& from, const Point& to) {
  // Degrees of longitude are narrowed by the cosine of the latitude, which suffices over short
  // distances. East comes first in atan2, so that angles run clockwise from north.
  const double east = (to.x - from.x) * std::cos(from.y * radian), north = to.y - from.y;
  // Due west gives -90, then 270. The remainder turns 360 into 0.
  return static_cast<uint32_t>(std::lround(std::atan2(east, north) * 180 / M_PI) + 360) % 360;
}

std::optional<uint32_t> Road::mainStreet() const {
  // The order decides: a route number serves only where the road has no name of either kind.
  for (const auto* list : {&names, &otherNames, &routeNumbers})
    if (!list->empty()) return list->front();
  return std::nullopt;
}

uint32_t Region::street(const std::string& name, uint32_t admin) {
  // The number is the position the street would get at the end of the list. It is used only if
  // name and city are new together, so one name in two cities makes two streets. Streets put into
  // the list directly are unknown here and may be added again.
  const auto [found, isNew] =
      streetNumbers_.try_emplace({name, admin}, static_cast<uint32_t>(streets.size()));
  if (isNew) streets.push_back({name, admin});
  return found->second;
}

std::optional<uint32_t> Region::findRoad(char from, char to) const {
  const auto a = letters.find(from), b = letters.find(to);
  if (a == letters.end() || b == letters.end()) return std::nullopt;
  // Either direction counts, whichever way the road was drawn.
  for (uint32_t i = 0; i < roads.size(); ++i)
    if ((roads[i].from == a->second && roads[i].to == b->second) ||
        (roads[i].to == a->second && roads[i].from == b->second))
      return i;
  return std::nullopt;
}

void Region::placeAdmins() {
  // A road stretches the city of each of its streets, so one on a border may widen two.
  for (const Road& road : roads)
    for (const auto* list : {&road.names, &road.otherNames, &road.routeNumbers})
      for (const uint32_t name : *list)
        for (const Point& point : shape(road)) admins[streets[name].admin].box.extend(point);
  // Taken after the boxes have grown. A city without roads or a box of its own gets the whole
  // region.
  const Box all = bounds();
  for (Admin& admin : admins) {
    if (admin.box.isEmpty()) admin.box = all;
    if (!admin.centre) admin.centre = admin.box.centre();
  }
}

std::vector<Point> Region::shape(const Road& road) const {
  std::vector<Point> points{nodes[road.from]};
  points.insert(points.end(), road.bends.begin(), road.bends.end());
  points.push_back(nodes[road.to]);
  return points;
}

uint32_t Region::length(const Road& road) const {
  const std::vector<Point> points = shape(road);
  double sum = 0;
  for (size_t i = 1; i < points.size(); ++i) sum += distance(points[i - 1], points[i]);
  // Rounded to the nearest metre; even a road whose points coincide has length 1.
  return std::max(1u, static_cast<uint32_t>(std::floor(sum + 0.5)));
}

std::vector<std::vector<uint32_t>> Region::roadsOfStreets() const {
  std::vector<std::vector<uint32_t>> result(streets.size());
  for (uint32_t i = 0; i < roads.size(); ++i)
    for (const auto* list : {&roads[i].names, &roads[i].otherNames, &roads[i].routeNumbers})
      for (const uint32_t street : *list) result[street].push_back(i);
  return result;
}

std::vector<uint32_t> Region::adminsOfRoads() const {
  std::vector<std::optional<uint32_t>> ofNodes(nodes.size());
  // Roads with a street mark both their nodes with its city; the last one at a node wins. This has
  // to be finished before any road is judged, as the neighbour may come later in the list.
  for (const Road& road : roads)
    if (const auto name = road.mainStreet())
      ofNodes[road.from] = ofNodes[road.to] = streets[*name].admin;
  const auto adminOf = [&](const Road& road) {
    if (const auto name = road.mainStreet()) return streets[*name].admin;
    // The beginning goes before the end. Only neighbours with a street count, so a city does not
    // spread along a chain of nameless roads.
    for (const uint32_t node : {road.from, road.to})
      if (ofNodes[node]) return *ofNodes[node];
    // Needs at least one city, and a centre for each. Of equally near ones the first is taken.
    const auto nearest = std::ranges::min_element(
        admins, {}, [&](const Admin& admin) { return distance(*admin.centre, nodes[road.from]); });
    return static_cast<uint32_t>(nearest - admins.begin());
  };
  std::vector<uint32_t> result;
  for (const Road& road : roads) result.push_back(adminOf(road));
  return result;
}

std::vector<uint32_t> Region::mainRoads() const {
  std::vector<uint32_t> result;
  for (uint32_t i = 0; i < roads.size(); ++i)
    if (roads[i].functionClass >= 3) result.push_back(i);
  return result;
}

Box Region::bounds() const {
  Box box;
  for (const Point& node : nodes) box.extend(node);
  for (const Road& road : roads)
    for (const Point& bend : road.bends) box.extend(bend);
  for (const Place& place : places) box.extend(place.at);
  for (const House& house : houses) box.extend(house.at);
  for (const Label& label : labels) box.extend(label.at);
  for (const auto* list : {&lineLabels, &curvedLabels})
    for (const LineLabel& label : *list)
      for (const Point& point : label.line) box.extend(point);
  for (const Line& line : lines)
    for (const Point& point : line.points) box.extend(point);
  for (const Airport& airport : airports) box.extend(airport.at);
  for (const Camera& camera : cameras) box.extend(camera.at);
  for (const auto* list : {&areas, &states})
    for (const Area& area : *list)
      for (const auto& ring : area.rings)
        for (const Point& point : ring) box.extend(point);
  for (const Admin& admin : admins) {
    if (admin.centre) box.extend(*admin.centre);
    // Boxes that are still empty add nothing, so this works before placeAdmins too.
    box.extend(admin.box);
  }
  return box;
}

std::vector<Point> Region::outline() const {
  Box box = bounds();
  // 500 millionths of a degree, some 56 metres from south to north, keep the outermost points off
  // the edge. The corners run clockwise from the southwest, as the outer ring of an area does.
  box.widen(500);
  return {
      {box.west, box.south}, {box.west, box.north}, {box.east, box.north}, {box.east, box.south}};
}

}  // namespace region
