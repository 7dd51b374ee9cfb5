#include "region/SideFiles.h"

#include <utility>

namespace region {
namespace {

// What the maps of each zoom level are drawn from.
std::string levelMapping(const Region& region) {
  constexpr int LargeAreas = 8;
  const bool hasMainRoads = !region.mainRoads().empty();
  std::string levels;
  for (int level = 0; level <= 15; ++level) {
    levels += "      <Level" + std::to_string(level) + " RF=\"";
    levels += hasMainRoads && level >= LargeAreas ? "IRF\"" : "RF\"";
    for (const auto& [type, isThere] : {std::pair{"AF", !region.areas.empty()},
                                        {"LF", !region.lines.empty()},
                                        {"PLF", !region.labels.empty()},
                                        {"LLF", !region.lineLabels.empty()},
                                        {"SPF", !region.curvedLabels.empty()},
                                        {"SB", !region.states.empty()}})
      if (isThere) levels += std::string(" ") + type + "=\"" + type + '"';
    levels += "/>\n";
  }
  return levels;
}

std::string dataInfo(const Region& region, const std::string& groupName) {
  return R"(<?xml version="1.0" encoding="UTF-8"?>
<MicroData>
  <DataInfo>
    <Country value=")" +
         region.market + R"("/>
    <data_content_version value="made"/>
    <data_format_version value="1.9.0"/>
  </DataInfo>
  <Group value=")" +
         groupName + R"("/>
  <VectorMap>
    <BoundaryCheck value="false"/>
    <LevelMapping>
)" + levelMapping(region) +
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

// One style; all its tables have defaults.
const char* const CostModel = R"(<?xml version="1.0" encoding="UTF-8"?>
<RCMS>
  <RouteStyle Dataset="made" Country="NA" StyleName="Fastest" Version="1" StyleValue="1"/>
</RCMS>
)";

// Categories below 100 x n belong to that one where it exists.
std::string categoryTree(const Region& region) {
  std::string lines = "id,parent,show,name\n";
  for (const auto& [id, name] : region.categories) {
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

}  // namespace

std::map<std::string, std::string> sideFiles(const Region& region, const std::string& groupName) {
  return {{"DataInfo.xml", dataInfo(region, groupName)},
          {"rcm.xml", CostModel},
          {"categories.txt", categoryTree(region)},
          {"labels.txt", categoryLabels(region)},
          {"state_range.txt", ""}};  // nobody speaks French here
}

}  // namespace region
