#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace micro {

// A file that every installation needs, or one piece of it.
struct MandatoryInfo {
  int32_t size = 0;
  std::string name;
  std::string md5;  // as text; may be empty
};

struct RegionInfo {
  int32_t id = 0;
  int32_t totalSize = 0;
  std::string name, displayName, description;
  // One entry for each file in all three.
  std::vector<std::string> fileNames;
  std::vector<int32_t> fileSizes;
  std::vector<std::string> fileMd5s;
};

// What "rgn_cfg.ptb" says.
struct RegionDefinitions {
  int32_t mandatoryTotalSize = 0;
  std::vector<MandatoryInfo> mandatory;
  std::vector<RegionInfo> regions;

  // Nothing for a damaged file, and for one with a file name that would leave its folder.
  static std::optional<RegionDefinitions> parse(const std::string& bytes);
};

}  // namespace micro
