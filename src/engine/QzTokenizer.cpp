#include "engine/QzTokenizer.h"

namespace micro {

int QzTokenizer::DelimMatch(const std::string& text, int from, std::string& matched) const {
  size_t first = std::string::npos;
  for (const std::string& delim : delims_) {
    const size_t at = delim.empty() ? std::string::npos : text.find(delim, from);
    if (at >= first) continue;
    first = at;
    matched = delim;
  }
  return first == std::string::npos ? -1 : static_cast<int>(first);
}

std::string QzTokenizer::NextToken() {
  if (!HasMoreTokens()) return {};
  std::string matched;
  const int start = position_, end = DelimMatch(text_, start, matched);
  position_ = end == -1 ? -1 : end + static_cast<int>(matched.size());
  return end == -1 ? text_.substr(start) : text_.substr(start, end - start);
}

bool QzTokenizer::NextToken(std::string& token) {
  if (!HasMoreTokens()) return false;
  token = NextToken();
  return true;
}

void QzTokenizer::GetTokenList(std::vector<std::string>& tokens) {
  tokens.clear();
  position_ = 0;
  while (HasMoreTokens()) tokens.push_back(NextToken());
  position_ = 0;
}

void QzTokenizer::Split(const std::string& text, const std::string& delim,
                        std::vector<std::string>& tokens) {
  QzTokenizer(text, delim).GetTokenList(tokens);
}

}  // namespace micro
