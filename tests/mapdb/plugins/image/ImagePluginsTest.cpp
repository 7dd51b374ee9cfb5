#include <gtest/gtest.h>

#include "mapdb/attributes/AttrCameraInfo.h"
#include "mapdb/attributes/AttrCameraInfoComp.h"
#include "mapdb/attributes/AttrFeatureCode.h"
#include "mapdb/attributes/AttrImgPoi.h"
#include "mapdb/attributes/AttrImgRoad.h"
#include "mapdb/attributes/AttrMultiName.h"
#include "mapdb/codecs/GroupCoder.h"
#include "mapdb/codecs/LzTrieBytes.h"
#include "mapdb/codecs/RoadName.h"
#include "mapdb/codecs/VString.h"
#include "mapdb/plugins/Registry.h"
#include "mapdb/plugins/names/Packing.h"

namespace {

using namespace name_packing;
using namespace plugin_table;

// Records in rising order of their bytes; the code of two is their number in one bit.
std::string records(const std::set<std::string>& values) {
  return sized(region::CodeTable(values).data());
}

// Numbers in the code of their groups.
class Numbers {
 public:
  explicit Numbers(const std::vector<int32_t>& numbers) {
    for (const int32_t number : numbers) coder_.AddData(number, 1);
    coder_.BuildCode(1000, 5, 0.05f);
  }
  std::string table() const {
    std::string out;
    coder_.BuildStream(out);
    return out;
  }
  void write(BitWriter& out, const std::vector<int32_t>& numbers) const {
    for (const int32_t number : numbers) EXPECT_TRUE(coder_.ToBits(number, out));
  }

 private:
  GroupCoder coder_;
};

// A check of the getters of one family.
template <typename Family, typename Check>
std::function<void(AttrValue&)> as(Check check) {
  return [check](AttrValue& value) { check(dynamic_cast<const Family&>(value)); };
}

TEST(ImagePlugins, ReadNumbersOfPlaces) {
  const std::string two = records({u16(7), u16(300)}), one = records({u16(7)});
  const auto is = [](std::vector<uint16_t> expected) {
    return as<AttrDirection>([expected](const AttrDirection& value) {
      const uint16_t* first = nullptr;
      const uint32_t count = value.GetDirection(&first);
      EXPECT_EQ(std::vector<uint16_t>(first, first + count), expected);
      EXPECT_EQ(first == nullptr, expected.empty());
    });
  };
  const auto isCode = as<AttrFeatureCode>(
      [](const AttrFeatureCode& value) { EXPECT_EQ(value.GetFeatureCode(), 7); });
  const auto isType =
      as<AttrPoiSubType>([](const AttrPoiSubType& value) { EXPECT_EQ(value.GetType(), 300); });
  const auto isPair = as<AttrImgPoiAttrs>([](const AttrImgPoiAttrs& value) {
    EXPECT_EQ(value.GetAC(), 3);
    EXPECT_EQ(value.GetDC(), 10);
  });
  const Codes<uint16_t> withCatchAll({7, 300}, 300);
  const auto catchAll = [&](BitWriter& out) { withCatchAll.write(out, 300); };

  run(RegisterImageAttrs(),
      {
          {"PST", 0x3010000, bits({{1, 1}}), "300", isType, two},
          {"PST", 0x3010000, bits({}), "7", {}, one},
          {"FeatureCode", 0x3010000, bits({{0, 1}}), "7", isCode, two},
          {.encoding = "FeatureCode",
           .version = 0x3010000,
           .field = catchAll,
           .common = sized(withCatchAll.table()),
           .fails = true},
          {.encoding = "ImgPoiAttrs",
           .version = 0x3000000,
           .field = bits({{0xA3, 8}}),
           .text = "3,10",
           .check = isPair,
           .writes = true},
          {"Direction", 0x3000100, aligned("02 00  FF 0F  05 00"), {}, is({0xFFF, 5})},
          {"Direction", 0x3000100, aligned("00 00"), {}, is({})},
          {.encoding = "Direction",
           .version = 0x3000100,
           .field = aligned("01 00  00 10"),
           .fails = true},
      });
}

TEST(ImagePlugins, ReadCameras) {
  const auto isInfo = as<AttrCameraInfo>(
      [](const AttrCameraInfo& value) { EXPECT_EQ(value.GetCameraInfo(), 0x1234); });
  const auto isCamera = as<AttrCameraInfoComp>([](const AttrCameraInfoComp& value) {
    EXPECT_EQ(value.GetAngle(), 50);
    EXPECT_EQ(value.GetSpeedLimit(), 100);
    EXPECT_EQ(value.GetSpeedCategory(), 5);
  });
  run(RegisterImageAttrs(),
      {
          {"CameraInfo", 0x3000000, bits({{0x1234, 16}}), {}, isInfo},
          {"CameraInfoComp", 0x3000000, bits({{50, 16}, {100, 16}, {5, 16}}), {}, isCamera},
      });
}

TEST(ImagePlugins, ReadCountries) {
  const auto is = [](const char* country) {
    return as<AttrCountry>(
        [country](const AttrCountry& value) { EXPECT_STREQ(value.GetCountry(), country); });
  };
  const std::string four = sized(zeroEnded({"USA", "DEU", "FR"}) + '\0' + "LONG");
  run(RegisterImageAttrs(),
      {
          {.encoding = "Country",
           .version = 0x3000000,
           .field = alignedBytes(zeroEnded({"D|U"})),
           .text = "D\\3U",
           .check = is("D|U"),
           .writes = true},
          {"Country", 0x3010000, bits({{0, 3}}), "USA", is("USA"), four},
          {"Country", 0x3010000, bits({{2, 3}}), "FR", is("FR"), four},
          {"Country", 0x3010000, bits({{3, 3}}), "LONG", is("LONG"), four},
          {"Country", 0x3010000, bits({{4, 3}}), "", is(""), four},
          {"Country",
           0x3010000,
           bits({{1, 2}}),
           "B",
           {},
           sized(support::bytes("41000000 42000000"))},
          {"Country", 0x3010000, bits({}), "USA", {}, sized(zeroEnded({"USA"}))},
          {"Country", 0x3010000, bits({}), "", {}, u32(0)},
      });
}

TEST(ImagePlugins, ReadTheTextsOfLabels) {
  // The words MAIN 0 and ST 1; 2 stands for a word in the field.
  const std::string words = lzTrieBytes(2, {{.hasChild = true},
                                            {'M', true, false, 4, 1},
                                            {'A', true, false},
                                            {'I', true, false},
                                            {'N', false, true},
                                            {'S', true, false},
                                            {'T', false, true}});
  const Numbers keys({-1, 0, 1, 2});
  const std::string table = keys.table();
  const Field mainBStreet = [&](BitWriter& out) {
    keys.write(out, {0, 2});
    VString("B").ToBits(out);
    keys.write(out, {1, -1});
  };
  const auto isText = as<AttrImgContent>(
      [](const AttrImgContent& value) { EXPECT_STREQ(value.GetImgContent(), "MAIN B ST"); });
  run(RegisterImageAttrs(), {
                                {.encoding = "ImgContent",
                                 .version = 0x3000000,
                                 .field = alignedBytes(zeroEnded({"MAIN B ST"})),
                                 .text = "MAIN B ST",
                                 .check = isText,
                                 .writes = true},
                                {.encoding = "ImgContent",
                                 .version = 0x3010000,
                                 .field = mainBStreet,
                                 .text = "MAIN B ST",
                                 .check = isText,
                                 .common = u32(200, words.size(), table.size()) + words + table,
                                 .whole = words},
                                {"ImgContent", 0x3010000, bits({}), "", {}, u32(0, 0, 0)},
                            });
}

TEST(ImagePlugins, ReadFonts) {
  const auto is = [](uint16_t size, int32_t style, int32_t icon) {
    return as<AttrFont>([=](const AttrFont& value) {
      EXPECT_EQ(value.GetFontSize(), size);
      EXPECT_EQ(value.GetFontStyle(), style);
      EXPECT_EQ(value.GetIconSize(), icon);
    });
  };
  run(RegisterImageAttrs(),
      {
          {"Font", 0x3000100, bits({{12, 16}, {3, 8}, {200, 8}}), {}, is(12, 3, 200)},
          {"Font",
           0x3010000,
           bits({{0, 1}}),
           {},
           is(12, 3, 2),
           records({u16(0x4C0C), u16(0xFFFF)})},
          {"Font", 0x3010000, bits({}), {}, is(1023, 7, 7), records({u16(0xFFFF)})},
          {"Font", 0x3010000, bits({}), {}, is(0, 0, 0), u32(0)},
      });
}

TEST(ImagePlugins, ReadCategoryTypes) {
  const Numbers numbers({-98, -65, 0, 2, 5, 12});
  const std::string subTypes = sized(numbers.table()), common = subTypes + sized("\x04\x07");
  const auto coded = [&](uint32_t mainType, unsigned width, std::vector<int32_t> parts) {
    return [=, &numbers](BitWriter& out) {
      out.write(mainType, width);
      numbers.write(out, parts);
    };
  };
  const auto is = [](uint8_t mainType, const char* subType) {
    return as<AttrCategoryType>([=](const AttrCategoryType& value) {
      EXPECT_EQ(value.GetMainType(), mainType);
      EXPECT_STREQ(value.GetSubType(), subType);
    });
  };
  const auto bad = [](Field field, const std::string& data) {
    return Row{.encoding = "CategoryType",
               .version = 0x3010000,
               .field = std::move(field),
               .common = data,
               .fails = true};
  };
  run(RegisterImageAttrs(),
      {
          {.encoding = "CategoryType",
           .version = 0x3000000,
           .field = alignedBytes("\x07" + zeroEnded({"12"})),
           .check = is(7, "12"),
           .writes = true},
          {"CategoryType", 0x3010000, coded(0, 2, {5, 0}), {}, is(4, "5"), common},
          {"CategoryType", 0x3010000, coded(1, 2, {5, 2}), {}, is(7, "5.2"), common},
          {"CategoryType", 0x3010000, coded(1, 2, {-65, 0}), {}, is(7, "A"), common},
          {"CategoryType", 0x3010000, coded(1, 2, {12, -98}), {}, is(7, "12.b"), common},
          {"CategoryType",
           0x3010000,
           coded(0, 0, {5, 0}),
           {},
           is(9, "5"),
           subTypes + sized("\x09")},
          {"CategoryType", 0x3010000, coded(0, 0, {5, 0}), {}, is(0, "5"), subTypes + sized("")},
          bad(coded(2, 2, {5, 0}), common),
          bad(coded(1, 2, {0, 5}), common),
          bad(coded(1, 2, {5, 0}), u32(0)),
      });
}

TEST(ImagePlugins, ReadHowRoadsAndAreasAreDrawn) {
  const auto isRoad = [](std::vector<int> fields) {
    return as<AttrImgRdAttrs>([fields](const AttrImgRdAttrs& value) {
      EXPECT_EQ(fields, (std::vector<int>{value.GetDirection(), value.GetDisplayClass(),
                                          value.GetSpeedCategory(), value.GetRoadType(),
                                          value.GetRoadSubType()}));
    });
  };
  const auto isArea = as<AttrImgShareAttrs>([](const AttrImgShareAttrs& value) {
    EXPECT_EQ(value.GetDisplayClass(), 7);
    EXPECT_EQ(value.GetFeatureCode(), 0x1234);
  });
  const std::string area = support::bytes("07 34 12"), other = support::bytes("08 00 00");
  const std::string roads = records({u32(0x1A5), u32(0xFFFFFFFF)});
  run(RegisterImageAttrs(),
      {
          {"ImgRdAttrs", 0x3000000, bits({{0, 1}}), {}, isRoad({1, 1, 13, 0, 0}), roads},
          {"ImgRdAttrs", 0x3000000, bits({{1, 1}}), {}, isRoad({3, 7, 15, 15, 15}), roads},
          {"ImgShareAttrs", 0x3000000, bits({{0, 1}}), {}, isArea, records({area, other})},
          {"ImgShareAttrs", 0x3000000, bits({}), {}, isArea, records({area})},
      });
}

TEST(ImagePlugins, ReadTheNamesOfRoads) {
  using Header = RoadNameCodecParam::CodeHeader;
  const Numbers keys({0});  // of a word that stands in the name: there is no vocabulary
  const Codes<Header> headers({{0, 0}, {1, 0}}, {0xFFFF, 0});
  const std::string keyTable = keys.table(), headerTable = headers.table();
  const std::string words =
      u32(0, keyTable.size(), headerTable.size(), 40) + keyTable + headerTable;
  const std::string eng("ENG\0\0", 5), fre("FRE\0\0", 5);

  // Each name with its language, which takes so many bits.
  struct Name {
    const char* text;
    uint32_t language;
  };
  const auto coded = [&](uint32_t flags, std::vector<Name> names, unsigned width = 2) {
    return [=, &keys, &headers](BitWriter& out) {
      out.write(flags, 2);
      for (const auto& [text, language] : names) {
        headers.write(out, {*text ? uint16_t{1} : uint16_t{0}, 0});
        if (*text) {
          keys.write(out, {0});
          VString(text).ToBits(out);
        }
        out.write(language, width);
      }
    };
  };
  const auto is = [](const std::string& official, const std::string& route) {
    return as<AttrMultiName>([=](const AttrMultiName& value) {
      const SingleName* name = nullptr;
      EXPECT_EQ(value.GetON(&name), official.empty() ? 0u : 1u);
      EXPECT_EQ(name ? name->ToString() : "", official);
      EXPECT_EQ(value.GetRN(&name), route.empty() ? 0u : 1u);
      EXPECT_EQ(name ? name->ToString() : "", route);
      EXPECT_EQ(value.GetAN(&name) + value.GetEX(&name), 0u);
      EXPECT_EQ(value.GetON(nullptr), 0u);
    });
  };
  const auto bad = [&](Field field) {
    return Row{.encoding = "ImgRdName",
               .version = 0x3010001,
               .field = std::move(field),
               .common = words + sized(eng + fre),
               .fails = true};
  };
  const auto good = [&](Field field, std::function<void(AttrValue&)> check,
                        const std::string& languages) {
    return Row{.encoding = "ImgRdName",
               .version = 0x3010001,
               .field = std::move(field),
               .check = std::move(check),
               .common = words + sized(languages)};
  };
  run(RegisterImageAttrs(),
      {
          good(coded(0, {}), is("", ""), eng + fre),
          good(coded(1, {{"MAIN ST", 1}}), is("MAIN ST:FRE", ""), eng + fre),
          good(coded(2, {{"I 80", 0}}), is("", "I 80:ENG"), eng + fre),
          good(coded(3, {{"MAIN", 0}, {"I 80", 1}}), is("MAIN:ENG", "I 80:FRE"), eng + fre),
          good(coded(1, {{"MAIN", 0}}, 0), is("MAIN:ENG", ""), eng),
          good(coded(1, {{"MAIN", 0}}, 0), is("MAIN", ""), ""),
          bad(coded(1, {{"MAIN", 2}})),
          bad(coded(1, {{"", 0}})),

          {"ImgRdName", 0x3000002, bits({{1, 1}, {3, 8}, {'E', 8}, {'L', 8}, {'M', 8}}), "ELM",
           is("ELM", ""), u32(0)},
          {"ImgRdName", 0x3000002, bits({{0, 1}}), "", is("", ""), u32(0)},
      });
}

// Damaged tables keep the file from opening; this one is good but for a font.
TEST(ImagePlugins, AFontThatTheTableLacksIsEmpty) {
  const Codes<uint16_t> fonts({0x4C0C, 0xFFFF}, 0xFFFF);
  BitWriter out;
  fonts.write(out, 0xFFFF);
  for (const RegisterAttrImpl& plugin : RegisterImageAttrs()) {
    if (plugin.name != std::string("Font") || plugin.version != 0x3010000) continue;
    const Codec codec(plugin, sized(fonts.table()));
    ASSERT_TRUE(codec);
    const AttrValuePtr font = MakeAttrValue(codec.get(), nullptr);
    EXPECT_EQ(font->FromOrvik({}, BitSpan(out.bytes())), 1);
    EXPECT_EQ(dynamic_cast<AttrFont&>(*font).GetFontSize(), 0);
    EXPECT_EQ(codec->BitSize(nullptr, {}, BitSpan(out.bytes())), -1);
  }
}

}  // namespace
