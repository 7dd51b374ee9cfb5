#pragma once

#include <string>
#include <vector>

#include "prompts/streets/StreetParsableConfig.h"

namespace Qz::Guidance {

// Turns an English street name as the map writes it into what is said: "N 350 St" into
// "North 3 50 Street". Once the tables are loaded, any thread may call it.
class StreetAudioParser {
 public:
  void SetDataPath(const std::string& folder) { dataPath_ = folder; }
  // Reads the five tables; one that can't be read stays empty.
  void LoadConfig();

  // Empty when there is nothing to say.
  std::string ParseStreet(const std::string& name) const;
  // The same with the numbers as they are written.
  std::string GetStreetFullName(const std::string& name) const;

 private:
  struct ParseData;

  std::vector<std::string> Pieces(const std::string& name) const;
  void ParsePrefixes(ParseData& data) const;
  void ParsePostfixes(ParseData& data) const;
  void ParseHyphenatedPrefixes(ParseData& data) const;
  void ParseHyphenatedPostfixes(ParseData& data) const;
  const st_element* FindPrefix(const StreetParsableConfig& table, const std::string& phrase,
                               const std::string& following) const;

  std::string dataPath_;
  StreetParsableConfig hyphenatedPostfixes_, hyphenatedPrefixes_, postfixes_, prefixes_;
  StreetParsableConfig highwayPrefixes_;  // only before a number
};

}  // namespace Qz::Guidance
