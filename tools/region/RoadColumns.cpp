/*
 * Writes roads and shortcuts in the form that a route search reads. The records of a set are first
 * joined at the nodes, then get their links to the level above and the words of forbidden ways,
 * and only then an attribute word, since that word flags which optional parts the record has.
 * Equal attribute words are kept once in the common data of the column, and a record carries the
 * number of its word. Roads count as level 1, and shortcuts take their level from the name of
 * their set. The ids of the sets must be fixed before, as the records store them.
 */
#include <algorithm>
#include <map>
#include <memory>

#include "region/Network.h"
#include "region/RoutingRecord.h"
#include "region/Sets.h"
#include "region/Tables.h"

namespace region {
namespace {

// The words that records share, numbered as they first come.
class WordTable {
 public:
  // The map gives the number and the vector keeps the words in the order of their numbers, so both
  // must grow together. The words 7, 9, 7 get the numbers 0, 1, 0, and data() then writes the
  // count 2, 7 and 9.
  uint32_t number(uint32_t word) {
    const auto number = numbers_.try_emplace(word, static_cast<uint32_t>(words_.size()));
    if (number.second) words_.push_back(word);
    return number.first->second;
  }
  std::string data() const {
    Bytes out;
    out.u32(static_cast<uint32_t>(words_.size()));
    for (const uint32_t word : words_) out.u32(word);
    return out.data();
  }

 private:
  std::map<uint32_t, uint32_t> numbers_;
  std::vector<uint32_t> words_;
};

// The records of one level, with their places at the nodes.
std::vector<RoutingRecord> connected(const std::vector<Edge>& edges, const Region& region,
                                     const FeatureSet& set) {
  const Network network(edges, region.nodes.size());
  RoutingRecord blank;
  blank.utcOffset = region.utcOffset;
  std::vector<RoutingRecord> records(edges.size(), blank);
  for (uint32_t i = 0; i < edges.size(); ++i)
    for (const bool isLast : {false, true}) {
      const Network::End& end = network.ends[i][isLast];
      RoutingRecord::End& own = isLast ? records[i].to : records[i].from;
      own.heading = edges[i].headings[isLast];
      own.isConnected = end.isConnected;
      own.arrivesForward = end.arrivesForward;
      // An end without a next edge keeps its zero differences, and end.next is not read for it.
      if (!end.isConnected) continue;
      own.nextSet = set.feature(end.next).set - set.feature(i).set;
      // Counted from this feature to the next one: from index 8 to index 5 it is -3. packHead
      // splits it into a sign and a size.
      own.nextIndex = static_cast<int32_t>(set.feature(end.next).index - set.feature(i).index);
    }
  return records;
}

// Tells an edge that it is, or holds, the i-th road of a forbidden way.
void forbid(RoutingRecord& record, bool isForward, const Region& region, uint32_t id, size_t i) {
  const Turn& turn = region.turns[id];
  // A way of three roads gets the positions 1, 2, 3 and a way of two gets 1, 3, so the last road
  // can be told from a middle one.
  const uint32_t position = i == 0 ? 1 : i + 1 < turn.roads.size() ? 2 : 3;
  (isForward ? record.to : record.from)
      .restrictions.push_back(restrictionWord(position, id + 1, turn.type, !turn.period.empty()));
  // The period is kept under the same id + 1 as in the restriction word, so that the two can be
  // matched.
  if (!turn.period.empty()) record.periods.emplace_back(id + 1, turn.period);
}

// A search may change its level in the middle of a forbidden way. So a shortcut takes the place of
// each of its roads that the way enters and leaves where the shortcut begins and ends.
void forbid(std::vector<RoutingRecord>& records, const std::vector<Shortcut>& shortcuts,
            const Region& region) {
  // Leads from a road to the shortcut that holds it. Here the edge of the Part is the index of
  // that shortcut, and isForward tells how the shortcut drives the road.
  std::map<uint32_t, Shortcut::Part> ofRoad;
  for (uint32_t i = 0; i < shortcuts.size(); ++i)
    for (const Shortcut::Part& road : shortcuts[i].roads) ofRoad[road.edge] = {i, road.isForward};
  for (uint32_t id = 0; id < region.turns.size(); ++id) {
    const Turn& turn = region.turns[id];
    for (size_t i = 0; i < turn.roads.size(); ++i) {
      const auto part = ofRoad.find(turn.roads[i]);
      if (part == ofRoad.end()) continue;
      // The way drives the shortcut forward when both drive this road in the same direction, even
      // if that is backward.
      const bool isForward = part->second.isForward == turn.forward[i];
      const std::vector<Shortcut::Part>& roads = shortcuts[part->second.edge].roads;
      const bool begins = (isForward ? roads.front() : roads.back()).edge == turn.roads[i];
      const bool ends = (isForward ? roads.back() : roads.front()).edge == turn.roads[i];
      // Of a way A, B, C the shortcut of A must end with A, that of C must begin with C, and that
      // of B must be B alone.
      if ((begins || i == 0) && (ends || i + 1 == turn.roads.size()))
        forbid(records[part->second.edge], isForward, region, id, i);
    }
  }
}

void linkUp(std::vector<RoutingRecord>& records, const Sets& sets, uint32_t level) {
  const FeatureSet* const above = sets.find(Sets::shortcutType(level + 1));
  // This test must come before shortcuts() is followed, which is null when no shortcuts were made.
  // On the highest level it ends here too, and the records keep the status 0.
  if (!above) return;
  const std::vector<UpLinks>& links = sets.shortcuts()->upLinks(level);
  for (uint32_t i = 0; i < records.size(); ++i) {
    records[i].upLinkStatus = links[i].status();
    records[i].upLinkSet = above->id;
    if (records[i].hasUpLink()) records[i].upLinkIndex = above->filing.index(links[i].shortcut);
  }
}

// From the lowest bit: 5 bits for the speed category, 3 for the class, 5 for the type and 4 for
// the sub type, then flags, with 2 bits for the drive side. Nothing is masked, so a value that is
// too wide would spill into its neighbour. Speed category 6 and class 3 give 6 + 3 * 32 = 102. The
// flags for restrictions, up link and levels must agree with what packOptions writes, so the
// record has to be complete by now.
uint32_t wordOf(const Road& road, const RoutingRecord& record) {
  return road.speedCategory | road.functionClass << 5 | road.type << 8 | road.subType << 13 |
         record.hasRestrictions() << 17 | record.hasUpLink() << 18 | road.forward << 20 |
         road.backward << 21 | road.through << 22 | record.hasLevels() << 23 | road.toll << 24 |
         road.hov << 25 | road.driveSide << 26 | road.unpaved << 28;
}

uint32_t wordOf(const Shortcut& shortcut, const RoutingRecord& record, bool isInternal) {
  // The mean speed in metres per second, rounded: 1000 m in 48 s are 20.8 and give 21. The clamp
  // below keeps it above zero and within its 8 bits.
  const auto speed = static_cast<uint32_t>(shortcut.length / shortcut.seconds + 0.5);
  return std::clamp(speed, 1u, 255u) | shortcut.forward << 8 | shortcut.backward << 9 |
         shortcut.functionClass << 10 | record.hasRestrictions() << 13 | record.hasUpLink() << 14 |
         (shortcut.highwayLength > 0) << 15 | (shortcut.bridgeLength > 0) << 16 |
         (shortcut.tunnelLength > 0) << 17 | shortcut.toll << 18 | shortcut.hov << 21 |
         isInternal << 22 | shortcut.through << 23 | shortcut.driveSide << 24 |
         shortcut.unpaved << 26;
}

// The one or two streets on which a shortcut runs the farthest, in the order driven: for each, one
// of its roads and the metres.
void packMainStreets(Bytes& out, const Region& region, const Shortcut& shortcut) {
  struct Street {
    std::string name;
    uint32_t firstRoad, length;
  };
  // Streets stand in the order in which their names first come, and dropping the shortest keeps
  // that order: of 300, 50 and 200 m the first and the third remain. firstRoad counts within the
  // shortcut, not within the region.
  std::vector<Street> streets;
  for (uint32_t i = 0; i < shortcut.roads.size(); ++i) {
    const Road& road = region.roads[shortcut.roads[i].edge];
    // Streets are told apart by name, so two entries of the same name add up. Roads without a main
    // street are counted together too.
    const std::string name = road.mainStreet() ? region.streets[*road.mainStreet()].name : "";
    auto street = std::ranges::find(streets, name, &Street::name);
    if (street == streets.end()) street = streets.insert(street, {name, i, 0});
    street->length += region.length(road);
  }
  while (streets.size() > 2) streets.erase(std::ranges::min_element(streets, {}, &Street::length));
  for (const Street& street : streets) {
    packNumber(out, street.firstRoad);
    packNumber(out, street.length);
    // The bit after the first street tells whether a second one follows. The first is known by its
    // address, so the loop must go by reference.
    if (&street == &streets.front()) out.bits(streets.size() > 1, 1);
  }
}

void addShortcutColumns(const Region& region, const Sets& sets, FeatureSet& set, uint32_t level) {
  constexpr uint8_t insideJunction = 4;

  const std::vector<Shortcut>& shortcuts = sets.shortcuts()->level(level);
  auto records = std::make_shared<std::vector<RoutingRecord>>(
      connected({shortcuts.begin(), shortcuts.end()}, region, set));
  // Both steps must come before wordOf, which reads the up link and the restrictions from the
  // record.
  linkUp(*records, sets, level);
  forbid(*records, shortcuts, region);

  const auto words = std::make_shared<WordTable>();
  std::vector<uint32_t> numbers;
  for (uint32_t i = 0; i < shortcuts.size(); ++i) {
    (*records)[i].length = shortcuts[i].length;
    // The first road is enough, because a road inside a junction is not joined to others and so
    // makes up a shortcut alone.
    const bool isInternal = region.roads[shortcuts[i].roads[0].edge].subType == insideJunction;
    numbers.push_back(words->number(wordOf(shortcuts[i], (*records)[i], isInternal)));
  }
  // This set must exist, as the shortcuts of this level are chains of its features.
  const FeatureSet& below =
      *sets.find(level == Shortcuts::lowestLevel ? "RF" : Sets::shortcutType(level - 1));
  // The writer shares the records and has its own copy of the numbers, since both are local here.
  // What it holds by reference belongs to the region or the sets.
  set.add("SC_RA", "FcShortcutAttrs", 0x3010000,
          [&, records, numbers](Bytes& out, uint32_t i) {
            const Shortcut& s = shortcuts[i];
            (*records)[i].packHead(out, numbers[i], static_cast<uint32_t>(s.parts.size()));
            // The head tells the number of parts, but only the first part is stored, with its
            // direction.
            below.packId(out, s.parts[0].edge);
            out.u8(s.parts[0].isForward);
            (*records)[i].packOptions(out);
            // Zero lengths are left out, which bits 15 to 17 of the word tell in this same order.
            for (const uint32_t length : {s.highwayLength, s.bridgeLength, s.tunnelLength})
              if (length > 0) out.u32(length);
            for (const uint32_t node : s.nodes)
              out.i32(region.nodes[node].x).i32(region.nodes[node].y);
          })
      .common = words->data();

  const FeatureSet& roads = *sets.find("RF");
  // Unrolls a shortcut of whatever level into roads of RF: the count, then the directions as
  // single bits, then the ids. The main streets after them refer to places in this list.
  set.add("ScExpand", "ScExpand", 0x3000100, [&](Bytes& out, uint32_t i) {
    const Shortcut& s = shortcuts[i];
    packNumber(out, static_cast<uint32_t>(s.roads.size()));
    for (const Shortcut::Part& road : s.roads) out.bits(road.isForward, 1);
    for (const Shortcut::Part& road : s.roads) roads.packId(out, road.edge);
    packMainStreets(out, region, s);
  });
}

}  // namespace

void addRoadColumns(const Region& region, const Sets& sets, FeatureSet& roads) {
  roads.add("ShapeLine", "Polyline", 0x3000000,
            [&](Bytes& out, uint32_t road) { packLine(out, region.shape(region.roads[road])); });

  const auto records =
      std::make_shared<std::vector<RoutingRecord>>(connected(edgesOf(region), region, roads));
  linkUp(*records, sets, 1);
  // Unlike a shortcut, a road gets the word of its way without further tests, in the direction in
  // which the way drives it.
  for (uint32_t id = 0; id < region.turns.size(); ++id)
    for (size_t i = 0; i < region.turns[id].roads.size(); ++i)
      forbid((*records)[region.turns[id].roads[i]], region.turns[id].forward[i], region, id, i);
  // This table may be local, as its data are copied out before the function returns.
  WordTable words;
  std::vector<uint32_t> numbers;
  for (uint32_t i = 0; i < region.roads.size(); ++i) {
    const Road& road = region.roads[i];
    (*records)[i].length = region.length(road);
    (*records)[i].from.level = road.fromLevel;
    (*records)[i].to.level = road.toLevel;
    // The levels must be in the record by now, since the word has a bit for them.
    numbers.push_back(words.number(wordOf(road, (*records)[i])));
  }
  roads
      .add("RA", "RouteAttrs", 0x3010000,
           [records, numbers](Bytes& out, uint32_t road) {
             (*records)[road].packHead(out, numbers[road]);
             (*records)[road].packOptions(out);
           })
      .common = words.data();
}

void addShortcutColumns(const Region& region, const Sets& sets, FeatureSet& set) {
  // Reads the last character as the level: SC_3 gives 3. A level must therefore have a single
  // digit.
  addShortcutColumns(region, sets, set, static_cast<uint32_t>(set.type.back() - '0'));
}

}  // namespace region
