#include "engine/RegionManager.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <utility>

#include "engine/Failure.h"
#include "engine/ServiceManager.h"
#include "engine/config/ConfigNames.h"
#include "engine/regions/RegionFiles.h"
#include "foundation/util/MD5.h"
#include "foundation/util/Util.h"

namespace micro {
namespace {

constexpr char definitionsName[] = "rgn_cfg.ptb";
constexpr char boundariesName[] = "cn_boundary.dat";
constexpr int updateTimeoutMs = 30000;

std::mutex instanceLock;  // guards the next
RegionManager* instance = nullptr;

ServiceManagerProxy& engine() { return *ServiceManager::GetInstance()->GetProxy(); }

bool moveFile(const std::string& from, const std::string& to) {
  return std::rename(from.c_str(), to.c_str()) == 0 || failure(0, "cannot move " + from);
}

bool hasSize(const std::string& path, int32_t size) {
  std::error_code error;
  const uintmax_t found = std::filesystem::file_size(path, error);
  // Sizes from 2 GiB on have wrapped round in the definitions.
  return (!error && static_cast<int32_t>(found) == size) ||
         failure(0, path + " is missing or has not its size");
}

// True also where the definitions tell no digest.
bool hasDigest(const std::string& path, const std::string& md5) {
  if (md5.empty()) return true;
  std::ifstream file(path, std::ios::binary);
  return Qz::Common::Util::Equal(md5, MD5(file).toString()) ||
         failure(0, path + " has not its digest");
}

// Keeps the files that an installation replaces, for as long as it may fail.
class ReplacedFiles {
 public:
  ReplacedFiles() = default;
  ReplacedFiles(const ReplacedFiles&) = delete;
  ReplacedFiles& operator=(const ReplacedFiles&) = delete;
  ~ReplacedFiles() {
    for (const std::string& path : paths_) std::remove(aside(path).c_str());
  }

  bool makeWay(const std::string& path, const std::string& successor) {
    std::error_code error;
    if (!std::filesystem::is_regular_file(path, error) ||
        std::filesystem::equivalent(path, successor, error))
      return true;
    if (!moveFile(path, aside(path))) return false;
    paths_.push_back(path);
    return true;
  }

  void restore() {
    for (const std::string& path : std::exchange(paths_, {})) moveFile(aside(path), path);
  }

 private:
  static std::string aside(const std::string& path) { return path + ".replaced"; }

  std::vector<std::string> paths_;
};

// Changes files while the map is closed, and opens it again whatever came of it: after a failure,
// with the files that were replaced.
template <typename Change>
int whileClosed(Change change, int unchanged, int notReopened) {
  if (!engine().BeginUpdate(updateTimeoutMs)) return RegionManager::UpdateRefused;
  engine().DestroyDataSet();
  ReplacedFiles replaced;
  const bool isChanged = change(replaced);
  const bool isOpen = isChanged && engine().Reload();
  if (!isOpen) {
    replaced.restore();
    engine().Reload();
  }
  engine().EndUpdate();
  return !isChanged ? unchanged : !isOpen ? notReopened : RegionManager::Success;
}

}  // namespace

RegionManager* RegionManager::GetInstance() {
  const std::lock_guard lock(instanceLock);
  if (!instance) instance = new RegionManager;
  return instance;
}

void RegionManager::DeleteInstance() {
  const std::lock_guard lock(instanceLock);
  delete std::exchange(instance, nullptr);
}

int RegionManager::Initialize(const std::string& configFolder, const std::string& dataFolder) {
  dataFolder_ = withSeparator(dataFolder);
  configFolder_ = withSeparator(configFolder);
  if (!boundaries_.emplace().Initialize(configFolder_ + boundariesName)) boundaries_.reset();
  return InitializeRgns(configFolder_ + definitionsName);
}

int RegionManager::InitializeRgns(const std::string& path) {
  definitions_ = {};
  const std::optional<std::string> bytes = readWholeFile(path);
  if (!bytes) return failure(DefinitionsMissing, "cannot read " + path);
  std::optional<RegionDefinitions> read = RegionDefinitions::parse(*bytes);
  if (!read) return failure(DefinitionsInvalid, path + " holds no valid definitions");
  definitions_ = std::move(*read);
  return Success;
}

int RegionManager::UpdateRegionDefinition(const std::string& newFile) {
  const std::string target = configFolder_ + definitionsName;
  if (IsFileSame(newFile, target)) return Success;
  const std::optional<std::string> bytes = readWholeFile(newFile);
  if (!bytes) return failure(DefinitionsNotReplaced, "cannot read " + newFile);
  std::optional<RegionDefinitions> read = RegionDefinitions::parse(*bytes);
  if (!read) return failure(DefinitionsInvalid, newFile + " holds no valid definitions");
  if (!moveFile(newFile, target)) return DefinitionsNotReplaced;
  definitions_ = std::move(*read);
  return Success;
}

int RegionManager::GetRegionInfoList(std::vector<const RegionInfo*>& regions) const {
  regions.clear();
  for (const RegionInfo& region : definitions_.regions) regions.push_back(&region);
  return Success;
}

int RegionManager::GetExistRegions(std::vector<const RegionInfo*>& regions) const {
  for (const RegionInfo& region : definitions_.regions)
    if (IsPresent(region)) regions.push_back(&region);
  return Success;
}

int RegionManager::IsRegionInstalled(const std::string& name) const {
  const RegionInfo* const region = GetRegionByRegionName(name);
  return region && IsPresent(*region);
}

const RegionInfo* RegionManager::GetRegionByRegionName(const std::string& name) const {
  const auto found = std::ranges::find(definitions_.regions, name, &RegionInfo::name);
  return found == definitions_.regions.end() ? nullptr : &*found;
}

int RegionManager::GetRegionByLatLon(double lat, double lon, const RegionInfo*& region) const {
  if (!boundaries_) return NoBoundaries;
  std::vector<const StateRecord*> states;
  if (!boundaries_->GetRegionByLatLon(lat, lon, states)) return Failure;
  const RegionInfo* const found = GetRegionByRegionName(states.front()->name);
  if (found) region = found;
  return found ? Success : Failure;
}

int RegionManager::InstallMandatoryFiles(const std::string& folder, Progress) {
  const std::string source = withSeparator(folder);
  for (const MandatoryInfo& file : definitions_.mandatory)
    if (!hasSize(source + file.name, file.size)) return NotInstalled;
  installed_.clear();
  if (!MergeAndInstallFiles(source)) {
    MoveTempInstalledFilesBack(source);
    return NotInstalled;
  }
  const int started = engine().Initialize(configFolder_.c_str(), dataFolder_.c_str());
  const bool isGood = started == StartResult::success || started == StartResult::unreadableData;
  return isGood ? Success : EngineNotStarted;
}

int RegionManager::MergeAndInstallFiles(const std::string& source) {
  std::vector<std::string> names = MandatoryNames(), wholeFiles;
  std::map<std::string, int> partCounts;
  CollectSerialPartialFiles(names, partCounts, wholeFiles);
  return InstallPartialFiles(source, partCounts) && MoveIn(source, wholeFiles);
}

int RegionManager::InstallPartialFiles(const std::string& source,
                                       const std::map<std::string, int>& partCounts) {
  return std::ranges::all_of(partCounts, [&](const auto& file) {
    return MergePartialFiles(source, file.first, file.second);
  });
}

int RegionManager::MergePartialFiles(const std::string& source, const std::string& name,
                                     int count) {
  if (!joinPieces(source + name, count, dataFolder_ + name))
    return failure(Failure, "cannot join the pieces of " + name);
  installed_.push_back(name);
  return Success;
}

bool RegionManager::MoveIn(const std::string& source, const std::vector<std::string>& names) {
  for (const std::string& name : names) {
    if (!moveFile(source + name, dataFolder_ + name)) return false;
    installed_.push_back(name);
  }
  return true;
}

void RegionManager::MoveTempInstalledFilesBack(const std::string& source) {
  for (const std::string& name : installed_)
    if (!moveFile(dataFolder_ + name, source + name)) Remove({name});
  installed_.clear();
}

int RegionManager::InstallRegion(const RegionInfo& region, const std::string& folder, Progress) {
  const std::string source = withSeparator(folder);
  // A region's files are opened on first need, so reopening the map would not tell a foreign one.
  for (size_t i = 0; i < region.fileNames.size(); ++i) {
    const std::string path = source + region.fileNames[i];
    if (!hasSize(path, region.fileSizes[i]) || !hasDigest(path, region.fileMd5s[i]))
      return NotInstalled;
  }
  installed_.clear();
  const auto install = [&](ReplacedFiles& replaced) {
    for (const std::string& name : region.fileNames)
      if (!replaced.makeWay(dataFolder_ + name, source + name)) return false;
    return MoveIn(source, region.fileNames);
  };
  return whileClosed(install, NotInstalled, EngineNotStarted);
}

int RegionManager::UninstallRegion(const RegionInfo& region, Progress) {
  return whileClosed([&](ReplacedFiles&) { return Remove(region.fileNames); }, NotUninstalled,
                     NotUninstalled);
}

int RegionManager::RemoveAllData() {
  engine().Clear();
  isMandatoryInstalled_ = false;
  bool isAllGone = Remove(MandatoryNames());
  for (const RegionInfo& region : definitions_.regions) isAllGone &= Remove(region.fileNames);
  return isAllGone;
}

bool RegionManager::Remove(const std::vector<std::string>& names) const {
  bool isAllGone = true;
  for (const std::string& name : names) {
    std::error_code error;
    std::filesystem::remove(dataFolder_ + name, error);
    if (error) isAllGone = failure(0, "cannot delete " + name);
  }
  return isAllGone;
}

bool RegionManager::IsPresent(const RegionInfo& region) const {
  return std::ranges::all_of(region.fileNames, [this](const std::string& name) {
    std::error_code error;
    return std::filesystem::exists(dataFolder_ + name, error);
  });
}

std::vector<std::string> RegionManager::MandatoryNames() const {
  std::vector<std::string> names;
  for (const MandatoryInfo& file : definitions_.mandatory) names.push_back(file.name);
  return names;
}

}  // namespace micro
