#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "region/FeatureSet.h"
#include "region/Region.h"
#include "region/Shortcuts.h"

namespace region {

// The feature sets of a database by type. First every type's features are filed, so that all ids
// are known; then each type gets its columns, which refer to others by these ids.
class Sets {
 public:
  Sets(const Region& region, Index index, bool withShortcuts);
  Sets(const Sets&) = delete;  // the columns point here
  Sets& operator=(const Sets&) = delete;

  const KeyBox& keyBox() const { return keyBox_; }
  // Null when the region has no features of this type.
  const FeatureSet* find(const std::string& type) const;
  // To store some columns in another form.
  FeatureSet& edit(const std::string& type) { return sets_.at(type); }
  const std::map<std::string, FeatureSet>& all() const { return sets_; }

  static std::string shortcutType(uint32_t level) { return "SC_" + std::to_string(level); }
  const Shortcuts* shortcuts() const { return shortcuts_.get(); }  // null without

 private:
  void file(const std::string& type, FeatureSet::Kind kind, Index index,
            const std::vector<Box>& boxes);

  KeyBox keyBox_;
  std::unique_ptr<const Shortcuts> shortcuts_;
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
