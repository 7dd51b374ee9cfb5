#include "search/streets/StreetAttrs.h"

#include "mapdb/helpers/OrvikHelperEx.h"
#include "search/common/AdminNames.h"

namespace micro {

using Symbol::RECORD_TYPE_ST;

StreetAttrs::StreetAttrs(OrvikReader& reader)
    : reader_(reader),
      name_(reader, RECORD_TYPE_ST, Symbol::ATTRNAME_STREET_NAME),
      area_(reader, RECORD_TYPE_ST, Symbol::ATTRNAME_AD_ID),
      roads_(reader, RECORD_TYPE_ST, Symbol::ATTRNAME_RD_IDS),
      info_(reader, Symbol::RECORD_TYPE_AD, Symbol::ATTRNAME_ADMIN_INFO) {}

bool StreetAttrs::query(Db::ResultSet& rows, const StreetQuery& query) const {
  std::string tags;
  Db::OrvikHelperEx::GetTagsByRect(query.box, tags, &reader_);
  return reader_.Query(rows, RECORD_TYPE_ST, query.box, Symbol::ATTRNAME_STREET_NAME,
                       query.ToQuery().c_str(), tags.c_str()) == 0;
}

std::optional<std::string> StreetAttrs::nameOf(const FeatureId& street) const {
  const Db::AttrSingleName* const value = name_(street);
  if (!value) return std::nullopt;
  return value->GetName() ? value->GetName() : "";
}

std::optional<FeatureId> StreetAttrs::areaOf(const FeatureId& street) const {
  const Db::AttrFeatureId* const value = area_(street);
  if (!value) return std::nullopt;
  return value->GetFeatureId();
}

std::optional<Admin> StreetAttrs::adminOf(const FeatureId& street) const {
  const auto area = areaOf(street);
  return area ? firstOf(preferredAreasOf(info_(*area))) : std::nullopt;
}

std::optional<std::vector<FeatureId>> StreetAttrs::roadsOf(const FeatureId& street) const {
  const Db::AttrMultiFeatureIds* const value = roads_(street);
  if (!value) return std::nullopt;
  std::vector<FeatureId> roads;
  for (uint32_t i = 0; i < value->GetFeatureIdCount(); ++i)
    if (const FeatureId* const road = value->GetFeatureId(i)) roads.push_back(*road);
  return roads;
}

}  // namespace micro
