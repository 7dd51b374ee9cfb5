#include "region/Maker.h"

#include <fstream>

#include "region/Database.h"
#include "region/Drawing.h"
#include "region/SideFiles.h"

namespace region {

MadeRegion::MadeRegion(std::string_view drawing, const std::string& folder,
                       const Options& options) {
  error_ = readDrawing(drawing, region_);
  if (error_.empty()) write(folder, options);
}

MadeRegion::MadeRegion(Region region, const std::string& folder, const Options& options)
    : region_(std::move(region)) {
  write(folder, options);
}

void MadeRegion::write(const std::string& folder, const Options& options) {
  const auto save = [&](const std::string& name, const std::string& content) {
    std::ofstream file(folder + '/' + name, std::ios::binary);
    file << content;
    if (!file.flush()) error_ = "cannot write " + name + " into " + folder;
  };
  if (region_.roads.empty()) {
    error_ = "the region has no roads";
    return;
  }
  const Sets sets(region_, options.index, options.shortcuts);
  for (const auto& [type, set] : sets.all()) sets_[type] = {set.id, set.filing};
  const std::vector<DataFile> files = dataFiles(sets, region_.province);
  for (const DataFile& file : files) {
    if (file.data.size() > UINT32_MAX) {
      error_ = "the region is too large: positions in a data file have 32 bits";
      return;
    }
    save(file.name, file.data);
  }
  save("demo.grp", groupFile(files));
  for (const auto& [name, content] : sideFiles(region_, "demo.grp")) save(name, content);
  groupPath_ = folder + "/demo.grp";
}

Feature MadeRegion::feature(const std::string& type, uint32_t item) const {
  const auto set = sets_.find(type);
  if (set == sets_.end() || item >= set->second.filing.size()) return {};
  return {set->second.id, set->second.filing.index(item)};
}

Feature MadeRegion::road(const char* ends) const {
  const std::optional<uint32_t> road = region_.findRoad(ends[0], ends[1]);
  return road ? feature("RF", *road) : Feature();
}

uint32_t MadeRegion::count(const std::string& type) const {
  const auto set = sets_.find(type);
  return set == sets_.end() ? 0 : set->second.filing.size();
}

}  // namespace region
