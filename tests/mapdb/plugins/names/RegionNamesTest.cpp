/*
 * Checks name searches and name attributes against a small region that is drawn as text and opened
 * as a database. A search goes through the reader and yields feature ids, which read() turns into
 * attribute objects; expected ids come from the same drawn map. The later tests go below the
 * search, comparing the index keys of streets with those of queries and reading attributes through
 * plugins picked by encoding and version.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cstring>
#include <memory>

#include "mapdb/attributes/AttrAdminArea.h"
#include "mapdb/attributes/AttrFeatureId.h"
#include "mapdb/attributes/AttrSingleName.h"
#include "mapdb/attributes/AttrStreetAddress.h"
#include "mapdb/files/OrvikEnv.h"
#include "mapdb/geometry/TextOutputStream.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/query/ReadAttr.h"
#include "mapdb/text/Query.h"
#include "support/OpenRegion.h"

// Searches for streets and places of a made region, and the names that its roads give.
namespace {

using namespace Qz::MapDb;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

// GoogleTest makes a new fixture for each test, so each one opens the region anew. The helpers go
// from a query to ids and from ids to names.
class RegionNamesTest : public testing::Test {
 protected:
  template <typename Family>
  Family* read(const FeatureId& id, const char* name) {
    return ReadAttr<Family>(reader_, id, name);
  }

  FeatureId idOf(const region::Feature& feature) const { return {feature.set, feature.index}; }

  // A failed query is reported but doesn't stop the test; the list then holds whatever the results
  // give.
  std::vector<FeatureId> find(const char* type, const char* attribute, const BaseQuery& query) {
    ResultSet results;
    EXPECT_EQ(reader_->Query(results, type, true, attribute, query.ToQuery().c_str()), 0u);
    std::vector<FeatureId> found;
    while (results.Next(false)) found.push_back(results.GetFeatureId());
    return found;
  }
  // Without an admin the query keeps an empty id, and streets of both cities can match. Names are
  // kept once per street found, so equal names in two cities appear twice.
  std::vector<std::string> findStreets(QueryType type, const std::string& name,
                                       const FeatureId& admin = {}) {
    StreetQuery query(type);
    query.name = name;
    query.adminId = admin;
    std::vector<std::string> names;
    for (const FeatureId& id : find("ST", PlombSymbol::ATTRNAME_STREET_NAME, query)) {
      auto* const street = read<AttrSingleName>(id, PlombSymbol::ATTRNAME_STREET_NAME);
      // A street whose name can't be read shows as "?" in the failed comparison, where a null
      // pointer would end the run.
      names.push_back(street ? street->GetName() : "?");
    }
    return names;
  }
  std::vector<FeatureId> findCities(const char* state, const char* city) {
    return find("AD", PlombSymbol::ATTRNAME_ADMIN_INFO,
                CityQuery(QueryType::Prefix, Admin("USA", state, city, "")));
  }

  // Must stay ahead of map_ and reader_, which are set from it: members are initialized in the
  // order they are declared.
  const OpenRegion open_{R"(
        A----B----C----D
        |    |    |    |
        E----F----G----H

        city "SPRINGTOWN"
        city "FALLTOWN"
        road ABCD "OAK STREET" also="OLD ROAD" number="I 80" left=1-99 right=2-98
        road EFGH "OAK HILL AVENUE"
        road AE "ELM STREET"
        road DH "OAK STREET" city="FALLTOWN"
        area ABFE "WEST PARK")"};
  const region::MadeRegion& map_ = open_.map;
  OrvikReader* const reader_ = open_.reader;
};

TEST_F(RegionNamesTest, StreetsAreFoundByTheirNames) {
  const FeatureId springtown = idOf(map_.feature("AD", 0)), falltown = idOf(map_.feature("AD", 1));
  // Neither the small letters nor the leading "n" may hinder the match. OAK STREET comes twice,
  // once from ABCD and once from DH in FALLTOWN.
  EXPECT_THAT(findStreets(QueryType::Prefix, "n oak"),
              UnorderedElementsAre("OAK HILL AVENUE", "OAK STREET", "OAK STREET"));
  // The city now leaves out the OAK STREET of DH.
  EXPECT_THAT(findStreets(QueryType::Prefix, "Oak", springtown),
              UnorderedElementsAre("OAK HILL AVENUE", "OAK STREET"));
  // Even an exact search has to take "st" for STREET.
  EXPECT_THAT(findStreets(QueryType::Exact, "oak st", falltown), ElementsAre("OAK STREET"));
  EXPECT_THAT(findStreets(QueryType::Prefix, "ASH"), ElementsAre());
}

TEST_F(RegionNamesTest, PlacesAreFoundByTheirNames) {
  const FeatureId springtown = idOf(map_.feature("AD", 0)), falltown = idOf(map_.feature("AD", 1));
  // The state is matched by its beginning as well: "CAL" finds CALIFORNIA. In the next two
  // searches an empty state or city sets no limit.
  EXPECT_THAT(findCities("CAL", "SPRING"), ElementsAre(springtown));
  EXPECT_THAT(findCities("", "F"), ElementsAre(falltown));
  EXPECT_THAT(findCities("CAL", ""), UnorderedElementsAre(springtown, falltown));
  EXPECT_THAT(findCities("NEVADA", ""), ElementsAre());
}

TEST_F(RegionNamesTest, RoadsGiveTheirAddresses) {
  const FeatureId road = idOf(map_.road("AB"));
  auto* const address =
      read<AttrMultiLanguageStreetAddress>(road, PlombSymbol::ATTRNAME_STREET_ADDRESS);
  ASSERT_TRUE(address);
  // Each getter below returns a count and points this at its own list, so the count is asserted
  // before the pointer is used.
  const StreetAddressEx* streets = nullptr;
  ASSERT_EQ(address->GetAddressOfAN(&streets), 1u);
  EXPECT_EQ(streets->GetStreetName(), "OLD ROAD");
  ASSERT_EQ(address->GetAddressOfRN(&streets), 1u);
  EXPECT_EQ(streets->GetStreetName(), "I 80");
  ASSERT_EQ(address->GetAddressOfON(&streets), 1u);
  EXPECT_EQ(streets->GetStreetName(), "OAK STREET");
  const HouseNumberInfo* numbers = nullptr;
  ASSERT_EQ(streets->GetHouseNumberList(&numbers), 1u);
  // AB is the first stretch of ABCD, so its sides begin where the ranges 1-99 and 2-98 do.
  EXPECT_EQ(numbers->GetHouseNumberLeft().GetFromNumber(), "1");
  EXPECT_EQ(numbers->GetHouseNumberRight().GetFromNumber(), "2");

  const RoadAdmin* const left = address->GetAdminLeft();
  ASSERT_TRUE(left);
  // Compares pointers: a second call has to give the same object, not an equal copy.
  EXPECT_EQ(address->GetAdminLeft(), left);
  const AdminArea* areas = nullptr;
  ASSERT_EQ(left->GetAdminArea(nullptr, &areas), 1u);
  EXPECT_EQ(areas->GetCity(), "SPRINGTOWN");
  EXPECT_EQ(areas->GetState(), "CALIFORNIA");
  EXPECT_EQ(*address->GetAdminRight(), *left);

  // Two ways to ask whether the road belongs to a street must agree: the street's own list of
  // roads and CheckAdminSide(). ELM STREET lists AE alone, for example, so there the answer for AB
  // must be zero.
  for (uint32_t i = 0; i < map_.count("ST"); ++i) {
    const FeatureId street = idOf(map_.feature("ST", i));
    auto* const roads = read<AttrMultiFeatureIds>(street, PlombSymbol::ATTRNAME_RD_IDS);
    ASSERT_TRUE(roads);
    bool isPart = false;
    for (uint32_t r = 0; r < roads->GetFeatureIdCount(); ++r)
      isPart |= *roads->GetFeatureId(r) == road;
    EXPECT_EQ(address->CheckAdminSide(street) != 0, isPart);
  }
}

// What a writer of databases would index is what the region's index holds.
TEST_F(RegionNamesTest, StreetsHaveTheKeysThatFindThem) {
  // The same i picks the ST feature and the entry in region().streets, so both must be in the same
  // order.
  for (uint32_t i = 0; i < map_.count("ST"); ++i) {
    const FeatureId street = idOf(map_.feature("ST", i));
    const FeatSetBase& features = *reader_->GetFeatSet(street.featSet);
    // An attribute's id leads to its number within this feature set, and that number to the codec.
    const uint32_t attr = reader_->GetAttrId("ST", PlombSymbol::ATTRNAME_STREET_NAME);
    const AttrImplBase& codec =
        *features.GetCodec(static_cast<uint32_t>(features.GetAttrNumber(attr)));
    AttrKeys keys, ofCity, anywhere;
    ASSERT_TRUE(codec.KeysForAttribute(reader_, street, keys));
    StreetQuery query(QueryType::Exact);
    query.name = map_.region().streets[i].name;
    // Has to run before adminId is set, because the same query object then serves for the city's
    // key.
    codec.KeysForQuery(query.ToQuery().c_str(), anywhere);
    query.adminId = idOf(map_.feature("AD", map_.region().streets[i].admin));
    codec.KeysForQuery(query.ToQuery().c_str(), ofCity);
    // Order counts here: a street gives the key within its city first, then the one without a
    // city.
    EXPECT_THAT(std::vector<uint32_t>(keys.begin(), keys.end()),
                ElementsAre(ofCity[0], anywhere[0]));

    const AttrValuePtr value = MakeAttrValue(&codec, reader_);
    EXPECT_EQ(value->FromFeature(street), 0u);
    EXPECT_EQ(dynamic_cast<AttrSingleName&>(*value).GetName(), map_.region().streets[i].name);
    // A road has no street name of this kind, so reading must report an error.
    EXPECT_NE(value->FromFeature(idOf(map_.road("AB"))), 0u);
  }
}

TEST_F(RegionNamesTest, WritersCopyTheAttributesOfFeatures) {
  const FeatureId springtown = idOf(map_.feature("AD", 0)), road = idOf(map_.road("AE"));
  const std::string city =
      std::to_string(springtown.featSet) + ',' + std::to_string(springtown.index);
  const std::string roads = std::to_string(road.featSet) + ',' + std::to_string(road.index);
  // ELM STREET is the one street name in the drawing that starts with E. Its position in the list
  // serves as its ST index too; a second such name could make the rows below pick another street.
  const auto elmStreet = std::find_if(map_.region().streets.begin(), map_.region().streets.end(),
                                      [](const auto& street) { return street.name[0] == 'E'; });
  const auto elm = static_cast<uint32_t>(elmStreet - map_.region().streets.begin());
  const struct {
    const char* encoding;
    uint32_t version;
    const char* type;
    uint32_t item;
    std::string text;
  } cases[] = {
      {"SingleName", 0x3020000, "ST", elm, "ELM STREET"},
      {"SingleName", 0x3010100, "ST", elm, "ELM STREET"},
      {"FeatureId", 0x3010000, "ST", elm, city},
      {"MultiFeatureIds", 0x3010100, "ST", elm, roads},
      {"MultiName", 0x3020000, "AF", 0, "%ON\\29,WEST PARK"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.encoding);
    EncodingInfo encoding;
    std::strcpy(encoding.name, c.encoding);
    encoding.version = c.version;
    // Name and version together choose the plugin, which is why SingleName has two rows that
    // expect the same text.
    const RegisterAttrImpl* const plugin = open_.environment().GetAttrMgr().FindEncoding(encoding);
    ASSERT_TRUE(plugin);
    // Declared before the value that is made with its raw pointer, so it is destroyed after that
    // value.
    const std::unique_ptr<AttrImplBase> codec(plugin->create());
    const AttrValuePtr value = MakeAttrValue(codec.get(), reader_);
    const FeatureId feature = idOf(map_.feature(c.type, c.item));
    EXPECT_EQ(value->FromFeature(feature), 0u);
    TextOutputStream text;
    EXPECT_TRUE(value->ToPlomb(&text));
    EXPECT_EQ(text.Text(), c.text);
    EXPECT_NE(value->FromFeature(road), 0u);  // roads have no such attribute
    // Runs after the failed read from the road, and the order matters: MultiName must still equal
    // its area, while the other four rows must not equal their street. The std::string makes ==
    // compare letters, not pointers.
    EXPECT_EQ(value->EqualTo(reader_, feature), c.encoding == std::string("MultiName"));
  }
}

}  // namespace
