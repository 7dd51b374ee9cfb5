#pragma once

#include <optional>
#include <string>
#include <vector>

#include "mapdb/attributes/AttrAdminArea.h"
#include "search/common/FeatureAttr.h"
#include "search/records/AddressRecords.h"
#include "search/records/StreetRecords.h"

namespace micro {

// Finds countries, states and cities, on the thread of the reader that it borrows. States and
// cities are asked for in capitals, cities by their beginning; an empty state stands for any. Lists
// are sorted and cut to the query's limit. False: the database refused, or a needed name is empty.
class AdSearcher {
 public:
  explicit AdSearcher(OrvikReader& reader);

  bool Search(const CityQuery& query);  // true when it found an admin area
  const std::vector<FeatureId>& Found() const { return found_; }
  bool GetAdmins(std::vector<Admin>& admins) const;        // appends those found
  bool GetAdmin(const FeatureId& id, Admin& admin) const;  // in its country's language
  static bool IsAccepted(const CityQuery& query, const Admin& admin);

  // These replace their lists.
  bool SearchCity(const CityQuery& query, std::vector<Admin>& admins) const;
  bool SearchCity(const CityQuery& query, std::vector<CityCenterAddress>& cities) const;
  bool SearchCityByZip(const std::string& zip, std::vector<CityCenterAddress>& cities) const;
  bool SearchState(const CityQuery& query, std::vector<std::string>& states) const;
  // The nearest first; any name may be empty. A count of 0 is taken for 1.
  bool GetNearestCities(const std::string& country, const std::string& state,
                        const std::string& city, const BinPoint& point, double metres,
                        std::vector<CityCenterAddress>& cities, uint32_t count) const;

  // Puts all countries before those in the list.
  bool SearchCountry(const CityQuery& query, std::vector<std::string>& countries) const;

 private:
  bool Start(Db::ResultSet& rows, const CityQuery& query) const;
  std::optional<Admin> Match(const FeatureId& id, const Admin& names) const;

  OrvikReader& reader_;
  FeatureAttr<Db::AttrAdminArea> info_;
  FeatureAttr<Db::AttrPoint> centre_;
  std::vector<FeatureId> found_;
};

}  // namespace micro
