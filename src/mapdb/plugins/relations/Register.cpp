/*
 * Joins the plugins of the road relation families into one list, in the order of the array below,
 * where a new family has to be added.
 */
#include "mapdb/plugins/Registry.h"
#include "mapdb/plugins/relations/Families.h"

namespace Qz::MapDb {

std::vector<RegisterAttrImpl> RegisterRelationsAttrs() {
  std::vector<RegisterAttrImpl> all;
  for (const auto family : {JunctionPlugins, SignpostPlugins, LaneConnectivityPlugins,
                            RoadCodePlugins, RoadPropertyPlugins, TmcIdPlugins}) {
    const std::vector<RegisterAttrImpl> plugins = family();
    all.insert(all.end(), plugins.begin(), plugins.end());
  }
  return all;
}

}  // namespace Qz::MapDb
