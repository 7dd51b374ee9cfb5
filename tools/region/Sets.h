#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "region/FeatureSet.h"
#include "region/Options.h"
#include "region/Region.h"
#include "region/Shortcuts.h"

namespace region {

// The areas that the maps show from a zoom level on: those that are some pixels across there.
struct AreaScale {
  const char* type;
  int firstLevel;
  double leastMetres;
};
inline constexpr AreaScale areaScales[] = {
    {"AF", 0, 0}, {"AF_3", 3, 100}, {"AF_6", 6, 800}, {"AF_9", 9, 6400}};

// The feature sets of a database by type. First every type's features are filed, so that all ids
// are known; then each type gets its columns, which refer to others by these ids.
class Sets {
 public:
  Sets(const Region& region, const Options& options);
  Sets(const Region& region, Index index, bool withShortcuts)
      : Sets(region, Options{index, withShortcuts}) {}
  Sets(const Sets&) = delete;  // the columns point here
  Sets& operator=(const Sets&) = delete;

  const KeyBox& keyBox() const { return keyBox_; }
  // Null when the region has no features of this type.
  const FeatureSet* find(const std::string& type) const;
  // To store some columns in another form.
  FeatureSet& edit(const std::string& type) { return sets_.at(type); }
  const std::map<std::string, FeatureSet>& all() const { return sets_; }
  bool hasTwoRoadSets() const { return find("RF") && find("RF")->filing.only(true).size() > 0; }

  static std::string shortcutType(uint32_t level) { return "SC_" + std::to_string(level); }
  const Shortcuts* shortcuts() const { return shortcuts_.get(); }  // null without
  const std::vector<Area>& areas(const std::string& type) const { return areas_.at(type); }

 private:
  void file(const std::string& type, FeatureSet::Kind kind, Index index,
            const std::vector<Box>& boxes, std::vector<Piece> pieces = {},
            std::vector<bool> isInSecond = {});
  void numberSets();

  KeyBox keyBox_;
  std::unique_ptr<const Shortcuts> shortcuts_;
  std::map<std::string, std::vector<Area>> areas_;
  std::map<std::string, FeatureSet> sets_;
};

// The columns of each type. The region and the sets must outlive them.
using AddColumns = void(const Region& region, const Sets& sets, FeatureSet& set);
AddColumns addShortcutColumns, addRoadColumns, addAddressColumn, addGuidanceColumns;
AddColumns addStreetColumns, addAdminColumns, addCentreColumns;
AddColumns addZipCentreColumns, addPlaceColumns, addAirportColumns, addAirportAdminColumns;
AddColumns addCameraColumns, addAreaColumns, addLineColumns, addStateColumns, addProvinceColumns;
AddColumns addLabelColumns, addLineLabelColumns, addCurvedLabelColumns, addMainRoadColumns;

// How traffic messages name the road that each feature stands for.
void addTrafficCodes(FeatureSet& set, const std::function<const Road&(uint32_t item)>& road);

}  // namespace region
