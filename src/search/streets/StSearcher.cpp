#include "search/streets/StSearcher.h"

#include <algorithm>

#include "search/common/Expect.h"

namespace micro {

bool StSearcher::Search(const StreetQuery& query) {
  found_.clear();
  Db::ResultSet rows;
  if (!streets_.query(rows, query)) return false;
  while (rows.Next(false))
    if (streets_.areaOf(rows.GetFeatureId()).value_or(query.adminId) == query.adminId)
      found_.push_back(rows.GetFeatureId());
  return !found_.empty();
}

bool StSearcher::GetStreets(std::vector<Street>& streets) const {
  for (const FeatureId& id : found_)
    if (Street street; GetStreet(id, street)) streets.push_back(std::move(street));
  return true;
}

bool StSearcher::GetStreet(const FeatureId& id, Street& street) const {
  if (auto name = streets_.nameOf(id)) street.name = std::move(*name);
  const auto area = streets_.areaOf(id);
  return area && admins_.GetAdmin(*area, street.admin);
}

bool StSearcher::GetRdIds(const FeatureId& street, std::vector<FeatureId>& roads) const {
  const auto own = streets_.roadsOf(street);
  if (own) roads.insert(roads.end(), own->begin(), own->end());
  return own.has_value();
}

bool StSearcher::SearchStreet(const StreetQuery& query, std::vector<Street>& streets) const {
  Db::ResultSet rows;
  if (!SEARCH_EXPECT(streets_.exist()) || !streets_.query(rows, query)) return false;
  streets.clear();
  for (KeyGroups groups; rows.Next(false);) {
    if (groups.beginsAt(rows) && streets.size() >= query.limit) break;
    const FeatureId& id = rows.GetFeatureId();
    Street street;
    if (streets_.areaOf(id) == query.adminId && GetStreet(id, street) && !street.name.empty())
      streets.push_back(std::move(street));
  }
  std::sort(streets.begin(), streets.end());
  cutTo(streets, query.limit);
  return true;
}

}  // namespace micro
