/*
 * Turns a region, drawn as text or given ready-made, into a folder of map database files. Both
 * constructors end in write(), which checks the region, builds its feature sets, makes the data
 * files and the group file from them and saves everything; the first fault ends the work and stays
 * in error_. The names of the written files are kept so that publish() can read them back from the
 * same folder, which must still exist by then.
 */
#include "region/Maker.h"

#include <fstream>
#include <iterator>

#include "region/Database.h"
#include "region/DownloadFiles.h"
#include "region/Drawing.h"
#include "region/SideFiles.h"

namespace region {
namespace {

// What went wrong, or an empty text.
std::string save(const std::string& folder, const Files& files) {
  for (const auto& [name, content] : files) {
    std::ofstream file(folder + '/' + name, std::ios::binary);
    // The flush belongs to the check: without it a full disk might show itself only when the
    // stream closes, where no one looks.
    if (!(file << content).flush()) return "cannot write " + name + " into " + folder;
  }
  return "";
}

std::string findFault(const Region& region) {
  if (region.roads.empty()) return "the region has no roads";
  for (const Place& place : region.places)
    if (place.phone.size() > longestPhone) return "the phone number is too long: " + place.name;
  for (const Airport& airport : region.airports)
    if (airport.phone.size() > longestPhone) return "the phone number is too long: " + airport.name;
  return "";
}

}  // namespace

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
  error_ = findFault(region_);
  if (!error_.empty()) return;
  const Sets sets(region_, options);
  // The copies kept for feature() and count() drop their columns, whose packing functions may
  // refer to the local sets, which end with this method.
  for (const auto& [type, set] : sets.all()) (sets_[type] = set).columns.clear();
  std::vector<DataFile> data = dataFiles(sets, region_.province);
  Files files = sideFiles(region_, sets, "demo.grp");
  files["demo.grp"] = groupFile(data);
  for (DataFile& file : data) {
    if (file.data.size() > UINT32_MAX) {
      error_ = "the region is too large: positions in a data file have 32 bits";
      return;
    }
    files[file.name] = std::move(file.data);
  }
  // Taken before addDefinitions() adds its files, because publish() makes those anew with its own
  // URL and version.
  for (const auto& [name, content] : files) fileNames_.push_back(name);
  addDefinitions(files, region_, "", "1");
  error_ = save(folder, files);
  folder_ = folder;
  groupPath_ = folder + "/demo.grp";
}

std::string MadeRegion::publish(const std::string& folder, const std::string& url,
                                uint32_t pieceBytes, const std::string& version) const {
  Files files;
  for (const std::string& name : fileNames_) {
    std::ifstream file(folder_ + '/' + name, std::ios::binary);
    if (!file) return "cannot read " + name;
    addInPieces(files, name, {std::istreambuf_iterator<char>(file), {}}, pieceBytes);
  }
  addDefinitions(files, region_, url, version);
  files["metadata.json"] = files["version.json"];
  return save(folder, files);
}

Feature MadeRegion::feature(const std::string& type, uint32_t item) const {
  // An unknown type counts 0, so at() is reached only for a type that is present and cannot throw.
  return item < count(type) ? sets_.at(type).feature(item) : Feature();
}

Feature MadeRegion::road(const char* ends) const {
  const std::optional<uint32_t> road = region_.findRoad(ends[0], ends[1]);
  return road ? feature("RF", *road) : Feature();
}

uint32_t MadeRegion::count(const std::string& type) const {
  const auto set = sets_.find(type);
  return set == sets_.end() ? 0 : set->second.size();
}

}  // namespace region
