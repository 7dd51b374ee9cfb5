/*
 * Reads a region from a text that holds a drawing and, below it, a table of entries. The settings
 * are picked out of the table first, because Sketch needs the frame to turn the drawing into nodes
 * and roads; Table then adds to these what the entries say, in two passes over the lines. Readers
 * take the values they know out of an Entry, and whatever is left over counts as an error. Errors
 * travel as texts, where an empty one means success; after an error the region may be partly
 * filled.
 */
#include "region/Drawing.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <optional>
#include <set>
#include <vector>

#include "region/Entry.h"
#include "region/Sketch.h"

namespace region {
namespace {

using RoadKind = std::pair<const char*, void (*)(Road&)>;
// readRoad applies the words in the order of this list, not in that of the entry, so a later row
// wins: a "ramp" that is also a "bridge" ends with subtype 12, not 5.
const RoadKind RoadKinds[] = {
    {"motorway",
     [](Road& r) {
       r.functionClass = 5;
       r.type = 0;
       r.speedCategory = 2;
       r.backward = false;
     }},
    {"ramp",
     [](Road& r) {
       r.functionClass = 4;
       r.type = 0;
       r.subType = 5;
       r.speedCategory = 7;
       r.backward = false;
     }},
    {"arterial",
     [](Road& r) {
       r.functionClass = 3;
       r.type = 2;
       r.speedCategory = 7;
     }},
    {"roundabout",
     [](Road& r) {
       r.subType = 0;
       r.backward = false;
     }},
    {"bridge", [](Road& r) { r.subType = 12; }},
    {"tunnel", [](Road& r) { r.subType = 11; }},
    {"private", [](Road& r) { r.type = 7; }},
    {"toll", [](Road& r) { r.toll = true; }},
    {"hov", [](Road& r) { r.hov = true; }},
    {"unpaved", [](Road& r) { r.unpaved = true; }},
    {"oneway", [](Road& r) { r.backward = false; }},
    {"lefthand", [](Road& r) { r.driveSide = 2; }},
};

// The numbers of one road out of several that share the range.
HouseNumbers part(const HouseNumbers& all, uint32_t index, uint32_t count) {
  if (all.isEmpty()) return all;
  // One side of a street has every second number, so 1 to 9 are five houses.
  const uint32_t houses = (all.last - all.first) / 2 + 1;
  // A share ends where the next one begins, so no house is lost or given twice. Five houses from 1
  // to 9 on two roads split into 1 to 3 and 5 to 9.
  const uint32_t first = houses * index / count, last = houses * (index + 1) / count;
  // With fewer houses than roads, some roads get none.
  if (first == last) return {};
  return {all.first + 2 * first, all.first + 2 * (last - 1)};
}

HouseNumbers takeHouseNumbers(Entry& entry, const std::string& side) {
  HouseNumbers numbers;
  // Both ends have to be there: a lone "5" gives no numbers instead of half a range, and no error.
  if (std::sscanf(entry.take(side).c_str(), "%u-%u", &numbers.first, &numbers.last) != 2) return {};
  return numbers;
}

std::vector<std::string> splitList(const std::string& text) {
  std::vector<std::string> pieces;
  // Steps over each piece and its comma. An empty text gives no pieces, and a comma at the end
  // adds no empty one, but two commas in a row do give an empty piece.
  for (size_t at = 0; at < text.size(); at += pieces.back().size() + 1)
    pieces.push_back(text.substr(at, text.find(',', at) - at));
  return pieces;
}

std::string readNumbers(const std::string& text, std::vector<uint16_t>& numbers) {
  for (const std::string& piece : splitList(text)) {
    char* end;
    numbers.push_back(static_cast<uint16_t>(std::strtoul(piece.c_str(), &end, 10)));
    // Refuses an empty piece as well as trailing characters such as in "12x". The bad number is in
    // the list by then, so callers must drop the list on an error.
    if (end == piece.c_str() || *end != '\0') return "not a list of numbers: " + text;
  }
  return "";
}

// Lanes are stored from the right.
std::string readLanes(const std::string& text, std::vector<uint32_t>& lanes) {
  // The bit that each lane starts with; the arrows are added to it. "s,sr" gives 0x1000005 and
  // then 0x1000001.
  constexpr uint32_t along = 1u << 24;
  static const std::map<char, uint32_t> marks = {{'s', 0x1}, {'r', 0x4}, {'u', 0x10}, {'l', 0x40}};
  // No text means no lanes at all; without this line it would give one lane without arrows.
  if (text.empty()) return "";
  uint32_t lane = along;
  for (const char c : text) {
    if (c == ',') {
      // Lanes are written from the left, so putting each new one in front leaves the rightmost
      // first.
      lanes.insert(lanes.begin(), lane);
      lane = along;
    } else if (const auto mark = marks.find(c); mark != marks.end()) {
      lane |= mark->second;
    } else {
      return "not a lane: " + text;
    }
  }
  // No comma follows the last lane, so it is stored here.
  lanes.insert(lanes.begin(), lane);
  return "";
}

// Sums, edge by edge, the step in x times both heights, which is twice the signed area: positive
// for clockwise when y grows upwards. The square (0,0), (0,1), (1,1), (1,0) gives 2. Working in
// doubles keeps large coordinates from overflowing.
bool isClockwise(const std::vector<Point>& ring) {
  double area = 0;
  for (size_t i = 0; i < ring.size(); ++i) {
    const Point &a = ring[i], &b = ring[(i + 1) % ring.size()];
    area += (static_cast<double>(b.x) - a.x) * (static_cast<double>(b.y) + a.y);
  }
  return area > 0;
}

// Two digits make a byte; an odd digit at the end is dropped, so "0A1" gives the single byte 0A.
std::string fromHex(const std::string& digits) {
  std::string bytes;
  for (size_t i = 0; i + 1 < digits.size(); i += 2)
    bytes += static_cast<char>(std::strtoul(digits.substr(i, 2).c_str(), nullptr, 16));
  return bytes;
}

// Adds one entry at a time to a region that has to outlive it. Entries refer to what is already in
// the region, such as cities, streets and drawn roads, so within a pass their order matters.
class Table {
 public:
  explicit Table(Region& region) : region_(region) {}

  // What is wrong with the entry, or an empty text.
  std::string read(Entry& entry) {
    using Reader = std::string (Table::*)(Entry&);
    // Some words share a reader, which then looks at the word again to tell them apart, as with
    // "area" and "state".
    static const std::map<std::string, Reader> readers = {{"city", &Table::readCity},
                                                          {"road", &Table::readRoad},
                                                          {"turn", &Table::readTurn},
                                                          {"place", &Table::readPlace},
                                                          {"area", &Table::readArea},
                                                          {"state", &Table::readArea},
                                                          {"line", &Table::readLine},
                                                          {"label", &Table::readLabel},
                                                          {"house", &Table::readHouse},
                                                          {"province", &Table::readProvince},
                                                          {"airport", &Table::readAirport},
                                                          {"category", &Table::readCategory},
                                                          {"sign", &Table::readRelation},
                                                          {"lanes", &Table::readRelation},
                                                          {"fork", &Table::readRelation},
                                                          {"booth", &Table::readRelation},
                                                          {"view", &Table::readRelation},
                                                          {"camera", &Table::readCamera},
                                                          {"streetnames", &Table::readStreetNames}};
    const auto reader = readers.find(entry.word());
    if (reader == readers.end()) return "unknown word " + entry.word();
    // Checked here for all words, so that the readers can look up the entry's nodes without a
    // check of their own.
    for (const char node : entry.nodes())
      if (!region_.letters.contains(node)) return "there is no node " + std::string(1, node);
    const std::string error = (this->*reader->second)(entry);
    // The reader has done its work by now, so leftovers are reported even though the entry may
    // already be in the region.
    if (!error.empty() || entry.rest().empty()) return error;
    return "not understood: " + entry.rest();
  }

 private:
  std::string readCity(Entry& entry) {
    Admin admin;
    admin.city = entry.take("");
    // A key that isn't given leaves the default of Admin as it is.
    for (const auto& [key, field] : {std::pair{"state", &Admin::state},
                                     {"country", &Admin::country},
                                     {"language", &Admin::language},
                                     {"also", &Admin::otherCity},
                                     {"alsolanguage", &Admin::otherLanguage},
                                     {"zip", &Admin::zip}})
      if (const std::string value = entry.take(key); !value.empty()) admin.*field = value;
    // This node comes as the value of a key and not among the entry's nodes, so the check in read
    // hasn't seen it.
    if (const std::string at = entry.take("at"); !at.empty()) {
      if (!region_.letters.contains(at[0])) return "there is no node " + at;
      admin.centre = point(at[0]);
    }
    region_.admins.push_back(admin);
    return "";
  }

  // Describes roads that the drawing already contains. Each pair of neighbouring nodes is one
  // road, so "ABC" means the roads A to B and B to C; they share all settings but the house
  // numbers, which are divided among them.
  std::string readRoad(Entry& entry) {
    const std::string& nodes = entry.nodes();
    if (nodes.size() < 2) return "a road needs two nodes";
    const std::string city = entry.take("city");
    uint32_t admin = 0;
    // Finds the index of the city, whose entry must therefore come before. Without a city the
    // index stays 0; readDrawing adds an admin for it if the table has none.
    while (!city.empty() && admin < region_.admins.size() && region_.admins[admin].city != city)
      ++admin;
    if (!city.empty() && admin == region_.admins.size()) return "there is no city " + city;

    Road model;  // all roads of the entry get what it gets
    for (const auto& [word, apply] : RoadKinds)
      if (entry.takeFlag(word)) apply(model);
    // Runs after the kinds, so a number that is given beats theirs: "speed" 3 on a motorway
    // replaces its 2. Without the key the field keeps its value.
    const auto number = [&](const char* key, uint8_t& field) {
      field = static_cast<uint8_t>(entry.takeNumber(key, field));
    };
    number("class", model.functionClass);
    number("type", model.type);
    number("subtype", model.subType);
    number("speed", model.speedCategory);
    number("limit", model.speedLimit);
    // The zeros stay where the text has no number: without "level" both ends are at 0, and "1"
    // alone raises just the first.
    unsigned fromLevel = 0, toLevel = 0;
    std::sscanf(entry.take("level").c_str(), "%u,%u", &fromLevel, &toLevel);
    model.fromLevel = static_cast<uint16_t>(fromLevel);
    model.toLevel = static_cast<uint16_t>(toLevel);
    for (const auto& [key, list] : {std::pair{"", &Road::names},
                                    {"also", &Road::otherNames},
                                    {"number", &Road::routeNumbers}})
      if (const std::string name = entry.take(key); !name.empty())
        (model.*list).push_back(region_.street(name, admin));
    if (std::string error = readLanes(entry.take("lanes"), model.lanes); !error.empty())
      return error;
    model.trafficCodes[0] = splitList(entry.take("tmc"));
    model.trafficCodes[1] = splitList(entry.take("back"));
    // A code has exactly nine characters. Without the keys the lists are empty and pass.
    for (const auto& codes : model.trafficCodes)
      for (const std::string& code : codes)
        if (code.size() != 9) return "not a traffic code: " + code;
    const HouseNumbers left = takeHouseNumbers(entry, "left");
    const HouseNumbers right = takeHouseNumbers(entry, "right");

    const auto count = static_cast<uint32_t>(nodes.size() - 1);
    for (uint32_t i = 0; i < count; ++i) {
      const std::optional<uint32_t> found = region_.findRoad(nodes[i], nodes[i + 1]);
      if (!found) return "there is no line from " + nodes.substr(i, 1) + " to " + nodes[i + 1];
      Road& road = region_.roads[*found];
      Road described = model;
      // The direction is that of the entry and not of the drawing, so "oneway" allows travel in
      // the order in which the nodes are written.
      described.from = region_.letters[nodes[i]];
      described.to = region_.letters[nodes[i + 1]];
      // The bends are all that is kept of the drawn road. They are listed from its first end to
      // its second, so they turn round when the entry runs the other way.
      described.bends = road.bends;
      if (described.from != road.from) std::reverse(described.bends.begin(), described.bends.end());
      described.left = part(left, i, count);
      described.right = part(right, i, count);
      // Replaces the whole road, with any relations and cameras it had. That is one more reason
      // why the entries that add those wait for the second pass.
      road = std::move(described);
    }
    return "";
  }

  // The roads along some nodes, and which way each is driven.
  std::string readWay(const Entry& entry, size_t fewest, Turn& way) {
    const std::string& nodes = entry.nodes();
    if (nodes.size() < fewest) return entry.word() + " needs more nodes";
    for (size_t i = 0; i + 1 < nodes.size(); ++i) {
      const std::optional<uint32_t> road = region_.findRoad(nodes[i], nodes[i + 1]);
      if (!road) return "there is no line from " + nodes.substr(i, 1) + " to " + nodes[i + 1];
      way.roads.push_back(*road);
      // True where the road is driven from its own first end to its second, false where the way
      // runs against it.
      way.forward.push_back(region_.roads[*road].from == region_.letters[nodes[i]]);
    }
    return "";
  }

  std::string readTurn(Entry& entry) {
    Turn turn;
    const std::string error = readWay(entry, 3, turn);
    turn.type = static_cast<uint8_t>(entry.takeNumber("type", turn.type));
    // The period is written as hex digits and stored as the bytes they stand for.
    turn.period = fromHex(entry.take("period"));
    if (error.empty()) region_.turns.push_back(std::move(turn));
    return error;
  }

  std::string readRelation(Entry& entry) {
    static const std::map<std::string, Relation::Kind> kinds = {{"sign", Relation::Sign},
                                                                {"lanes", Relation::Lanes},
                                                                {"fork", Relation::Fork},
                                                                {"booth", Relation::TollBooth},
                                                                {"view", Relation::View}};
    // Only a holder for the roads and their directions; it isn't added to the turns.
    Turn way;
    if (std::string error = readWay(entry, 3, way); !error.empty()) return error;
    // All roads of one relation get the same number, and the count runs on across the kinds,
    // starting at 1.
    Relation relation{kinds.at(entry.word()), ++relations_};
    relation.text = relation.kind == Relation::Lanes ? entry.takeWord() : entry.take("");
    relation.exit = entry.take("exit");
    relation.route = entry.take("route");
    for (size_t i = 0; i < way.roads.size(); ++i) {
      const bool isFirst = i == 0;
      // Three nodes at least mean two roads at least, so there is always both a Begin and an End.
      // Four roads give Begin, Middle, Middle, End.
      relation.role = isFirst                    ? Relation::Begin
                      : i + 1 < way.roads.size() ? Relation::Middle
                                                 : Relation::End;
      // True stands for the road's second end. The first road is left there when driven forward;
      // the later ones are entered there when driven backward.
      relation.end = way.forward[i] == isFirst;  // where the ways part
      region_.roads[way.roads[i]].relations.push_back(relation);
    }
    return "";
  }

  std::string readCamera(Entry& entry) {
    Turn way;
    if (std::string error = readWay(entry, 2, way); !error.empty()) return error;
    // Only the road between the first two nodes gets the camera, even if the entry names more.
    Road& road = region_.roads[way.roads[0]];
    const std::vector<Point> shape = region_.shape(road);
    // The middle of the box around the first two points is the middle of the road's first stretch.
    Box ends;
    ends.extend(shape[0]);
    ends.extend(shape[1]);
    Camera camera;
    camera.at = ends.centre();
    // Follows the road as it is stored, whichever way the camera's entry names the nodes.
    camera.angle = static_cast<uint16_t>(bearing(shape[0], shape[1]));
    camera.limit = static_cast<uint16_t>(entry.takeNumber("limit", camera.limit));
    // The index that the camera is about to get, so this has to come before the push.
    road.cameras.push_back(static_cast<uint32_t>(region_.cameras.size()));
    region_.cameras.push_back(camera);
    return "";
  }

  // Makes a curved label for each road that has a name at this moment. Roads that are named
  // further down are passed over, so the entry belongs below them.
  std::string readStreetNames(Entry&) {
    constexpr uint8_t roadName = 1, leastArterialClass = 3;
    for (const Road& road : region_.roads) {
      if (road.names.empty()) continue;
      const std::vector<Point> shape = region_.shape(road);
      region_.curvedLabels.push_back({{shape[0], region_.streets[road.names[0]].name, roadName,
                                       road.functionClass >= leastArterialClass ? "a" : "s"},
                                      shape});
    }
    return "";
  }

  std::string readLabel(Entry& entry) {
    if (entry.nodes().empty()) return "a label needs a node";
    LineLabel label;
    label.line = points(entry.nodes());
    // The first node anchors the label, also when it has a whole line.
    label.at = label.line[0];
    label.text = entry.take("");
    label.mainType = static_cast<uint8_t>(entry.takeNumber("type", label.mainType));
    if (std::string code = entry.take("subtype"); !code.empty()) label.subType = std::move(code);
    if (std::string error = readNumbers(entry.take("directions"), label.directions); !error.empty())
      return error;
    // "curved" decides before the number of nodes does, so even a label with one node goes to the
    // curved ones if it has the word.
    if (entry.takeFlag("curved"))
      region_.curvedLabels.push_back(std::move(label));
    else if (label.line.size() > 1)
      region_.lineLabels.push_back(std::move(label));
    else
      region_.labels.push_back(label);
    return "";
  }

  std::string readLine(Entry& entry) {
    if (entry.nodes().size() < 2) return "a line needs two nodes";
    Line line;
    line.points = points(entry.nodes());
    line.name = entry.take("");
    line.themeCode = static_cast<uint8_t>(entry.takeNumber("theme", line.themeCode));
    line.subType = entry.take("subtype");
    region_.lines.push_back(std::move(line));
    return "";
  }

  std::string readHouse(Entry& entry) {
    if (entry.nodes().size() != 1) return "a house needs one node";
    const std::string name = entry.take("");
    House house{point(entry.nodes()[0]), 0, entry.takeNumber("number", 0), entry.take("suffix")};
    // Takes the first street of that name, whatever its city. The road entry that names the street
    // has to come earlier.
    while (house.street < region_.streets.size() && region_.streets[house.street].name != name)
      ++house.street;
    if (house.street == region_.streets.size()) return "there is no street " + name;
    region_.houses.push_back(house);
    return "";
  }

  std::string readProvince(Entry& entry) {
    // A second entry would replace the first.
    region_.province = entry.take("");
    return "";
  }

  std::string readAirport(Entry& entry) {
    if (entry.nodes().size() != 1) return "an airport needs one node";
    const std::string name = entry.take(""), code = entry.take("code");
    // The code is required, while the name may be empty.
    if (code.empty()) return "an airport needs a code";
    region_.airports.push_back({point(entry.nodes()[0]), code, name, 0, entry.take("phone"),
                                entry.take("street"), entry.takeNumber("house", 0)});
    return "";
  }

  std::string readCategory(Entry& entry) {
    const std::string name = entry.take("");
    // Without "id" the number is 0, and a number used twice keeps the later name.
    region_.categories[static_cast<uint16_t>(entry.takeNumber("id", 0))] = name;
    return "";
  }

  std::string readPlace(Entry& entry) {
    if (entry.nodes().size() != 1) return "a place needs one node";
    Place place;
    place.at = point(entry.nodes()[0]);
    place.name = entry.take("");
    place.phone = entry.take("phone");
    place.street = entry.take("street");
    place.houseNumber = entry.takeNumber("house", 0);
    // Takes a list such as "12,40". The place is added only if all of it can be read.
    const std::string error = readNumbers(entry.take("category"), place.categories);
    if (error.empty()) region_.places.push_back(std::move(place));
    return error;
  }

  std::string readArea(Entry& entry) {
    if (entry.nodes().size() < 3) return "an area needs three nodes";
    Area area;
    area.name = entry.take("");
    area.featureCode = static_cast<uint16_t>(entry.takeNumber("code", area.featureCode));
    area.subType = entry.take("subtype");
    std::vector<Point> ring = points(entry.nodes());
    // Rings are stored clockwise, so the nodes may be written in either direction.
    if (!isClockwise(ring)) std::reverse(ring.begin(), ring.end());
    area.rings.push_back(std::move(ring));
    (entry.word() == "state" ? region_.states : region_.areas).push_back(std::move(area));
    return "";
  }

  // Only for letters that are known: the lookup would quietly add an unknown one and return the
  // first node.
  const Point& point(char letter) { return region_.nodes[region_.letters[letter]]; }
  std::vector<Point> points(const std::string& letters) {
    std::vector<Point> result;
    for (const char letter : letters) result.push_back(point(letter));
    return result;
  }

  Region& region_;
  // The number given last, shared by all kinds of relations.
  uint32_t relations_ = 0;
};

// A table line begins with two letters in a row, as in "road". A row of the drawing such as
// "A---B" has a single letter before its line, and an "A" alone is too short.
bool isTableLine(const std::string& line) {
  // isalpha is undefined for negative values, which a plain char may have.
  const auto isLetter = [](char c) { return std::isalpha(static_cast<unsigned char>(c)) != 0; };
  const size_t first = line.find_first_not_of(" \t");
  return first != std::string::npos && first + 1 < line.size() && isLetter(line[first]) &&
         isLetter(line[first + 1]);
}

}  // namespace

std::string readDrawing(std::string_view text, Region& region) {
  std::vector<std::string> lines;
  // Runs once more when "at" equals the size, so a text that ends with a line break gives an empty
  // last line, which is skipped later.
  for (size_t at = 0; at <= text.size();) {
    const size_t end = std::min(text.find('\n', at), text.size());
    lines.emplace_back(text.substr(at, end - at));
    at = end + 1;
  }
  // From the first such line on, everything is table, even a line that looks like drawing.
  const auto table = std::find_if(lines.begin(), lines.end(), isTableLine);

  Sketch::Frame frame;
  // Settings may stand anywhere in the table, so all its lines are searched before the drawing is
  // read. A line that doesn't match leaves the values alone.
  for (auto line = table; line != lines.end(); ++line) {
    std::sscanf(line->c_str(), " scale %lf", &frame.metres);
    std::sscanf(line->c_str(), " origin %lf %lf", &frame.latitude, &frame.longitude);
    std::sscanf(line->c_str(), " timezone %d", &region.utcOffset);
    // Seven characters and the end byte fill the buffer; a longer name is cut.
    if (char market[8]; std::sscanf(line->c_str(), " market %7s", market) == 1)
      region.market = market;
  }
  if (std::string error = Sketch::read({lines.begin(), table}, frame, region); !error.empty())
    return error;

  // What leads over roads comes after them: it asks which way they run.
  const std::set<std::string> settings = {"", "scale", "origin", "market", "timezone"};
  const std::set<std::string> ways = {"turn", "sign", "lanes", "fork", "booth", "view", "camera"};
  Table entries(region);
  for (const bool isWay : {false, true})
    for (auto line = table; line != lines.end(); ++line) {
      Entry entry(*line);
      // The empty word among the settings lets blank lines pass. Each other line is read in
      // exactly one of the two passes.
      if (settings.contains(entry.word()) || ways.contains(entry.word()) != isWay) continue;
      if (const std::string error = entries.read(entry); !error.empty())
        return "line " + std::to_string(line - lines.begin() + 1) + ": " + error;
    }
  // The streets of roads without a city refer to admin 0, which has to exist.
  if (region.admins.empty() && !region.streets.empty()) {
    region.admins.emplace_back();
    region.admins.back().city = "SPRINGTOWN";
  }
  // Comes last, so that the admin added above is covered too.
  region.placeAdmins();
  return "";
}

}  // namespace region
