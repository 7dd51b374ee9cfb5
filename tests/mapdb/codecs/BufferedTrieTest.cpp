#include <gtest/gtest.h>

#include <cstring>

#include "mapdb/codecs/BufferedTrie.h"
#include "mapdb/codecs/LzTrieBytes.h"
#include "support/Bytes.h"

namespace Qz::MapDb {
namespace {

ResourcePiece pieceOf(const std::string& bytes) {
  BufferedResource resource;
  resource.Reset(bytes.size());
  if (!bytes.empty()) std::memcpy(resource.data(), bytes.data(), bytes.size());
  return {resource, 0, bytes.size()};
}

template <typename Trie>
std::vector<uint32_t> matches(const Trie& trie, const char* query) {
  std::vector<uint32_t> ids{99};
  const size_t count = trie.GetMatchableEx(query, ids);
  EXPECT_EQ(count, ids.size());
  return ids;
}

template <typename Trie>
void searchDamaged(const std::string& good) {
  const auto search = [](const std::string& damaged) {
    Trie trie;
    if (!trie.Open(pieceOf(damaged))) return;
    std::string word;
    uint32_t key = 0;
    for (uint32_t i = 0; i < 6; ++i) trie.GetWord(word, i);
    trie.GetKey("abce", key);
    matches(trie, "a");
    std::vector<uint32_t> ids;
    trie.GetFoldedMatchable("ab", ids);
  };
  // The tables in the middle are long and all alike.
  constexpr size_t headLength = 60, tailLength = 80;
  if (good.size() <= headLength + tailLength) return support::feedDamaged(good, search);
  const std::string tail = good.substr(good.size() - tailLength);
  const std::string middle = good.substr(headLength, good.size() - headLength - tailLength);
  support::feedDamaged(good.substr(0, headLength),
                       [&](const std::string& head) { search(head + middle + tail); });
  support::feedDamaged(
      tail, [&](const std::string& end) { search(good.substr(0, headLength) + middle + end); });
}

// The words ab, ac and b: the root, a (sibling at 4, two words), b (sibling at 3), c, b, in nodes
// of 8 + 4 + 2 + 2 bits.
const char threeWords[] = "03 00 00 00 04 02 10 00  00 70  61 64  62 93  63 90  62 90";

TEST(BufferedListTrie, FindsWordsAndKeys) {
  BufferedListTrie trie;
  ASSERT_TRUE(trie.Open(pieceOf(support::bytes(threeWords))));
  EXPECT_EQ(trie.GetWordCount(), 3u);
  for (const auto& [key, word] : {std::pair{0u, "ab"}, {1u, "ac"}, {2u, "b"}}) {
    uint32_t found = 99;
    EXPECT_TRUE(trie.GetKey(word, found));
    EXPECT_EQ(found, key);
    std::string text = "the ";
    EXPECT_TRUE(trie.GetWord(text, key));
    EXPECT_EQ(text, std::string("the ") + word);
  }
  uint32_t key = 0;
  std::string text;
  for (const char* word : {"a", "", "abb", "c"}) EXPECT_FALSE(trie.GetKey(word, key)) << word;
  EXPECT_FALSE(trie.GetWord(text, 3));

  using Ids = std::vector<uint32_t>;
  EXPECT_EQ(matches(trie, "a"), (Ids{1, 2}));
  EXPECT_EQ(matches(trie, "abz"), (Ids{1}));  // the longest word that it begins with
  EXPECT_EQ(matches(trie, "z"), Ids());
  EXPECT_EQ(matches(trie, "aa"), Ids());  // not its greater neighbour
  EXPECT_EQ(matches(trie, ""), (Ids{1, 2, 3}));

  EXPECT_FALSE(trie.Open(pieceOf("7 bytes")));
  EXPECT_EQ(trie.GetWordCount(), 0u);
  EXPECT_FALSE(trie.GetKey("ab", key));
  searchDamaged<BufferedListTrie>(support::bytes(threeWords));
}

struct LzCase {
  const char* what;
  std::vector<std::string> words;
  std::vector<LzItem> sequence;
};

const LzItem root{.hasChild = true};

const LzCase lzCases[] = {
    {"no pointers",
     {"ab", "abc", "b"},
     {root, {'a', true, false, 3, 2}, {'b', true, true}, {'c', false, true}, {'b', false, true}}},
    {"a run of three, and more behind it",
     {"abcde", "xbcdf"},
     {root,
      {'a', true, false, 5, 1},
      {'b', true, false},
      {'c', true, false},
      {'d', true, false},
      {'e', false, true},
      {'x', true, false},
      lzRun(3, 2),
      {'f', false, true}}},
    {"siblings in a run, and a run to the end of it",
     {"an", "at", "bn", "bt", "can", "cat"},
     {root,
      {'a', true, false, 3, 2},
      {'n', false, true, 1, 1},
      {'t', false, true},
      {'b', true, false, 2, 2},
      lzRun(2, 2),
      {'c', true, false},
      {'a', true, false},
      lzRun(0, 2)}},
    {"a run that ends before a sibling",
     {"an", "at", "bn", "bt"},
     {root,
      {'a', true, false, 3, 2},
      {'n', false, true, 1, 1},
      {'t', false, true},
      {'b', true, false},
      lzRun(1, 2),
      {'t', false, true}}},
    {"a run with a run below its first node",
     {"dan", "dat", "dx", "ean", "eat", "ex"},
     {root,
      {'d', true, false, 4, 3},
      {'a', true, false, 2, 2},
      lzRun(2, 7),
      {'x', false, true},
      {'e', true, false},
      lzRun(4, 2),
      {'n', false, true, 1, 1},
      {'t', false, true}}},
};

TEST(BufferedLzTrie, FindsWordsAndKeys) {
  for (const LzCase& test : lzCases) {
    const std::string stored = lzTrieBytes(static_cast<uint32_t>(test.words.size()), test.sequence);
    BufferedLzTrie trie;
    ASSERT_TRUE(trie.Open(pieceOf(stored)));
    for (uint32_t key = 0; key < test.words.size(); ++key) {
      uint32_t found = 99;
      EXPECT_TRUE(trie.GetKey(test.words[key], found)) << test.what;
      EXPECT_EQ(found, key) << test.what;
      std::string text;
      EXPECT_TRUE(trie.GetWord(text, key)) << test.what;
      EXPECT_EQ(text, test.words[key]) << test.what;
    }
    uint32_t key = 0;
    std::string text;
    EXPECT_FALSE(trie.GetKey(test.words[0] + 'b', key)) << test.what;
    EXPECT_FALSE(trie.GetWord(text, static_cast<uint32_t>(test.words.size())));
    searchDamaged<BufferedLzTrie>(stored);
  }
}

// The words d and e, each with a, one of three letters, one of a hundred and n, and with x behind.
TEST(BufferedLzTrie, PassesBigSubtreesInARun) {
  constexpr uint32_t children = 100, belowA = 3 * children, placeOfX = 3 + 3 * (1 + 2 * children);
  std::vector<LzItem> sequence{
      root, {'d', true, false, placeOfX, belowA + 1}, {'a', true, false, placeOfX - 2, belowA}};
  for (const char letter : {'p', 'q', 'r'}) {
    const bool hasNext = letter != 'r';
    sequence.push_back(
        {letter, true, false, hasNext ? 1 + 2 * children : 0, hasNext ? children : 0});
    for (uint32_t i = 1; i <= children; ++i) {
      const uint32_t down = i < children ? 2 : 0;
      sequence.push_back({static_cast<char>(i), true, false, down, down / 2});
      sequence.push_back(lzRun(0, placeOfX + 3));  // to the n at the end
    }
  }
  sequence.insert(sequence.end(), {{'x', false, true},
                                   {'e', true, false},
                                   lzRun(1 + 3 + 2 * belowA + 1, 2),
                                   {'n', false, true}});
  BufferedLzTrie trie;
  ASSERT_TRUE(trie.Open(pieceOf(lzTrieBytes(2 * (belowA + 1), sequence))));
  uint32_t key = 0;
  EXPECT_TRUE(trie.GetKey("ex", key));
  EXPECT_EQ(key, 2 * belowA + 1);
  std::string word;
  EXPECT_TRUE(trie.GetWord(word, key - 1));
  EXPECT_EQ(word, "ear\x64n");
}

// The words 00000 to 99999: behind each digit a pointer to the digits of the next place.
TEST(BufferedLzTrie, FewPositionsStandForManyWords) {
  std::vector<LzItem> sequence{root};
  for (uint32_t below = 10000; below > 0; below /= 10) {
    const bool isLast = below == 1;
    const auto next = static_cast<uint32_t>(sequence.size()) + 20;
    for (char digit = '0'; digit <= '9'; ++digit) {
      const uint32_t down = digit == '9' ? 0 : isLast ? 1 : 2;
      sequence.push_back({digit, !isLast, isLast, down, down ? below : 0});
      if (!isLast) sequence.push_back(lzRun(0, next));
    }
  }
  BufferedLzTrie trie;
  EXPECT_FALSE(trie.Open(pieceOf(lzTrieBytes(100001, sequence))));
  ASSERT_TRUE(trie.Open(pieceOf(lzTrieBytes(100000, sequence))));
  uint32_t key = 0;
  EXPECT_TRUE(trie.GetKey("90210", key));
  EXPECT_EQ(key, 90210u);
  EXPECT_EQ(matches(trie, "902").size(), 100u);
}

TEST(BufferedLzTrie, EndsOnPointersInACircle) {
  BufferedLzTrie trie;
  ASSERT_TRUE(trie.Open(pieceOf(lzTrieBytes(2, {root, lzRun(2, 2), lzRun(2, 1)}))));
  uint32_t key = 0;
  EXPECT_FALSE(trie.GetKey("a", key));
}

}  // namespace
}  // namespace Qz::MapDb
