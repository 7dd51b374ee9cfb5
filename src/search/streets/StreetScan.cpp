#include "search/streets/StreetScan.h"

#include "search/common/AdminNames.h"
#include "search/common/Expect.h"
#include "search/common/SearchText.h"

namespace micro {

using Symbol::ATTRNAME_ADMIN_INFO;
using Symbol::RECORD_TYPE_AD;

std::optional<Admin> StreetScan::match(const Db::AttrAdminArea* info) const {
  const auto isSame = [this](const std::string& a, const std::string& b) {
    return isSpeltAsStored ? a == b : isSameName(a, b);
  };
  for (const Db::AdminArea& area : isSpeltAsStored ? preferredAreasOf(info) : areasOf(info))
    if (area.GetCountry() == city.admin.GetCountry() &&
        isSame(area.GetState(), city.admin.GetState()) &&
        isSame(area.GetCity(), city.admin.GetCity()))
      return toAdmin(area);
  return std::nullopt;
}

bool StreetScan::run(OrvikReader& reader, const std::function<bool(const Street&)>& take) const {
  const FeatureAttr<Db::AttrIndexedAdminArea> infoOf(reader, RECORD_TYPE_AD, ATTRNAME_ADMIN_INFO);
  const FeatureAttr<Db::AttrBoundingBox> boxOf(reader, RECORD_TYPE_AD, Symbol::BOUNDING_BOX);
  const StreetAttrs streets(reader);
  Db::ResultSet areas, rows;
  if (!SEARCH_EXPECT(infoOf.exists()) ||
      reader.Query(areas, RECORD_TYPE_AD, true, ATTRNAME_ADMIN_INFO, city.ToQuery().c_str()) != 0)
    return false;
  for (StreetQuery query = street; areas.Next(true);) {
    query.adminId = areas.GetFeatureId();
    const Db::AttrIndexedAdminArea* const info = infoOf(query.adminId);
    const std::optional<Admin> admin = match(info);
    Db::AttrBoundingBox* const box = admin ? boxOf(query.adminId) : nullptr;
    if (!box || !box->GetBoundingBox()) continue;
    query.adminKey = info->GetAdminKey();
    query.SetBox(*box->GetBoundingBox());
    if (!streets.query(rows, query)) return false;
    if (beginArea) beginArea();
    for (KeyGroups groups; rows.Next(false);) {
      if (hasEnough && groups.beginsAt(rows) && hasEnough()) return true;
      const FeatureId& id = rows.GetFeatureId();
      if (!takesStreetsOfOthers && streets.areaOf(id) != query.adminId) continue;
      auto name = streets.nameOf(id);
      if (name && !take({std::move(*name), *admin, id})) return true;
    }
  }
  return true;
}

}  // namespace micro
