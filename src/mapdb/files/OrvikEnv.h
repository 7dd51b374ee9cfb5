#pragma once

#include <atomic>
#include <cstdint>
#include <string>

#include "mapdb/attributes/AttrMgr.h"
#include "mapdb/attributes/PluginLoader.h"

namespace Qz::MapDb {

// The attribute plugins of a database. Made with one reference, which is the creator's; every
// dataset holds one of its own. Plugins are registered before the first dataset is made.
class OrvikEnv {
 public:
  static OrvikEnv* CreateInstance();  // without plugins
  // With the plugin libraries of a folder, or of the folders that a configuration names in its
  // element "OrvikEnv"; null on any failure.
  static OrvikEnv* CreateOrvikEnvWithPluginPath(const char* dir);
  static OrvikEnv* CreateOrvikEnv(const char* configPath);
  static OrvikEnv* CreateOrvikEnv(const OrvikConfigHandle& element);

  void AddRef() { references_.fetch_add(1, std::memory_order_relaxed); }
  void Release() {
    if (references_.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
  }

  AttrMgr& GetAttrMgr() { return registry_; }

 private:
  OrvikEnv() = default;
  ~OrvikEnv() = default;
  bool LoadPlugins(const std::vector<std::string>& dirs);

  AttrMgr registry_;
  PluginLoader loader_;
  std::atomic<int32_t> references_{1};
};

}  // namespace Qz::MapDb
