#include "mapdb/common/QzDirUtil.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <regex>

namespace Qz::MapDb {

namespace fs = std::filesystem;

bool QzDirUtil::IsExist(const std::string& path) {
  std::error_code error;
  return fs::exists(path, error);
}

bool QzDirUtil::IsDirectory(const std::string& path) {
  std::error_code error;
  return fs::is_directory(path, error);
}

bool QzDirUtil::IsFile(const std::string& path) { return IsExist(path) && !IsDirectory(path); }

bool QzDirUtil::CreateDir(const std::string& path) {
  return IsExist(path) || mkdir(path.c_str(), 0755) == 0;
}

bool QzDirUtil::CreateFullPath(const std::string& path) {
  if (std::count(path.begin(), path.end(), '/') > 100) return false;
  for (size_t slash = path.find('/'); slash != std::string::npos; slash = path.find('/', slash + 1))
    mkdir(path.substr(0, slash + 1).c_str(), 0755);
  mkdir(path.c_str(), 0755);
  return IsDirectory(path);
}

bool QzDirUtil::DeleteDir(const std::string& path) {
  return IsDirectory(path) && rmdir(path.c_str()) == 0;
}

bool QzDirUtil::DeleteDirRecursively(const std::string& path) {
  std::error_code error;
  return IsDirectory(path) && (fs::remove_all(path, error), !error);
}

bool QzDirUtil::GetFilesNameInDir(const std::string& dir, std::vector<std::string>& names) {
  std::error_code error;
  fs::directory_iterator entry(dir, error);
  for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
    std::error_code ignored;
    if (!entry->is_directory(ignored)) names.push_back(entry->path().filename().string());
  }
  return !error;
}

bool QzDirUtil::GetFilesNameWithWildcard(const char* dir, const char* pattern,
                                         std::vector<std::string>& names) {
  if (!dir || !pattern) return false;
  names.clear();
  std::vector<std::string> all;
  if (!GetFilesNameInDir(dir, all)) return false;
  std::string expression = pattern;
  StringReplaceAll(expression, ".", "\\.");
  StringReplaceAll(expression, "*", "(.)*");
  StringReplaceAll(expression, "?", "(.){1}");
  try {
    const std::regex matcher(expression, std::regex::ECMAScript | std::regex::icase);
    for (const std::string& name : all)
      if (std::regex_match(name, matcher)) names.push_back(name);
    return true;
  } catch (const std::regex_error&) {
    return false;
  }
}

size_t QzDirUtil::GetCurrentDirPath(std::string& path) {
  std::error_code error;
  path = fs::current_path(error).string();
  return error ? 0 : path.size() + 1;
}

bool QzDirUtil::QzCopyFile(const std::string& source, const std::string& destination) {
  std::error_code error;
  return fs::copy_file(source, destination, fs::copy_options::overwrite_existing, error);
}

bool QzDirUtil::StringReplaceAll(std::string& text, const char* from, const char* to) {
  if (!from || !to) return false;
  const size_t fromLength = std::strlen(from), toLength = std::strlen(to);
  if (fromLength == 0) return true;
  for (size_t at = text.find(from); at != std::string::npos; at = text.find(from, at + toLength))
    text.replace(at, fromLength, to);
  return true;
}

}  // namespace Qz::MapDb
