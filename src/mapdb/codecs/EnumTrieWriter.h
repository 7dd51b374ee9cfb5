#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "mapdb/codecs/EnumTrie.h"

namespace Qz::MapDb {
namespace LzTrie {

// Builds the plain form of an enumerated trie; the empty word is left out.
class EnumTrie {
 public:
  // False when the format cannot hold the words: more than 65535 of them below a node that has a
  // sibling, or siblings more than 4194303 nodes apart.
  bool Build(const std::set<std::string>& words);

  // A trie of weights: every node counts the values of the words through it, not the words below.
  bool Build(const std::map<std::string, int32_t>& weights);

  const std::vector<EnumEntry>& GetTrieEntries() const { return entries_; }
  uint32_t GetSize() const { return static_cast<uint32_t>(entries_.size()); }

  // Appends the trie.
  void Write(std::string& out) const;

 private:
  using Words = std::vector<std::pair<const std::string*, uint32_t>>;  // with their values

  void AddLevel(Words::const_iterator first, Words::const_iterator last, size_t depth);
  void AddWords(const Words& words);

  std::vector<EnumEntry> entries_;
  uint32_t wordCount_ = 0;
};

}  // namespace LzTrie

struct MultiLzTrieCreate {
  // Appends a container of one trie a key, for MultiLzTrieSearch; its length, or -1 when a trie
  // cannot be written.
  static int32_t BuildMultiTrie(const std::map<uint32_t, std::set<std::string>>& tries,
                                std::string& output);
};

}  // namespace Qz::MapDb
