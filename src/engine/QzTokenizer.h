#pragma once

#include <concepts>
#include <string>
#include <utility>
#include <vector>

namespace micro {

// Cuts a text at delimiters, which may be longer than one character. There is always one token more
// than delimiters were met. Empty delimiters are never met.
class QzTokenizer {
 public:
  QzTokenizer(std::string text, const std::string& delim)
      : text_(std::move(text)), delims_{delim} {}
  QzTokenizer(std::string text, std::vector<std::string> delims)
      : text_(std::move(text)), delims_(std::move(delims)) {}
  QzTokenizer(std::string text, int /*count*/, std::convertible_to<const char*> auto... delims)
      : text_(std::move(text)), delims_{std::string(delims)...} {}

  void SetDelim(const std::string& delim) { delims_ = {delim}; }
  void SetDelim(std::vector<std::string> delims) { delims_ = std::move(delims); }
  void SetDelim(int /*count*/, std::convertible_to<const char*> auto... delims) {
    delims_ = {std::string(delims)...};
  }

  // Where the first delimiter from there on stands, or -1. Of two at one place, the one that was
  // named first.
  int DelimMatch(const std::string& text, int from, std::string& matched) const;

  bool HasMoreTokens() const { return position_ != -1; }
  std::string NextToken();
  bool NextToken(std::string& token);
  // All tokens; the next one is then the first again.
  void GetTokenList(std::vector<std::string>& tokens);

  static void Split(const std::string& text, const std::string& delim,
                    std::vector<std::string>& tokens);

 private:
  std::string text_;
  std::vector<std::string> delims_;
  int position_ = 0;
};

}  // namespace micro
