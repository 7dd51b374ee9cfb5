/*
 * Gives feature sets the columns needed for drawing: shapes, names, sub types and the looks of
 * labels. Each column gets a function that packs the value of feature i, where i is also the
 * position in the region's matching list, except for main roads, which go through a list of road
 * numbers. Where a value may be missing, a second function, has, tells which features own one. The
 * functions refer to the region instead of copying it, so it must live as long as they are used.
 */
#include <algorithm>
#include <array>
#include <memory>

#include "region/Sets.h"
#include "region/Tables.h"

// What only the map shows, and the areas that tell where a place lies.
namespace region {
namespace {

// The bounding box comes first, then the number of rings, then where each ring ends in the common
// list of points, then the points. Rings of 4 and 3 points give the ends 4 and 7, so a ring starts
// where the one before it ends.
void packRings(Bytes& out, const std::vector<std::vector<Point>>& rings) {
  Box box;
  for (const auto& ring : rings)
    for (const Point& point : ring) box.extend(point);
  out.align().i32(box.west).i32(box.south).i32(box.east).i32(box.north);
  out.u32(static_cast<uint32_t>(rings.size()));
  size_t end = 0;
  for (const auto& ring : rings) out.u32(static_cast<uint32_t>(end += ring.size()));
  for (const auto& ring : rings)
    for (const Point& point : ring) packPoint(out, point);
}

void addRings(FeatureSet& set, const std::vector<Area>& areas) {
  set.add("ShapeRing", "Polygon", 0x3000000,
          [&](Bytes& out, uint32_t i) { packRings(out, areas[i].rings); });
}

// Official names, others and route numbers, all without a language.
void packNames(Bytes& out, const std::array<std::vector<std::string>, 3>& names) {
  uint32_t ends[3], count = 0;
  // The ends are running totals, so two official names, one other and one route number give the
  // count 4 and the ends 2, 3 and 4. Each is a single byte, which limits a feature to 255 names in
  // all.
  for (int i = 0; i < 3; ++i) ends[i] = count += static_cast<uint32_t>(names[i].size());
  out.align().u8(count).u8(ends[0]).u8(ends[1]).u8(ends[2]);
  // Each name closes with its own zero; the second zero is the empty text of its language.
  for (const auto& list : names)
    for (const std::string& name : list) out.zeroEnded(name).u8(0);
}

template <typename Items>
void addNames(FeatureSet& set, const Items& items) {
  set.add("Name", "MultiName", 0x3000000,
          [&](Bytes& out, uint32_t i) {
            // The one name goes in as an official one, so the count and all three ends are 1.
            packNames(out, {{{items[i].name}, {}, {}}});
          })
      .has = [&](uint32_t i) { return !items[i].name.empty(); };
}

template <typename Items>
void addSubTypes(FeatureSet& set, const Items& items) {
  set.add("@4", "@4", 0x3010000, [&](Bytes& out, uint32_t i) { out.zeroEnded(items[i].subType); })
      .has = [&](uint32_t i) { return !items[i].subType.empty(); };
}

template <typename Labels>
void addTexts(FeatureSet& set, const Labels& labels) {
  set.add("Name", "ImgContent", 0x3000000,
          [&](Bytes& out, uint32_t i) { out.zeroEnded(labels[i].text); });
  set.add("Category Type", "CategoryType", 0x3000000, [&](Bytes& out, uint32_t i) {
    out.align().u8(labels[i].mainType).zeroEnded(labels[i].subType);
  });
}

template <typename Labels>
void addLooks(FeatureSet& set, const Labels& labels) {
  set.add("Font", "Font", 0x3000100,
          [](Bytes& out, uint32_t) { out.u16(12).u8(1).u8(1); });  // size, style, icon
  set.add("Country", "Country", 0x3000000,
          [&](Bytes& out, uint32_t i) { out.zeroEnded(labels[i].country); })
      .has = [&](uint32_t i) { return !labels[i].country.empty(); };
  set.add("Direction", "Direction", 0x3000100,
          [&](Bytes& out, uint32_t i) {
            // The count takes 16 bits like the values after it: two directions make six bytes.
            out.align().u16(static_cast<uint32_t>(labels[i].directions.size()));
            for (const uint16_t direction : labels[i].directions) out.u16(direction);
          })
      .has = [&](uint32_t i) { return !labels[i].directions.empty(); };
}

void addLines(FeatureSet& set, const std::vector<LineLabel>& labels) {
  set.add("ShapeLine", "Polyline", 0x3000000,
          [&](Bytes& out, uint32_t i) { packLine(out, labels[i].line); });
}

// A short record of each feature, out of a table of the different ones.
void addRecords(FeatureSet& set, const char* name, const char* encoding,
                const std::function<std::string(uint32_t)>& record) {
  // The record function runs twice for a feature, here to collect the different records and again
  // when packing. It must give the same bytes both times, or the table would lack the record to be
  // packed.
  std::set<std::string> different;
  for (uint32_t i = 0; i < set.size(); ++i) different.insert(record(i));
  const auto codes = std::make_shared<CodeTable>(different);
  const std::string table = codes->data();
  // Both are captured by value: the table is made here, and the function may be a temporary of the
  // caller that is gone before any packing. The table goes into the common part behind its size,
  // once for all features.
  set.add(name, encoding, 0x3000000,
          [record, codes](Bytes& out, uint32_t i) { codes->pack(out, record(i)); })
      .common = Bytes().u32(static_cast<uint32_t>(table.size())).append(table).data();
}

// Roads that are only drawn have the map's types, not those of routing.
uint32_t drawnType(const Road& road) {
  enum { Motorway = 1, Main = 2, Local = 3, Other = 4, Ramp = 15 };
  constexpr uint8_t rampSubType = 5, otherSubType = 7, lastMotorwayType = 1, lastPublicType = 6;
  // The order of the tests matters: a ramp of a type above 6 is drawn as Other, not as Ramp. Of
  // the remaining roads, types 0 and 1 become Motorway; type 3 becomes Main with function class 3,
  // but Local with class 2.
  if (road.subType == otherSubType || road.type > lastPublicType) return Other;
  if (road.subType == rampSubType) return Ramp;
  return road.type <= lastMotorwayType ? Motorway : road.functionClass > 2 ? Main : Local;
}

}  // namespace

void addAreaColumns(const Region&, const Sets& sets, FeatureSet& areas) {
  // The type of the set picks the list, so one function serves every kind of area. The set must
  // number its features in the order of that list.
  const std::vector<Area>& all = sets.areas(areas.type);
  addRings(areas, all);
  addRecords(areas, "ImgShareAttrs", "ImgShareAttrs", [&](uint32_t i) {
    return Bytes().u8(all[i].displayClass).u16(all[i].featureCode).data();
  });
  addNames(areas, all);
  addSubTypes(areas, all);
}

void addStateColumns(const Region& region, const Sets&, FeatureSet& states) {
  addRings(states, region.states);
  addNames(states, region.states);
}

void addProvinceColumns(const Region& region, const Sets&, FeatureSet& provinces) {
  // The outline is a single ring, wrapped in a list to suit packRings(). The feature's number is
  // ignored, as there is one province to describe.
  provinces.add("ShapeRing", "Polygon", 0x3000000,
                [&](Bytes& out, uint32_t) { packRings(out, {region.outline()}); });
  provinces.add("Name", "SingleName", 0x3000000,
                [&](Bytes& out, uint32_t) { out.zeroEnded(region.province).u8(0); });
}

void addLineColumns(const Region& region, const Sets&, FeatureSet& lines) {
  const std::vector<Line>& all = region.lines;
  lines.add("ShapeLine", "Polyline", 0x3000000,
            [&](Bytes& out, uint32_t i) { packLine(out, all[i].points); });
  lines.add("Theme Code", "ThemeCode", 0x3010000,
            [&](Bytes& out, uint32_t i) { out.u8(all[i].themeCode); });
  addNames(lines, all);
  addSubTypes(lines, all);
}

void addMainRoadColumns(const Region& region, const Sets&, FeatureSet& roads) {
  // Main roads are numbered by themselves, so feature i is not road i of the region. The lookup
  // owns its list of numbers and is copied into the functions below, which keeps the list alive
  // after this method returns.
  const auto road = [&region, numbers = region.mainRoads()](uint32_t i) -> const Road& {
    return region.roads[numbers[i]];
  };
  roads.add("ShapeLine", "Polyline", 0x3000000,
            [&, road](Bytes& out, uint32_t i) { packLine(out, region.shape(road(i))); });
  addRecords(roads, "ImgRA", "ImgRdAttrs", [road](uint32_t i) {
    const Road& r = road(i);
    // Each field must fit its width, hence the speed category is cut off at 15, the most that four
    // bits hold. The largest drawn type, 15, just fits too.
    return Bytes()
        .bits(r.forward, 1)
        .bits(r.backward, 1)
        .bits(r.functionClass, 3)
        .bits(std::min<uint32_t>(r.speedCategory, 15), 4)
        .bits(drawnType(r), 4)
        .bits(r.functionClass, 15)  // as the sub type
        .data();
  });
  const auto names = [&, road](uint32_t i) {
    std::array<std::vector<std::string>, 3> result;
    // In the order that packNames() expects. The road holds numbers of streets, which are
    // exchanged for their names here.
    const auto lists = {&road(i).names, &road(i).otherNames, &road(i).routeNumbers};
    for (size_t k = 0; k < 3; ++k)
      for (const uint32_t street : *lists.begin()[k])
        result[k].push_back(region.streets[street].name);
    return result;
  };
  roads
      .add("Street Name", "MultiName", 0x3000000,
           [names](Bytes& out, uint32_t i) { packNames(out, names(i)); })
      .has = [road](uint32_t i) {
    // One filled list is enough: a road with nothing but a route number still has a value.
    const Road& r = road(i);
    return !r.names.empty() || !r.otherNames.empty() || !r.routeNumbers.empty();
  };
  addTrafficCodes(roads, road);
}

void addLabelColumns(const Region& region, const Sets&, FeatureSet& labels) {
  labels.add("ShapePoint", "Point", 0x3010000,
             [&](Bytes& out, uint32_t i) { packPoint(out, region.labels[i].at); });
  addTexts(labels, region.labels);
  addLooks(labels, region.labels);
}

void addLineLabelColumns(const Region& region, const Sets&, FeatureSet& labels) {
  addLines(labels, region.lineLabels);
  addTexts(labels, region.lineLabels);
  addLooks(labels, region.lineLabels);
}

void addCurvedLabelColumns(const Region& region, const Sets&, FeatureSet& labels) {
  // Unlike the other labels these get no font, country or direction.
  addLines(labels, region.curvedLabels);
  addTexts(labels, region.curvedLabels);
}

}  // namespace region
