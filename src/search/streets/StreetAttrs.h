#pragma once

#include <optional>
#include <string>
#include <vector>

#include "mapdb/attributes/AttrAdminArea.h"
#include "mapdb/attributes/AttrFeatureId.h"
#include "mapdb/attributes/AttrSingleName.h"
#include "search/common/FeatureAttr.h"
#include "search/records/StreetRecords.h"

namespace micro {

// The street features of a borrowed reader. What the functions give is copied.
class StreetAttrs {
 public:
  explicit StreetAttrs(OrvikReader& reader);

  bool exist() const { return name_.exists() && area_.exists(); }
  // The streets in the query's box that the index files under its name.
  bool query(Db::ResultSet& rows, const StreetQuery& query) const;

  std::optional<std::string> nameOf(const FeatureId& street) const;
  std::optional<FeatureId> areaOf(const FeatureId& street) const;  // its admin feature
  std::optional<Admin> adminOf(const FeatureId& street) const;     // that one's preferred names
  std::optional<std::vector<FeatureId>> roadsOf(const FeatureId& street) const;

 private:
  OrvikReader& reader_;
  FeatureAttr<Db::AttrSingleName> name_;
  FeatureAttr<Db::AttrFeatureId> area_;
  FeatureAttr<Db::AttrMultiFeatureIds> roads_;
  FeatureAttr<Db::AttrAdminArea> info_;
};

}  // namespace micro
