#include "mapdb/attributes/AttrAirport.h"
#include "mapdb/attributes/AttrBrandName.h"
#include "mapdb/attributes/AttrCategories.h"
#include "mapdb/attributes/AttrPhoneNumber.h"
#include "mapdb/attributes/AttrPoiAddress.h"
#include "mapdb/attributes/AttrPointAddress.h"
#include "mapdb/attributes/AttrZipCode.h"
#include "mapdb/codecs/GroupCoder.h"
#include "mapdb/codecs/LzTrieBytes.h"
#include "mapdb/codecs/VString.h"
#include "mapdb/plugins/names/Packing.h"
#include "mapdb/plugins/places/Blocks.h"
#include "mapdb/plugins/places/PFAttrHelper.h"

namespace {

using namespace name_packing;
using namespace place_packing;
using namespace plugin_table;
using testing::ElementsAre;

// Joins parts of a field.
Field row(std::vector<Field> parts) {
  return [parts = std::move(parts)](BitWriter& out) {
    for (const Field& part : parts) part(out);
  };
}
Field sizedText(const std::string& text) {
  return [text](BitWriter& out) {
    out.write(static_cast<uint32_t>(text.size()), 8);
    out.writeBytes(text);
  };
}
Field var(uint32_t number) {
  return [number](BitWriter& out) { VarUInt32(number).ToBits(out); };
}
Field varText(const std::string& text) {
  return [text](BitWriter& out) { VString(text).ToBits(out); };
}

template <typename Names>
std::vector<std::string> namesOf(const Names& value,
                                 uint32_t (Names::*get)(const SingleName**) const) {
  const SingleName* names = nullptr;
  std::vector<std::string> texts;
  const uint32_t count = (value.*get)(&names);
  EXPECT_EQ(names == nullptr, count == 0);
  for (uint32_t i = 0; i < count; ++i) texts.push_back(names[i].ToString());
  return texts;
}

// --- Addresses

constexpr uint32_t noAdmin = 0x0FFFFFFF;

auto address(const std::string& street, const std::string& number, const Admin& admin) {
  return [=](AttrValue& value) {
    const auto& poi = dynamic_cast<AttrPoiAddress&>(value);
    const auto text = [](const char* found) { return std::string(found ? found : "(null)"); };
    EXPECT_EQ(text(poi.GetName()), street);
    EXPECT_EQ(text(poi.GetHouseNumber()), number);
    EXPECT_EQ(*poi.GetAdminArea(), admin);
  };
}

TEST(PlacePlugins, ReadSingleAddresses) {
  const std::string numbers = region::groupTable(8), streets = region::linkTable(3);
  const std::string std = u16(5) + u32(numbers.size(), streets.size()) + numbers + streets;
  const std::string v1 = u16(5) + u32(streets.size()) + streets;
  const Admin sanDiego("US", "CA", "SAN DIEGO", ""), west("US", "CA", "SAN DIEGO", "WEST");
  const Field none = row({var(noAdmin), sizedText("us!san diego!ca")});
  run(RegisterPlacesAttrs(),
      {{"PoiAddress",
        0x3000000,
        row({bits({{0, 2}, {0, 2}}), none}),
        {},
        address("", "", sanDiego),
        std},
       {"PoiAddress",
        0x3000000,
        row({bits({{1, 2}, {12, 8}, {2, 2}}), sizedText("Main St"), var(noAdmin),
             sizedText("US!San Diego!CA!West")}),
        {},
        address("Main St", "12", west),
        std},
       {"PoiAddress",
        0x3000000,
        row({bits({{2, 2}}), sizedText("4B"), bits({{3, 2}}), none}),
        {},
        address("", "4B", sanDiego),
        std},
       {.encoding = "PoiAddress",
        .version = 0x3000000,
        .field = row({bits({{0, 2}, {0, 2}}), var(noAdmin), sizedText("US!CA")}),
        .common = std,
        .fails = true},
       {.encoding = "PoiAddress",
        .version = 0x3000000,  // a street without a reader
        .field = bits({{0, 2}, {1, 2}, {7, 32}}),
        .common = std,
        .fails = true},
       {"PoiAddress",
        0x3010000,
        row({bits({{0, 2}}), none, bits({{0, 1}})}),
        {},
        address("(null)", "(null)", sanDiego),
        v1},
       {"PoiAddress",
        0x3010000,
        row({bits({{2, 2}}), sizedText("Main St"), none, bits({{1, 1}}), sizedText("4B")}),
        {},
        address("Main St", "4B", sanDiego),
        v1}});

  BitWriter written;
  PFAttrHelper::WriteSizedStringToBuffer(written, std::string(300, 'x'));
  EXPECT_EQ(written.bytes(), '\xFF' + std::string(255, 'x'));
}

uint32_t counter(uint32_t official, uint32_t alternate, uint32_t routes, uint32_t exits,
                 uint32_t addresses) {
  return official | alternate << 6 | routes << 12 | exits << 18 | addresses << 24;
}

TEST(PlacePlugins, ReadAddressesInGroups) {
  const uint32_t empty = 0, all = counter(2, 1, 0, 1, 3), one = counter(0, 0, 0, 0, 1);
  const Codes<uint32_t> counters({empty, all, one}, 0xFFFFFFFF);
  const std::string common = sized(counters.table());
  const std::string oneCounter = sized(Codes<uint32_t>({one}, 0xFFFFFFFF).table());
  const auto count = [&](uint32_t value) {
    return [&counters, value](BitWriter& out) { counters.write(out, value); };
  };
  const auto street = [](const char* name) { return row({bits({{2, 2}}), varText(name)}); };
  const Field noNumber = bits({{0, 2}});

  const auto checkAll = [](AttrValue& value) {
    const auto& poi = dynamic_cast<AttrMultiPoiAddress&>(value);
    EXPECT_THAT(namesOf(poi, &AttrMultiPoiAddress::GetON), ElementsAre("MAIN", "HIGH"));
    EXPECT_THAT(namesOf(poi, &AttrMultiPoiAddress::GetAN), ElementsAre("OLD"));
    EXPECT_THAT(namesOf(poi, &AttrMultiPoiAddress::GetRN), ElementsAre());
    EXPECT_THAT(namesOf(poi, &AttrMultiPoiAddress::GetEX), ElementsAre("12"));
    const ActualAddress* found = nullptr;
    ASSERT_EQ(poi.GetAddress(&found), 3u);
    EXPECT_EQ(found[0], (ActualAddress{"0", "MAIN", ""}));
    EXPECT_EQ(found[1], (ActualAddress{"4B", "HIGH", ""}));
    EXPECT_EQ(found[2], (ActualAddress{"", "", ""}));
    const AdminArea* areas = nullptr;
    ASSERT_EQ(poi.GetAdminArea()->GetAdminArea(nullptr, &areas), 1u);
    EXPECT_EQ(areas->GetCity(), "SPRINGTOWN");
  };
  const auto checkEmpty = [](AttrValue& value) {
    const auto& poi = dynamic_cast<AttrMultiPoiAddress&>(value);
    const ActualAddress* found = nullptr;
    EXPECT_EQ(poi.GetAddress(&found), 0u);
    EXPECT_FALSE(found);
    EXPECT_FALSE(poi.GetAdminArea()->IsValid());
  };
  const auto checkOne = [](AttrValue& value) {
    const ActualAddress* found = nullptr;
    ASSERT_EQ(dynamic_cast<AttrMultiPoiAddress&>(value).GetAddress(&found), 1u);
    EXPECT_EQ(found[0].street, "MAIN");
  };
  const auto fails = [&](std::vector<Field> parts) {
    return Row{.encoding = "PoiMultiAddress",
               .version = 0x3010003,
               .field = row(std::move(parts)),
               .common = common,
               .fails = true};
  };
  run(RegisterPlacesAttrs(),
      {{"PoiMultiAddress",
        0x3010003,
        row({count(all), bits({{1, 2}}), varText("USA>>CA>>SPRINGTOWN>>>>ENG"), street("MAIN"),
             street("HIGH"), street("OLD"), street("12"), street("MAIN"), bits({{1, 2}}), var(0),
             street("HIGH"), bits({{2, 2}}), varText("4B"), street(""), noNumber}),
        {},
        checkAll,
        common},
       {"PoiMultiAddress", 0x3010003, row({count(empty), bits({{2, 2}})}), {}, checkEmpty, common},
       {"PoiMultiAddress", 0x3010003, bits({{3, 2}}), {}, checkEmpty, u32(0)},
       {"PoiMultiAddress",
        0x3010003,
        row({bits({{3, 2}}), street("MAIN"), noNumber}),
        {},
        checkOne,
        oneCounter},
       fails({count(one), bits({{2, 2}}), street("MAIN"), noNumber}),  // no road to ask
       fails({count(one), bits({{3, 2}, {3, 2}}), var(1), var(2), noNumber}),
       fails({count(one), bits({{3, 2}}), street("MAIN"), bits({{3, 2}})}),
       // A code that cannot be decoded takes no bits.
       {"PoiMultiAddress", 0x3010003, bits({{3, 2}}), {}, checkEmpty, sized("no table")},
       {"ActualAddress",
        0x3000000,
        alignedBytes('\x01' + zeroEnded({"MAIN", "m", "4B"})),
        {},
        [](AttrValue& value) {
          const ActualAddress* found = nullptr;
          ASSERT_EQ(dynamic_cast<AttrActualAddress&>(value).GetAddress(&found), 1u);
          EXPECT_EQ(found[0], (ActualAddress{"4B", "MAIN", "m"}));
        }},
       {"ActualAddress", 0x3000000, aligned("00")}});
}

// --- Names

auto brandNames(std::vector<std::string> official, std::vector<std::string> alternate = {},
                std::vector<std::string> others = {}) {
  return [=](AttrValue& value) {
    const auto& names = dynamic_cast<AttrBrandName&>(value);
    EXPECT_EQ(namesOf(names, &AttrBrandName::GetON), official);
    EXPECT_EQ(namesOf(names, &AttrBrandName::GetAN), alternate);
    EXPECT_EQ(namesOf(names, &AttrBrandName::GetTN), others);
  };
}

TEST(PlacePlugins, ReadBrandNames) {
  const std::string words = brandNameWords().word(5, 2).texts(9, {"A"}, {0, 1}).data(10);
  const auto names = [](AttrValue& value) -> AttrBrandName& {
    return dynamic_cast<AttrBrandName&>(value);
  };
  Block index(7);
  for (size_t i = 0; i < 3; ++i) index.word(i, 2).texts(3 + i, {"A"}, {1, 1});
  const std::string v3 = sized(region::listTrie({"CAFE"}));
  run(RegisterPlacesAttrs(),
      {{"BrandName", 0x3000100, aligned("00"), {}, brandNames({""}), words},
       {"BrandName",
        0x3000100,
        alignedBytes(std::string("\x01\0\x0B"
                                 "DU PARC:FRE",
                                 14)),
        {},
        brandNames({"CAFE DU PARC:FRE"}),
        words},
       {"BrandName",
        0x3000100,
        alignedBytes("\x02\x02LE\x01"),
        {},
        [](AttrValue& value) {
          brandNames({"LE PARIS"})(value);
          EXPECT_EQ(value.GetRelevance("L.E. PARIS"), 100);
        },
        words},
       {.encoding = "BrandName",
        .version = 0x3000100,
        .field = aligned("ff"),
        .common = words,
        .fails = true},
       {.encoding = "BrandName",
        .version = 0x3000100,
        .field = alignedBytes("\x02\x02LE\xff"),
        .common = words,
        .fails = true},
       {"BrandName", 0x3010200, alignedBytes(zeroEnded({"A:B:C"})), "A:B:C",
        [&](AttrValue& value) {
          const SingleName* name = nullptr;
          ASSERT_EQ(names(value).GetON(&name), 1u);
          EXPECT_EQ(*name, (SingleName{"A:B", "C"}));
          EXPECT_EQ(value.GetRelevance("A:B:C"), 100);
          EXPECT_EQ(value.GetRelevance(""), -1);
        },
        index.data(6)},
       {"MultiBrandName",
        0x3000000,
        alignedBytes("\x03\x01\x01" + zeroEnded({"SHELL", "ENG", "OIL", "", "GAS", ""})),
        {},
        brandNames({"SHELL:ENG"}, {}, {"OIL", "GAS"})},
       {"MultiBrandName", 0x3000000, aligned("00 00 00"), {}, brandNames({})},
       {.encoding = "MultiBrandName",
        .version = 0x3000000,
        .field = alignedBytes("\x01\x02\x02" + zeroEnded({"A", ""})),
        .fails = true},
       {"MultiBrandName",
        0x3030000,
        alignedBytes("\x02\x01\x02" + zeroEnded({"CAFE", "", "", ""})),
        {},
        [](AttrValue& value) {
          brandNames({"CAFE"}, {""})(value);
          EXPECT_EQ(value.GetRelevance("CAFE"), 100);
          EXPECT_EQ(value.GetRelevance("X"), 50);  // of the empty name
        },
        v3},
       {"MultiBrandName",
        0x3030000,
        aligned("00 00 00"),
        {},
        [](AttrValue& value) { EXPECT_EQ(value.GetRelevance("CAFE"), 0); },
        u32(0)}});
}

TEST(PlacePlugins, ReadCodedBrandNames) {
  const std::string words = lzTrieBytes(2, {{.hasChild = true},
                                            {'M', true, false, 4, 1},
                                            {'A', true, false},
                                            {'I', true, false},
                                            {'N', false, true},
                                            {'S', true, false},
                                            {'T', false, true}});
  GroupCoder keys;  // MAIN, ST, another word, the end
  for (const int32_t key : {0, 1, 2, -1}) keys.AddData(key, 1);
  keys.BuildCode(1000, 5, 0.05f);
  std::string keyTable;
  keys.BuildStream(keyTable);
  const std::string coder = u32(200, words.size(), keyTable.size()) + words + keyTable;

  const uint32_t three = 1 | 1 << 8 | 1 << 16, one = 1;
  const Codes<uint32_t> counters({three, one}, 0xFFFFFFFF);
  const std::string index = Block(5).word(1, 2).texts(3, {"A"}, {0, 1}).data(4);
  const std::string twoLanguages =
      index + sized(counters.table()) + coder + u32(2) + zeroEnded({"FRE", "ENG"});
  const std::string withoutNames = index + sized(Codes<uint32_t>({one}, 0xFFFFFFFF).table()) +
                                   u32(0, 0, 0) + u32(1) + zeroEnded({"ENG"});
  const auto name = [&](std::vector<int32_t> of, Field rest = bits({})) {
    return [&keys, of, rest](BitWriter& out) {
      for (const int32_t key : of) keys.ToBits(key, out);
      rest(out);
    };
  };
  run(RegisterPlacesAttrs(),
      {{.encoding = "MultiBrandName",
        .version = 0x3010100,
        .field = row({[&](BitWriter& out) { counters.write(out, three); }, name({0, 1, -1}),
                      bits({{0, 2}}), name({2}, varText("X")), name({-1}), bits({{1, 2}}),
                      name({1, -1}), bits({{3, 2}})}),
        .check = brandNames({"MAIN ST:ENG"}, {"X:FRE"}, {"ST"}),
        .common = twoLanguages,
        .whole = words},
       {"MultiBrandName", 0x3010100, bits({}), {}, brandNames({":ENG"}), withoutNames},
       {.encoding = "MultiBrandName",
        .version = 0x3010100,
        .field = bits({}),
        .common = index + sized("") + u32(0, 0, 0) + u32(0),  // of a file without names
        .fails = true}});
}

// --- Categories, phone numbers, postal codes, houses, airports

auto categories(std::vector<int32_t> wide, std::vector<uint16_t> narrow = {}) {
  return [=](AttrValue& value) {
    const auto& found = dynamic_cast<AttrCategoryString&>(value);
    const uint16_t* ids = nullptr;
    const uint32_t count = found.GetCategories(&ids);
    EXPECT_EQ(std::vector<uint16_t>(ids, ids + count), narrow);
    const int32_t* wideIds = nullptr;
    const uint32_t wideCount = found.GetCategories32(&wideIds);
    EXPECT_EQ(std::vector<int32_t>(wideIds, wideIds + wideCount), wide);
  };
}

TEST(PlacePlugins, ReadCategories) {
  const std::string codes = region::groupTable(8);
  const std::string common = u16(static_cast<uint32_t>(codes.size())) + codes;
  const auto composition = [](int32_t a, int32_t b, int32_t c) {
    return [=](AttrValue& value) {
      const auto& found = dynamic_cast<AttrCategoryComposition&>(value);
      EXPECT_THAT(
          (std::vector{found.GetCategoryId(), found.GetCategoryId2(), found.GetCategoryId3()}),
          ElementsAre(a, b, c));
    };
  };
  run(RegisterPlacesAttrs(),
      {{.encoding = "CategoryString",
        .version = 0x3000001,
        .field = aligned("02 2c 01 ff ff"),
        .check = categories({300, -100}, {300, 0xFFFF}),
        .writes = true},
       {"CategoryString", 0x3000001, aligned("00"), {}, categories({})},
       {.encoding = "CategoryString",
        .version = 0x3010001,
        .field = row({var(4), var(600), var(199)}),
        .check = categories({300, -100}),
        .writes = true},
       {.encoding = "CategoryString", .version = 0x3010001, .field = var(1), .fails = true},
       {"CategoryComp",
        0x3000000,
        bits({{5, 3}, {7, 8}, {9, 8}}),
        {},
        composition(7, 0x7FFF, 9),
        common},
       {"CategoryComp", 0x3000000, bits({{0, 3}}), {}, composition(0x7FFF, 0x7FFF, 0x7FFF), common},
       {"CategoryID", 0x3000000, bits({{70000, 32}}), {}, [](AttrValue& value) {
          EXPECT_EQ(dynamic_cast<AttrCategoryId&>(value).GetCategoryId(), 70000);
        }}});
}

auto phones(std::vector<std::string> numbers) {
  return [=](AttrValue& value) {
    const char* const* texts = nullptr;
    const uint32_t count = dynamic_cast<AttrPhoneNumber&>(value).GetPhoneNumber(&texts);
    EXPECT_EQ(std::vector<std::string>(texts, texts + count), numbers);
  };
}

TEST(PlacePlugins, ReadPhoneNumbers) {
  run(RegisterPlacesAttrs(),
      {{"PhoneNumber", 0x3000100, aligned("12 34 5f ff ff"), {}, phones({"12345"})},
       {"PhoneNumber", 0x3000100, aligned("12 34 56 78 90"), {}, phones({"1234567890"})},
       {"PhoneNumber",
        0x3000100,
        alignedBytes("\xC4"
                     "911"),
        {},
        phones({"911"})},
       {.encoding = "PhoneNumber", .version = 0x3000100, .field = aligned("c0"), .fails = true},
       {"PhoneNumber", 0x3010201, bits({{0, 3}}), {}, phones({})},
       {"PhoneNumber",
        0x3010201,
        row({bits({{3, 3}, {2, 2}}), var(49), var(130), var(1456), bits({{3, 2}}), var(1),
             var(1415), var(1555), var(11234), bits({{0, 2}, {2, 5}, {'9', 8}, {'1', 8}})}),
        {},
        phones({"+(49)-30456", "+(1)-(415)-5551234", "91"})},
       {"PhoneNumber",
        0x3020001,
        bits({{0x3412, 16}, {0xFF5F, 16}, {0xFF, 8}}),
        {},
        phones({"12345"}),
        u32(0)},
       {"PhoneNumber",
        0x3020001,
        row({bits({{2, 2}, {15, 4}}), varText("+1"), bits({{0xF012, 32}, {0, 8}})}),
        {},
        phones({"+1", "12"}),
        u32(2)},
       {.encoding = "PhoneNumber",
        .version = 0x3020001,
        .field = bits({{0, 40}}),
        .common = u32(-1),
        .fails = true}});
}

// Tells readers how many numbers its places have.
TEST(PlacePlugins, CountPhoneNumbersForTheirReaders) {
  const auto writer = openPlugin("PhoneNumber", 0x3020001, u32(0));
  const auto numbers = openPlugin("PhoneNumber", 0x3010201);
  const auto width = [&writer] {
    OrvikMemoryFile out(64);
    EXPECT_EQ((*writer)->WriteCommonData(&out), 4);
    return LoadLittle<int32_t>(out.GetBuffer());
  };
  EXPECT_EQ(width(), -1);
  const std::pair<uint8_t, int32_t> cases[] = {{1, 0}, {2, 2}, {1, 2}, {4, 3}};
  for (const auto& [count, expected] : cases) {
    const std::string record = static_cast<char>(count) + std::string(4, '\0');  // empty texts
    const AttrValuePtr value = MakeAttrValue(numbers->get(), nullptr);
    ASSERT_GT(value->FromOrvik({}, BitSpan(record)), 0);
    EXPECT_TRUE((*writer)->AddToCommonData(nullptr, {}, value.get()));
    EXPECT_EQ(width(), expected);
  }
}

TEST(PlacePlugins, ReadPostalCodesHousesAndAirports) {
  const auto codes = [](std::vector<std::string> expected) {
    return [=](AttrValue& value) {
      const char* const* found = nullptr;
      const uint32_t count = dynamic_cast<AttrZipCode&>(value).GetZipCodeList(&found);
      EXPECT_EQ(std::vector<std::string>(found, found + count), expected);
    };
  };
  const auto houses = [](AttrValue& value) {
    const PointAddressInfo* found = nullptr;
    ASSERT_EQ(dynamic_cast<AttrPointAddress&>(value).GetOnePointAddress(&found), 1u);
    EXPECT_EQ(*found, (PointAddressInfo{{20250000, 10500000}, {{2, 5}, {12, 14}}, "12-14A"}));
    EXPECT_TRUE(value.FromPlomb("x:1,2!12-14A:10.5,20.25", 23));
    ASSERT_EQ(dynamic_cast<AttrPointAddress&>(value).GetOnePointAddress(&found), 1u);
    EXPECT_EQ(found->number, (PANumber{{2, 5}, {12, 14}}));
    EXPECT_FALSE(value.FromPlomb("x:1,2", 5));
    EXPECT_FALSE(value.FromPlomb(nullptr, 0));
  };
  const std::string dictionary = sized(region::listTrie({"10001", "90210"}));
  run(RegisterPlacesAttrs(),
      {{"ZipCode", 0x3000000, alignedBytes(u32(3) + zeroEnded({"90210", "90210", "10001"})),
        "10001!90210", codes({"10001", "90210"})},
       {.encoding = "ZipCode",
        .version = 0x3010000,
        .field = alignedBytes(u32(2) + zeroEnded({"10001", "K1A 0B1"})),
        .check = codes({"10001", "K1A 0B1"}),
        .common = dictionary,
        .writes = true},
       {"ZipCode", 0x3010000, aligned("00 00 00 00"), "", codes({}), u32(0)},
       {"PointAddress", 0x3000000,
        alignedBytes(u16(1) + u32(20250000, 10500000) + '\x02' + u16(12) + '\x02' + u16(14) +
                     "\x05\x06"
                     "12-14A"),
        "12-14A:10.5,20.25", houses},
       {"PointAddress", 0x3000000, aligned("00 00"), "",
        [](AttrValue& value) {
          EXPECT_EQ(dynamic_cast<AttrPointAddress&>(value).GetPointAddressCount(), 0u);
        }},
       {"AirportCode", 0x3000000, alignedBytes(zeroEnded({"SFO"})), "SFO",
        [](AttrValue& value) {
          EXPECT_STREQ(dynamic_cast<AttrAirport&>(value).GetName(), "SFO");
          EXPECT_TRUE(value.EqualToPlomb("SFO", 3));
          EXPECT_TRUE(value.FromPlomb("LAX", 3));
          EXPECT_STREQ(dynamic_cast<AttrAirport&>(value).GetName(), "LAX");
          value.FromPlomb("SFO", 3);
        }},
       {"AirportCode", 0x3000000, aligned("00"), "",
        [](AttrValue& value) { EXPECT_FALSE(dynamic_cast<AttrAirport&>(value).GetName()); }}});
}

}  // namespace
