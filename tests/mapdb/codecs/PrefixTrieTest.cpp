/*
 * Tests a trie that numbers its words in sorted order and keeps a weight for each. Words go in
 * through AddWord in any order; lookups then work by key, by word or by the beginning of a word,
 * and BuildPrefix and BuildPrefixEx fill a second trie from the first.
 */
#include <gtest/gtest.h>

#include "mapdb/codecs/PrefixTrie.h"

namespace Qz::MapDb {
namespace {

using Numbers = std::vector<uint32_t>;

PrefixTrie trieOfFourWords() {
  PrefixTrie trie;
  for (const auto& [word, weight] :
       {std::pair{"jebb", 1u}, {"je", 1u}, {"jebad", 2u}, {"jeba", 5u}})
    EXPECT_TRUE(trie.AddWord(word, weight));
  return trie;
}

TEST(PrefixTrie, CompletesWords) {
  const PrefixTrie trie = trieOfFourWords();
  // The numbers are keys plus one: je 1, jeba 2, jebad 3, jebb 4. A query yields the longest word
  // that begins it, or the query itself, and then the words that continue it. So jebaf finds jeba
  // alone, without je.
  for (const auto& [query, expected] :
       {std::pair{"jeb", Numbers{1, 2, 3, 4}}, {"jeba", {2, 3}}, {"jebaf", {2}}, {"jf", {}}}) {
    Numbers numbers;
    trie.GetMatchable(query, numbers);
    EXPECT_EQ(numbers, expected) << query;
  }
  Numbers numbers{7};
  // GetMatchable appends, so the 7 stays. GetMatchableEx replaces the contents and leaves out je,
  // which is shorter than the query.
  trie.GetMatchable("jebb", numbers);
  EXPECT_EQ(numbers, (Numbers{7, 4}));
  trie.GetMatchableEx("jeb", numbers);
  EXPECT_EQ(numbers, (Numbers{2, 3, 4}));
}

TEST(PrefixTrie, CountsWordsAndWeights) {
  PrefixTrie trie = trieOfFourWords();
  EXPECT_EQ(trie.GetWordCount(), 4u);
  EXPECT_EQ(trie.GetTotalWeight(), 9u);
  // Adding a known word again raises its weight from 5 to 8 and creates no new key.
  EXPECT_TRUE(trie.AddWord("jeba", 3));
  EXPECT_FALSE(trie.AddWord("", 3));
  EXPECT_EQ(trie.GetWordCount(), 4u);
  EXPECT_EQ(trie.GetTotalWeight(), 12u);

  std::string word;
  EXPECT_TRUE(trie.GetWord(word, 0));
  EXPECT_EQ(word, "je");
  uint32_t key = 0;
  EXPECT_TRUE(trie.GetKey("jebb", key));
  EXPECT_EQ(key, 3u);
  std::set<std::string> words{"old"};
  trie.GetWordList(words);
  EXPECT_EQ(words, (std::set<std::string>{"je", "jeba", "jebad", "jebb"}));
  trie.Clean();
  EXPECT_EQ(trie.GetWordCount(), 0u);
  EXPECT_FALSE(trie.GetKey("je", key));
}

TEST(PrefixTrie, SplitsItsWeightIntoPrefixes) {
  PrefixTrie trie, parts;
  for (const auto& [word, weight] :
       {std::pair{"aa", 4u}, {"ab", 1u}, {"ac", 1u}, {"b", 3u}, {"c", 3u}})
    trie.AddWord(word, weight);
  std::set<std::string> prefixes;
  EXPECT_FALSE(trie.BuildPrefix(parts, 1));
  // The total weight is 12, and a third of it is 4, which aa alone reaches.
  EXPECT_TRUE(trie.BuildPrefix(parts, 3));  // 4 and more
  parts.GetWordList(prefixes);
  EXPECT_EQ(prefixes, (std::set<std::string>{"aa"}));
  EXPECT_TRUE(trie.BuildPrefixEx(parts, 4));
  parts.GetWordList(prefixes);
  EXPECT_EQ(prefixes, (std::set<std::string>{"aa", "ac", "c"}));
  EXPECT_EQ(parts.GetTotalWeight(), trie.GetTotalWeight());
}

}  // namespace
}  // namespace Qz::MapDb
