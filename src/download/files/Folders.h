#pragma once

#include <cstdint>
#include <filesystem>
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

// Of its files; not of folders in it.
inline uint64_t bytesIn(const std::string& folder) {
  uint64_t sum = 0;
  std::error_code error, unknown;
  for (std::filesystem::directory_iterator file(folder, error), end; !error && file != end;
       file.increment(error))
    if (const uintmax_t size = file->file_size(unknown); !unknown) sum += size;
  return sum;
}

}  // namespace Qz::DownLoad
