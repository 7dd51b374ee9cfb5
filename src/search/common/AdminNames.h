#pragma once

#include <optional>
#include <span>

#include "engine/ServiceManagerProxy.h"
#include "mapdb/records/Admin.h"

// The admin areas of a source, which is a RoadAdmin, an admin value or null.
namespace micro {

using AdminAreas = std::span<const Qz::MapDb::AdminArea>;

// Of one language, or of all.
template <typename Source>
AdminAreas areasOf(const Source* source, const Qz::MapDb::LangTag* language = nullptr) {
  const Qz::MapDb::AdminArea* first = nullptr;
  const size_t count = source ? source->GetAdminArea(language, &first) : 0;
  return {first, count};
}

// In the language of their country, where that is known; there may be none in it.
template <typename Source>
AdminAreas nativeAreasOf(const Source* source) {
  const AdminAreas all = areasOf(source);
  Qz::MapDb::LangTag language;
  if (all.empty() ||
      !ServiceManagerProxy::GetDefaultLangTagByCountry(all[0].GetCountry(), language))
    return all;
  return areasOf(source, &language);
}

// The native ones, else all.
template <typename Source>
AdminAreas preferredAreasOf(const Source* source) {
  const AdminAreas native = nativeAreasOf(source);
  return native.empty() ? areasOf(source) : native;
}

inline Qz::MapDb::Admin toAdmin(const Qz::MapDb::AdminArea& area) {
  return {area.GetCountry(), area.GetState(), area.GetCity(), area.GetSubCity()};
}

inline std::optional<Qz::MapDb::Admin> firstOf(AdminAreas areas) {
  if (areas.empty()) return std::nullopt;
  return toAdmin(areas[0]);
}

// Copies country, state and city of an Admin or an AdminArea into a record.
template <typename Record, typename Names>
void setAdminNames(Record& record, const Names& names) {
  record.country = names.GetCountry();
  record.state = names.GetState();
  record.city = names.GetCity();
}

}  // namespace micro
