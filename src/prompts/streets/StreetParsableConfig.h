#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>

namespace Qz::Guidance {

struct st_element {
  std::string full;  // as it is spoken
  std::string abbr;  // as it stands in the map
  std::int32_t id = 0;
};

// One table of abbreviations, from lines like "AVE=Avenue" or "3:AVE=Avenue"; "#" starts a comment
// line. Any number of threads may look words up while none loads.
class StreetParsableConfig {
 public:
  // False, and the table empty, when the file holds nothing; an empty path changes nothing.
  bool LoadConfig(const std::string& path);
  void ParseLine(const std::string& line);
  void ClearConfig() { entries_.clear(); }

  // The first entry for the word, in any case; null when there is none.
  const st_element* VerifyAbbr(const std::string& word) const;

 private:
  std::unordered_map<std::string, st_element> entries_;  // by abbreviation in upper case
};

}  // namespace Qz::Guidance
