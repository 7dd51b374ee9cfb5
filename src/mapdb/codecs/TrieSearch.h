#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "mapdb/common/Utf8Case.h"

// The searches that all word tries share. A trie gives them an entry: a small value that stands on
// one node and offers
//   bool GoRight()               to the first child, false when there is none
//   bool GoDown()                to the next sibling, likewise
//   bool HasDown()
//   uint8_t GetSymbol()
//   bool IsEnd()                 a word ends here
//   uint32_t GetDescendantNum()  the words ending here or below; asked only of a node with a
//   sibling
// Searches start from the root, above the first level. Words count from 0 in stored order, children
// before siblings. An entry over damaged data must come to an end by itself.

namespace Qz::MapDb {

// Limits of the work in tries whose pointers stand for parts that occur elsewhere. Damaged ones may
// lead in circles, or stand for billions of words.
inline constexpr uint32_t mostTrieSteps = 0x10000;
inline constexpr uint32_t mostListedWords = 0x1000000;

// The words that begin with a prefix: [first, end) when isStored. Word `longest` is the longest
// that is itself a beginning of the prefix, or all of it; noMatch when there is none.
struct PrefixMatch {
  static constexpr uint32_t noMatch = UINT32_MAX;

  uint32_t first = 0;
  uint32_t end = 0;
  uint32_t longest = noMatch;
  bool isStored = true;

  uint32_t count() const { return isStored ? end - first : 0; }
  // The prefix is a word itself.
  bool isWord() const { return isStored && longest == first; }
};

template <typename Entry>
PrefixMatch MatchPrefix(Entry at, uint32_t wordCount, std::string_view prefix) {
  PrefixMatch match{.end = wordCount};
  uint32_t next = 0;  // the first word below the node
  for (const char symbol : prefix) {
    bool isThere = at.GoRight();
    while (isThere && at.GetSymbol() != static_cast<uint8_t>(symbol)) {
      next += at.GetDescendantNum();
      isThere = at.GoDown();
    }
    if (!isThere || next >= match.end) {
      match.isStored = false;
      return match;
    }
    match.first = next;
    if (at.HasDown()) match.end = next + std::min(at.GetDescendantNum(), match.end - next);
    if (at.IsEnd()) match.longest = next++;
  }
  match.isStored = match.first < match.end;
  return match;
}

// Appends the word of that number; false, with the text as it was, when there is none.
template <typename Entry>
bool SpellWord(Entry at, uint32_t number, std::string& text) {
  const size_t length = text.size();
  while (at.GoRight()) {
    while (at.HasDown() && number >= at.GetDescendantNum()) {
      number -= at.GetDescendantNum();
      if (!at.GoDown()) return text.resize(length), false;
    }
    text += static_cast<char>(at.GetSymbol());
    if (at.IsEnd() && number-- == 0) return true;
  }
  text.resize(length);
  return false;
}

// Whether a compressed trie has as many words as its header says. Few positions can stand for very
// many words, but a damaged count is the likelier reason: then the last word must be there.
template <typename Entry>
bool HoldsWords(const Entry& root, uint32_t wordCount, uint32_t positionCount) {
  std::string last;
  return wordCount <= positionCount || SpellWord(root, wordCount - 1, last);
}

// Takes a letter from the front of a folded text; false when that begins with another one. A letter
// of one byte has no first byte.
inline bool TakeFolded(char firstByte, char lastByte, std::string_view& text) {
  char letter[] = {firstByte, lastByte};
  size_t size = 1;
  if (firstByte) {
    FoldLetter(letter);
    size = std::min<size_t>(2, text.size());
    if (text.substr(0, size) != std::string_view(letter, size)) return false;
  } else {
    const bool isSmall = lastByte >= 'a' && lastByte <= 'z';
    if (text.front() != (isSmall ? lastByte - 'a' + 'A' : lastByte)) return false;
  }
  text.remove_prefix(size);
  return true;
}

// Appends the numbers, from 1, of all words in [first, end) that begin with the query when case
// doesn't count; the query is folded. The entry stands on the first child of a node; that node may
// be the first byte of a letter of two.
template <typename Entry>
void MatchFolded(Entry at, std::string_view query, uint32_t first, uint32_t end,
                 std::vector<uint32_t>& numbers, char firstByte = 0) {
  for (bool isThere = true; isThere && first < end;) {
    const uint32_t next = at.HasDown() ? first + std::min(at.GetDescendantNum(), end - first) : end;
    const char symbol = static_cast<char>(at.GetSymbol());
    const bool isFirstByte = firstByte == 0 && (symbol & 0xE0) == 0xC0;
    std::string_view rest = query;
    if (isFirstByte || TakeFolded(firstByte, symbol, rest)) {
      Entry child = at;
      if (rest.empty())
        for (uint32_t word = first; word < next && numbers.size() < mostListedWords; ++word)
          numbers.push_back(word + 1);
      else if (child.GoRight())
        MatchFolded(child, rest, first + at.IsEnd(), next, numbers, isFirstByte ? symbol : '\0');
    }
    first = next;
    isThere = at.GoDown();
  }
}

}  // namespace Qz::MapDb
