/*
 * Splits files into lines and lines into fields, as views that last only as long as the text under
 * them.
 */
#include "search/places/LineFile.h"

#include <fstream>

namespace micro {

bool forEachLine(const std::string& path, size_t mostBytes,
                 const std::function<void(std::string_view)>& take) {
  std::ifstream file(path, std::ios::binary);
  for (std::string line; std::getline(file, line);)
    take(std::string_view(line).substr(0, mostBytes));
  // A file that does not open sets the fail bit but not this one.
  return file.eof();
}

bool takeField(std::string_view& line, char separator, std::string_view& field) {
  const size_t end = line.find(separator);
  if (end == line.npos) return false;
  field = line.substr(0, end);
  line.remove_prefix(end + 1);
  return true;
}

}  // namespace micro
