#include <gtest/gtest.h>

#include <algorithm>

#include "mapdb/common/Utf8Case.h"
#include "mapdb/records/Admin.h"
#include "mapdb/records/HouseNumber.h"

namespace Qz::MapDb {
namespace {

TEST(Utf8Case, ChangesLettersUpToThoseWithAccents) {
  std::string text = "straße é ÷ÿ 例a";
  EXPECT_STREQ(ToUpperUTF8(text.data()), "STRAßE É ÷ÿ 例A");
  text = "ÀÉ×ß Z";
  EXPECT_STREQ(ToLowerUTF8(text.data()), "àé×ß z");
  EXPECT_EQ(ToUpperUTF8(nullptr), nullptr);
  EXPECT_EQ(FoldText("łódź žižkova cœur ß ÿ ș Ωμέγας Ґґ Київ ёж ı× 例a"),
            "LODZ ZIZKOVA COEUR SS Y S ΩΜΕΓΑΣ ҐҐ КИЇВ ЕЖ I× 例A");
  EXPECT_EQ(LettersOf("l'Église 1, l’eg-lise"), "LEGLISE1LEGLISE");
  for (const char* cut : {"a\xC3", "a\xE4\xBE", "a\xF0"}) {
    EXPECT_EQ(StringToUpper(cut), 'A' + std::string(cut + 1));
    EXPECT_EQ(FoldText(cut), 'A' + std::string(cut + 1));
  }
  EXPECT_EQ(StringToUpper("\xC3 a"), "\xC3 A");  // a blank is no letter's second byte
  EXPECT_EQ(StringToUpper(std::string("a\0b", 3)), "A");
}

TEST(Admin, WritesTheCityBeforeTheState) {
  const Admin admin("A", "B", "C", "");
  EXPECT_EQ(admin.ToString(), "A!C!B!");
  EXPECT_TRUE(admin.IsValid());
  EXPECT_FALSE(Admin("A", "", "C", "D").IsValid());
  EXPECT_LT(admin, Admin("A", "B", "C", "D"));
  EXPECT_LT(Admin("A", "z", "", ""), Admin("A", "é", "", ""));
}

TEST(AdminArea, ReadsFiveFields) {
  AdminArea area;
  EXPECT_TRUE(area.FromString("a>>b>>c>>d>>e"));
  EXPECT_EQ(area, AdminArea("a", "b", "c", "d", "e"));
  EXPECT_EQ(area.ToString(), "a>>b>>c>>d>>e");
  for (const char* text : {"a>>b>>c>>d", "a>>b>>c>>d>>e>>", ""}) {
    EXPECT_FALSE(area.FromString(text)) << text;
    EXPECT_EQ(area.GetCity(), "c");
  }
  EXPECT_TRUE(area.FromString(">>>>>>>>"));
  EXPECT_EQ(area, AdminArea());
  EXPECT_LT(AdminArea("z", "", "", "", "ENG"), AdminArea("a", "", "", "", "FRE"));
}

TEST(RoadAdmin, GroupsItsAreasByLanguage) {
  RoadAdmin road;
  for (const auto& [state, tag] : {std::pair{"1", "SPA"}, {"2", "ENG"}, {"3", "spa"}})
    road.AddAdminArea({"US", state, "", "", tag});
  const LangTag* tags = nullptr;
  ASSERT_EQ(road.GetLangTagList(&tags), 2u);
  EXPECT_STREQ(tags[0].GetTag(), "ENG");
  EXPECT_STREQ(tags[1].GetTag(), "SPA");
  const AdminArea* areas = nullptr;
  const LangTag spanish("spa"), french("FRE");
  ASSERT_EQ(road.GetAdminArea(&spanish, &areas), 2u);
  EXPECT_EQ(areas[0].GetState(), "1");
  EXPECT_EQ(areas[1].GetState(), "3");
  EXPECT_EQ(road.GetAdminArea(&french, &areas), 0u);
  EXPECT_EQ(areas, nullptr);
  EXPECT_EQ(road.GetAdminArea(nullptr, &areas), 3u);

  RoadAdmin read;
  EXPECT_TRUE(read.FromString(road.ToString()));
  EXPECT_EQ(read, road);
  EXPECT_TRUE(read.FromString("a>>b>>c>>d>>ENG"));  // one more
  EXPECT_LT(road, read);
  read.Clear();
  EXPECT_FALSE(read.FromString(""));
  EXPECT_FALSE(read.IsValid());
  EXPECT_FALSE(read.FromString("a>>b>>c>>d>>ENG^^"));
  EXPECT_EQ(read.GetAdminArea(nullptr, &areas), 1u);
}

TEST(LangTag, HoldsFourCharactersWithoutCase) {
  EXPECT_STREQ(LangTag("ENGLISH").GetTag(), "ENGL");
  EXPECT_TRUE(LangTag(nullptr).IsEmpty());
  EXPECT_FALSE(LangTag().IsEmpty());
  EXPECT_EQ(LangTag("eng"), LangTag("ENG"));
  EXPECT_LT(LangTag("zzzz"), LangTag());
}

TEST(HouseNumber, CutsLongNumbers) {
  const HouseNumberRange numbers(12, 0), texts("1234567890123456789", "5"), open("", "5");
  EXPECT_EQ(numbers.GetFromNumber(), "12");
  EXPECT_EQ(numbers.GetToNumber(), "0");
  EXPECT_EQ(texts.GetFromNumber(), "123456789012345");
  EXPECT_TRUE(texts.IsValid());
  EXPECT_FALSE(open.IsValid());
}

TEST(WordsFreq, SortsFrequentWordsFirst) {
  std::vector<WordsFreq> words{{5, "b"}, {5, "a"}, {9, "z"}};
  std::sort(words.begin(), words.end(), std::greater<>());
  EXPECT_EQ(words, (std::vector<WordsFreq>{{9, "z"}, {5, "a"}, {5, "b"}}));
}

}  // namespace
}  // namespace Qz::MapDb
