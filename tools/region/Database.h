#pragma once

#include <string>
#include <vector>

#include "region/Sets.h"

namespace region {

// A data file with all sets, where the roads are one.
std::string dataFile(const Sets& sets);

struct DataFile {
  std::string name, data;
  size_t setCount;
  std::string tag = {};  // opens only for those who ask for it; empty: at once
};

// The same, and a file for the second set of roads. For a region in a province these are the files
// of the province, and another one tells where provinces lie.
std::vector<DataFile> dataFiles(const Sets& sets, const std::string& province);

// The group file that lists some data files.
std::string groupFile(const std::vector<DataFile>& files);
std::string groupFile(const std::string& dataFileName, const std::string& dataFile,
                      const Sets& sets);

}  // namespace region
