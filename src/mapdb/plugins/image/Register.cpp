#include "mapdb/plugins/Registry.h"
#include "mapdb/plugins/image/Families.h"

namespace Qz::MapDb {

std::vector<RegisterAttrImpl> RegisterImageAttrs() {
  std::vector<RegisterAttrImpl> all;
  for (const auto family : {PoiCodePlugins, CameraPlugins, LabelTextPlugins, FontPlugins,
                            CategoryTypePlugins, DrawingPlugins, ImgRoadNamePlugins}) {
    const std::vector<RegisterAttrImpl> plugins = family();
    all.insert(all.end(), plugins.begin(), plugins.end());
  }
  return all;
}

}  // namespace Qz::MapDb
