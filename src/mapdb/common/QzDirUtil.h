#pragma once

#include <string>
#include <vector>

namespace Qz::MapDb {

// Files and folders as the map database sees them. Any thread may call these.
class QzDirUtil {
 public:
  static bool IsExist(const std::string& path);
  static bool IsDirectory(const std::string& path);
  static bool IsFile(const std::string& path);  // exists and is no folder

  // True as well when the folder is there already.
  static bool CreateDir(const std::string& path);
  // With all parents; false for a path of more than 100 "/".
  static bool CreateFullPath(const std::string& path);
  static bool DeleteDir(const std::string& path);
  // With everything in it; links in it go, what they lead to stays.
  static bool DeleteDirRecursively(const std::string& path);

  // Appends the names of the folder's entries that are no folders, in the platform's order.
  static bool GetFilesNameInDir(const std::string& dir, std::vector<std::string>& names);
  // Replaces the names by those that a pattern of "*" and "?" matches, whatever their case. Other
  // characters of the pattern but "." keep their meaning in a regular expression.
  static bool GetFilesNameWithWildcard(const char* dir, const char* pattern,
                                       std::vector<std::string>& names);

  // The size with an ending zero, or 0.
  static size_t GetCurrentDirPath(std::string& path);
  // Replaces an existing destination.
  static bool QzCopyFile(const std::string& source, const std::string& destination);
  static bool StringReplaceAll(std::string& text, const char* from, const char* to);
};

}  // namespace Qz::MapDb
