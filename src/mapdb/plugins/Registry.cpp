/*
 * Joins the plugin lists of the single folders into one and registers it with the attribute
 * manager of a newly created environment. A further folder takes part only when its function is
 * added to the loop's list.
 */
#include "mapdb/plugins/Registry.h"

namespace Qz::MapDb {

std::vector<RegisterAttrImpl> AllAttrPlugins() {
  std::vector<RegisterAttrImpl> all;
  for (const auto group : {RegisterRoutingAttrs, RegisterGeometryAttrs, RegisterRelationsAttrs,
                           RegisterNamesAttrs, RegisterPlacesAttrs, RegisterImageAttrs}) {
    const std::vector<RegisterAttrImpl> plugins = group();
    all.insert(all.end(), plugins.begin(), plugins.end());
  }
  return all;
}

OrvikEnv* CreateEnvWithStaticPlugins() {
  const std::vector<RegisterAttrImpl> plugins = AllAttrPlugins();
  OrvikEnv* const env = OrvikEnv::CreateInstance();
  env->GetAttrMgr().Register(plugins.data(), plugins.size());
  return env;
}

}  // namespace Qz::MapDb
