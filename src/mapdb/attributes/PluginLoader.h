#pragma once

#include <memory>
#include <string>
#include <vector>

#include "mapdb/attributes/AttrMgr.h"
#include "mapdb/common/QzDynamicLibrary.h"

namespace Qz::MapDb {

class OrvikConfigHandle;

// A loaded library of plugins. Codecs and values made by it must be gone before it is closed.
class PluginObject {
 public:
  // The library's entry point "ListEncoding": the number of its plugins, and with an array of that
  // many zeroed records also their records.
  using ListEncoding = int32_t (*)(RegisterAttrImpl*);

  PluginObject() = default;
  ~PluginObject() { Close(); }
  PluginObject(const PluginObject&) = delete;
  PluginObject& operator=(const PluginObject&) = delete;

  bool Open(const std::string& path);
  ListEncoding GetPluginHandle() const;  // null when the library has no such entry
  void Close() { library_.UnLoadDynamicLibrary(); }

 private:
  QzDynamicLibrary library_;
};

class PluginLoader {
 public:
  // The paths of the folder's plugin libraries, the files whose names end with ".so".
  static std::vector<std::string> SearchPlugin(std::string dir);

  bool LoadPlugin(const std::string& path);
  // Loads all libraries of a folder: the number of all plugins held, or 0 when there was none or
  // one failed.
  size_t Load(const std::string& dir);
  size_t UnLoad();  // the number of plugins held before

  const std::vector<std::unique_ptr<PluginObject>>& GetPlugins() const { return plugins_; }

 private:
  std::vector<std::unique_ptr<PluginObject>> plugins_;
};

// The plugin folders that a configuration names: the setting "path" of each element "AttrMgr".
class AttrMgrSetting {
 public:
  // From the first such element on; false when one has no path.
  bool Parse(OrvikConfigHandle element);
  const std::vector<std::string>& GetPluginPaths() const { return paths_; }

 private:
  std::vector<std::string> paths_;
};

}  // namespace Qz::MapDb
