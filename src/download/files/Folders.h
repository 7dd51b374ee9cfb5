#pragma once

#include <string>

#include "foundation/util/FileSystem.h"

namespace Qz::DownLoad {

inline std::string joinPath(const std::string& folder, const std::string& name) {
  return Foundation::SimpleFileSystem::ConcatenatePath(folder, name);
}

// Returns the folder. A failure shows when something is written into it.
inline std::string makeFolder(const std::string& folder) {
  using Foundation::SimpleFileSystem;
  if (!SimpleFileSystem::IsDirectory(folder)) SimpleFileSystem::MakeDirectory(folder);
  return folder;
}

}  // namespace Qz::DownLoad
