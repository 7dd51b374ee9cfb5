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
class Words {
 public:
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
std::vector<RoutingRecord> connected(const std::vector<Edge>& edges, size_t nodeCount,
                                     const Filing& filing) {
  const Network network(edges, nodeCount);
  std::vector<RoutingRecord> records(edges.size());
  for (uint32_t i = 0; i < edges.size(); ++i)
    for (const bool isLast : {false, true}) {
      const Network::End& end = network.ends[i][isLast];
      RoutingRecord::End& own = isLast ? records[i].to : records[i].from;
      own.heading = edges[i].headings[isLast];
      own.isConnected = end.isConnected;
      own.arrivesForward = end.arrivesForward;
      if (end.isConnected)
        own.nextIndex = static_cast<int32_t>(filing.index(end.next) - filing.index(i));
    }
  return records;
}

// Tells the edges of a forbidden way that they are part of it.
void forbid(std::vector<RoutingRecord>& records, const std::vector<Shortcut::Part>& way,
            uint32_t id, const Turn& turn) {
  for (size_t i = 0; i < way.size(); ++i) {
    const uint32_t position = i == 0 ? 1 : i + 1 < way.size() ? 2 : 3;
    RoutingRecord& record = records[way[i].edge];
    (way[i].isForward ? record.to : record.from)
        .restrictions.push_back(restrictionWord(position, id, turn.type, !turn.period.empty()));
    if (!turn.period.empty()) record.periods.emplace_back(id, turn.period);
  }
}

void linkUp(std::vector<RoutingRecord>& records, const Sets& sets, uint32_t level) {
  const FeatureSet* const above = sets.find(Sets::shortcutType(level + 1));
  if (!above) return;
  const std::vector<UpLinks>& links = sets.shortcuts()->upLinks(level);
  for (uint32_t i = 0; i < records.size(); ++i) {
    records[i].upLinkStatus = links[i].status();
    records[i].upLinkSet = above->id;
    if (records[i].hasUpLink()) records[i].upLinkIndex = above->filing.index(links[i].shortcut);
  }
}

uint32_t wordOf(const Road& road, const RoutingRecord& record) {
  return road.speedCategory | road.functionClass << 5 | road.type << 8 | road.subType << 13 |
         record.hasRestrictions() << 17 | record.hasUpLink() << 18 | road.forward << 20 |
         road.backward << 21 | road.through << 22 | record.hasLevels() << 23 | road.toll << 24 |
         road.hov << 25 | road.driveSide << 26 | road.unpaved << 28;
}

uint32_t wordOf(const Shortcut& shortcut, const RoutingRecord& record, bool isInternal) {
  const auto speed = static_cast<uint32_t>(shortcut.length / shortcut.seconds + 0.5);
  return std::clamp(speed, 1u, 255u) | shortcut.forward << 8 | shortcut.backward << 9 |
         shortcut.functionClass << 10 | record.hasRestrictions() << 13 | record.hasUpLink() << 14 |
         (shortcut.highwayLength > 0) << 15 | (shortcut.bridgeLength > 0) << 16 |
         (shortcut.tunnelLength > 0) << 17 | shortcut.toll << 18 | shortcut.hov << 21 |
         isInternal << 22 | shortcut.through << 23 | shortcut.driveSide << 24 |
         shortcut.unpaved << 26;
}

void addShortcutColumns(const Region& region, const Sets& sets, FeatureSet& set, uint32_t level) {
  constexpr uint8_t Internal = 4;

  const std::vector<Shortcut>& shortcuts = sets.shortcuts()->level(level);
  auto records = std::make_shared<std::vector<RoutingRecord>>(
      connected({shortcuts.begin(), shortcuts.end()}, region.nodes.size(), set.filing));
  linkUp(*records, sets, level);

  // A forbidden way over roads of the level leads over as many shortcuts: each ends there.
  std::map<uint32_t, Shortcut::Part> ofRoad;
  for (uint32_t i = 0; i < shortcuts.size(); ++i)
    for (const Shortcut::Part& road : shortcuts[i].roads) ofRoad[road.edge] = {i, road.isForward};
  for (uint32_t id = 0; id < region.turns.size(); ++id) {
    std::vector<Shortcut::Part> way;
    for (size_t i = 0; i < region.turns[id].roads.size(); ++i)
      if (const auto part = ofRoad.find(region.turns[id].roads[i]); part != ofRoad.end())
        way.push_back({part->second.edge, part->second.isForward == region.turns[id].forward[i]});
    if (way.size() == region.turns[id].roads.size())
      forbid(*records, way, id + 1, region.turns[id]);
  }

  const auto words = std::make_shared<Words>();
  std::vector<uint32_t> numbers;
  for (uint32_t i = 0; i < shortcuts.size(); ++i) {
    (*records)[i].length = shortcuts[i].length;
    const bool isInternal = region.roads[shortcuts[i].roads[0].edge].subType == Internal;
    numbers.push_back(words->number(wordOf(shortcuts[i], (*records)[i], isInternal)));
  }
  const FeatureSet& below =
      *sets.find(level == Shortcuts::Lowest ? "RF" : Sets::shortcutType(level - 1));
  set.add("SC_RA", "FcShortcutAttrs", 0x3010000,
          [&, records, numbers](Bytes& out, uint32_t i) {
            const Shortcut& s = shortcuts[i];
            (*records)[i].packHead(out, numbers[i], static_cast<uint32_t>(s.parts.size()));
            out.u16(below.id).u32(below.filing.index(s.parts[0].edge)).u8(s.parts[0].isForward);
            (*records)[i].packOptions(out);
            for (const uint32_t length : {s.highwayLength, s.bridgeLength, s.tunnelLength})
              if (length > 0) out.u32(length);
            for (const uint32_t node : s.nodes)
              out.i32(region.nodes[node].x).i32(region.nodes[node].y);
          })
      .common = words->data();

  const FeatureSet& roads = *sets.find("RF");
  set.add("ScExpand", "ScExpand", 0x3000100, [&](Bytes& out, uint32_t i) {
    const Shortcut& s = shortcuts[i];
    packNumber(out, static_cast<uint32_t>(s.roads.size()));
    for (const Shortcut::Part& road : s.roads) out.bits(road.isForward, 1);
    for (const Shortcut::Part& road : s.roads) out.u16(roads.id).u32(roads.filing.index(road.edge));
    packNumber(out, 0);  // the whole length counts for the street of the first road
    packNumber(out, s.length);
    out.bits(0, 1);
  });
}

}  // namespace

void addRoadColumns(const Region& region, const Sets& sets, FeatureSet& roads) {
  roads.add("ShapeLine", "Polyline", 0x3000000,
            [&](Bytes& out, uint32_t road) { packLine(out, region.shape(region.roads[road])); });

  const auto records = std::make_shared<std::vector<RoutingRecord>>(
      connected(edgesOf(region), region.nodes.size(), roads.filing));
  linkUp(*records, sets, 1);
  for (uint32_t id = 0; id < region.turns.size(); ++id) {
    std::vector<Shortcut::Part> way;
    for (size_t i = 0; i < region.turns[id].roads.size(); ++i)
      way.push_back({region.turns[id].roads[i], region.turns[id].forward[i]});
    forbid(*records, way, id + 1, region.turns[id]);
  }
  Words words;
  std::vector<uint32_t> numbers;
  for (uint32_t i = 0; i < region.roads.size(); ++i) {
    const Road& road = region.roads[i];
    (*records)[i].length = region.length(road);
    (*records)[i].from.level = road.fromLevel;
    (*records)[i].to.level = road.toLevel;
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
  addShortcutColumns(region, sets, set, static_cast<uint32_t>(set.type.back() - '0'));
}

}  // namespace region
