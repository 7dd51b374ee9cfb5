/*
 * Gathers the plugins of all geometry families into one list, calling the families in the order in
 * which they are named below.
 */
#include "mapdb/plugins/Registry.h"
#include "mapdb/plugins/geometry/Families.h"

namespace Qz::MapDb {

std::vector<RegisterAttrImpl> RegisterGeometryAttrs() {
  std::vector<RegisterAttrImpl> all;
  for (const auto family :
       {PointPlugins, PolylinePlugins, SharedNodePolylinePlugins, PolygonPlugins, PartialPlugins}) {
    const std::vector<RegisterAttrImpl> plugins = family();
    all.insert(all.end(), plugins.begin(), plugins.end());
  }
  return all;
}

}  // namespace Qz::MapDb
