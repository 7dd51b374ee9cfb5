#include "mapdb/common/QzString.h"

#include <algorithm>
#include <cctype>
#include <string_view>

namespace Qz::MapDb {

bool qz_startswith(const std::string& text, const std::string& prefix) {
  return text.starts_with(prefix);
}

bool qz_endswith(const std::string& text, const std::string& suffix) {
  return text.ends_with(suffix);
}

bool qz_IsDigit(const std::string& text) {
  return std::all_of(text.begin(), text.end(), [](char c) { return c >= '0' && c <= '9'; });
}

bool qz_IsDelimiter(char character) {
  return std::string_view("@#$%&*+-/=_|~.,'!()\"").find(character) != std::string_view::npos;
}

void qz_SplitBySpace(const std::string& text, std::vector<std::string>& words) {
  words.clear();
  bool inWord = false;
  for (const char c : text) {
    const bool space = std::isspace(static_cast<unsigned char>(c));
    if (!space) {
      if (!inWord) words.emplace_back();
      words.back() += c;
    }
    inWord = !space;
  }
}

bool qz_EraseDelim(std::string& text) {
  std::erase_if(text, qz_IsDelimiter);
  std::vector<std::string> words;
  qz_SplitBySpace(text, words);
  if (words.empty()) return false;
  text = words[0];
  for (size_t i = 1; i < words.size(); ++i) {
    if (!qz_IsDigit(words[i - 1]) || !qz_IsDigit(words[i])) text += ' ';
    text += words[i];
  }
  return true;
}

std::string qz_join_path(const std::string& base, const std::string& name) {
  if (base.empty() || name.starts_with('/')) return name;
  if (name.empty()) return base;
  std::string path = base;
  if (!path.ends_with('/')) path += '/';
  return path.append(name, name.starts_with("./") ? 2 : 0);
}

}  // namespace Qz::MapDb
