#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "mapdb/codecs/BaseTrie.h"

namespace Qz::MapDb {

// A word trie in memory that grows word by word, each with a weight. Its words are numbered in byte
// order. For one thread at a time while it grows.
class PrefixTrie : public BaseTrie<PrefixTrie> {
  struct Node {
    uint8_t symbol = 0;
    bool isEnd = false;
    uint32_t child = 0;   // 0 for none: no node leads to the root
    uint32_t next = 0;    // siblings are in byte order
    uint32_t count = 0;   // words ending here or below
    uint32_t total = 0;   // their weights
    uint32_t weight = 0;  // of the word ending here
  };

 public:
  PrefixTrie() { Clean(); }

  // Adds the weight to a word that is there already. False for the empty word.
  bool AddWord(std::string_view word, uint32_t weight);
  void Clean();

  uint32_t GetWordCount() const { return nodes_[0].count; }
  uint32_t GetTotalWeight() const { return nodes_[0].total; }
  void GetWordList(std::set<std::string>& words) const;  // replaces them

  // Appends numbers from 1: the longest word that the query goes beyond, then all words that begin
  // with the query.
  void GetMatchable(std::string_view query, std::vector<uint32_t>& numbers) const;

  // Fill the other trie with beginnings of words and the weight that each stands for: about as many
  // as there shall be parts, or so that none but the last of a level has less than the limit.
  bool BuildPrefix(PrefixTrie& other, uint32_t parts) const;
  bool BuildPrefixEx(PrefixTrie& other, uint32_t limit) const;

  class Entry {
   public:
    explicit Entry(const PrefixTrie& trie) : trie_(&trie) {}

    bool GoRight() { return MoveTo(GetNode().child); }
    bool GoDown() { return MoveTo(GetNode().next); }
    bool HasDown() const { return GetNode().next != 0; }
    uint8_t GetSymbol() const { return GetNode().symbol; }
    bool IsEnd() const { return GetNode().isEnd; }
    uint32_t GetDescendantNum() const { return GetNode().count; }

   private:
    const Node& GetNode() const { return trie_->nodes_[index_]; }
    bool MoveTo(uint32_t index) {
      if (index != 0) index_ = index;
      return index != 0;
    }

    const PrefixTrie* trie_;
    uint32_t index_ = 0;
  };
  Entry GetEntry() const { return Entry(*this); }

 private:
  uint32_t FindOrAddChild(uint32_t parent, uint8_t symbol);
  bool HandOut(uint32_t node, uint32_t limit, std::string& path, PrefixTrie& other,
               uint32_t& handedOut) const;
  bool GroupLevel(uint32_t parent, uint32_t limit, std::string& path, PrefixTrie& other) const;

  std::vector<Node> nodes_;  // the root first
};

}  // namespace Qz::MapDb
