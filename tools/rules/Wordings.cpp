/*
 * Reads a table of clip wordings from a text file. readWordings goes through the lines, addLine
 * splits one into its range of ids and its pattern, and wordingAt fills in the number for each id.
 * The first bad line ends the reading.
 */
#include "rules/Wordings.h"

#include <cstdio>
#include <fstream>
#include <sstream>

namespace rules {
namespace {

// Empty when the braces hold no series.
std::string wordingAt(std::string pattern, int index) {
  const std::size_t open = pattern.find('{');
  if (open == std::string::npos) return pattern;
  int first = 0, step = 0, length = 0;
  // %n isn't counted in the result and is reached only past the closing brace, so a length of 0
  // tells that the brace is missing.
  if (std::sscanf(&pattern[open], "{%d+%d}%n", &first, &step, &length) != 2 || length == 0)
    return {};
  // For {10+10} the index 2 gives 30.
  return pattern.replace(open, length, std::to_string(first + index * step));
}

bool addLine(const std::string& line, Wordings& wordings) {
  std::istringstream text(line);
  std::int32_t first = 0;
  text >> first;
  std::int32_t last = first;
  if (text.peek() == '-') text.ignore() >> last;
  std::string pattern;
  // A line without a leading number fails here too, as the failed stream yields no pattern.
  if (!std::getline(text >> std::ws, pattern) || last < first) return false;
  for (std::int32_t id = first; id <= last; ++id) {
    const auto [entry, isNew] = wordings.emplace(id, wordingAt(pattern, id - first));
    if (!isNew || entry->second.empty()) return false;
  }
  return true;
}

}  // namespace

std::optional<Wordings> readWordings(const std::string& path, std::string& error) {
  Wordings wordings;
  std::ifstream file(path);
  for (std::string line; std::getline(file, line);) {
    if (line.empty() || line.starts_with('#') || addLine(line, wordings)) continue;
    error = path + ": malformed, or its id is taken: " + line;
    return {};
  }
  // A file that can't be opened gives no lines and ends up here as well.
  if (!wordings.empty()) return wordings;
  error = path + ": no wordings";
  return {};
}

}  // namespace rules
