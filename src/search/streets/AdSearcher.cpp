#include "search/streets/AdSearcher.h"

#include <algorithm>
#include <set>

#include "mapdb/attributes/AttrFeatureId.h"
#include "search/common/AdminNames.h"
#include "search/common/Expect.h"
#include "search/common/SearchText.h"

namespace micro {
namespace {

using Symbol::RECORD_TYPE_AD;
using Symbol::RECORD_TYPE_CC;

template <typename Names>
bool hasStateAndCity(const Names& names, const Admin& wanted) {
  return (wanted.GetState().empty() || isSameName(wanted.GetState(), names.GetState())) &&
         Text::LettersOf(names.GetCity()).starts_with(Text::LettersOf(wanted.GetCity()));
}

// But for letter case.
bool isAsWritten(const std::string& name, const std::string& beginning) {
  return Text::FoldCase(name).starts_with(Text::FoldCase(beginning));
}

bool namesACity(const CityQuery& query) {
  return !query.admin.GetCountry().empty() && !query.admin.GetCity().empty();
}

CityCenterAddress cityAt(const Admin& admin, const BinPoint& centre, const std::string& zip = {}) {
  CityCenterAddress city{.kind = CityCenterAddress::cityCentreKind, .zipCode = zip};
  setAdminNames(city, admin);
  place(city, centre);
  return city;
}

// Hands the first row of each key that has admin areas to the callback, until that answers false.
template <typename Take>
void forEachKey(Db::ResultSet& rows, const FeatureAttr<Db::AttrAdminArea>& info, Take take) {
  bool isKeyUsed = false;
  for (KeyGroups groups; rows.Next(true);) {
    if (groups.beginsAt(rows)) isKeyUsed = false;
    const Db::AttrAdminArea* const value = isKeyUsed ? nullptr : info(rows.GetFeatureId());
    if (areasOf(value).empty()) continue;
    isKeyUsed = true;
    if (!take(value)) return;
  }
}

}  // namespace

AdSearcher::AdSearcher(OrvikReader& reader)
    : reader_(reader),
      info_(reader, RECORD_TYPE_AD, Symbol::ATTRNAME_ADMIN_INFO),
      centre_(reader, RECORD_TYPE_AD, Symbol::ATTRNAME_CITY_CENTER) {}

bool AdSearcher::Start(Db::ResultSet& rows, const CityQuery& query) const {
  return SEARCH_EXPECT(info_.exists()) &&
         reader_.Query(rows, RECORD_TYPE_AD, true, Symbol::ATTRNAME_ADMIN_INFO,
                       query.ToQuery().c_str()) == 0;
}

// The first of the feature's areas, in whatever language, that the names stand for; rather one that
// is spelt like them.
std::optional<Admin> AdSearcher::Match(const FeatureId& id, const Admin& names) const {
  std::optional<Admin> match;
  for (const Db::AdminArea& area : areasOf(info_(id))) {
    if ((!names.GetCountry().empty() && names.GetCountry() != area.GetCountry()) ||
        !hasStateAndCity(area, names))
      continue;
    if (isAsWritten(area.GetCity(), names.GetCity())) return toAdmin(area);
    if (!match) match = toAdmin(area);
  }
  return match;
}

bool AdSearcher::Search(const CityQuery& query) {
  found_.clear();
  Db::ResultSet rows;
  if (!Start(rows, query)) return false;
  for (Admin admin; rows.Next(true);)
    if (GetAdmin(rows.GetFeatureId(), admin) && IsAccepted(query, admin))
      found_.push_back(rows.GetFeatureId());
  return !found_.empty();
}

bool AdSearcher::GetAdmins(std::vector<Admin>& admins) const {
  for (const FeatureId& id : found_)
    if (Admin admin; GetAdmin(id, admin)) admins.push_back(std::move(admin));
  return true;
}

bool AdSearcher::GetAdmin(const FeatureId& id, Admin& admin) const {
  const AdminAreas areas = nativeAreasOf(info_(id));
  if (!areas.empty()) admin = toAdmin(areas[0]);
  return !areas.empty();
}

bool AdSearcher::IsAccepted(const CityQuery& query, const Admin& admin) {
  return admin.GetCountry() == query.admin.GetCountry() && hasStateAndCity(admin, query.admin);
}

bool AdSearcher::SearchCity(const CityQuery& query, std::vector<Admin>& admins) const {
  Db::ResultSet rows;
  if (!namesACity(query) || !Start(rows, query)) return false;
  admins.clear();
  for (KeyGroups groups; rows.Next(true);) {
    if (groups.beginsAt(rows) && admins.size() >= query.limit) break;
    if (auto admin = Match(rows.GetFeatureId(), query.admin)) admins.push_back(std::move(*admin));
  }
  std::sort(admins.begin(), admins.end());
  cutTo(admins, query.limit);
  return true;
}

bool AdSearcher::SearchCity(const CityQuery& query, std::vector<CityCenterAddress>& cities) const {
  Db::ResultSet rows;
  if (!namesACity(query) || !centre_.exists() || !Start(rows, query)) return false;
  std::set<CityCenterAddress> asWritten, others;  // Å must not be lost among all with an A
  while (rows.Next(true)) {
    const auto admin = Match(rows.GetFeatureId(), query.admin);
    const auto centre = admin ? pointOf(centre_(rows.GetFeatureId())) : std::nullopt;
    if (!centre) continue;
    if (query.admin.GetState().empty() && asWritten.size() >= query.limit) break;
    const bool isSpeltSo = isAsWritten(admin->GetCity(), query.admin.GetCity());
    (isSpeltSo ? asWritten : others).insert(cityAt(*admin, *centre));
  }
  cities.assign(asWritten.begin(), asWritten.end());
  cities.insert(cities.end(), others.begin(), others.end());
  cutTo(cities, query.limit);
  return true;
}

bool AdSearcher::SearchCityByZip(const std::string& zip,
                                 std::vector<CityCenterAddress>& cities) const {
  Db::ResultSet rows;
  if (zip.empty() || !SEARCH_EXPECT(info_.exists() && centre_.exists()) ||
      reader_.Query(rows, RECORD_TYPE_AD, true, Symbol::ATTRNAME_ZIP_CODE, zip.c_str()) != 0)
    return false;
  std::set<CityCenterAddress> distinct;
  for (Admin admin; rows.Next(true);) {
    const auto centre = pointOf(centre_(rows.GetFeatureId()));
    if (centre && GetAdmin(rows.GetFeatureId(), admin))
      distinct.insert(cityAt(admin, *centre, zip));
  }
  cities.assign(distinct.begin(), distinct.end());
  return true;
}

bool AdSearcher::GetNearestCities(const std::string& country, const std::string& state,
                                  const std::string& city, const BinPoint& point, double metres,
                                  std::vector<CityCenterAddress>& cities, uint32_t count) const {
  constexpr uint32_t perRound = 10;
  constexpr const char* keyOfAllCentres = "1";
  cities.clear();
  const FeatureAttr<Db::AttrFeatureId> areaOf(reader_, RECORD_TYPE_CC, Symbol::ATTRNAME_FEATUREID);
  const FeatureAttr<Db::AttrPoint> shape(reader_, RECORD_TYPE_CC, Symbol::SHAPE_POINT);
  Db::ResultSet rows;
  if (!SEARCH_EXPECT(areaOf.exists() && shape.exists() && info_.exists()) ||
      reader_.Query(rows, RECORD_TYPE_CC, point, 0, false, metres, perRound, Symbol::SHAPE_POINT,
                    keyOfAllCentres) != 0)
    return false;
  const Admin names(country, state, city, "");
  std::set<CityCenterAddress> distinct;
  while ((cities.empty() || cities.size() < count) && rows.Next(true)) {
    const Db::AttrFeatureId* const area = areaOf(rows.GetFeatureId());
    const auto admin = area ? Match(area->GetFeatureId(), names) : std::nullopt;
    const auto centre = admin ? pointOf(shape(rows.GetFeatureId())) : std::nullopt;
    if (!centre) continue;
    if (const auto [at, isNew] = distinct.insert(cityAt(*admin, *centre)); isNew)
      cities.push_back(*at);
  }
  return true;
}

bool AdSearcher::SearchCountry(const CityQuery& query, std::vector<std::string>& countries) const {
  Db::ResultSet rows;
  if (!Start(rows, CityQuery(QueryType::Prefix))) return false;
  std::set<std::string> distinct;
  forEachKey(rows, info_, [&](const Db::AttrAdminArea* info) {
    distinct.insert(areasOf(info)[0].GetCountry());
    return distinct.size() < query.limit;
  });
  countries.insert(countries.begin(), distinct.begin(), distinct.end());
  cutTo(countries, query.limit);
  return true;
}

bool AdSearcher::SearchState(const CityQuery& query, std::vector<std::string>& states) const {
  const std::string &country = query.admin.GetCountry(), &prefix = query.admin.GetState();
  Db::ResultSet rows;
  if (country.empty() || !Start(rows, CityQuery(QueryType::Prefix, {country, prefix, "", ""})))
    return false;
  states.clear();
  forEachKey(rows, info_, [&](const Db::AttrAdminArea* info) {
    for (const Db::AdminArea& area : preferredAreasOf(info))
      if (beginsWith(area.GetState(), prefix)) states.push_back(area.GetState());
    return states.size() < query.limit;
  });
  std::sort(states.begin(), states.end());
  cutTo(states, query.limit);
  return true;
}

}  // namespace micro
