#include <gmock/gmock.h>

#include <numeric>
#include <set>

#include "mapdb/plugins/names/Packing.h"
#include "mapdb/plugins/places/Blocks.h"
#include "mapdb/plugins/places/BrandNameText.h"

// What searches for places make of the texts that people type.
namespace {

using namespace name_packing;
using namespace place_packing;
using testing::ElementsAre;

TEST(BrandNameText, ComparesNamesWithQueries) {
  const struct {
    const char *query, *name;
    int32_t relevance;
  } cases[] = {{"ABC", "ABC", 100}, {"AB", "ABCD", 80},         {"ABD", "ABC", 67},
               {"A", "", 50},       {"SHELL", "SHELL OIL", 88}, {" A-B C", "AB.C", 71},
               {"...", "ABC", 67},  {"ABCDEF", "X", 22},        {"", "ABC", -1}};
  for (const auto& c : cases)
    EXPECT_EQ(RelevanceUseEditDist(c.query, c.name), c.relevance) << c.query << ", " << c.name;
  EXPECT_EQ(RelevanceUseTrimmedEditDist(" AB\t", "AB"), 100);
  EXPECT_EQ(RelevanceUseTrimmedEditDist("A.B", "AB"), 67);
  // A run of edits costs one more than its length.
  EXPECT_EQ(EditDistance("AXXXB", "AB"), 4u);
  EXPECT_EQ(EditDistance("XABY", "AB"), 4u);
}

TEST(BrandNameText, SplitsNamesAtTheirWords) {
  const std::pair<const char*, std::vector<std::string_view>> cases[] = {
      {"AB CD EF", {"EF", "CDEF", "ABCDEF"}},
      {" 12 34  st.", {"ST", "1234ST"}},
      {"Caf\xC3\xA9-Bar",
       {"CAF\xC3\x89"
        "BAR"}},
      {"-", {}}};
  for (const auto& [name, expected] : cases) {
    std::string compact;
    std::vector<std::string_view> suffixes;
    SplitIntoSuffix(NormaliseBrandName(name, true), compact, suffixes);
    EXPECT_EQ(suffixes, expected) << name;
  }
}

// 30 texts from A00 to A29 among others; the second table has fewer of them.
TEST(PlaceKeys, FindNamesByTheBeginningsOfWords) {
  std::vector<std::string> first, second{"A", "A1", "A2", "C"};
  for (int i = 10; i < 40; ++i) first.push_back("A" + std::to_string(i));
  for (const char* text : {"BAR", "CAFE", "COLA", "D"}) first.emplace_back(text);
  std::vector<uint32_t> counts(first.size() + 1, 2);
  counts[31] = 1;    // from BAR up to CAFE
  counts[32] = 100;  // from CAFE up to COLA
  const std::string common = brandNameWords()
                                 .word(4, second.size())
                                 .texts(8, second, {0, 5, 6, 7, 8})
                                 .word(5, first.size() + 1)
                                 .texts(9, first, counts)
                                 .data(10);
  const auto codec = openPlugin("BrandName", 0x3000100, common);
  ASSERT_TRUE(codec && *codec);
  const struct {
    const char* query;
    std::vector<uint32_t> keys;
  } cases[] = {
      {"A12", {2}},
      {"A125", {2}},
      {"C", {30, 31, 32}},
      {"c", {33}},
      {"A", {34, 35, 36}},   // of the second table
      {"A12 BAR", {30, 2}},  // as A12BAR
      {"A12 CAFE", {2}},     // the others are frequent
      {"", {}},
      {"-", {}},
      {"1 a 2 a 3 a 4 a 5 a 6 a 7 a 8 a 9 a 0 a 1 a 2 a 3 a 4 a 5 a 6 a 7 a 8 a 9 a 0 a 1 a 2 a 3 "
       "a 4 a 5 a 6 a",
       {tooMany}},
  };
  for (const auto& c : cases) EXPECT_EQ(findKeys(*codec, c.query), c.keys) << c.query;

  const std::string oneTable =
      brandNameWords().word(5, first.size() + 1).texts(9, first, counts).data(10);
  EXPECT_THAT(findKeys(*openPlugin("BrandName", 0x3000100, oneTable), "A"), ElementsAre(tooMany));
  const std::string noTable = brandNameWords().data(10);
  EXPECT_FALSE(*openPlugin("BrandName", 0x3000100, noTable));
}

TEST(PlaceKeys, FindPlacesByWordsAndNumbers) {
  std::set<std::string> many;
  for (int i = 1000; i < 2100; ++i) many.insert("A" + std::to_string(i));
  many.insert({"BAR", "BARN", "CŒUR"});
  std::string numbers;
  std::vector<uint32_t> thousand;
  for (uint32_t i = 0; i < 1200; ++i) {
    numbers += std::to_string(i) + ',';
    if (i < AttrKeys::mostKeys) thousand.push_back(i);
  }
  const std::string words = sized(region::listTrie(many));
  const std::string codes =
      u16(static_cast<uint32_t>(region::groupTable(8).size())) + region::groupTable(8);
  std::vector<uint32_t> firstWords(AttrKeys::mostKeys);
  std::iota(firstWords.begin(), firstWords.end(), 1);
  const struct {
    const char* encoding;
    uint32_t version;
    std::string common;
    std::string query;
    std::vector<uint32_t> keys;
  } cases[] = {
      {"MultiBrandName", 0x3030000, words, "bar, Barns", {1101, 1102, 1102}},
      {"MultiBrandName", 0x3030000, words, "cœur", {1103}},
      {"MultiBrandName", 0x3030000, words, "coeur", {1103}},
      {"MultiBrandName", 0x3030000, words, "A", {tooMany}},
      {"MultiBrandName", 0x3030000, words, "", {}},
      {"ZipCode", 0x3010000, words, "BAR", {1101, 1102}},
      {"ZipCode", 0x3010000, words, "A", firstWords},
      {"ZipCode", 0x3000000, "", "10001,,x", {10001, 0, 0}},
      {"ZipCode", 0x3000000, "", numbers, thousand},
      {"CategoryString", 0x3000001, "", "12,,7,", {12, 7, 0}},
      {"CategoryString", 0x3010001, "", "-100", {0xFFFFFF9C}},
      {"CategoryString", 0x3000001, "", "", {}},
      {"CategoryComp", 0x3000000, codes, "3,4", {3, 4}},
      {"CategoryID", 0x3000000, "", "3", {}},
      {"AirportCode", 0x3000000, "", "sfo", {'S'}},
      {"AirportCode", 0x3000000, "", "SFO", {'S'}},
  };
  for (const auto& c : cases) {
    const auto codec = openPlugin(c.encoding, c.version, c.common);
    ASSERT_TRUE(codec && *codec) << c.encoding;
    EXPECT_EQ(findKeys(*codec, c.query), c.keys) << c.encoding << ": " << c.query.substr(0, 20);
  }
}

}  // namespace
