/*
 * Builds the contents of the files that lie beside the database and returns them by file name.
 * sideFiles() is the way in; it calls a helper for what depends on the region and takes the cost
 * model as a constant. The helpers share no state and only read what they are given. dataInfo()
 * wraps levelMapping(), which picks the sets for each zoom level from those that exist.
 */
#include "region/SideFiles.h"

#include <utility>

namespace region {
namespace {

// What the maps of each zoom level are drawn from. Level 0 is the finest; positions are matched to
// the roads of level 1, which must have them all.
std::string levelMapping(const Sets& sets) {
  constexpr int lastWithAllRoads = 4;
  std::string levels;
  for (int level = 0; level <= 15; ++level) {
    // Writes an attribute only when the set exists, so a level names no set that is missing.
    const auto show = [&](const std::string& kind, const std::string& type) {
      if (sets.find(type)) levels += ' ' + kind + "=\"" + type + '"';
    };
    const bool isFine = level <= lastWithAllRoads;
    // The last scale that starts at or below the level wins, so the order of areaScales matters.
    // It needs an entry that covers level 0, as a null pointer cannot become a string.
    const char* areas = nullptr;
    for (const AreaScale& scale : areaScales)
      if (scale.firstLevel <= level) areas = scale.type;
    levels += "      <Level" + std::to_string(level);
    // Coarse levels take IRF and fall back to RF where there is no such set.
    show("RF", isFine || !sets.find("IRF") ? "RF" : "IRF");
    show("AF", areas);
    for (const char* type : {"LF", "PLF", "SB"}) show(type, type);
    if (isFine)
      for (const char* type : {"LLF", "SPF"}) show(type, type);
    levels += "/>\n";
  }
  return levels;
}

std::string dataInfo(const Region& region, const Sets& sets, const std::string& groupName) {
  return R"(<?xml version="1.0" encoding="UTF-8"?>
<MicroData>
  <DataInfo>
    <Country value=")" +
         region.market + R"("/>
    <data_content_version value="made"/>
    <data_format_version value=")" +
         formatVersion + R"("/>
  </DataInfo>
  <Group value=")" +
         groupName + R"("/>
  <VectorMap>
    <BoundaryCheck value="false"/>
    <LevelMapping>
)" + levelMapping(sets) +
         R"(    </LevelMapping>
  </VectorMap>
  <Routing>
    <RCMS value="rcm.xml"/>
  </Routing>
  <GeoCoding/>
  <PoiQuery>
    <CategoryTree path="categories.txt"/>
    <CategoryLabel path="labels.txt"/>
    <StateRange path="state_range.txt"/>
  </PoiQuery>
</MicroData>
)";
}

// All tables have defaults. Styles without a model of their own take the first.
const char* const CostModel = R"(<?xml version="1.0" encoding="UTF-8"?>
<RCMS>
  <RouteStyle Dataset="made" Country="NA" StyleName="Fastest" Version="1" StyleValue="1"/>
  <RouteStyle Dataset="made" Country="NA" StyleName="Shortest" Version="1" StyleValue="2"/>
</RCMS>
)";

// Categories below 100 x n belong to that one where it exists.
std::string categoryTree(const Region& region) {
  std::string lines = "id,parent,show,name\n";
  for (const auto& [id, name] : region.categories) {
    // Integer division drops the last two digits: 102 gives 100, while 100 gives itself and so
    // gets an empty parent, as does 205 when 200 is not a category.
    const auto parent = static_cast<uint16_t>(id / 100 * 100);
    lines += std::to_string(id) + ',';
    if (parent != id && region.categories.contains(parent)) lines += std::to_string(parent);
    lines += ",1," + name + '\n';
  }
  return lines;
}

std::string categoryLabels(const Region& region) {
  std::string lines = "# id%label%language\n";
  for (const auto& [id, name] : region.categories)
    lines += std::to_string(id) + '%' + name + "%ENGLISH\n";
  return lines;
}

// A header, then for all states their names, their boxes and their outlines.
std::string stateBoundaries(const Region& region) {
  // Must equal what is written before the names, 2 + 2 + 4 + 4 + 4 + 4 + 68 bytes, because the
  // offsets of boxes and outlines count from the start of the file.
  constexpr uint32_t headerSize = 88;
  Bytes names, boxes, outlines;
  // Latitude goes first, and the last digit is cut off: 37400000 becomes 3740000.
  const auto pack = [](Bytes& out, const Point& at) { out.i32(at.y / 10).i32(at.x / 10); };
  uint32_t count = 0;
  for (const Area& state : region.states) {
    names.u16(++count)
        .u8(static_cast<uint32_t>(state.name.size()))
        .padded("", 9)
        .append(state.name);
    Box box;
    outlines.u32(static_cast<uint32_t>(state.rings[0].size()));
    for (const Point& point : state.rings[0]) {
      pack(outlines, point);
      box.extend(point);
    }
    pack(boxes, {box.west, box.south});
    pack(boxes, {box.east, box.north});
    boxes.padded("", 8);
  }
  Bytes out;
  out.append("BD").u16(count).u32(0).u32(headerSize + names.size());
  out.u32(0).u32(headerSize + names.size() + boxes.size()).padded("", 68);
  return out.append(names.data()).append(boxes.data()).append(outlines.data()).data();
}

}  // namespace

Files sideFiles(const Region& region, const Sets& sets, const std::string& groupName) {
  return {{"DataInfo.xml", dataInfo(region, sets, groupName)},
          {"cn_boundary.dat", stateBoundaries(region)},
          {"rcm.xml", CostModel},
          {"categories.txt", categoryTree(region)},
          {"labels.txt", categoryLabels(region)},
          {"state_range.txt", ""}};  // nobody speaks French here
}

}  // namespace region
