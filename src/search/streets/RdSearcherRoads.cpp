// Roads by name, and the names of single features.
#include <algorithm>

#include "mapdb/attributes/AttrAdminAreaInfo.h"
#include "mapdb/attributes/AttrMultiName.h"
#include "mapdb/query/ReadAttr.h"
#include "mapdb/text/AdminAreaInfoHelper.h"
#include "search/common/AdminNames.h"
#include "search/common/SearchText.h"
#include "search/streets/RdSearcher.h"
#include "search/streets/StSearcher.h"

namespace micro {
namespace {

// Calls back with each name of a road in each of its admin areas.
template <typename Take>
void forEachNameAndAdmin(const RdSearcher& searcher, const FeatureId& road, Take take) {
  std::set<std::string> names;
  std::vector<Admin> admins;
  searcher.GetStreetName(road, names);
  searcher.GetAdmin(road, admins);
  for (const std::string& name : names)
    for (const Admin& admin : admins) take(name, admin);
}

}  // namespace

bool RdSearcher::Search(const RoadQuery& query) {
  roadIds_.clear();
  queryName_ = query.name;
  AdSearcher areas(reader_);
  if (!areas.Search(CityQuery(QueryType::Exact, query.admin))) return false;
  StSearcher streets(reader_);
  for (const FeatureId& area : areas.Found()) {
    StreetQuery inArea(query.type);
    inArea.adminId = area;
    inArea.name = query.name;
    inArea.SetBox(query.box);
    auto* const value = Db::ReadAttr<Db::AttrBoundingBox>(&reader_, area, Symbol::BOUNDING_BOX);
    if (const Db::BinRectangle* const box = value ? value->GetBoundingBox() : nullptr)
      for (const BinPoint& corner : {box->min, box->max}) inArea.box.Union(corner);
    streets.Search(inArea);
    for (const FeatureId& street : streets.Found()) streets.GetRdIds(street, roadIds_);
  }
  return !roadIds_.empty();
}

bool RdSearcher::IsAccepted(const std::string& name) const {
  return std::ranges::any_of(tokensOf(name),
                             [&](const std::string& word) { return word.starts_with(queryName_); });
}

bool RdSearcher::GetRoads(std::vector<Road>& roads) const {
  for (const FeatureId& road : roadIds_) GetRoads(road, roads);
  return true;
}

void RdSearcher::GetRoads(const FeatureId& road, std::vector<Road>& roads) const {
  forEachNameAndAdmin(*this, road, [&](const std::string& name, const Admin& admin) {
    if (IsAccepted(name)) roads.push_back({{name, admin}});
  });
}

bool RdSearcher::GetHighway(const std::string& name, const Admin&, QueryType type,
                            std::vector<Highway>& highways) const {
  const StreetMatch* const matcher = StreetMatchFactory::GetStretMatch(type);
  if (!matcher) return false;
  for (const FeatureId& road : roadIds_) GetHighway(name, *matcher, road, highways);
  return true;
}

void RdSearcher::GetHighway(const std::string& name, const StreetMatch& matcher,
                            const FeatureId& road, std::vector<Highway>& highways) const {
  forEachNameAndAdmin(*this, road, [&](const std::string& own, const Admin& admin) {
    if (matcher.Match(name, own)) highways.push_back({own, admin});
  });
}

void RdSearcher::GetStreetName(const FeatureId& id, std::set<std::string>& names) const {
  using Names = Db::AttrMultiName;
  const Names* const value = Db::ReadAttr<Names>(&reader_, id, Symbol::ATTRNAME_STREET_NAME);
  for (const auto group : {&Names::GetON, &Names::GetAN, &Names::GetRN})
    for (const Db::SingleName& name : listOf(value, group)) names.insert(name.name);
}

void RdSearcher::GetAdmin(const FeatureId& id, std::vector<Admin>& admins) const {
  const auto* const value =
      Db::ReadAttr<Db::AttrAdminAreaInfo>(&reader_, id, Symbol::ATTRNAME_ADMIN);
  if (const char* const text = value ? value->GetValueString() : nullptr)
    Db::AdminAreaInfoHelper::ParseRawAdminInfo(text, admins, true, "%IC", "%L2", "%L3", "%L4");
}

void RdSearcher::GetAddress(const FeatureId& id, std::vector<Admin>& admins,
                            std::set<std::string>& names) const {
  auto* const address = Db::ReadAttr<RoadAddress>(&reader_, id, Symbol::ATTRNAME_STREET_ADDRESS);
  if (!address) return;
  for (const auto side : {&RoadAddress::GetAdminLeft, &RoadAddress::GetAdminRight})
    if (const auto admin = firstOf(preferredAreasOf((address->*side)()))) admins.push_back(*admin);
  for (const auto& streets : streetsOf(address))
    for (const Db::StreetAddressEx& street : streets) names.insert(street.GetStreetName());
}

void RdSearcher::ParseStreetName(const std::string& text, std::set<std::string>& names) {
  std::string upper = text;
  for (char& c : upper)
    if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 'a' + 'A');
  for (const char* key : {"%ON", "%AN", "%&R"}) GetPartPage(upper, key, "%", ",", names);
}

void RdSearcher::GetPartPage(const std::string& text, const std::string& key,
                             const std::string& endMark, const std::string& startMark,
                             std::set<std::string>& names) {
  const size_t at = text.find(key);
  if (at == text.npos) return;
  const size_t begin = text.find(startMark, at + key.size() + 1) + 1;  // 0 without a mark
  const std::string part = text.substr(begin, text.find(endMark, begin) - begin);
  names.insert(part.substr(0, part.find('|')));
}

}  // namespace micro
