/*
 * Feeds hand-packed records to the plugins that RegisterNamesAttrs lists and checks what they make
 * of them. Many tests first build the common data that the records of a plugin rely on, then give
 * plugin_table::run a table of rows: a plugin and version, the bits of one record, and the text,
 * getters or refusal to expect. A field is a function that writes bits in the order in which the
 * plugin takes them, so its lines follow the layout of the record. The last tests fill values from
 * text with FromPlomb or choose a form for house numbers directly.
 */
#include <gmock/gmock.h>

#include "mapdb/attributes/AttrAT4.h"
#include "mapdb/attributes/AttrAdminArea.h"
#include "mapdb/attributes/AttrAdminAreaInfo.h"
#include "mapdb/attributes/AttrFeatureCode.h"
#include "mapdb/attributes/AttrFeatureId.h"
#include "mapdb/attributes/AttrMultiName.h"
#include "mapdb/attributes/AttrPriority.h"
#include "mapdb/attributes/AttrSimpleValueString.h"
#include "mapdb/attributes/AttrSingleName.h"
#include "mapdb/attributes/AttrSpeed.h"
#include "mapdb/attributes/AttrStreetAddress.h"
#include "mapdb/attributes/AttrThemeCode.h"
#include "mapdb/plugins/Registry.h"
#include "mapdb/plugins/names/HouseNumberForm.h"
#include "mapdb/plugins/names/Packing.h"

namespace {

using namespace name_packing;
using namespace plugin_table;

const Dictionary& dictionary() {
  static const Dictionary made;
  return made;
}

// A check of the getters of one family.
template <typename Family, typename Check>
std::function<void(AttrValue&)> as(Check check) {
  // The cast to Family is part of the check: for a value of another family ASSERT_TRUE leaves this
  // lambda before the null pointer is followed.
  return [check](AttrValue& value) {
    auto* const family = dynamic_cast<Family*>(&value);
    ASSERT_TRUE(family);
    check(*family);
  };
}

// EXPECT_STREQ matches a null tag with null alone, so nullptr tells a name without language from
// one whose tag is an empty string. The pointers are kept, not the characters, so pass literals.
auto isNamed(const char* name, const char* tag) {
  return as<AttrSingleName>([=](const AttrSingleName& value) {
    EXPECT_STREQ(value.GetName(), name);
    EXPECT_STREQ(value.GetLangTag(), tag);
  });
}

// A value of a plugin without common data.
AttrValuePtr makeValue(const char* encoding, uint32_t version) {
  // Both lists are static because MakeAttrValue takes a bare pointer to the codec, which has to
  // outlive the value. The encoding and version must be registered ones, as the value is made from
  // the codec added last.
  static const std::vector<RegisterAttrImpl> plugins = RegisterNamesAttrs();
  static std::vector<std::unique_ptr<AttrImplBase>> codecs;
  for (const RegisterAttrImpl& plugin : plugins)
    if (plugin.name == std::string(encoding) && plugin.version == version)
      codecs.emplace_back(plugin.create());
  return MakeAttrValue(codecs.back().get(), nullptr);
}

TEST(NamePlugins, ReadSingleNames) {
  const Dictionary& d = dictionary();
  const std::string characters = d.characters.table(), tags = d.tags.table(),
                    words = d.words.table();
  // The count of words, 2, and the byte sizes of the tables come first; the offsets of the words,
  // the tables and the pool follow. The plain layout below has no table of characters, since its
  // characters stand as whole bytes.
  const std::string packed = u16(2) + u32(characters.size(), tags.size(), words.size()) +
                             d.offsets + characters + tags + words + d.pool;
  const std::string plain =
      u32(2, tags.size(), words.size(), d.pool.size()) + d.offsets + tags + words + d.pool;
  // Street names have no table of tags, so their records end with the name and the tag reads as
  // null. What follows the two tries differs by version, hence the three endings in more.
  const std::string street = u16(2) + u32(characters.size(), words.size()) + d.offsets +
                             characters + words + d.pool + sized(enumTrie({"MAIN"})) +
                             sized(multiTrie({{3, {"MAIN"}}}));
  const std::string more[] = {sized(enumTrie({"M"})) + sized(multiTrie({{3, {"M"}}})), "",
                              sized(region::listTrie({"MAIN"}))};

  const Field mainSt = [&](BitWriter& out) {
    d.word(out, 0);
    d.lastRun(out, "ST");
  };
  const Field mainStEng = [&](BitWriter& out) {
    mainSt(out);
    d.tag(out, "ENG");
  };
  // Word 1 closes the name by itself, so no run stands before the tag. Word 2 is one past the two
  // words of the dictionary and is refused.
  const auto oneWord = [&](uint16_t word) {
    return [&d, word](BitWriter& out) {
      d.word(out, word);
      d.tag(out, "FRE");
    };
  };
  const Field nothing = [&](BitWriter& out) {
    d.lastRun(out, "");
    d.tag(out, "ENG");
  };
  const Field letters = [&](BitWriter& out) {
    d.run(out, "1 ");
    d.run(out, "A ");
    d.word(out, 1);
    d.tag(out, "ENG");
  };
  // Plain characters, each behind a flag.
  const auto spelled = [&](const std::string& text) {
    return [&d, text](BitWriter& out) {
      for (size_t i = 0; i < text.size(); ++i) {
        // A byte that begins a character, below 0x80 or from 0xC0 up, has the flag; the bytes that
        // continue it do not. C3 A9 thus share one, and "caf\xC3\xA9 " takes 5 flags and 6 bytes,
        // 53 bits.
        if (static_cast<uint8_t>(text[i]) < 0x80 || static_cast<uint8_t>(text[i]) >= 0xC0)
          out.write(1, 1);
        out.write(static_cast<uint8_t>(text[i]), 8);
      }
      // Here a word does not close the name, unlike in the coded version: a flagged zero byte has
      // to end it before the tag.
      d.word(out, 1);
      out.write(1, 1);
      out.write(0, 8);
      d.tag(out, "ENG");
    };
  };

  // In the text form a colon parts name and tag, and a bar inside a name turns into a backslash
  // and 3, as a|b shows. An empty tag is read as none, but an empty name is refused.
  run(RegisterNamesAttrs(), {
                                {.encoding = "SingleName",
                                 .version = 0x3000000,
                                 .field = alignedBytes(zeroEnded({"MAIN ST", "ENG"})),
                                 .text = "MAIN ST:ENG",
                                 .check = isNamed("MAIN ST", "ENG"),
                                 .writes = true},
                                {.encoding = "SingleName",
                                 .version = 0x3030000,
                                 .field = alignedBytes(zeroEnded({"a|b", ""})),
                                 .text = "a\\3b",
                                 .check = isNamed("a|b", nullptr),
                                 .writes = true},
                                {.encoding = "SingleName",
                                 .version = 0x3030000,
                                 .field = alignedBytes(zeroEnded({"", "ENG"})),
                                 .fails = true},

                                {.encoding = "SingleName",
                                 .version = 0x3020000,
                                 .field = mainStEng,
                                 .check = isNamed("MAIN ST", "ENG"),
                                 .common = packed},
                                {.encoding = "SingleName",
                                 .version = 0x3020000,
                                 .field = letters,
                                 .text = "1 A STREET:ENG",
                                 .common = packed},
                                {.encoding = "SingleName",
                                 .version = 0x3020000,
                                 .field = oneWord(1),
                                 .text = "STREET:FRE",
                                 .common = packed},
                                {.encoding = "SingleName",
                                 .version = 0x3020000,
                                 .field = oneWord(2),
                                 .common = packed,
                                 .fails = true},
                                {.encoding = "SingleName",
                                 .version = 0x3020000,
                                 .field = nothing,
                                 .common = packed,
                                 .fails = true},

                                {.encoding = "SingleName",
                                 .version = 0x3010100,
                                 .field = spelled("caf\xC3\xA9 "),
                                 .check = isNamed("caf\xC3\xA9 STREET", "ENG"),
                                 .common = plain},

                                {.encoding = "SingleName",
                                 .version = 0x3050000,
                                 .field = mainSt,
                                 .check = isNamed("MAIN ST", nullptr),
                                 .common = street + more[0]},
                                {.encoding = "SingleName",
                                 .version = 0x3070100,
                                 .field = mainSt,
                                 .text = "MAIN ST",
                                 .common = street + more[1]},
                                {.encoding = "SingleName",
                                 .version = 0x3080000,
                                 .field = mainSt,
                                 .text = "MAIN ST",
                                 .common = street + more[2]},
                            });
}

// The code of an only letter takes no bits, so a name of it would never end.
TEST(NamePlugins, RefuseEndlessNames) {
  // With a code of length zero, reading a character moves no bit forward. The field holds the flag
  // for characters and nothing more, so a reader that waits for the data to run out would loop for
  // good; the plugin has to refuse the record.
  const std::string letter = Codes<char>({'A'}, '?').table();
  const std::string tag = Codes<LangTag>({"ENG"}, "?").table();
  const std::string word = Codes<uint16_t>({0}, 1).table();
  const std::string common =
      u16(0) + u32(letter.size(), tag.size(), word.size()) + letter + tag + word;
  run(RegisterNamesAttrs(), {{.encoding = "SingleName",
                              .version = 0x3020000,
                              .field = bits({{1, 1}}),
                              .common = common,
                              .fails = true}});

  // An only word takes the bit of its flag.
  const Dictionary& d = dictionary();
  const std::string letters = d.characters.table(), tags = d.tags.table();
  // One bit brings in the whole word of 1000 spaces, so 70 bits grow to 70 * 1000 = 70000
  // characters. A last run and a tag do end this record, yet it is refused.
  const Field words = [&d](BitWriter& out) {
    for (int i = 0; i < 70; ++i) out.write(0, 1);
    d.lastRun(out, "");
    d.tag(out, "ENG");
  };
  run(RegisterNamesAttrs(), {{.encoding = "SingleName",
                              .version = 0x3020000,
                              .field = words,
                              .common = u16(1) + u32(letters.size(), tags.size(), word.size(), 0) +
                                        letters + tags + word + zeroEnded({std::string(1000, ' ')}),
                              .fails = true}});
}

TEST(NamePlugins, ReadNamesInGroups) {
  const Dictionary& d = dictionary();
  const std::string tables =
      d.counts.table() + d.characters.table() + d.tags.table() + d.words.table();
  const std::string packed = u16(2) +
                             u32(d.counts.table().size(), d.characters.table().size(),
                                 d.tags.table().size(), d.words.table().size()) +
                             d.offsets + tables + d.pool;
  // Needs three counts, for GetON, GetAN and GetRN, and writes as many names, lettered on from A,
  // the first tagged ENG and the others FRE. With {2, 0, 1} the names A and B fall to the first
  // group and C to the third.
  const auto counts = [&](std::initializer_list<uint8_t> numbers) {
    return [&d, numbers = std::vector<uint8_t>(numbers)](BitWriter& out) {
      for (const uint8_t number : numbers) d.counts.write(out, number);
      for (uint8_t i = 0; i < numbers[0] + numbers[1] + numbers[2]; ++i) {
        d.lastRun(out, {static_cast<char>('A' + i)});
        d.tag(out, i == 0 ? "ENG" : "FRE");
      }
    };
  };
  const auto hasGroups = [](std::vector<std::string> expected) {
    return as<AttrMultiName>([expected](const AttrMultiName& value) {
      std::vector<std::string> groups(4);
      const SingleName* names = nullptr;
      size_t group = 0;
      for (const auto get : {&AttrMultiName::GetON, &AttrMultiName::GetAN, &AttrMultiName::GetRN,
                             &AttrMultiName::GetEX}) {
        const uint32_t count = (value.*get)(&names);
        // names still has the pointer of the group before unless the getter sets it, so an empty
        // group has to reset it to null.
        EXPECT_EQ(names == nullptr, count == 0);
        for (uint32_t i = 0; i < count; ++i) groups[group] += names[i].ToString() + ';';
        ++group;
      }
      EXPECT_EQ(groups, expected);
    });
  };
  // Four bytes lead: the number of names and where the first three groups end. 02 01 01 02 puts
  // name 0 in the first group, leaves the second empty from 1 to 1 and puts name 1 in the third.
  // Ends may not go down, so 01 01 00 01 is refused.
  const std::string plain =
      support::bytes("02 01 01 02") + zeroEnded({"MAIN ST", "ENG", "SR 1", ""});

  // In the text form the number before the comma is the length of what follows: MAIN ST:ENG has 11
  // characters and SR 1 has 4. A value without names is refused, and so is common data that stops
  // after its first number.
  run(RegisterNamesAttrs(),
      {
          {.encoding = "MultiName",
           .version = 0x3000000,
           .field = alignedBytes(plain),
           .text = "%ON\\211,MAIN ST:ENG\\3%&R\\24,SR 1",
           .check = hasGroups({"MAIN ST:ENG;", "", "SR 1;", ""}),
           .writes = true},
          {.encoding = "MultiName",
           .version = 0x3010000,
           .field = alignedBytes(plain),
           .check = hasGroups({"MAIN ST:ENG;", "", "SR 1;", ""})},
          {.encoding = "MultiName",
           .version = 0x3000000,
           .field = alignedBytes(support::bytes("01 01 00 01") + zeroEnded({"A", ""})),
           .fails = true},
          {.encoding = "MultiName",
           .version = 0x3020000,
           .field = counts({2, 0, 1}),
           .check = hasGroups({"A:ENG;B:FRE;", "", "C:FRE;", ""}),
           .common = packed},
          {.encoding = "MultiName",
           .version = 0x3020000,
           .field = counts({0, 0, 0}),
           .common = packed,
           .fails = true},
          {.encoding = "MultiName",
           .version = 0x3020000,
           .field = counts({1, 0, 0}),
           .common = u16(0),
           .fails = true},
      });
}

TEST(NamePlugins, ReadSimpleValues) {
  const auto hasTheme = [](int code, const char* country) {
    return as<AttrThemeCode>([=](const AttrThemeCode& value) {
      EXPECT_EQ(value.GetThemeCode(), code);
      EXPECT_STREQ(value.GetCountry(), country);
    });
  };
  const auto hasText = [](const char* text) {
    return as<AttrAT4>([=](const AttrAT4& value) { EXPECT_STREQ(value.GetValueString(), text); });
  };
  const std::string sixteen = "0123456789abcdef";
  // In the 32-bit ThemeCode the low byte is the code and the three above it spell the country from
  // low to high: 0x41535505 is 05, then 55 53 41, so code 5 and USA. Zeros there give a null
  // country. Version 0x3000000 of @4 packs seven bits to a byte, high ones first, with the top bit
  // set when more follow: 81 00 is 1 * 128 + 0 = 128.
  run(RegisterNamesAttrs(),
      {
          {.encoding = "SimpleValueString",
           .version = 0x3000000,
           .field = [&](BitWriter& out) { out.writeBytes(sixteen); },
           .text = sixteen,
           .check = as<AttrSimpleValueString>([](const AttrSimpleValueString& value) {
             EXPECT_EQ(value.GetValue(15), 'f');
             EXPECT_EQ(value.GetValue(16), '\0');
           }),
           .writes = true},
          {.encoding = "Speed",
           .version = 0x3000000,
           .field = bits({{33, 8}}),
           .text = "33",
           .check =
               as<AttrSpeed>([](const AttrSpeed& value) { EXPECT_EQ(value.GetCategory(), 2); }),
           .writes = true},
          {.encoding = "DisplayClass",
           .version = 0x3000000,
           .field = bits({{7, 8}}),
           .text = "7",
           .check = as<AttrPriority>(
               [](const AttrPriority& value) { EXPECT_EQ(value.GetDisplayClass(), 7); }),
           .writes = true},
          {.encoding = "FeatureCode",
           .version = 0x3000000,
           .field = bits({{7110, 16}}),
           .check = as<AttrFeatureCode>(
               [](const AttrFeatureCode& value) { EXPECT_EQ(value.GetFeatureCode(), 7110); })},
          {.encoding = "ThemeCode",
           .version = 0x3000000,
           .field = bits({{0x41535505, 32}}),
           .check = hasTheme(5, "USA")},
          {.encoding = "ThemeCode",
           .version = 0x3000000,
           .field = bits({{6, 32}}),
           .check = hasTheme(6, nullptr)},
          {.encoding = "ThemeCode",
           .version = 0x3010000,
           .field = bits({{7, 8}}),
           .check = hasTheme(7, nullptr)},
          {.encoding = "@4",
           .version = 0x3010000,
           .field = alignedBytes(zeroEnded({"12"})),
           .text = "12",
           .check = hasText("12"),
           .writes = true},
          {.encoding = "@4",
           .version = 0x3000000,
           .field = bits({{0x81, 8}, {0, 8}}),
           .check = hasText("128")},
      });
}

TEST(NamePlugins, ReadLinks) {
  constexpr uint16_t targets = 3;
  const std::string links = sized(region::linkTable(targets));
  const Codes<uint32_t> counts({0, 2, 511, 512}, UINT32_MAX);
  // The id one past the last has to be null. All links lead to set 3, whether the record names the
  // set or the link table supplies it.
  const auto hasLinks = [](std::vector<uint32_t> expected) {
    return as<AttrMultiFeatureIds>([expected](const AttrMultiFeatureIds& value) {
      ASSERT_EQ(value.GetFeatureIdCount(), expected.size());
      EXPECT_FALSE(value.GetFeatureId(value.GetFeatureIdCount()));
      for (uint32_t i = 0; i < expected.size(); ++i)
        EXPECT_EQ(*value.GetFeatureId(i), (FeatureId{targets, expected[i]}));
    });
  };
  // The table has a code for 512 and all 512 ids are written, so the refusal below is for the
  // count itself.
  const auto coded = [&](uint32_t count) {
    return [&counts, count](BitWriter& out) {
      counts.write(out, count);
      for (uint32_t i = 0; i < count; ++i) out.write(100 + i, 32);
    };
  };
  // Versions without common data store the set beside the index, 16 and 32 bits; those with a link
  // table store the index alone. No links at all is a good value, while a count of UINT32_MAX with
  // nothing behind it is refused.
  run(RegisterNamesAttrs(), {
                                {.encoding = "FeatureId",
                                 .version = 0x3000000,
                                 .field = bits({{3, 16}, {1045, 32}}),
                                 .text = "3,1045",
                                 .writes = true},
                                {.encoding = "FeatureId",
                                 .version = 0x3010000,
                                 .field = bits({{1045, 32}}),
                                 .text = "3,1045",
                                 .common = links},
                                {.encoding = "MultiFeatureIds",
                                 .version = 0x3000001,
                                 .field = alignedBytes(u32(2) + u16(3) + u32(7) + u16(3) + u32(8)),
                                 .text = "3,7!3,8",
                                 .check = hasLinks({7, 8}),
                                 .writes = true},
                                {.encoding = "MultiFeatureIds",
                                 .version = 0x3000001,
                                 .field = alignedBytes(u32(0)),
                                 .check = hasLinks({}),
                                 .writes = true},
                                {.encoding = "MultiFeatureIds",
                                 .version = 0x3000001,
                                 .field = alignedBytes(u32(UINT32_MAX)),
                                 .fails = true},
                                {.encoding = "MultiFeatureIds",
                                 .version = 0x3010100,
                                 .field = coded(2),
                                 .check = hasLinks({100, 101}),
                                 .common = sized(counts.table()) + links},
                                {.encoding = "MultiFeatureIds",
                                 .version = 0x3010100,
                                 .field = coded(512),
                                 .common = sized(counts.table()) + links,
                                 .fails = true},
                            });
}

TEST(NamePlugins, ReadAdminInfos) {
  const auto hasAdmins = [](std::vector<Admin> expected, const char* text) {
    return as<AttrAdminAreaInfo>([=](const AttrAdminAreaInfo& value) {
      ASSERT_EQ(value.GetAdminCount(), static_cast<int32_t>(expected.size()));
      for (int32_t i = 0; i < value.GetAdminCount(); ++i)
        EXPECT_EQ(value.GetAdmin(i), expected[static_cast<size_t>(i)]);
      EXPECT_EQ(value.GetAdmin(-1), Admin());
      EXPECT_STREQ(value.GetValueString(), text);
    });
  };
  // Semicolons part the areas, whose fields run country, city, state, sub-city, while Admin takes
  // the state before the city. The second area has two fields instead of four and is passed over,
  // so three parts give two admins. Their letters are raised, but the stored text stays as it is.
  const char* const stored = "us!san diego!ca!;a!b;FR!PARIS!IDF!LOUVRE";
  const std::vector<Admin> admins = {{"US", "CA", "SAN DIEGO", ""},
                                     {"FR", "IDF", "PARIS", "LOUVRE"}};

  const std::string countries = u32(2) + zeroEnded({"US", "CA"});
  const std::string states = sized(multiTrie({{1, {"CALIFORNIA"}}}));
  const Words cities = {"AUBURN", "BERKELEY"};
  const std::string withSubCities =
      countries + states + sized(lzTrie(cities)) + sized(lzTrie({"EAST", "WEST"}));
  const std::string withoutSubCities = countries + states + sized(enumTrie(cities));
  // In 0x3020000 the country starts at bit 30, the state at 24, the city at 14, with the sub-city
  // below: 1, 1, 2, 2 gives US, CALIFORNIA, BERKELEY, WEST. In 0x3030000 country and state start
  // at 27 and 19, and the city has the rest. Numbers without a name, such as state 62, read as
  // empty fields and do not fail.
  run(RegisterNamesAttrs(),
      {
          {.encoding = "AdminInfo",
           .version = 0x3000000,
           .field = alignedBytes(zeroEnded({stored})),
           .text = stored,
           .check = hasAdmins(admins, stored),
           .writes = true},
          {.encoding = "AdminInfo",
           .version = 0x3010000,
           .field = alignedBytes(zeroEnded({stored})),
           .check = hasAdmins(admins, stored)},
          {.encoding = "AdminInfo",
           .version = 0x3020000,
           .field = alignedBytes(u32(1u << 30 | 1u << 24 | 2u << 14 | 2u)),
           .check =
               hasAdmins({{"US", "CALIFORNIA", "BERKELEY", "WEST"}}, "US!BERKELEY!CALIFORNIA!WEST"),
           .common = withSubCities},
          {.encoding = "AdminInfo",
           .version = 0x3020000,
           .field = alignedBytes(u32(0u << 30 | 62u << 24 | 1022u << 14)),
           .text = "CA!!!",
           .common = withSubCities},
          {.encoding = "AdminInfo",
           .version = 0x3030000,
           .field = alignedBytes(u32(1u << 27 | 1u << 19 | 1u)),
           .check = hasAdmins({{"US", "CALIFORNIA", "AUBURN", ""}}, "US!AUBURN!CALIFORNIA!"),
           .common = withoutSubCities},
          {.encoding = "AdminInfo",
           .version = 0x3030000,
           .field = alignedBytes(u32(1u << 27 | 254u << 19 | 0x7FFFEu)),
           .text = "US!!!",
           .common = withoutSubCities},
      });
}

TEST(NamePlugins, ReadAdminAreas) {
  // A null tag asks for the areas of all languages, and the tag FRE for its one area. ENG is
  // expected before FRE, though both inputs store FRE first.
  const auto hasAreas = [](std::vector<AdminArea> expected) {
    return as<AttrAdminArea>([expected](const AttrAdminArea& value) {
      const AdminArea* areas = nullptr;
      const uint32_t count = value.GetAdminArea(nullptr, &areas);
      EXPECT_EQ(std::vector<AdminArea>(areas, areas + count), expected);
      const LangTag* tags = nullptr;
      ASSERT_EQ(value.GetLangTagList(&tags), 2u);
      EXPECT_STREQ(tags[1].GetTag(), "FRE");
      EXPECT_EQ(value.GetAdminArea(&tags[1], &areas), 1u);
    });
  };
  const std::string texts = zeroEnded({"CA>>QC>>MONTREAL>>>>FRE", "CA>>QC>>Montreal>>W>>ENG"});
  // Numbers stand behind the names of states and cities.
  const std::string names = u32(2) + zeroEnded({"US", "CA"}) + u32(2) + zeroEnded({"FRE", "ENG"}) +
                            sized(multiTrie({{0, {"QC\x01\x07"}}})) +
                            sized(enumTrie({"MONTREAL\x01\x0A", "Montreal\x01\x0A"}));
  // Country 0 is CA, although US is stored first; 7 is the number behind QC, and 2 is how the key
  // holds the city number 10.
  const uint32_t key = 7u << 18 | 2u;
  // The second number has the city in its low 16 bits, the state in the next 10 and the language
  // in the top 6. Names count from 1 and languages from 0, so record(1, 2, 1023, 0) is W,
  // Montreal, no state and ENG; 1023 is all ten bits set.
  const auto record = [](uint32_t subCity, uint32_t city, uint32_t state, uint32_t language) {
    return u32(subCity, city | state << 16 | language << 26);
  };
  const std::string two =
      u32(key) + support::bytes("02 ff 00 ff") + record(0, 1, 1, 1) + record(1, 2, 1023, 0);
  // The length in front counts the closing zero: 9 for the eight characters of CA>>QC>> and its
  // end. That length is right, but the fields stop after the state, and the record is refused. The
  // last row leaves out the sub-cities and still has to give the key.
  run(RegisterNamesAttrs(),
      {
          {.encoding = "AdminArea",
           .version = 0x3000001,
           .field = alignedBytes(u16(static_cast<uint32_t>(texts.size())) + texts),
           .check = hasAreas(
               {{"CA", "QC", "Montreal", "W", "ENG"}, {"CA", "QC", "MONTREAL", "", "FRE"}})},
          {.encoding = "AdminArea",
           .version = 0x3000001,
           .field = alignedBytes(u16(0)),
           .fails = true},
          {.encoding = "AdminArea",
           .version = 0x3000001,
           .field = alignedBytes(u16(9) + zeroEnded({"CA>>QC>>"})),
           .fails = true},
          {.encoding = "MultiLangAdmin",
           .version = 0x3000101,
           .field = alignedBytes(two),
           .check =
               hasAreas({{"CA", "", "Montreal", "W", "ENG"}, {"CA", "QC", "MONTREAL", "", "FRE"}}),
           .common = names + sized(enumTrie({"W"}))},
          {.encoding = "MultiLangAdmin",
           .version = 0x3000101,
           .field = alignedBytes(two),
           .check = as<AttrIndexedAdminArea>(
               [key](const AttrIndexedAdminArea& value) { EXPECT_EQ(value.GetAdminKey(), key); }),
           .common = names + u32(0)},
      });
}

TEST(NamePlugins, ReadStreetAddresses) {
  constexpr uint16_t streetSet = 3, adminSet = 4;
  const std::string tables[] = {region::groupTable(8), region::groupTable(16),
                                region::groupTable(4), region::linkTable(streetSet),
                                region::linkTable(adminSet)};
  std::string common;
  for (const std::string& table : tables) common += u32(table.size());
  common += u32(5);  // bits of a count of house numbers
  for (const std::string& table : tables) common += table;

  const auto hasNumbers = [](std::vector<std::string> expected) {
    return [expected](AttrValue& value) {
      std::vector<std::string> found;
      const auto collect = [&found](auto& address) {
        const StreetAddressEx* streets = nullptr;
        for (const uint32_t count :
             {address.GetAddressOfON(&streets), address.GetAddressOfAN(&streets),
              address.GetAddressOfRN(&streets)})
          found.push_back(std::to_string(count));
        // The three calls above share streets, which now has the result of GetAddressOfRN, so the
        // first group is asked for again. When it is null, no numbers are collected.
        address.GetAddressOfON(&streets);
        const HouseNumberInfo* numbers = nullptr;
        const size_t count = streets ? streets->GetHouseNumberList(&numbers) : 0;
        for (size_t i = 0; i < count; ++i)
          for (const HouseNumberRange* range :
               {&numbers[i].GetHouseNumberLeft(), &numbers[i].GetHouseNumberRight()})
            found.push_back(range->GetFromNumber() + "-" + range->GetToNumber());
      };
      if (auto* const address = dynamic_cast<AttrStreetAddress*>(&value))
        collect(*address);
      else
        collect(dynamic_cast<AttrMultiLanguageStreetAddress&>(value));
      EXPECT_EQ(found, expected);
    };
  };
  // The two bits after the flag tell that two links follow for a street, and 1, 0, 1 are the
  // counts of the three groups. The first street has three entries of house numbers; the second,
  // with links 22 and 23, has none.
  const Field street = [](BitWriter& out) {
    out.write(1, 1);  // streets
    out.write(3, 2);  // one on each side
    for (const uint32_t count : {1, 0, 1}) out.write(count, 8);
    out.write(20, 32);
    out.write(21, 32);
    out.write(3, 5);
    // Form 3 has both sides. The left is a start and a length, 1 and 98, which gives 1 to 99; the
    // right is told by its distance from the left, 1 at either end: 1 + 1 = 2 and 99 + 1 = 100.
    out.write(3, 2);  // 1 to 99 and 2 to 100
    out.write(1, 8);
    out.write(98, 16);
    out.write(1, 4);
    out.write(1, 4);
    out.write(2, 2);  // 8 to 10 on the right
    out.write(8, 8);
    out.write(2, 16);
    // Form 0 stores texts for both sides, so an empty range has to be written for the right.
    out.write(0, 2);
    AddHouseNumberRawString(out, HouseNumberRange("12A", "12F"));
    AddHouseNumberRawString(out, HouseNumberRange());
    out.write(22, 32);
    out.write(23, 32);
    out.write(0, 5);
  };
  // The streets flag has two zero bits behind it here, so one link follows for the street, not
  // two. Its one entry, in the form of texts, holds four strings: from and to of either side.
  const auto texts = [](const std::string& first, const std::string& last) {
    return [=](BitWriter& out) {
      out.write(1, 3);
      for (const uint32_t count : {1, 0, 0}) out.write(count, 8);
      out.write(20, 32);
      out.write(1, 5);
      out.write(0, 2);
      out.writeBytes(zeroEnded({first, last, "", ""}));
    };
  };
  // The flag 0 tells admin areas instead of streets. Scheme 0 has one id for both sides, 1 and 2
  // have one for the first or the second side, and 3 has two. A width of 0 bits writes nothing,
  // which leaves the second id out.
  const auto admins = [](uint32_t scheme) {
    return bits({{0, 1}, {scheme, 2}, {5, 32}, {6, scheme == 3 ? 32 : 0}});
  };
  const std::vector<std::string> numbers = {"1", "0",    "1",       "1-99", "2-100",
                                            "-", "8-10", "12A-12F", "-"};
  // A house number as text may have 15 characters but not 16, and a start without an end is
  // refused. In the last row the counts 200, 55 and 1 fit their 8 bits, but their sum, 256, is
  // refused.
  run(RegisterNamesAttrs(), {
                                {.encoding = "StreetAddress",
                                 .version = 0x3020002,
                                 .field = street,
                                 .check = hasNumbers(numbers),
                                 .common = common},
                                {.encoding = "StreetAddress",
                                 .version = 0x3010001,
                                 .field = street,
                                 .text = "2,10|1|3,20,21;1;1,99,2,100;,,8,10;12A,12F,,^3,22,23;3",
                                 .check = hasNumbers(numbers),
                                 .common = common},
                                {.encoding = "StreetAddress",
                                 .version = 0x3010001,
                                 .field = admins(0),
                                 .text = "2,10|0|4,5,5",
                                 .check = hasNumbers({"0", "0", "0"}),
                                 .common = common},
                                {.encoding = "StreetAddress",
                                 .version = 0x3010001,
                                 .field = admins(1),
                                 .text = "2,10|0|4,5,",
                                 .common = common},
                                {.encoding = "StreetAddress",
                                 .version = 0x3010001,
                                 .field = admins(2),
                                 .text = "2,10|0|4,,5",
                                 .common = common},
                                {.encoding = "StreetAddress",
                                 .version = 0x3010001,
                                 .field = admins(3),
                                 .text = "2,10|0|4,5,6",
                                 .common = common},
                                {.encoding = "StreetAddress",
                                 .version = 0x3010001,
                                 .field = texts("123456789012345", "1"),
                                 .common = common},
                                {.encoding = "StreetAddress",
                                 .version = 0x3010001,
                                 .field = texts("1234567890123456", "1"),
                                 .common = common,
                                 .fails = true},
                                {.encoding = "StreetAddress",
                                 .version = 0x3010001,
                                 .field = texts("1", ""),
                                 .common = common,
                                 .fails = true},
                                {.encoding = "StreetAddress",
                                 .version = 0x3010001,
                                 .field = bits({{1, 3}, {200, 8}, {55, 8}, {1, 8}}),
                                 .common = common,
                                 .fails = true},
                            });
}

TEST(NamePlugins, ReadTheTextsOfMapTools) {
  // Results are in the text form of the value, so = and | come back as a backslash with 2 or 3.
  // SingleName raises letters in 0x3000000 and keeps them in 0x3030000. A text of 18 characters is
  // cut to 16, and a speed of 300 keeps its low byte, 300 - 256 = 44. AdminInfo 0x3000000 takes a
  // text without tags as an empty value, not as an error.
  const struct {
    const char* encoding;
    uint32_t version;
    const char* text;
    const char* result;  // null: refused
  } cases[] = {
      {"SingleName", 0x3000000, "a:b:ENG", "A:B:ENG"},
      {"SingleName", 0x3030000, "a:b:ENG", "a:b:ENG"},
      {"SingleName", 0x3000000, "", nullptr},
      {"MultiName", 0x3000000, "%ON=11,Main St:ENG|%AN=3,Elm",
       "%ON\\211,MAIN ST:ENG\\3%AN\\23,ELM"},
      {"SimpleValueString", 0x3000000, "0123456789abcdefgh", "0123456789abcdef"},
      {"Speed", 0x3000000, "300", "44"},
      {"DisplayClass", 0x3000000, "7", "7"},
      {"@4", 0x3010000, "12", "12"},
      {"FeatureId", 0x3000000, "3,1045", "3,1045"},
      {"FeatureId", 0x3000000, "3", nullptr},
      {"MultiFeatureIds", 0x3000001, "3,7!3,8", "3,7!3,8"},
      {"AdminInfo", 0x3000000, "%IC=2,us%L2+=2,ca%L2-=2,nv", "US!!CA!;US!!NV!"},
      {"AdminInfo", 0x3000000, "no tags", ""},
      {"AdminInfo", 0x3010000, "%IC=2,us", nullptr},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.encoding) + " " + c.text);
    const AttrValuePtr value = makeValue(c.encoding, c.version);
    ASSERT_EQ(value->FromPlomb(c.text, std::strlen(c.text)), c.result != nullptr);
    if (c.result) {
      EXPECT_EQ(textOf(*value), c.result);
    }
  }
}

// Faster speeds have lower categories, and the pairs stand at the bounds: 34 is still 1 and 33 is
// already 2, while 2 is 15 and 1 is 16. One value is filled again for each speed, so no category
// may stay from before.
TEST(NamePlugins, FindTheCategoryOfASpeed) {
  const AttrValuePtr value = makeValue("Speed", 0x3000000);
  for (const auto& [speed, category] :
       {std::pair("255", 1), {"34", 1}, {"33", 2}, {"21", 5}, {"2", 15}, {"1", 16}, {"0", 16}}) {
    value->FromPlomb(speed, std::strlen(speed));
    EXPECT_EQ(dynamic_cast<AttrSpeed&>(*value).GetCategory(), category) << speed;
  }
}

TEST(NamePlugins, ChooseTheFormOfHouseNumbers) {
  // Numbers serve when they give back the same text. 12A is no number, and 01 would come back as
  // 1, so both need texts. One such side takes the other along: text with numbers is Texts,
  // although 1 to 99 alone would not be.
  const HouseNumberRange none, numbers(1, 99), text("12A", "14"), leadingZero("01", "9");
  const auto formOf = [](const HouseNumberRange& left, const HouseNumberRange& right) {
    HouseNumberInfo info;
    info.SetHouseNumberLeft(left);
    info.SetHouseNumberRight(right);
    return GetHouseNumberFormat(info);
  };
  EXPECT_EQ(formOf(numbers, none), HouseNumberForm::Left);
  EXPECT_EQ(formOf(none, numbers), HouseNumberForm::Right);
  EXPECT_EQ(formOf(numbers, numbers), HouseNumberForm::Both);
  EXPECT_EQ(formOf(none, none), HouseNumberForm::Texts);
  EXPECT_EQ(formOf(text, numbers), HouseNumberForm::Texts);
  EXPECT_EQ(formOf(leadingZero, none), HouseNumberForm::Texts);
}

}  // namespace
