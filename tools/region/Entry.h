#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>

namespace region {

// A line of the table below a drawing: a word, its nodes, then values in any order. Whatever reads
// the values takes them out; what is left over was not understood.
class Entry {
 public:
  explicit Entry(std::string_view line);

  const std::string& word() const { return word_; }
  const std::string& nodes() const { return nodes_; }

  // key="a text" or key=word; the key of a text alone is "". Empty when there is none.
  std::string take(const std::string& key);
  uint32_t takeNumber(const std::string& key, uint32_t otherwise);
  bool takeFlag(const std::string& flag);  // a word alone
  std::string takeWord();                  // any one; empty when there is none

  // Something that nobody took; empty when there is nothing.
  std::string rest() const;

 private:
  std::string word_, nodes_;
  std::map<std::string, std::string> values_;
  std::set<std::string> flags_;
};

}  // namespace region
