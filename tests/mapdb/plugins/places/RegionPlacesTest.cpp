#include <gmock/gmock.h>

#include "mapdb/attributes/AttrBrandName.h"
#include "mapdb/attributes/AttrCategories.h"
#include "mapdb/attributes/AttrPhoneNumber.h"
#include "mapdb/attributes/AttrPoiAddress.h"
#include "mapdb/codecs/VString.h"
#include "mapdb/files/OrvikEnv.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/names/Packing.h"
#include "mapdb/plugins/places/Blocks.h"
#include "mapdb/plugins/places/PFAttrHelper.h"
#include "mapdb/query/OrvikDataset.h"
#include "mapdb/query/OrvikReader.h"
#include "mapdb/query/SmallDatabase.h"
#include "mapdb/text/PinyinUtil.h"
#include "region/Database.h"
#include "region/Drawing.h"
#include "support/TemporaryFolder.h"

// Places of a made region, and what they take from its streets and admin areas.
namespace {

using namespace name_packing;
using namespace place_packing;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

class RegionPlacesTest : public testing::Test {
 protected:
  RegionPlacesTest() {
    EXPECT_EQ(region::readDrawing(R"(
        A----B----C
        |    |    |   x
        D----E----F     y     z

        city "SPRINGTOWN" zip=90210
        road ABC "OAK STREET"
        road DEF "ELM STREET"
        place x "CAFE CENTRAL" category=7,300 phone=5551234 street="OAK STREET" house=12
        place y "CENTRAL BAR" category=300
        place z "三 A"
        airport C "CENTRAL FIELD" code=SFO)",
                                  region_),
              "");
    sets_.emplace(region_, region::Index::Flat, false);
    sets_->edit("RF").columns.clear();  // nothing here looks at roads
  }
  ~RegionPlacesTest() override {
    dataset_.reset();
    environment_->Release();
  }

  void open() {
    const std::string data = region::dataFile(*sets_);
    support::writeFile(folder_.path("demo.orvik"), data);
    support::writeFile(folder_.path("demo.grp"), region::groupFile("demo.orvik", data, *sets_));
    dataset_.emplace(environment_);
    ASSERT_EQ(dataset_->OpenGrpFile(folder_.path("demo.grp"), ORVIK_OPEN_MODE::File), 0u)
        << dataset_->GetLastErrorInfo().GetLastErrorDetail();
    reader_ = dataset_->GetOrvikReader();
  }

  FeatureId id(const char* type, uint32_t item) const {
    const region::FeatureSet* const set = sets_->find(type);
    return {set->id, set->filing.index(item)};
  }
  template <typename Family>
  Family& read(const FeatureId& feature, const char* name) {
    const uint32_t attr = reader_->GetAttrId(reader_->GetFeatType(feature), name);
    return dynamic_cast<Family&>(*reader_->GetFeatureAttribute(feature, attr));
  }
  std::vector<FeatureId> find(const char* type, const char* attribute, const char* text) {
    ResultSet results;
    EXPECT_EQ(reader_->Query(results, type, true, attribute, text), 0u);
    std::vector<FeatureId> found;
    while (results.Next(false)) found.push_back(results.GetFeatureId());
    return found;
  }
  // The keys that a writer files the feature under; 0xFFFFFFFF alone for a failure.
  std::vector<uint32_t> keysOf(const char* encoding, uint32_t version, const std::string& common,
                               const FeatureId& feature) {
    const auto codec = openPlugin(encoding, version, common);
    EXPECT_TRUE(codec && *codec) << encoding;
    AttrKeys keys;
    if (!(*codec)->KeysForAttribute(reader_, feature, keys)) return {0xFFFFFFFF};
    return {keys.begin(), keys.end()};
  }

  support::TemporaryFolder folder_;
  region::Region region_;
  std::optional<region::Sets> sets_;
  OrvikEnv* const environment_ = CreateEnvWithStaticPlugins();
  std::optional<OrvikDataset> dataset_;
  OrvikReader* reader_ = nullptr;
};

TEST_F(RegionPlacesTest, PlacesAreFoundAndRead) {
  open();
  const FeatureId cafe = id("PF", 0), bar = id("PF", 1);
  EXPECT_THAT(find("PF", "Name", "central"), UnorderedElementsAre(cafe, bar));
  EXPECT_THAT(find("PF", "Name", "bar"), ElementsAre(bar));
  EXPECT_THAT(find("PF", "Category String", "7"), ElementsAre(cafe));
  // Once for each of their categories.
  EXPECT_THAT(find("PF", "Category String", "7,300"), UnorderedElementsAre(cafe, cafe, bar));
  EXPECT_THAT(find("AirPort", "Airport Code", "s"), ElementsAre(id("AirPort", 0)));
  EXPECT_THAT(find("AirPort", "Airport Code", "x"), ElementsAre());

  const ActualAddress* address = nullptr;
  ASSERT_EQ(read<AttrMultiPoiAddress>(cafe, "Address").GetAddress(&address), 1u);
  EXPECT_EQ(*address, (ActualAddress{"12", "OAK STREET", ""}));
  std::string phone = "old";
  EXPECT_TRUE(PFAttrHelper::GetFeaturePhoneNumber(reader_, cafe, phone));
  EXPECT_EQ(phone, "5551234");
  EXPECT_FALSE(PFAttrHelper::GetFeaturePhoneNumber(reader_, bar, phone));
  EXPECT_EQ(phone, "");
}

TEST_F(RegionPlacesTest, AddressesComeFromStreetsAndAdminAreas) {
  open();
  const FeatureId oak = id("ST", 0), elm = id("ST", 1), city = id("AD", 0), place = id("PF", 0);
  const auto link = [](const FeatureId& feature) {
    return [feature](BitWriter& out) {
      VarUInt32(feature.featSet).ToBits(out);
      VarUInt32(feature.index).ToBits(out);
    };
  };
  const auto check = [](std::vector<std::string> streets, const char* cityName) {
    return [=](AttrValue& value) {
      const auto& address = dynamic_cast<AttrMultiPoiAddress&>(value);
      const SingleName* names = nullptr;
      std::vector<std::string> found;
      for (uint32_t i = 0, count = address.GetON(&names); i < count; ++i)
        found.push_back(names[i].name);
      EXPECT_EQ(found, streets);
      const AdminArea* areas = nullptr;
      const size_t count = address.GetAdminArea()->GetAdminArea(nullptr, &areas);
      EXPECT_EQ(count > 0 ? areas->GetCity() : "", cityName);
    };
  };
  constexpr uint32_t ofFeature = 0, ofMainRoad = 2, noNumber = 3, mainRoad = 0, otherRoad = 1;
  const std::string twoNames = sized(Codes<uint32_t>({2}, 0xFFFFFFFF).table());
  const auto record = [&](uint32_t admin, uint32_t first, const FeatureId& a, uint32_t second,
                          const FeatureId& b) {
    return [=](BitWriter& out) {
      out.write(admin, 2);
      if (admin == ofFeature) link(city)(out);
      out.write(first, 2);
      link(a)(out);
      out.write(second, 2);
      link(b)(out);
    };
  };
  const auto row = [&](plugin_table::Field field, std::function<void(AttrValue&)> content) {
    return plugin_table::Row{.encoding = "PoiMultiAddress",
                             .version = 0x3010003,
                             .field = std::move(field),
                             .check = content,
                             .common = twoNames,
                             .id = place,
                             .reader = reader_,
                             .fails = !content};
  };
  const std::vector<std::string> both = {region_.streets[0].name, region_.streets[1].name};
  plugin_table::run(
      RegisterPlacesAttrs(),
      {row(record(ofFeature, otherRoad, oak, otherRoad, elm), check(both, "SPRINGTOWN")),
       row(record(ofMainRoad, otherRoad, oak, mainRoad, elm), check(both, "SPRINGTOWN")),
       row(record(noNumber, mainRoad, oak, mainRoad, elm), check(both, "")),
       row(record(ofMainRoad, otherRoad, oak, otherRoad, elm), {}),
       row(record(noNumber, otherRoad, oak, otherRoad, place), {}),  // no street
       row(record(noNumber, otherRoad, oak, otherRoad, {oak.featSet, 99}), {})});
}

// A damaged database can make a street of an address that asks for the street's name.
TEST_F(RegionPlacesTest, AddressesThatReferToThemselvesAreRefused) {
  for (region::Column& column : sets_->edit("ST").columns)
    if (column.name == PlombSymbol::ATTRNAME_STREET_NAME) {
      column.encoding = "PoiMultiAddress";
      column.version = 0x3010003;
      column.common = sized(Codes<uint32_t>({1}, 0xFFFFFFFF).table());
      column.isIndexed = false;
      column.pack = [street = id("ST", 0)](region::Bytes& out, uint32_t) {
        out.bits(3, 2).bits(1, 2);
        region::packNumber(out, street.featSet);
        region::packNumber(out, street.index);
      };
    }
  open();
  const uint32_t attr = reader_->GetAttrId("ST", PlombSymbol::ATTRNAME_STREET_NAME);
  EXPECT_FALSE(reader_->GetFeatureAttribute(id("ST", 0), attr));
}

// The older encoding, for databases that hold their admin areas as texts.
TEST_F(RegionPlacesTest, SingleAddressesComeFromStreetsAndAdminAreas) {
  for (region::Column& column : sets_->edit("AD").columns)
    if (column.name == PlombSymbol::ATTRNAME_ADMIN_INFO) {
      column.encoding = "AdminInfo";
      column.version = 0x3000000;
      column.common.clear();
      column.pack = [](region::Bytes& out, uint32_t) { out.zeroEnded("USA!SPRINGTOWN!CAL!WEST"); };
    }
  open();
  const FeatureId oak = id("ST", 0), city = id("AD", 0), place = id("PF", 0);
  const std::string streets = region::linkTable(oak.featSet), numbers = region::groupTable(8);
  const std::string v1 = u16(city.featSet) + u32(streets.size()) + streets;
  const std::string std =
      u16(city.featSet) + u32(numbers.size(), streets.size()) + numbers + streets;
  const uint32_t street = region::linkCode(place.featSet, place.index, oak.featSet, oak.index);
  const auto check = [](const std::string& name, const char* subCity) {
    return [=](AttrValue& value) {
      const auto& address = dynamic_cast<AttrPoiAddress&>(value);
      EXPECT_EQ(address.GetName() ? address.GetName() : "", name);
      EXPECT_EQ(*address.GetAdminArea(), Admin("USA", "CAL", "SPRINGTOWN", subCity));
    };
  };
  const auto row = [&](uint32_t version, std::vector<std::pair<uint32_t, unsigned>> field,
                       std::function<void(AttrValue&)> content) {
    return plugin_table::Row{.encoding = "PoiAddress",
                             .version = version,
                             .field = plugin_table::bits(std::move(field)),
                             .check = content,
                             .common = version == 0x3000000 ? std : v1,
                             .id = place,
                             .reader = reader_,
                             .fails = !content};
  };
  const std::string name = region_.streets[0].name;
  plugin_table::run(RegisterPlacesAttrs(),
                    {row(0x3000000, {{0, 2}, {1, 2}, {street, 32}}, check(name, "WEST")),
                     row(0x3000000, {{0, 2}, {0, 2}, {city.index, 8}}, check("", "WEST")),
                     row(0x3000000, {{0, 2}, {0, 2}, {99, 8}}, {}),  // no such area
                     row(0x3010000, {{1, 2}, {street, 32}, {0, 1}}, check(name, "")),
                     row(0x3010000, {{0, 2}, {city.index, 8}, {0, 1}}, check("", ""))});
}

// Makes values of the features of another database.
TEST_F(RegionPlacesTest, WritersTakeTheAttributesOfFeatures) {
  region::FeatureSet& airports = sets_->edit("AirPort");
  for (region::Column& column : airports.columns)
    if (column.name == PlombSymbol::ATTRNAME_NAME) {
      column = {column.name, "SingleName", 0x3000000, [](region::Bytes& out, uint32_t) {
                  out.zeroEnded("CENTRAL FIELD").zeroEnded("ENG");
                }};
    }
  open();
  const FeatureId airport = id("AirPort", 0), cafe = id("PF", 0);
  const std::string index = Block(7)
                                .word(0, 2)
                                .texts(3, {"a"}, {0, 0})
                                .word(1, 1)
                                .texts(4, {}, {0})
                                .word(2, 1)
                                .texts(5, {}, {0})
                                .data(6);
  const auto names = openPlugin("BrandName", 0x3010200, index);
  const AttrValuePtr name = MakeAttrValue(names->get(), reader_);
  EXPECT_EQ(name->FromFeature(airport), 0u);
  const SingleName* official = nullptr;
  ASSERT_EQ(dynamic_cast<AttrBrandName&>(*name).GetON(&official), 1u);
  EXPECT_EQ(*official, (SingleName{"CENTRAL FIELD", "ENG"}));
  EXPECT_EQ(name->FromFeature(cafe), 1u);  // its name is of another family

  const auto strings = openPlugin("CategoryString", 0x3000001);
  const AttrValuePtr categories = MakeAttrValue(strings->get(), reader_);
  EXPECT_EQ(categories->FromFeature(cafe), 0u);
  const int32_t* ids = nullptr;
  ASSERT_EQ(dynamic_cast<AttrCategoryString&>(*categories).GetCategories32(&ids), 2u);
  EXPECT_EQ(ids[1], 300);
  EXPECT_EQ(categories->FromFeature(airport), 1u);
}

TEST(PlaceWriters, JoinTheCategoriesOfAFeature) {
  const small_database::FeatureSet places{
      .type = "PF",
      .columns = {{"Category_ID", "CategoryID"}, {"Category_ID3", "CategoryID"}},
      .features = {{0, small_database::words(7, 300)}, {1, small_database::words(300)}},
      .masks = {"\x03", "\x02"}};
  const std::string data = small_database::dataFile({places});
  const support::TemporaryFolder folder;
  support::writeFile(folder.path("map.orvik"), data);
  support::writeFile(
      folder.path("map.grp"),
      small_database::groupFile({{"map.orvik", data}}, {{"PF", {"Category_ID", "Category_ID3"}}}));
  OrvikEnv* const environment = CreateEnvWithStaticPlugins();
  {
    OrvikDataset dataset(environment);
    ASSERT_EQ(dataset.OpenGrpFile(folder.path("map.grp"), ORVIK_OPEN_MODE::File), 0u);
    const std::string codes = region::groupTable(8);
    const auto codec =
        openPlugin("CategoryComp", 0x3000000, u16(static_cast<uint32_t>(codes.size())) + codes);
    const AttrValuePtr value = MakeAttrValue(codec->get(), dataset.GetOrvikReader());
    EXPECT_EQ(value->FromFeature({0, 0}), 0u);
    const auto& categories = dynamic_cast<AttrCategoryComposition&>(*value);
    EXPECT_THAT((std::vector{categories.GetCategoryId(), categories.GetCategoryId2(),
                             categories.GetCategoryId3()}),
                ElementsAre(7, 0x7FFF, 300));
    EXPECT_EQ(value->FromFeature({0, 1}), 1u);  // without the first one
  }
  environment->Release();
}

// What a writer of databases would index is what queries look for.
TEST_F(RegionPlacesTest, PlacesHaveTheKeysThatFindThem) {
  open();
  const FeatureId cafe = id("PF", 0), bar = id("PF", 1), airport = id("AirPort", 0);
  const std::string words = sized(region::listTrie({"BAR", "CAFE", "CENTRAL"}));
  EXPECT_THAT(keysOf("MultiBrandName", 0x3030000, words, cafe), ElementsAre(2, 3));

  // The tables have the texts in capitals. CAFECENTRAL lies behind CAFE, CENTRAL behind CB.
  const std::vector<std::string> texts = {"BAR", "CAFE", "CB", "D"}, longer = {"C", "CD"};
  const std::string std = brandNameWords()
                              .word(5, 5)
                              .texts(9, texts, {0, 1, 1, 1, 1})
                              .word(4, 2)
                              .texts(8, longer, {0, 1, 1})
                              .data(10);
  EXPECT_THAT(keysOf("BrandName", 0x3000100, std, cafe), ElementsAre(2, 5, 1, 4));
  const std::string v2 = Block(5).word(1, 5).texts(3, texts, {0, 1, 1, 1, 1}).data(4) +
                         sized(Codes<uint32_t>({0}, 0xFFFFFFFF).table()) + u32(0, 0, 0) + u32(0);
  EXPECT_THAT(keysOf("MultiBrandName", 0x3010100, v2, bar), ElementsAre(0, 2));

  EXPECT_THAT(keysOf("CategoryString", 0x3000001, "", cafe), ElementsAre(7, 300));
  EXPECT_THAT(keysOf("CategoryString", 0x3010001, "", cafe), ElementsAre(7, 300));
  EXPECT_THAT(keysOf("CategoryString", 0x3000001, "", airport), ElementsAre());
  EXPECT_THAT(keysOf("AirportCode", 0x3000000, "", airport), ElementsAre('S'));
  EXPECT_THAT(keysOf("AirportCode", 0x3000000, "", cafe), ElementsAre(0xFFFFFFFF));
  const FeatureId city = id("AD", 0);
  const std::string codes = sized(region::listTrie({"10001", "90210"}));
  EXPECT_THAT(keysOf("ZipCode", 0x3000000, "", city), ElementsAre(90210));
  EXPECT_THAT(keysOf("ZipCode", 0x3010000, codes, city), ElementsAre(2));
  EXPECT_THAT(keysOf("ZipCode", 0x3010000, codes, cafe), ElementsAre(0xFFFFFFFF));
}

// 三 is found as a numeral, by its sound and by the first letters of its spelling.
TEST_F(RegionPlacesTest, ChineseNamesAreFoundByCharacterSoundAndLetters) {
  constexpr uint16_t three = 0x4E09, soundOfThree = 0x0107;
  std::string sounds;
  for (uint16_t code = 0x4E00; code <= three; ++code)
    AppendLittle(sounds, code == three ? soundOfThree : uint16_t{0xFFFF});
  support::writeFile(folder_.path("sounds"), sounds);
  support::writeFile(folder_.path("spellings"), "三 san|can\n");
  PinyinUtil::SetPinyinUtilParam(folder_.path("sounds").c_str(), folder_.path("spellings").c_str());
  open();

  // In the order of their bytes: what each one counts, and its place.
  const std::map<std::string, uint32_t> counts = {
      {"0", 1},  {"1", 1},  {"2", 1},  {"3", 1},  {"4", 1},    {"5", 1},  {"6", 1},  {"7", 1},
      {"8", 1},  {"9", 1},  {"a", 8},  {"一", 1}, {"七", 1},   {"三", 9}, {"九", 1}, {"二", 1},
      {"五", 1}, {"伍", 1}, {"八", 1}, {"六", 1}, {"叁", 300}, {"四", 1}, {"壹", 1}, {"捌", 1},
      {"柒", 1}, {"玖", 1}, {"肆", 1}, {"贰", 1}, {"陆", 1},   {"零", 1}};
  std::vector<std::string> characters;
  std::vector<uint32_t> matches;
  for (const auto& [character, count] : counts) {
    characters.push_back(character);
    matches.push_back(count);
  }
  matches.push_back(0);
  const auto at = [&counts](const char* character) {
    return static_cast<uint32_t>(std::distance(counts.begin(), counts.find(character)));
  };
  const auto sound = static_cast<uint32_t>(counts.size()), letters = sound + 1;
  const std::string common = Block(7)
                                 .word(0, counts.size() + 1)
                                 .texts(3, characters, matches)
                                 .word(1, 2)
                                 .texts(4, {"\x07\x01"}, {4, 0})
                                 .word(2, 5)
                                 .texts(5, {"a", "ca", "s", "sa"}, {1, 2, 3, 4, 0})
                                 .data(6);
  // The forms of the numeral, its sound, the other character, the letters sa and ca.
  EXPECT_THAT(keysOf("BrandName", 0x3010200, common, id("PF", 2)),
              ElementsAre(at("3"), at("叁"), at("三"), sound, at("a"), letters + 3, letters + 1));

  const auto codec = openPlugin("BrandName", 0x3010200, common);
  EXPECT_THAT(findKeys(*codec, "C:三"), ElementsAre(at("三")));
  EXPECT_THAT(findKeys(*codec, "C:三叁a"), ElementsAre(at("a"), at("三")));  // 叁 is frequent
  EXPECT_THAT(findKeys(*codec, "三"), ElementsAre(at("三")));                // as people type it
  EXPECT_THAT(findKeys(*codec, "A 三"), ElementsAre(at("a"), at("三")));
  EXPECT_THAT(findKeys(*codec, "H:三"), ElementsAre(sound));
  EXPECT_THAT(findKeys(*codec, "H:一"), ElementsAre());
  EXPECT_THAT(findKeys(*codec, "A:sa"), ElementsAre(letters + 3));
  EXPECT_THAT(findKeys(*codec, "A:s"), ElementsAre(letters + 2));
  EXPECT_THAT(findKeys(*codec, "A:"), ElementsAre());
}

}  // namespace
