/*
 * Joins the plugins of the place families into one list, in the order of the array below; a new
 * family has to be added there to be part of it.
 */
#include "mapdb/plugins/Registry.h"
#include "mapdb/plugins/places/Families.h"

namespace Qz::MapDb {

std::vector<RegisterAttrImpl> RegisterPlacesAttrs() {
  std::vector<RegisterAttrImpl> all;
  for (const auto family :
       {PoiAddressPlugins, MultiPoiAddressPlugins, BrandNamePlugins, ChineseBrandNamePlugins,
        MultiBrandNamePlugins, CategoryPlugins, PhoneNumberPlugins, ZipCodePlugins,
        PointAddressPlugins, AirportCodePlugins}) {
    const std::vector<RegisterAttrImpl> plugins = family();
    all.insert(all.end(), plugins.begin(), plugins.end());
  }
  return all;
}

}  // namespace Qz::MapDb
