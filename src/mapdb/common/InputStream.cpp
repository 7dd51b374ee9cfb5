/*
 * Opens and closes a stream through the hooks of the derived class and records the file's path and
 * size. The size is still 0 while OpenStream runs, so that hook cannot rely on GetFileSize or
 * Holds.
 */
#include "mapdb/common/InputStream.h"

#include <filesystem>

#include "mapdb/common/ResultCode.h"

namespace Qz::MapDb {

uint32_t InputStream::Open(const std::string& path) {
  Close();
  const uint32_t result = OpenStream(path);
  if (ResultCode::failed(result)) return result;
  if (LoadFileInfo(path)) return result;
  // Undoes the opening, since range checks need the size.
  Close();
  return ResultCode::unreadable;
}

void InputStream::Close() {
  CloseStream();
  filePath_.clear();
  fileSize_ = 0;
}

bool InputStream::SizeOfFile(const std::string& path, uint64_t& size) {
  std::error_code error;
  const uintmax_t found = std::filesystem::file_size(path, error);
  if (!error) size = found;
  return !error;
}

bool InputStream::LoadFileInfo(const std::string& path) {
  if (!SizeOfFile(path, fileSize_)) return false;
  filePath_ = path;
  return true;
}

}  // namespace Qz::MapDb
