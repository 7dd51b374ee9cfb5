#include "mapdb/plugins/Registry.h"
#include "mapdb/plugins/names/Families.h"

namespace Qz::MapDb {

std::vector<RegisterAttrImpl> RegisterNamesAttrs() {
  std::vector<RegisterAttrImpl> all;
  for (const auto family :
       {SingleNamePlugins, MultiNamePlugins, StreetNamePlugins, SimpleValuePlugins,
        FeatureIdPlugins, AdminInfoPlugins, AdminAreaPlugins, StreetAddressPlugins}) {
    const std::vector<RegisterAttrImpl> plugins = family();
    all.insert(all.end(), plugins.begin(), plugins.end());
  }
  return all;
}

}  // namespace Qz::MapDb
