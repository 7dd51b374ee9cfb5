#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "mapdb/codecs/TrieSearch.h"

// Vocabularies that number their words 1, 2, 3 ... in byte order, so that a name is stored as a
// small number and all names with one beginning form a range. They are searched where they lie, in
// bytes that stay the caller's; reading changes nothing, so threads may share a trie.

namespace Qz::MapDb {

// One stored node, 6 bytes: a byte of a word; 22 bits distance to the next sibling, 0 for none; a
// bit each for "the next node is its child" and "a word ends here"; 16 bits for the words that pass
// below it, told only where there is a sibling.
struct EnumEntry {
  static constexpr size_t storedSize = 6;

  uint8_t code = 0;
  uint32_t sibling = 0;
  uint32_t descendants = 0;
  bool isContinued = false;
  bool isEnd = false;

  static EnumEntry Load(const uint8_t* bytes);
  void Store(uint8_t* bytes) const;
};

// The plain form: u32 nodes, u32 words, the nodes depth first.
class BinEnumTrie {
 public:
  static constexpr size_t headerSize = 8;

  bool Init(const uint8_t* bytes, size_t length);
  bool InitDataFromFile(const std::string& path);

  uint32_t GetEntryCount() const { return entryCount_; }
  uint32_t GetWordCount() const { return wordCount_; }
  EnumEntry ParseEntry(uint32_t index) const;  // the index lies below the entry count

  class Entry {
   public:
    explicit Entry(const BinEnumTrie& trie) : trie_(&trie) {}

    bool GoRight();
    bool GoDown() { return HasDown() && MoveTo(index_ + entry_.sibling); }
    // The last node of the first level may name one past the end.
    bool HasDown() const {
      return entry_.sibling != 0 && entry_.sibling < trie_->entryCount_ - index_;
    }
    uint8_t GetSymbol() const { return entry_.code; }
    bool IsEnd() const { return entry_.isEnd; }
    uint32_t GetDescendantNum() const { return entry_.descendants + entry_.isEnd; }

   private:
    bool MoveTo(uint32_t index);

    const BinEnumTrie* trie_;
    bool isRoot_ = true;
    uint32_t index_ = 0;
    EnumEntry entry_;
  };

 private:
  std::shared_ptr<const std::string> file_;  // when the trie was loaded from one
  const uint8_t* entries_ = nullptr;
  uint32_t entryCount_ = 0;
  uint32_t wordCount_ = 0;
};

// The compressed form: equal nodes are stored once, and pointers stand for runs that occur
// elsewhere: u32 words, u32 positions, u8 width, at each position the number of a stored node in
// that many bits, u8 size of a stored node, 4 bytes, the nodes. A node without child and end is a
// pointer to a position: to as many nodes as its code says, after which the walk comes back behind
// the pointer, or, with the code 0, to all that follows there.
class BinEnumLzTrie {
 public:
  bool Init(const uint8_t* bytes, size_t length);
  bool InitDataFromFile(const std::string& path);

  uint32_t GetWordCount() const { return wordCount_; }
  uint32_t ParseTrieIndex(uint32_t position) const;
  // False when there is no such position or node.
  bool GetEntryUseTrieIndex(uint32_t position, EnumEntry& entry) const;

  class Entry {
   public:
    explicit Entry(const BinEnumLzTrie& trie) : trie_(&trie) {}

    bool GoRight();
    bool GoDown() { return HasDown() && MoveBy(entry_.sibling); }
    bool HasDown() const { return entry_.sibling != 0 && entry_.sibling < at_.left; }
    uint8_t GetSymbol() const { return entry_.code; }
    bool IsEnd() const { return entry_.isEnd; }
    uint32_t GetDescendantNum() const { return entry_.descendants + entry_.isEnd; }

   private:
    struct Place {
      uint32_t position = 0;
      uint32_t left = 0;  // positions up to the end of the run, this one included
    };

    bool MoveBy(uint32_t distance);
    bool Settle();

    const BinEnumLzTrie* trie_;
    bool isRoot_ = true;
    Place at_;
    std::vector<Place> returns_;  // where the walk goes on behind each run that it is in
    uint32_t steps_ = 0;
    EnumEntry entry_;
  };

 private:
  std::shared_ptr<const std::string> file_;
  const uint8_t* sequence_ = nullptr;
  const uint8_t* entries_ = nullptr;
  size_t sequenceSize_ = 0;
  size_t entriesSize_ = 0;
  uint32_t positionCount_ = 0;
  uint32_t wordCount_ = 0;
  uint8_t width_ = 0;
  uint8_t entrySize_ = 0;
};

// Word ids [first, first + count); the default holds none.
struct IdRange {
  uint32_t first = UINT32_MAX;
  uint32_t count = 0;

  bool operator==(const IdRange&) const = default;
};

// Looks up names and ids in either form. The trie must outlive the searcher.
template <typename Trie>
class BasicEnumTrieSearcher {
 public:
  explicit BasicEnumTrieSearcher(const Trie& trie) : trie_(trie) {}

  // The id of the word, or -1.
  int32_t GetIdFromString(std::string_view word) const {
    const PrefixMatch match = Match(word);
    return match.isWord() ? static_cast<int32_t>(match.first + 1) : -1;
  }

  bool Exists(std::string_view word) const { return Match(word).isWord(); }

  // Empty when no word has the id.
  std::string GetStringFromId(uint32_t id) const {
    std::string word;
    if (id > 0 && id <= trie_.GetWordCount()) SpellWord(Root(), id - 1, word);
    return word;
  }

  IdRange GetPrefixIdRange(std::string_view prefix) const {
    const PrefixMatch match = Match(prefix);
    return match.count() == 0 ? IdRange() : IdRange{match.first + 1, match.count()};
  }

  // Appends the words that begin with the prefix, in the order of their ids.
  void Prefix(std::string_view prefix, std::vector<std::string>& words) const {
    PrefixN(prefix, mostListedWords, words);
  }
  void PrefixN(std::string_view prefix, uint32_t most, std::vector<std::string>& words) const {
    const IdRange ids = GetPrefixIdRange(prefix);
    for (uint32_t i = 0; i < std::min(ids.count, most); ++i) {
      std::string word = GetStringFromId(ids.first + i);
      if (!word.starts_with(prefix) || word.empty()) return;  // a damaged trie
      words.push_back(std::move(word));
    }
  }

  // Replaces the ids by those of the words whose letters begin with the query's.
  size_t GetCasePrefixIDs(std::string_view query, std::vector<uint32_t>& ids) const;

 private:
  typename Trie::Entry Root() const { return typename Trie::Entry(trie_); }
  PrefixMatch Match(std::string_view prefix) const {
    return MatchPrefix(Root(), trie_.GetWordCount(), prefix);
  }

  const Trie& trie_;
};

using EnumTrieSearcher = BasicEnumTrieSearcher<BinEnumTrie>;
using EnumLzTrieSearcher = BasicEnumTrieSearcher<BinEnumLzTrie>;

}  // namespace Qz::MapDb
