/*
 * Splits one line into tokens at its blanks and hands them out by name. The constructor sorts
 * tokens by shape: one with a = or a quote becomes a value, while the others fill the word, then
 * the nodes, then the flags. The take methods remove what they return, so rest() can show a
 * leftover once the reader is done.
 */
#include "region/Entry.h"

#include <algorithm>
#include <cstdlib>

namespace region {

Entry::Entry(std::string_view line) {
  const auto isBlank = [](char c) { return c == ' ' || c == '\t' || c == '\r'; };
  size_t at = 0;
  for (int count = 0;; ++count) {
    while (at < line.size() && isBlank(line[at])) ++at;
    if (at == line.size()) break;
    std::string key, text;
    bool hasText = false;
    for (; at < line.size() && !isBlank(line[at]); ++at) {
      if (line[at] == '=' && !hasText) {
        hasText = true;
      } else if (line[at] == '"') {
        hasText = true;
        const size_t end = std::min(line.find('"', at + 1), line.size());
        text += line.substr(at + 1, end - at - 1);
        at = end;
        // An unclosed quote has taken the rest of the line. Without this break the loop would step
        // past the end, and the test for the end above would miss it.
        if (at == line.size()) break;
      } else {
        (hasText ? text : key) += line[at];
      }
    }
    if (hasText)
      values_[key] = text;
    else if (count < 2)
      (count == 0 ? word_ : nodes_) = key;
    else
      flags_.insert(key);
  }
}

std::string Entry::take(const std::string& key) {
  const auto node = values_.extract(key);
  return node ? node.mapped() : "";
}

uint32_t Entry::takeNumber(const std::string& key, uint32_t otherwise) {
  // An empty text counts as absent; one that does not begin with a number gives 0.
  const std::string value = take(key);
  return value.empty() ? otherwise
                       : static_cast<uint32_t>(std::strtoul(value.c_str(), nullptr, 10));
}

bool Entry::takeFlag(const std::string& flag) { return flags_.erase(flag) != 0; }

std::string Entry::takeWord() {
  const auto word = flags_.begin();
  return word == flags_.end() ? "" : flags_.extract(word).value();
}

std::string Entry::rest() const {
  if (!values_.empty()) return values_.begin()->first + "=\"" + values_.begin()->second + '"';
  return flags_.empty() ? "" : *flags_.begin();
}

}  // namespace region
