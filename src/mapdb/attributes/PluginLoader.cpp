#include "mapdb/attributes/PluginLoader.h"

#include "mapdb/common/OrvikConfig.h"
#include "mapdb/common/QzDirUtil.h"

namespace Qz::MapDb {

bool PluginObject::Open(const std::string& path) {
  Close();
  return library_.LoadDynamicLibrary(path.c_str()) == 0;
}

PluginObject::ListEncoding PluginObject::GetPluginHandle() const {
  return reinterpret_cast<ListEncoding>(library_.GetFunction("ListEncoding"));
}

std::vector<std::string> PluginLoader::SearchPlugin(std::string dir) {
  if (!dir.ends_with('/')) dir += '/';
  std::vector<std::string> names, paths;
  if (!QzDirUtil::GetFilesNameInDir(dir, names)) return paths;
  for (const std::string& name : names)
    if (name.ends_with(".so")) paths.push_back(dir + name);
  return paths;
}

bool PluginLoader::LoadPlugin(const std::string& path) {
  auto plugin = std::make_unique<PluginObject>();
  if (!plugin->Open(path) || !plugin->GetPluginHandle()) return false;
  plugins_.push_back(std::move(plugin));
  return true;
}

size_t PluginLoader::Load(const std::string& dir) {
  const std::vector<std::string> paths = SearchPlugin(dir);
  for (const std::string& path : paths)
    if (!LoadPlugin(path)) return 0;
  return paths.empty() ? 0 : plugins_.size();
}

size_t PluginLoader::UnLoad() {
  const size_t count = plugins_.size();
  plugins_.clear();
  return count;
}

bool AttrMgrSetting::Parse(OrvikConfigHandle element) {
  paths_.clear();
  for (; !element.IsEmpty(); element = element.GetSiblingHandle("AttrMgr")) {
    const char* const path = element.GetSetting("path");
    if (!path) return false;
    paths_.emplace_back(path);
  }
  return !paths_.empty();
}

}  // namespace Qz::MapDb
