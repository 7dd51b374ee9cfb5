/*
 * Adds to the roads the columns that guide a driver: speed limits, lanes, signs, forks, toll
 * booths, junction pictures, traffic codes and cameras. Each column gets a function that packs one
 * road's value and one that tells whether there is a value at all. These run only when the set is
 * written, so the region and the sets they refer to must live until then. The relations of a road
 * share one loop, which picks those of one kind and passes each to the packer for it.
 */
#include <algorithm>
#include <cstdlib>

#include "region/Sets.h"

namespace region {
namespace {

// What a sign says: each text after its tag and length.
std::string signText(const std::string& tag, const std::string& text) {
  // The length counts bytes: ON with "Oak St" gives %ON=6,Oak St.
  return text.empty() ? "" : '%' + tag + '=' + std::to_string(text.size()) + ',' + text;
}

void packHead(Bytes& out, const Relation& relation) {
  out.u32(relation.id).u8(relation.role).u8(relation.end);
}

// A place in the tables of traffic messages.
void packTrafficCode(Bytes& out, const std::string& code, bool isLast) {
  const auto number = [&code](size_t at, size_t digits, int base) {
    return static_cast<uint32_t>(std::strtoul(code.substr(at, digits).c_str(), nullptr, base));
  };
  // 112+01234 becomes 1 in 4 bits, 12 in 6, 0 for the plus in 2, 1234 in 16, and the mark of the
  // last code in 1: 29 bits in all. The first digit is read as hexadecimal, the others as decimal.
  // The code needs its sign at the fourth place, as the parts are cut out by position.
  out.bits(number(0, 1, 16), 4).bits(number(1, 2, 10), 6);
  out.bits(std::string("+-PN").find(code[3]), 2).bits(number(4, 5, 10), 16).bits(isLast, 1);
}

using PackRelation = void (*)(Bytes&, const Relation&, const Point& at);

void packSign(Bytes& out, const Relation& relation, const Point&) {
  out.u32(relation.id).u8(relation.role);
  // The texts are told apart by their order too, so an absent one still leaves an empty text in
  // its place.
  for (const std::string& text : {signText("ON", relation.text), std::string(), std::string(),
                                  signText("@X", relation.exit), signText("&R", relation.route)})
    out.zeroEnded(text);
}

void packLanes(Bytes& out, const Relation& relation, const Point&) {
  packHead(out, relation);
  // The length has one byte, so the text can have at most 255.
  out.u8(static_cast<uint32_t>(relation.text.size())).append(relation.text);
}

void packFork(Bytes& out, const Relation& relation, const Point& at) {
  packHead(out, relation);
  out.u8(0).i32(at.y).i32(at.x);
}

void packTollBooth(Bytes& out, const Relation& relation, const Point&) { packHead(out, relation); }

// One picture, whose format is its ending.
void packView(Bytes& out, const Relation& relation, const Point& at) {
  // The last dot counts: A.B.JPG gives the name A.B and the ending JPG. Without a dot the whole
  // text is the name and the ending is empty.
  const size_t dot = std::min(relation.text.rfind('.'), relation.text.size());
  const std::string name = relation.text.substr(0, dot);
  packHead(out, relation);
  out.i32(at.y).i32(at.x).u8(1).u8('1');
  out.padded(dot < relation.text.size() ? relation.text.substr(dot + 1) : "", 4);
  out.u8(static_cast<uint32_t>(name.size())).append(name).u8(0).u8(0);
}

}  // namespace

void addTrafficCodes(FeatureSet& set, const std::function<const Road&(uint32_t)>& road) {
  const auto count = [road](uint32_t i) {
    const auto& [forward, backward] = road(i).trafficCodes;
    return static_cast<uint32_t>(forward.size() + backward.size());
  };
  Column& codes = set.add("TMC ID", "TMCID", 0x3000000, [road](Bytes& out, uint32_t i) {
    // Two bits first tell which of the two lists have codes. No count is stored, since each list
    // ends with the code that carries the mark.
    for (const auto& list : road(i).trafficCodes) out.bits(!list.empty(), 1);
    for (const auto& list : road(i).trafficCodes)
      for (const std::string& code : list) packTrafficCode(out, code, &code == &list.back());
  });
  uint32_t most = 0;
  for (uint32_t i = 0; i < set.filing.size(); ++i) most = std::max(most, count(i));
  // Two bits for the lists and 29 for each code: with at most 3 codes on a road this is 89.
  codes.common = Bytes().u32(2 + 29 * most).data();  // the bits of the largest field
  codes.has = [count](uint32_t i) { return count(i) != 0; };
}

void addGuidanceColumns(const Region& region, const Sets& sets, FeatureSet& roads) {
  const std::vector<Road>& all = region.roads;
  constexpr uint32_t bothWays = 1;

  roads
      .add("Speed Limit", "SpeedLimit", 0x3000000,
           [&](Bytes& out, uint32_t i) { out.u8(1).u8(all[i].speedLimit).u8(bothWays); })
      .has = [&](uint32_t i) { return all[i].speedLimit != 0; };

  roads
      .add("Lane Information", "LaneInfo", 0x3000000,
           [&](Bytes& out, uint32_t i) {
             out.u8(static_cast<uint32_t>(all[i].lanes.size())).bits(0, 1);
             // Each lane takes 32 bits: its low 18 bits and, at the end, the two bits from bit 24
             // on, with zeros between.
             for (const uint32_t lane : all[i].lanes)  // after the divider to the next lane
               out.bits(0, 6).bits(lane & 0x3FFFF, 18).bits(0, 6).bits(lane >> 24, 2);
           })
      .has = [&](uint32_t i) { return !all[i].lanes.empty(); };

  const struct {
    Relation::Kind kind;
    const char *name, *encoding;
    uint32_t version;
    PackRelation pack;
  } relations[] = {{Relation::Sign, "SR", "SR", 0x3000000, packSign},
                   {Relation::Lanes, "LC", "LaneConnectivity", 0x3000000, packLanes},
                   {Relation::Fork, "BF", "BF", 0x3000000, packFork},
                   {Relation::TollBooth, "TB", "TB", 0x3000000, packTollBooth},
                   {Relation::View, "JV", "JV", 0x3000001, packView}};
  for (const auto& r : relations) {
    // The kind is copied, as are this function and the packer below, because the loop variable is
    // gone by the time the columns are written.
    const auto select = [&all, kind = r.kind](uint32_t i) {
      std::vector<const Relation*> selected;
      for (const Relation& relation : all[i].relations)
        if (relation.kind == kind) selected.push_back(&relation);
      return selected;
    };
    roads
        .add(r.name, r.encoding, r.version,
             [&, select, pack = r.pack](Bytes& out, uint32_t i) {
               const std::vector<const Relation*> selected = select(i);
               // The column before may end within a byte, so the count must first be brought to a
               // byte boundary.
               out.align().u32(static_cast<uint32_t>(selected.size()));
               for (const Relation* relation : selected)
                 pack(out, *relation, region.nodes[relation->end == 1 ? all[i].to : all[i].from]);
             })
        .has = [select](uint32_t i) { return !select(i).empty(); };
  }

  addTrafficCodes(roads, [&](uint32_t i) -> const Road& { return all[i]; });
  // Without a set of cameras the column is left out altogether. Roads name cameras by item, but
  // the index in the filing is stored, so the cameras must be filed before the roads are written.
  if (const FeatureSet* cameras = sets.find("CAM"))
    roads
        .add("Cam Ids", "MultiFeatureIds", 0x3000001,
             [&, cameras](Bytes& out, uint32_t i) {
               out.align().u32(static_cast<uint32_t>(all[i].cameras.size()));
               for (const uint32_t camera : all[i].cameras)
                 out.u16(cameras->id).u32(cameras->filing.index(camera));
             })
        .has = [&](uint32_t i) { return !all[i].cameras.empty(); };
}

}  // namespace region
