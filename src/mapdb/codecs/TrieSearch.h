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
inline constexpr int mostMatchedLevels = 1024;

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

// Appends the numbers, from 1, of all words in [first, end) that go on with the letters. A blank
// among these stands for a blank or mark. The entry stands on the first child of a node, above
// which a character may have begun.
template <typename Entry>
void MatchBelow(Entry at, std::string_view letters, uint32_t first, uint32_t end,
                std::vector<uint32_t>& numbers, const std::string& begun = {}, int level = 0) {
  for (bool isThere = level < mostMatchedLevels; isThere && first < end;) {
    const uint32_t next = at.HasDown() ? first + std::min(at.GetDescendantNum(), end - first) : end;
    const std::string character = begun + static_cast<char>(at.GetSymbol());
    const bool isWhole = character.size() >= CharacterSize(character[0]);
    std::string own = isWhole ? LettersOf(character) : "";
    if (isWhole && own.empty() && letters.starts_with(' ')) own = ' ';
    const std::string_view taken = letters.substr(0, own.size());  // the S of a sharp s
    if (own.starts_with(taken)) {
      const std::string_view rest = letters.substr(taken.size());
      Entry child = at;
      if (rest.empty())
        for (uint32_t word = first; word < next && numbers.size() < mostListedWords; ++word)
          numbers.push_back(word + 1);
      else if (child.GoRight())
        MatchBelow(child, rest, first + at.IsEnd(), next, numbers, isWhole ? "" : character,
                   level + 1);
    }
    first = next;
    isThere = at.GoDown();
  }
}

// Appends the numbers, from 1, of all words whose letters begin with the text's. Where that has a
// blank, they must have one or a mark.
template <typename Entry>
void MatchLetters(Entry root, uint32_t wordCount, std::string_view text,
                  std::vector<uint32_t>& numbers) {
  const std::string letters = SpacedLettersOf(text);
  if (!letters.empty() && root.GoRight()) MatchBelow(root, letters, 0, wordCount, numbers);
}

}  // namespace Qz::MapDb
