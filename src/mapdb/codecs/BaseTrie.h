#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "mapdb/codecs/TrieSearch.h"

namespace Qz::MapDb {

// What every word trie can look up. Trie derives from this and has GetWordCount() and GetEntry(),
// an entry on its root as TrieSearch.h describes it.
template <typename Trie>
class BaseTrie {
 public:
  // The number of the word, from 0 in stored order; false when it is not stored.
  bool GetKey(std::string_view word, uint32_t& key) const {
    const PrefixMatch match = Match(word);
    if (match.isWord()) key = match.first;
    return match.isWord();
  }

  // Appends the word of that number; false when there is none.
  bool GetWord(std::string& word, uint32_t key) const {
    return key < Self().GetWordCount() && SpellWord(Self().GetEntry(), key, word);
  }

  // Replaces the ids by the numbers, here from 1, of all words that begin with the query; when
  // there are none, by that of the longest word that the query begins with.
  size_t GetMatchableEx(std::string_view query, std::vector<uint32_t>& ids) const {
    ids.clear();
    const PrefixMatch match = Match(query);
    if (!match.isStored && match.longest != PrefixMatch::noMatch) ids.push_back(match.longest + 1);
    for (uint32_t i = 0; i < std::min(match.count(), mostListedWords); ++i)
      ids.push_back(match.first + i + 1);
    return ids.size();
  }

  // Appends the numbers, from 1, of all words whose letters begin with the query's.
  void GetFoldedMatchable(std::string_view query, std::vector<uint32_t>& ids) const {
    MatchLetters(Self().GetEntry(), Self().GetWordCount(), query, ids);
  }

 protected:
  PrefixMatch Match(std::string_view prefix) const {
    return MatchPrefix(Self().GetEntry(), Self().GetWordCount(), prefix);
  }

 private:
  const Trie& Self() const { return static_cast<const Trie&>(*this); }
};

}  // namespace Qz::MapDb
