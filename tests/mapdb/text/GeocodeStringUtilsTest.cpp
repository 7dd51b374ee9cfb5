#include <gmock/gmock.h>

#include "mapdb/text/AbbreviationList.h"
#include "mapdb/text/CommonStringUtil.h"
#include "mapdb/text/GeocodeStringUtils.h"

namespace {

using namespace Qz::MapDb;
using testing::ElementsAre;
using Pieces = std::vector<std::string>;

TEST(GeocodeStringUtils, BringsStreetNamesToOneForm) {
  const struct {
    const char* name;
    const char* normalised;
    bool isChanged;
  } cases[] = {
      {"N MAIN ST", "MAIN STREET", true},
      {"n main st", "MAIN STREET", true},
      {"MAIN", "MAIN", false},
      {"main", "MAIN", true},
      {"MAIN CT", "MAIN COURTS", true},  // of the later group
      {"OAK PKWY NORTHEAST", "OAK PARKWAYS", true},
      {"EAST N MAIN", "N MAIN", true},  // only the outer directions go
      {"N", "N", false},
      {"n s", "n s", false},
      {"MAIN ", "MAIN ", false},
      {"", "", false},
      {"caf\xC3\xA9 st", "CAF\xC3\x89 STREET", true},
  };
  for (const auto& c : cases) {
    std::string normalised = "before";
    EXPECT_EQ(GeocodeStringUtils::NormalizeStreetName(c.name, normalised), c.isChanged) << c.name;
    EXPECT_EQ(normalised, c.normalised) << c.name;
  }
  std::string unfinished;
  for (const auto& [name, wanted] :
       {std::pair{"n oak dr co", "OAK DRIVE CO"}, {"oak n", "OAK N"}, {"oak", "OAK"}}) {
    GeocodeStringUtils::NormalizeStreetName(name, unfinished, true);
    EXPECT_EQ(unfinished, wanted);
  }
}

TEST(GeocodeStringUtils, KnowsStreetTypesInCapitals) {
  std::string head = "before";
  EXPECT_FALSE(GeocodeStringUtils::GetOrigOfAbbrString("st", head));
  EXPECT_FALSE(GeocodeStringUtils::GetOrigOfAbbrString("", head));
  EXPECT_EQ(head, "before");
  for (const auto& [word, full] :
       {std::pair("ST", "STREET"), {"STREET", "STREET"}, {"CR", "COUNTY ROAD"}, {"WL", "WELL"}}) {
    EXPECT_TRUE(GeocodeStringUtils::GetOrigOfAbbrString(word, head));
    EXPECT_EQ(head, full);
  }
}

TEST(GeocodeStringUtils, SplitsAtSeparators) {
  const std::pair<const char*, Pieces> cases[] = {
      {"a!!b", {"a", "", "b"}}, {"a!", {"a", ""}}, {"!a", {"", "a"}}, {"", {""}}};
  for (const auto& [text, pieces] : cases) {
    Pieces found{"kept"};
    GeocodeStringUtils::Split(text, "!", found);
    found.erase(found.begin());
    EXPECT_EQ(found, pieces) << text;
  }
}

TEST(GeocodeStringUtils, CleansText) {
  std::string text = "A--B,\tC ";
  GeocodeStringUtils::EraseDelim(text, true);
  EXPECT_EQ(text, "A--B C ");
  GeocodeStringUtils::EraseDelim(text, false);
  EXPECT_EQ(text, "A B C ");
  EXPECT_EQ(GeocodeStringUtils::Trim(text), "A B C");
  EXPECT_EQ(text, "A B C");
  EXPECT_EQ(GeocodeStringUtils::RemoveWord(text, {"A", "B"}), "B C");
  EXPECT_EQ(GeocodeStringUtils::RemoveWord(text, {"B"}), text);
  EXPECT_EQ(GeocodeStringUtils::RemoveWord("A", {"A"}), "A");
}

TEST(GeocodeStringUtils, ReadsNumbersAndCharacters) {
  const std::string text = "12A-7b";
  size_t position = 0;
  int32_t number = 0;
  EXPECT_TRUE(GeocodeStringUtils::GetNumberFromString(text.data(), text.size(), position, number));
  EXPECT_THAT(std::pair(position, number), testing::Pair(2, 12));
  EXPECT_TRUE(GeocodeStringUtils::GetNumberFromString(text.data(), 5, position, number));
  EXPECT_THAT(std::pair(position, number), testing::Pair(5, 7));
  EXPECT_FALSE(GeocodeStringUtils::GetNumberFromString(text.data(), text.size(), position, number));

  const std::string utf8 = "a\xC3\xA9\xE4\xB8\x80\xF0\x9F\x98\x80";
  for (const auto& [index, size] : {std::pair(0, 1), {1, 2}, {2, 2}, {3, 3}, {6, 4}, {10, 0}})
    EXPECT_EQ(GeocodeStringUtils::NextCharSize(utf8, static_cast<size_t>(index)),
              static_cast<size_t>(size));
}

TEST(CommonStringUtil, SplitsIntoCharacters) {
  Pieces characters{"old"}, wide, narrow;
  CommonStringUtil::SplitUtf8Str2Words("", characters);
  EXPECT_THAT(characters, ElementsAre("old"));
  const std::string text = "a \xC3\xA9\xE4\xB8\x80\xE4\xB8";  // the last one is cut off
  CommonStringUtil::SplitUtf8Str2Words(text, characters);
  EXPECT_THAT(characters, ElementsAre("a", "\xC3\xA9", "\xE4\xB8\x80", "\xE4\xB8"));
  CommonStringUtil::SplitUtf8Str2Words(text, wide, narrow);
  EXPECT_THAT(wide, ElementsAre("\xE4\xB8\x80"));
  EXPECT_THAT(narrow, ElementsAre("a"));
}

TEST(CommonStringUtil, SplitsIntoWordsAndFormats) {
  Pieces words{"old"};
  CommonStringUtil::SplitBySpace("  a\tb\n", words);
  EXPECT_THAT(words, ElementsAre("a", "b"));
  CommonStringUtil::SplitBySeperator(";a; b;;", words, ';');
  EXPECT_THAT(words, ElementsAre("a", " b"));
  std::string text = "Caf\xC3\x89 (No. 7)";
  CommonStringUtil::FormatString(text);
  EXPECT_EQ(text, "caf\xC3\x89no7");
}

}  // namespace
