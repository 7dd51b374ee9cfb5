#pragma once

#include <atomic>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/regions/RegionDefinitions.h"
#include "engine/regions/StateBoundary.h"

namespace micro {

// Knows which files the map on the device consists of, and installs and removes them. One thread
// uses it, which holds no reader; only GetInstance and IsMandatoryInstalled are for any. Regions
// that it hands out are valid until it reads definitions again. Failures are logged.
class RegionManager {
 public:
  enum Result : int {
    Success = 1,
    Failure = 0,
    NoBoundaries = -1,
    DefinitionsNotReplaced = -1,
    DefinitionsInvalid = -2,
    DefinitionsMissing = -3,
    NotInstalled = -105,
    NotUninstalled = -106,
    UpdateRefused = -107,
    EngineNotStarted = -108,
  };
  using Progress = void (*)(int, int);  // never called

  static RegionManager* GetInstance();
  static void DeleteInstance();
  const char* GetVersion() const { return "1.5.0"; }
  int Recover() { return Success; }

  // Reads "cn_boundary.dat", which may be missing, and "rgn_cfg.ptb" from the first folder. After a
  // failure no file and no region is known.
  int Initialize(const std::string& configFolder, const std::string& dataFolder);
  int InitializeRgns(const std::string& path);
  // Moves the file into the place of "rgn_cfg.ptb". After a failure the old definitions hold.
  int UpdateRegionDefinition(const std::string& newFile);

  // True from when the engine has opened the map until all data are removed.
  bool IsMandatoryInstalled() const { return isMandatoryInstalled_; }
  void SetMandatoryInstalled() { isMandatoryInstalled_ = true; }
  const std::vector<MandatoryInfo>& GetMandatoryList() const { return definitions_.mandatory; }
  int32_t GetMandatoryTotalSize() const { return definitions_.mandatoryTotalSize; }

  int GetRegionInfoList(std::vector<const RegionInfo*>& regions) const;
  // Appends those whose files are all there.
  int GetExistRegions(std::vector<const RegionInfo*>& regions) const;
  int IsRegionInstalled(const std::string& name) const;
  const RegionInfo* GetRegionByRegionName(const std::string& name) const;
  int GetRegionByLatLon(double lat, double lon, const RegionInfo*& region) const;

  // These move downloaded files into the data folder and open the map anew. Nothing is moved unless
  // all files are there in the sizes that the definitions tell. The mandatory ones count as
  // installed also when they can't be read at the moment: a later start of the engine opens them.
  int InstallMandatoryFiles(const std::string& folder, Progress = nullptr);
  int InstallRegion(const RegionInfo& region, const std::string& folder, Progress = nullptr);

  // A file that is gone already counts as deleted; one that cannot be does not save the others.
  int UninstallRegion(const RegionInfo& region, Progress = nullptr);
  int RemoveAllData();

 private:
  int MergeAndInstallFiles(const std::string& source);
  int InstallPartialFiles(const std::string& source, const std::map<std::string, int>& partCounts);
  int MergePartialFiles(const std::string& source, const std::string& name, int count);
  void MoveTempInstalledFilesBack(const std::string& source);
  bool MoveIn(const std::string& source, const std::vector<std::string>& names);
  bool Remove(const std::vector<std::string>& names) const;
  bool IsPresent(const RegionInfo& region) const;
  std::vector<std::string> MandatoryNames() const;

  RegionDefinitions definitions_;
  std::string dataFolder_, configFolder_;
  std::vector<std::string> installed_;  // by the running installation
  std::optional<StateBoundary> boundaries_;
  std::atomic<bool> isMandatoryInstalled_ = false;
};

}  // namespace micro
