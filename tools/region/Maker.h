#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "region/Filing.h"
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

struct Options {
  Index index = Index::Flat;
  bool shortcuts = false;  // over the better roads; large regions need them for long routes
};

struct Feature {
  uint16_t set = 0xFFFF;
  uint32_t index = 0x7FFFFFFF;

  bool operator==(const Feature&) const = default;
};

class MadeRegion {
 public:
  // Write demo.grp, its data file and the XML and text files beside them into the folder, which
  // must exist.
  MadeRegion(std::string_view drawing, const std::string& folder, const Options& options = {});
  MadeRegion(Region region, const std::string& folder, const Options& options = {});

  // What went wrong; empty when all is written.
  const std::string& error() const { return error_; }
  const std::string& groupPath() const { return groupPath_; }
  const Region& region() const { return region_; }

  // The id of a feature by its place among the region's roads, streets, places and so on; and by
  // the letters at both ends of a road. An id of no feature when there is none.
  Feature feature(const std::string& type, uint32_t item) const;
  Feature road(const char* ends) const;
  // How many features of a type there are.
  uint32_t count(const std::string& type) const;

 private:
  void write(const std::string& folder, const Options& options);

  Region region_;
  std::string error_, groupPath_;
  struct Set {
    uint16_t id;
    Filing filing;
  };
  std::map<std::string, Set> sets_;
};

}  // namespace region
