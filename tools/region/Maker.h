#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "region/FeatureSet.h"
#include "region/Options.h"
#include "region/Region.h"

// Makes map databases of small or generated regions, for tests, benchmarks and demonstrations. A
// test makes one in three lines (the drawing's form: region/Drawing.h):
//
//   const region::MadeRegion map(R"(
//       A---B---C )", folder.path());
//   ASSERT_EQ(map.error(), "");
//   ... open map.groupPath(); map.road("AB") is the road's feature id ...
//
// In place of a drawing it may be a Region made otherwise, as by region/Town.h.
namespace region {

class MadeRegion {
 public:
  // Write demo.grp, its data files and all that lies beside them on a device into the folder, which
  // must exist.
  MadeRegion(std::string_view drawing, const std::string& folder, const Options& options = {});
  MadeRegion(Region region, const std::string& folder, const Options& options = {});

  // What went wrong; empty when all is written.
  const std::string& error() const { return error_; }
  const std::string& groupPath() const { return groupPath_; }
  const Region& region() const { return region_; }

  // Lays the region into another folder as a server offers it: the same files, those larger than a
  // piece cut up (0: none), and "metadata.json", which says that they are found below the URL.
  // Returns what went wrong, or an empty text.
  std::string publish(const std::string& folder, const std::string& url, uint32_t pieceBytes = 0,
                      const std::string& version = "1") const;

  // The id of a feature by its place among the region's roads, streets, places and so on; and by
  // the letters at both ends of a road. An id of no feature when there is none.
  Feature feature(const std::string& type, uint32_t item) const;
  Feature road(const char* ends) const;
  // How many features of a type there are.
  uint32_t count(const std::string& type) const;

 private:
  void write(const std::string& folder, const Options& options);

  Region region_;
  std::string error_, folder_, groupPath_;
  std::vector<std::string> fileNames_;      // that the engine needs
  std::map<std::string, FeatureSet> sets_;  // without their columns
};

}  // namespace region
