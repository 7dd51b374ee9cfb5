#include "mapdb/text/CommonStringUtil.h"

#include <algorithm>
#include <bit>
#include <cstdint>

namespace Qz::MapDb {
namespace {

template <typename IsSeparator>
void split(std::string_view text, std::vector<std::string>& words, IsSeparator isSeparator) {
  words.clear();
  for (auto at = text.begin(); at != text.end();) {
    const auto end = std::find_if(at, text.end(), isSeparator);
    if (end != at) words.emplace_back(at, end);
    at = end == text.end() ? end : end + 1;
  }
}

// Calls back with each character that is no white space and the size that its first byte announces;
// the last one may be cut off.
template <typename Character>
void forEachCharacter(std::string_view text, Character character) {
  while (!text.empty()) {
    const auto lead = static_cast<uint8_t>(text.front());
    const auto size = static_cast<size_t>(std::max(std::countl_one(lead), 1));
    if (!CommonStringUtil::IsSpace(text.front())) character(text.substr(0, size), size);
    text.remove_prefix(std::min(size, text.size()));
  }
}

}  // namespace

void CommonStringUtil::SplitBySeperator(std::string_view text, std::vector<std::string>& words,
                                        char separator) {
  split(text, words, [separator](char c) { return c == separator; });
}

void CommonStringUtil::SplitBySpace(std::string_view text, std::vector<std::string>& words) {
  split(text, words, IsSpace);
}

void CommonStringUtil::SplitUtf8Str2Words(std::string_view text,
                                          std::vector<std::string>& characters) {
  if (text.empty()) return;
  characters.clear();
  forEachCharacter(text, [&](std::string_view bytes, size_t) { characters.emplace_back(bytes); });
}

void CommonStringUtil::SplitUtf8Str2Words(std::string_view text, std::vector<std::string>& wide,
                                          std::vector<std::string>& narrow) {
  forEachCharacter(text, [&](std::string_view bytes, size_t size) {
    if (size == 1) narrow.emplace_back(bytes);
    if (size == 3 && bytes.size() == 3) wide.emplace_back(bytes);
  });
}

bool CommonStringUtil::IsDelimiter(char c) {
  constexpr std::string_view delimiters("@#$%&*+-/=_|~.,'!()\" \t\n\r\0", 25);
  return delimiters.find(c) != delimiters.npos;
}

void CommonStringUtil::EraseDelim(std::string& text) { std::erase_if(text, IsDelimiter); }

void CommonStringUtil::FormatString(std::string& text) {
  EraseDelim(text);
  std::transform(text.begin(), text.end(), text.begin(), tolower);
}

}  // namespace Qz::MapDb
