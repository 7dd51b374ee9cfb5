/*
 * Reads a table line by line into a map keyed by the upper-case abbreviation, and VerifyAbbr looks
 * words up through the same upper-casing. The pointers it gives point into the map, so they end
 * with the next load or ClearConfig.
 */
#include "prompts/streets/StreetParsableConfig.h"

#include <vector>

#include "foundation/util/Util.h"

namespace Qz::Guidance {

using Common::Util;

bool StreetParsableConfig::LoadConfig(const std::string& path) {
  if (path.empty()) return false;
  ClearConfig();
  const std::string file = Util::ReadFileFromPath(path);
  std::vector<std::string> lines;
  Util::Split(file, "\n", lines);
  for (const std::string& line : lines) ParseLine(line);
  return !file.empty();
}

void StreetParsableConfig::ParseLine(const std::string& line) {
  if (line.starts_with('#')) return;
  st_element entry;
  std::size_t start = 0;
  if (const std::size_t colon = line.find(':'); colon != std::string::npos) {
    Util::StrToInt(line.substr(0, colon), entry.id);
    start = colon + 1;
  }
  const std::size_t equals = line.find('=', start);
  // A line without "=" or with nothing before it is skipped, so no entry has an empty key.
  if (equals == std::string::npos || equals == start) return;
  entry.abbr = line.substr(start, equals - start);
  entry.full = line.substr(equals + 1);
  // try_emplace leaves an existing entry alone, so the first of two duplicates wins.
  entries_.try_emplace(Util::ToUpper(entry.abbr), entry);
}

const st_element* StreetParsableConfig::VerifyAbbr(const std::string& word) const {
  const auto entry = entries_.find(Util::ToUpper(word));
  return entry == entries_.end() ? nullptr : &entry->second;
}

}  // namespace Qz::Guidance
