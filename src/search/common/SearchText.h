#pragma once

#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "mapdb/text/GeocodeStringUtils.h"

namespace micro {

namespace Text = Qz::MapDb::GeocodeStringUtils;

// Nothing on a map has a longer name. The work of a search grows with its text, so longer ones are
// not looked up.
inline constexpr size_t longestSearchText = 1024;

// The pieces between single blanks, empty ones included.
inline std::vector<std::string> tokensOf(std::string_view text) {
  std::vector<std::string> tokens;
  Text::Split(text, " ", tokens);
  return tokens;
}

inline std::string joined(std::span<const std::string> pieces, char separator = ' ') {
  std::string text;
  for (const std::string& piece : pieces) (text += piece) += separator;
  if (!text.empty()) text.pop_back();
  return text;
}

// With blanks for delimiters, and trimmed.
inline std::string cleaned(std::string text, bool keepHyphen = false) {
  Text::EraseDelim(text, keepHyphen);
  return Text::Trim(text);
}

// For comparing, folded.
inline std::string normalisedStreet(std::string_view name, bool isUnfinished = false) {
  std::string normalised;
  Text::NormalizeStreetName(name, normalised, isUnfinished);
  return Text::FoldText(normalised);
}

// Whatever the letters' case.
inline bool isSameName(const std::string& a, const std::string& b) {
  return a == b || Text::FoldCase(a) == Text::FoldCase(b);
}
// Whatever the letters' case and accents.
inline bool beginsWith(const std::string& name, const std::string& beginning) {
  return name.starts_with(beginning) || Text::FoldText(name).starts_with(Text::FoldText(beginning));
}

}  // namespace micro
