#include "Scene.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <numbers>
#include <sstream>

#include "maneuvers/generator/RuvadavProxy.h"
#include "maneuvers/markets/Markets.h"

using namespace ruvadav;

namespace {

// The word without its number, and the number.
std::pair<std::string, int> split(std::string word) {
  const size_t digit = word.find_first_of("0123456789");
  const int number = digit == std::string::npos ? 0 : std::stoi(word.substr(digit));
  std::erase_if(word, [](unsigned char c) { return std::isdigit(c); });
  return {word, number};
}

template <typename Road>
bool readKind(const std::string& word, Road& road) {
  static const std::map<std::string, std::array<uint8_t, 3>> kinds = {
      {"street", {ROAD_CLASS_LOCAL, 4, 1}},    {"hwy", {ROAD_CLASS_HIGHWAY, 0, 1}},
      {"art", {ROAD_CLASS_ARTERIAL, 2, 1}},    {"ramp", {ROAD_CLASS_RAMP, 0, 5}},
      {"ring", {ROAD_CLASS_ROUNDABOUT, 4, 0}}, {"ferry", {ROAD_CLASS_FERRY, 10, 1}},
      {"turn", {ROAD_CLASS_JUNCTION, 4, 3}},   {"inner", {ROAD_CLASS_JUNCTION, 4, 4}},
      {"side", {ROAD_CLASS_LOCAL, 5, 1}},      {"minor", {ROAD_CLASS_LOCAL, 8, 1}},
      {"tunnel", {ROAD_CLASS_LOCAL, 4, 11}},   {"bridge", {ROAD_CLASS_LOCAL, 4, 12}}};
  const auto [name, number] = split(word);
  const auto kind = kinds.find(word);
  if (name == "m") road.length = number;
  if (name == "type") road.roadType = number;
  if (kind == kinds.end()) return name == "m" || name == "type";
  std::tie(road.roadClass, road.roadType, road.subRoadType) = std::tuple_cat(kind->second);
  return true;
}

void readBranch(const std::string& word, Fan& fan) {
  static const std::map<std::string, uint8_t> matches = {
      {"nameless", 0}, {"before", 1}, {"after", 2}, {"both", 3}};
  const auto [name, number] = split(word);
  if (name == "")
    fan.angle = number;
  else if (name == "x")
    fan.linkKind = LINK_CLOSED;
  else if (name == "p")
    fan.priority = number;
  else if (name == "lanes")
    fan.branchLanes = number;
  else if (name == "reach")
    fan.reach = number;
  else if (name == "numbered")
    fan.signMatch = Fan::NumberedSign;
  else if (name == "marked")
    fan.fanMarkLow = fan.fanMarkHigh = true;
  else if (name == "bf")
    fan.bifurcation = true;
  else if (matches.contains(name))
    fan.nameMatch = matches.at(name);
  else
    EXPECT_TRUE(readKind(word, fan)) << word;
}

// Near the equator. An edge that bends has three pieces.
void layOut(Edges& edges) {
  double north = 0, east = 0;
  for (Edge& edge : edges) {
    const int pieces = edge.startHeading == edge.endHeading ? 1 : 3;
    const double swing = std::remainder(edge.endHeading - edge.startHeading, 360);
    for (int i = 0;; ++i) {
      edge.points.push_back(
          {static_cast<int>(std::lround(north)), static_cast<int>(std::lround(east))});
      if (i == pieces) break;
      const double heading = (edge.startHeading + swing * i / 2) * std::numbers::pi / 180;
      north += std::cos(heading) * edge.length / pieces / 1.117;
      east += std::sin(heading) * edge.length / pieces / 1.117;
    }
  }
}

}  // namespace

Scene::Scene(const std::string& text) {
  std::istringstream words("| " + text);
  bool inBranch = false;
  for (std::string word; words >> word;) {
    if (word.starts_with('(')) {
      Fan& fan = edges.back().fans.emplace_back();
      fan.linkKind = LINK_ALLOWED;
      fan.nameMatch = Fan::OwnName;
      fan.length = 50;
      readKind("street", fan);
      inBranch = true;
    }
    const bool closes = word.ends_with(')');
    std::erase_if(word, [](char c) { return c == '(' || c == ')'; });
    inBranch ? readBranch(word, edges.back().fans.back()) : read(word);
    inBranch &= !closes;
  }
  layOut(edges);
}

void Scene::read(const std::string& word) {
  static const std::map<std::string, RUVADAV_CONTEXT> markets = {
      {"@cn", {1, 11}}, {"@eu", {2, 1}}, {"@sa", {3, 0}}, {"@gcc", {4, 0}}, {"@nt", {0, 1}}};
  if (word == "|" || word == "/" || word == ">") {
    if (word != "|") segmentEnds_.push_back(static_cast<int>(edges.size()));
    Edge& added = edges.emplace_back();
    readKind("street", added);
    added.length = 100;
    added.speedCategory = 8;
    added.names.push_back({"MAIN"});
    isNamed_ = false;
    return;
  }
  Edge& edge = edges.back();
  const auto [name, number] = split(word);
  if (word[0] == '=' || word[0] == '#') {
    if (!std::exchange(isNamed_, true)) edge.names.clear();
    if (word.size() > 1)
      edge.names.push_back(
          {word.substr(1), word[0] == '#' ? RUVADAV_NAME::RouteNumber : RUVADAV_NAME::Street});
  } else if (word.starts_with("sign:"))
    edge.signs.push_back({.text = word.substr(5), .tag = 7});
  else if (word.starts_with("exit:"))
    edge.signs.push_back({word.substr(5), RUVADAV_NAME::ExitNumber});
  else if (name == "")
    edge.startHeading = edge.endHeading = number;
  else if (name == "~")
    edge.startHeading = number, edge.endHeading = std::stoi(word.substr(word.find('~') + 1));
  else if (name == "fc")
    edge.functionClass = number;
  else if (name == "lanes")
    edge.laneCount = number;
  else if (name == "limit")
    edge.speedLimit = number;
  else if (name == "ow")
    edge.oneWay = true;
  else if (name == "hov")
    edge.hov = true;
  else if (name == "lht")
    edge.leftHandTraffic = true;
  else if (name == "bf")
    edge.bifurcationFromPrevious = edges.end()[-2].bifurcationToNext = true;
  else if (name == "@alt")
    mode = 1;
  else if (markets.contains(name))
    context = markets.at(name);
  else
    EXPECT_TRUE(readKind(word, edge)) << word;
}

LocalDataLogic Scene::start() {
  LocalDataLogic logic{edges,     segments, context, marketOf(context.region),
                       abortFlag, nullptr,  mode};
  NameCleanupProcessor(logic);
  for (const int end : segmentEnds_) {
    AddNewSegment(logic, 1);
    while (logic.NextEdge() < end) Merge(logic, 1);
  }
  return logic;
}

int Scene::guide(const RUVADAV_ADDRESS* address) {
  return RuvadavProxy(abortFlag).GenerateGuidance(edges, segments, address, &context, mode);
}

std::string turnsOf(const Segments& segments) {
  std::string text;
  for (const Segment& segment : segments) {
    if (!text.empty()) text += ' ';
    text += std::to_string(segment.edgeCount) + ':' + std::to_string(segment.turnType);
  }
  return text;
}

std::string textsOf(const Names& names) {
  std::string text;
  for (const RUVADAV_NAME& name : names) text += (&name == names.data() ? "" : ",") + name.text;
  return text;
}
