/*
 * Creates the environment that holds the attribute plugins. Each factory finds the plugin folders,
 * makes an instance and has LoadPlugins load the libraries and enter their attributes into the
 * registry. The caller gets the first reference and gives it back with Release.
 */
#include "mapdb/files/OrvikEnv.h"

#include "mapdb/common/OrvikConfig.h"

namespace Qz::MapDb {

OrvikEnv* OrvikEnv::CreateInstance() { return new OrvikEnv; }

OrvikEnv* OrvikEnv::CreateOrvikEnvWithPluginPath(const char* dir) {
  if (!dir) return nullptr;
  OrvikEnv* const env = CreateInstance();
  if (env->LoadPlugins({dir})) return env;
  // Drops the only reference, which deletes the half-loaded environment.
  env->Release();
  return nullptr;
}

OrvikEnv* OrvikEnv::CreateOrvikEnv(const char* configPath) {
  OrvikConfigFile config;
  if (!configPath || !config.Load(configPath)) return nullptr;
  return CreateOrvikEnv(config.GetConfigHandle("OrvikEnv"));
}

OrvikEnv* OrvikEnv::CreateOrvikEnv(const OrvikConfigHandle& element) {
  AttrMgrSetting setting;
  if (!setting.Parse(element.GetChildHandle("AttrMgr"))) return nullptr;
  OrvikEnv* const env = CreateInstance();
  if (env->LoadPlugins(setting.GetPluginPaths())) return env;
  env->Release();
  return nullptr;
}

bool OrvikEnv::LoadPlugins(const std::vector<std::string>& dirs) {
  for (const std::string& dir : dirs)
    if (loader_.Load(dir) == 0) return false;
  for (const auto& plugin : loader_.GetPlugins()) {
    const PluginObject::ListEncoding list = plugin->GetPluginHandle();
    // Called with null, the plugin's function only tells its count; the second call fills an array
    // of that size.
    const int32_t count = list(nullptr);
    if (count <= 0) continue;
    std::vector<RegisterAttrImpl> records(static_cast<size_t>(count), RegisterAttrImpl{});
    list(records.data());
    registry_.Register(records.data(), records.size());
  }
  return true;
}

}  // namespace Qz::MapDb
