#pragma once

#include <algorithm>
#include <string>
#include <string_view>

namespace ruvadav {

inline bool contains(std::string_view text, std::string_view word) {
  return text.find(word) != std::string_view::npos;
}

// Only ASCII letters have a case here.
inline bool equalWithoutCase(std::string_view a, std::string_view b) {
  const auto upper = [](char c) { return c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c; };
  return std::ranges::equal(a, b, {}, upper, upper);
}

inline void trimSpaces(std::string& text) {
  text.erase(text.find_last_not_of(' ') + 1);
  text.erase(0, text.find_first_not_of(' '));
}

// Walks the pieces of a text between its delimiters, leaving out the empty ones. The text must
// outlive it.
class tokenizer {
 public:
  tokenizer(std::string_view text, std::string_view delimiter)
      : rest_(text), delimiter_(delimiter) {}

  // Empty when the text is used up.
  std::string_view parseToken() {
    while (!delimiter_.empty() && rest_.starts_with(delimiter_)) {
      rest_.remove_prefix(delimiter_.size());
    }
    const std::string_view token = rest_.substr(0, rest_.find(delimiter_));
    rest_.remove_prefix(token.size());
    return token;
  }

 private:
  std::string_view rest_, delimiter_;
};

}  // namespace ruvadav
