#include <gtest/gtest.h>

#include "mapdb/codecs/EnumTrie.h"
#include "mapdb/codecs/EnumTrieWriter.h"
#include "mapdb/codecs/MultiTrie.h"
#include "mapdb/common/Bits.h"
#include "mapdb/common/LittleEndian.h"
#include "support/Bytes.h"
#include "support/TemporaryFolder.h"

namespace Qz::MapDb {
namespace {

using support::bytes;
using Words = std::vector<std::string>;

const uint8_t* raw(const std::string& text) {
  return reinterpret_cast<const uint8_t*>(text.data());
}

std::string write(const std::set<std::string>& words) {
  LzTrie::EnumTrie trie;
  EXPECT_TRUE(trie.Build(words));
  std::string out;
  trie.Write(out);
  return out;
}

// a (sibling 3 on, two words below), b and c below it, then b.
const char fourWords[] =
    "04 00 00 00 04 00 00 00"
    "61 03 00 c0 02 00  62 00 00 c0 00 00  63 00 00 80 00 00  62 00 00 80 00 00";

// What both forms of a trie must answer for the words a, ab, abc and b.
template <typename Trie>
void expectFourWords(const Trie& trie) {
  const BasicEnumTrieSearcher<Trie> searcher(trie);
  EXPECT_EQ(searcher.GetIdFromString("a"), 1);
  EXPECT_EQ(searcher.GetIdFromString("ab"), 2);
  EXPECT_EQ(searcher.GetIdFromString("b"), 4);
  for (const char* word : {"abd", "", "abcd", "c", "ba"}) {
    EXPECT_EQ(searcher.GetIdFromString(word), -1) << word;
    EXPECT_FALSE(searcher.Exists(word)) << word;
  }
  EXPECT_EQ(searcher.GetStringFromId(3), "abc");
  EXPECT_EQ(searcher.GetStringFromId(4), "b");
  EXPECT_EQ(searcher.GetStringFromId(0), "");
  EXPECT_EQ(searcher.GetStringFromId(5), "");
  EXPECT_EQ(searcher.GetPrefixIdRange("ab"), (IdRange{2, 2}));
  EXPECT_EQ(searcher.GetPrefixIdRange("c"), IdRange());
  EXPECT_EQ(searcher.GetPrefixIdRange(""), (IdRange{1, 4}));
  Words words;
  searcher.Prefix("ab", words);
  EXPECT_EQ(words, (Words{"ab", "abc"}));
  searcher.PrefixN("", 1, words);
  EXPECT_EQ(words, (Words{"ab", "abc", "a"}));
}

TEST(EnumTrie, NumbersItsWordsInByteOrder) {
  const std::string stored = bytes(fourWords);
  EXPECT_EQ(write({"", "a", "ab", "abc", "b"}), stored);
  BinEnumTrie trie;
  ASSERT_TRUE(trie.Init(raw(stored), stored.size()));
  expectFourWords(trie);
}

TEST(EnumTrie, AFirstNodeWithoutASiblingNamesOnePastTheEnd) {
  const std::string stored = write({"x", "xy"});
  EXPECT_EQ(stored, bytes("02 00 00 00 02 00 00 00  78 02 00 c0 01 00  79 00 00 80 00 00"));
  BinEnumTrie trie;
  ASSERT_TRUE(trie.Init(raw(stored), stored.size()));
  EXPECT_EQ(EnumTrieSearcher(trie).GetIdFromString("xy"), 2);
  EXPECT_EQ(EnumTrieSearcher(trie).GetIdFromString("y"), -1);
}

TEST(EnumTrie, FindsBeginningsWithoutRegardToCase) {
  const std::string stored = write({"ABC", "ABD", "Abe", "Ac", "aBx", "große", "görz", "łódź"});
  BinEnumTrie trie;
  ASSERT_TRUE(trie.Init(raw(stored), stored.size()));
  const EnumTrieSearcher searcher(trie);
  std::vector<uint32_t> ids{99};
  EXPECT_EQ(searcher.GetCasePrefixIDs("ab", ids), 4u);
  EXPECT_EQ(ids, (std::vector<uint32_t>{1, 2, 3, 5}));
  for (const auto& [text, count] : {std::pair{"", 8u},
                                    {"grosse", 1u},
                                    {"GROß", 1u},
                                    {"gros", 1u},
                                    {"görz", 1u},
                                    {"ŁÓDŹ", 1u},
                                    {"łódź", 1u},
                                    {"łódź x", 0u}})
    EXPECT_EQ(searcher.GetCasePrefixIDs(text, ids), count) << text;
  EXPECT_EQ(searcher.GetCasePrefixIDs("abcd", ids), 0u);
}

// Words under one first letter may be more than the 16-bit counts can tell; below a node that has
// a sibling they may not.
TEST(EnumTrie, RefusesWordsThatItsCountsCannotHold) {
  std::set<std::string> words;
  for (int i = 0; i < 0x10001; ++i)
    words.insert({'a', static_cast<char>(i >> 12 | 0x40), static_cast<char>((i >> 6 & 0x3F) | 0x40),
                  static_cast<char>((i & 0x3F) | 0x40)});
  const std::string stored = write(words);
  BinEnumTrie trie;
  ASSERT_TRUE(trie.Init(raw(stored), stored.size()));
  std::vector<uint32_t> ids;
  EXPECT_EQ(EnumTrieSearcher(trie).GetCasePrefixIDs("A", ids), 0x10001u);
  EXPECT_EQ(EnumTrieSearcher(trie).GetStringFromId(0x10001), *words.rbegin());
  words.insert("b");
  EXPECT_FALSE(LzTrie::EnumTrie().Build(words));
}

TEST(EnumTrie, CountsWeightsInPlaceOfWords) {
  LzTrie::EnumTrie trie;
  ASSERT_TRUE(trie.Build(std::map<std::string, int32_t>{{"ab", 5}, {"ac", 7}}));
  ASSERT_EQ(trie.GetSize(), 3u);
  EXPECT_EQ(trie.GetTrieEntries()[0].descendants, 12u);
  EXPECT_EQ(trie.GetTrieEntries()[1].descendants, 5u);
}

// The compressed form: 5 bits a position, each stored node once.
std::string compress(uint32_t words, const std::vector<EnumEntry>& positions) {
  constexpr unsigned fieldWidth = 6;
  std::string nodes, out;
  BitWriter sequence;
  for (const EnumEntry& entry : positions) {
    std::string node(EnumEntry::storedSize, '\0');
    entry.Store(reinterpret_cast<uint8_t*>(node.data()));
    size_t number = 0;
    while (number * 6 < nodes.size() && nodes.substr(number * 6, 6) != node) ++number;
    if (number * 6 == nodes.size()) nodes += node;
    sequence.write(static_cast<uint32_t>(number), fieldWidth);
  }
  AppendLittle(out, words);
  AppendLittle(out, static_cast<uint32_t>(positions.size()));
  return out + static_cast<char>(fieldWidth) + sequence.bytes() + bytes("06 00 00 00 00") + nodes;
}

constexpr EnumEntry node(char code, uint32_t sibling, uint32_t below, bool isContinued,
                         bool isEnd) {
  return {static_cast<uint8_t>(code), sibling, below, isContinued, isEnd};
}
constexpr EnumEntry run(uint8_t length, uint32_t position) {
  return {length, position, 0, false, false};
}

struct Compressed {
  const char* what;
  Words words;
  std::vector<EnumEntry> positions;
};

const Compressed compressed[] = {
    {"a run, and more behind it",
     {"abcd", "xbce"},
     {node('a', 4, 1, true, false), node('b', 0, 0, true, false), node('c', 0, 0, true, false),
      node('d', 0, 0, false, true), node('x', 0, 0, true, false), run(2, 1),
      node('e', 0, 0, false, true)}},
    {"siblings in a run",
     {"an", "at", "bn", "bt"},
     {node('a', 3, 2, true, false), node('n', 1, 0, false, true), node('t', 0, 0, false, true),
      node('b', 0, 0, true, false), run(2, 1)}},
    {"all that follows elsewhere",
     {"abc", "xbc"},
     {node('a', 3, 1, true, false), node('b', 0, 0, true, false), node('c', 0, 0, false, true),
      node('x', 0, 0, true, false), run(0, 1)}},
    {"a run in a run",
     {"abcd", "xbcd", "ybcd"},
     {node('a', 4, 1, true, false), node('b', 0, 0, true, false), node('c', 0, 0, true, false),
      node('d', 0, 0, false, true), node('x', 3, 1, true, false), run(2, 1),
      node('d', 0, 0, false, true), node('y', 0, 0, true, false), run(2, 5)}},
};

TEST(EnumLzTrie, AnswersAsTheTrieThatItStandsFor) {
  for (const Compressed& test : compressed) {
    const std::string stored = compress(static_cast<uint32_t>(test.words.size()), test.positions);
    BinEnumLzTrie trie;
    ASSERT_TRUE(trie.Init(raw(stored), stored.size()));
    const EnumLzTrieSearcher searcher(trie);
    for (uint32_t i = 0; i < test.words.size(); ++i) {
      EXPECT_EQ(searcher.GetIdFromString(test.words[i]), static_cast<int>(i) + 1) << test.what;
      EXPECT_EQ(searcher.GetStringFromId(i + 1), test.words[i]) << test.what;
    }
    EXPECT_EQ(searcher.GetStringFromId(static_cast<uint32_t>(test.words.size()) + 1), "");
    EXPECT_EQ(searcher.GetIdFromString(test.words[0] + 'd'), -1);
    Words all;
    searcher.Prefix("", all);
    EXPECT_EQ(all, test.words) << test.what;
  }
  const std::string plain =
      compress(4, {node('a', 3, 2, true, true), node('b', 0, 0, true, true),
                   node('c', 0, 0, false, true), node('b', 0, 0, false, true)});
  BinEnumLzTrie trie;
  ASSERT_TRUE(trie.Init(raw(plain), plain.size()));
  expectFourWords(trie);
}

// All words of 16 letters a and b.
TEST(EnumLzTrie, FewPositionsStandForManyWords) {
  std::vector<EnumEntry> positions;
  for (uint32_t below = 1 << 15; below > 1; below /= 2) {
    const auto next = static_cast<uint32_t>(positions.size()) + 3;
    positions.insert(positions.end(), {node('a', 2, below, true, false), run(0, next),
                                       node('b', 0, 0, true, false)});
  }
  positions.insert(positions.end(), {node('a', 1, 0, false, true), node('b', 0, 0, false, true)});
  const std::string stored = compress(1 << 16, positions),
                    damaged = compress((1 << 16) + 1, positions);
  BinEnumLzTrie trie;
  EXPECT_FALSE(trie.Init(raw(damaged), damaged.size()));
  ASSERT_TRUE(trie.Init(raw(stored), stored.size()));
  EXPECT_EQ(EnumLzTrieSearcher(trie).GetStringFromId(0x8005 + 1), "baaaaaaaaaaaabab");
}

template <typename Trie>
void searchDamagedEnums(const std::string& good) {
  support::feedDamaged(good, [](const std::string& damaged) {
    Trie trie;
    if (!trie.Init(raw(damaged), damaged.size())) return;
    const BasicEnumTrieSearcher<Trie> searcher(trie);
    Words words;
    std::vector<uint32_t> ids;
    searcher.Prefix("", words);
    searcher.Prefix("xb", words);
    searcher.GetCasePrefixIDs("AB", ids);
    searcher.GetIdFromString("xbcd");
  });
}

TEST(EnumTrie, SurvivesDamage) {
  searchDamagedEnums<BinEnumTrie>(bytes(fourWords));
  for (const Compressed& test : compressed)
    searchDamagedEnums<BinEnumLzTrie>(
        compress(static_cast<uint32_t>(test.words.size()), test.positions));
  // Two pointers to each other.
  searchDamagedEnums<BinEnumLzTrie>(compress(1, {run(2, 1), run(2, 0)}));
  // Endless blanks.
  searchDamagedEnums<BinEnumLzTrie>(compress(1, {node(' ', 0, 0, true, false), run(0, 0)}));
}

TEST(EnumTrie, LoadsFromAFile) {
  const support::TemporaryFolder folder;
  const std::string path = folder.path("trie");
  support::writeFile(path, bytes(fourWords));
  BinEnumTrie trie;
  ASSERT_TRUE(trie.InitDataFromFile(path));
  const BinEnumTrie copy = trie;
  trie = BinEnumTrie();
  expectFourWords(copy);
  EXPECT_FALSE(trie.InitDataFromFile(path + "s"));
}

TEST(MultiLzTrieSearch, HoldsATrieForEachKey) {
  std::string stored;
  EXPECT_EQ(
      MultiLzTrieCreate::BuildMultiTrie({{7, {"a", "ab", "abc", "b"}}, {3, {"x", "xy"}}}, stored),
      4 + 8 + 20 + 8 + 32);
  EXPECT_EQ(stored.substr(0, 12), bytes("02 00 00 00  03 00 00 00  14 00 00 00"));
  EXPECT_EQ(stored.substr(40), bytes(fourWords));

  MultiLzTrieSearch tries;
  ASSERT_TRUE(tries.Init(raw(stored), stored.size()));
  int32_t id = 0;
  EXPECT_EQ(tries.GetKeyByString(7, "abc", id), 1);
  EXPECT_EQ(id, 3);
  EXPECT_EQ(tries.GetKeyByString(7, "x", id), -2);
  EXPECT_EQ(tries.GetKeyByString(8, "x", id), -1);
  std::string word;
  EXPECT_EQ(tries.GetStringByKey(3, 2, word), 1);
  EXPECT_EQ(word, "xy");
  EXPECT_EQ(tries.GetStringByKey(3, 3, word), -2);
  EXPECT_EQ(tries.GetStringByKey(8, 1, word), -1);
  IdRange range;
  EXPECT_EQ(tries.GetPrefixIdRange(7, "ab", range), 1);
  EXPECT_EQ(range, (IdRange{2, 2}));
  std::vector<uint32_t> ids;
  EXPECT_EQ(tries.GetPrefixIds(3, "X", ids), 1);
  EXPECT_EQ(ids, (std::vector<uint32_t>{1, 2}));
  EXPECT_EQ(tries.GetStringNumByIndex(7), 4u);
  EXPECT_EQ(tries.GetSizeByIndex(3), 2u);
  EXPECT_EQ(tries.GetSizeByIndex(8), 0u);

  EXPECT_FALSE(tries.Init(raw(stored), stored.size() - 1));
  EXPECT_EQ(tries.GetStringNumByIndex(3), 2u);  // what came before the fault
  support::feedDamaged(stored, [](const std::string& damaged) {
    MultiLzTrieSearch search;
    search.Init(raw(damaged), damaged.size());
    Words words;
    search.GetPrefix(7, "a", words);
  });
}

}  // namespace
}  // namespace Qz::MapDb
