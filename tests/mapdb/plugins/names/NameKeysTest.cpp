/*
 * Checks which keys the name plugins give for a search text, by packing small lists of names as
 * common data and asking KeysForQuery. A test calls open to choose a plugin version with its
 * lists, then find or findStreet, which return the keys in the order found. Names are numbered
 * from 1 in sorted order within their list, and the expected keys join such a number with its
 * area, state or country.
 */
#include <gmock/gmock.h>

#include <optional>

#include "mapdb/plugins/Registry.h"
#include "mapdb/plugins/names/Packing.h"
#include "mapdb/text/Query.h"

// The keys that searches for places and streets look for.
namespace {

using namespace name_packing;
using testing::ElementsAre;

class NameKeys : public testing::Test {
 protected:
  // The plugin with this common data.
  void open(const char* encoding, uint32_t version, const std::string& common) {
    for (const RegisterAttrImpl& plugin : plugins_)
      if (plugin.name == std::string(encoding) && plugin.version == version)
        codec_.emplace(plugin, common);
    ASSERT_TRUE(codec_ && *codec_);
  }

  std::vector<uint32_t> find(const std::string& query) {
    AttrKeys keys;
    // A query that finds nothing, or is no query of this kind, still has to return true; the empty
    // list is the answer.
    EXPECT_TRUE((*codec_)->KeysForQuery(query.c_str(), keys));
    return {keys.begin(), keys.end()};
  }

  // An area without its own names has index 4; the state in the key is 2.
  std::vector<uint32_t> findStreet(QueryType type, const std::string& name, uint32_t area,
                                   unsigned stateBit = 18, int32_t kind = 0) {
    StreetQuery query(type);
    if (area != noFeatIndex) query.adminId = {1, area};
    query.name = name;
    // The state starts at bit 18 or 24, depending on the layout of the admin key. With stateBit 31
    // the 2 is shifted out of the 32 bits, which leaves 0 and thus no state.
    query.adminKey = 2u << stateBit;
    query.nameKind = kind;
    return find(query.ToQuery());
  }

  const std::vector<RegisterAttrImpl> plugins_ = RegisterNamesAttrs();
  std::optional<plugin_table::Codec> codec_;
};

constexpr auto exact = QueryType::Exact, prefix = QueryType::Prefix;
constexpr uint32_t anyArea = noFeatIndex;
// A dictionary of no words: the count 0, the sizes of the two tables, then the tables themselves.
const std::string noDictionary =
    u16(0) + u32(Codes<char>({'A'}, '?').table().size(), Codes<uint16_t>({0}, 1).table().size()) +
    Codes<char>({'A'}, '?').table() + Codes<uint16_t>({0}, 1).table();

// OAK HILL is number 2 of its city and 3 of all.
const Words all = {"ELM STREET", "OAK", "OAK HILL", "PINE"};
const std::string tries =
    noDictionary + sized(enumTrie(all)) + sized(multiTrie({{3, {"OAK", "OAK HILL"}}}));

TEST_F(NameKeys, FindStreetsOfAnArea) {
  open("SingleName", 0x3080000, tries + sized(region::listTrie(all)));
  // A key has the area above bit 12 and the name's number in that area below, so 0x3002 is OAK
  // HILL in area 3. Area 4 has no list, so the state marks the key and the number is that of the
  // whole list: OAK is 2 there.
  EXPECT_THAT(findStreet(prefix, "oa", 3), ElementsAre(0x3001, 0x3002));
  EXPECT_THAT(findStreet(prefix, "N Oak Hills", 3), ElementsAre(0x3002));  // the longest
  EXPECT_THAT(findStreet(exact, "OAK HILL", 3), ElementsAre(0x3002));
  EXPECT_THAT(findStreet(prefix, "ELM", 3), ElementsAre());
  EXPECT_THAT(findStreet(prefix, "OAK", 4), ElementsAre(0xFFFFD002, 0xFFFFD003));
  EXPECT_THAT(findStreet(exact, "elm st", 4, 31), ElementsAre(0xFFFF0001));  // no state
  EXPECT_THAT(findStreet(static_cast<QueryType>(3), "OAK", 3), ElementsAre());
}

TEST_F(NameKeys, FindStreetsAsTheyMayBeMeant) {
  // Area 3 and the whole list hold the same names, so one number serves both: OAK COURT is 3 and
  // gives 0x3003 or 0x80000003. "nw ct" drops the direction and reads ct as COURT, which also
  // begins COURTSIDE DRIVE.
  const Words names = {"COURT", "COURTSIDE DRIVE", "OAK COURT", "ŁąKOWA"};
  open("SingleName", 0x3080000,
       noDictionary + sized(enumTrie(names)) + sized(multiTrie({{3, names}})) +
           sized(region::listTrie(names)));
  const struct {
    const char* name;
    int32_t kind;
    std::vector<uint32_t> found;
  } cases[] = {{"oak co", StreetQuery::AsWritten, {}},
               {"oak co", StreetQuery::Unfinished, {3}},
               {"nw ct", StreetQuery::AsWritten, {2, 1}},
               {"łąkowa", StreetQuery::AsWritten, {4}},
               {"Łąkowa", StreetQuery::AsWritten, {4}}};
  for (const auto& [name, kind, found] : cases)
    for (const auto& [area, mark] : {std::pair{3u, 0x3000u}, {anyArea, 0x80000000}}) {
      std::vector<uint32_t> keys;
      for (const uint32_t number : found) keys.push_back(number | mark);
      EXPECT_EQ(findStreet(prefix, name, area, 18, kind), keys) << name;
    }
}

TEST_F(NameKeys, FindStreetsAnywhere) {
  open("SingleName", 0x3080000, tries + sized(region::listTrie(all)));
  EXPECT_THAT(findStreet(prefix, "Oak", anyArea), ElementsAre(0x80000002, 0x80000003));
  EXPECT_THAT(findStreet(exact, "Oak", anyArea), ElementsAre(0x80000002));
  EXPECT_THAT(findStreet(prefix, "PINES", anyArea), ElementsAre(0x80000004));
  EXPECT_THAT(findStreet(exact, "ASH", anyArea), ElementsAre());
  EXPECT_THAT(find("no street query"), ElementsAre());

  // Without the last list there are no keys from 0x80000000 up, and a search anywhere falls back
  // to keys marked by the state.
  open("SingleName", 0x3070100, tries);
  EXPECT_THAT(findStreet(prefix, "Oak H", anyArea), ElementsAre(0xFFFFD002));
  EXPECT_THAT(findStreet(prefix, "Oak H", 3), ElementsAre(0x3002));
}

TEST_F(NameKeys, FindStreetsByTheirLatinSpelling) {
  open("SingleName", 0x3050000,
       tries + sized(enumTrie({"XJ", "XT"})) + sized(multiTrie({{3, {"XJ"}}})));
  // The last argument picks the list: 0 the names, 1 the other spellings. Their numbers go on
  // after the names: area 3 has two names, so XJ is 3, and the whole list has four, so XJ and XT
  // are 5 and 6.
  EXPECT_THAT(findStreet(prefix, "oak", 3, 24), ElementsAre(0x3001, 0x3002));
  EXPECT_THAT(findStreet(prefix, "oak", anyArea, 24), ElementsAre(0xFFFFD002, 0xFFFFD003));
  EXPECT_THAT(findStreet(prefix, "N oak", 3, 24), ElementsAre());  // names stay as they are
  EXPECT_THAT(findStreet(prefix, "xj", 3, 24, 1), ElementsAre(0x3003));
  EXPECT_THAT(findStreet(prefix, "x", 4, 24, 1), ElementsAre(0xFFFFD005, 0xFFFFD006));
  EXPECT_THAT(findStreet(prefix, "x", 3, 24, 2), ElementsAre());
}

TEST_F(NameKeys, EndAtTheLimit) {
  // All 1200 names begin with A, more than a search may return, whether it uses the area's list,
  // the state's or the whole one.
  Words many;
  for (uint32_t i = 0; i < 1200; ++i) many.insert("A" + std::to_string(10000 + i));
  open("SingleName", 0x3080000,
       noDictionary + sized(enumTrie(many)) + sized(multiTrie({{3, many}})) +
           sized(region::listTrie(many)));
  for (const uint32_t area : {3u, 4u, anyArea})
    EXPECT_EQ(findStreet(prefix, "A", area).size(), AttrKeys::mostKeys);
}

const std::string twoCountries = u32(2) + zeroEnded({"US", "CA"});  // CA is number 0

// Cities 1 to 3 share the number 0; 10 and 11 the number 2.
const Words elevenCities = {"A", "B", "C", "D", "E", "F", "G", "H", "I", "SAN DIEGO", "SAN JOSE"};

TEST_F(NameKeys, FindAdminAreasByFieldsOfTheirKeys) {
  const std::string states = sized(multiTrie({{1, {"MAINE", "MARYLAND"}}}));
  // Fields with all bits set, state 63 and city 1023, stand for none. A query runs country, city,
  // state. A whole state name also brings its cities, whose eleven names share the numbers 0 to 2,
  // while "main" is a mere beginning and brings the state alone.
  const auto key = [](uint32_t country, uint32_t state, uint32_t city) {
    return country << 30 | state << 24 | city << 14;
  };
  open("AdminInfo", 0x3020000,
       twoCountries + states + sized(lzTrie(elevenCities)) + sized(lzTrie({"WEST"})));
  EXPECT_THAT(find("2,!!"), ElementsAre(key(0, 63, 1023), key(1, 63, 1023)));
  EXPECT_THAT(find("2,FR!!"), ElementsAre());
  EXPECT_THAT(find("2,US!!"), ElementsAre(key(1, 1, 1023), key(1, 2, 1023)));
  EXPECT_THAT(find("2,CA!!"), ElementsAre());
  EXPECT_THAT(find("2,us!!main"), ElementsAre(key(1, 1, 1023)));
  EXPECT_THAT(find("2,US!!MAINE"), ElementsAre(key(1, 1, 0), key(1, 1, 1), key(1, 1, 2)));
  EXPECT_THAT(find("2,US!SAN!"), ElementsAre(key(1, 0, 2)));
  EXPECT_THAT(find("2,US!SAN!MA"), ElementsAre(key(1, 1, 2), key(1, 2, 2)));
  EXPECT_THAT(find("2,US!X!MA"), ElementsAre());
  EXPECT_THAT(find("1,US!SAN JOSE!MAINE"), ElementsAre(key(1, 1, 2)));
  for (const char* none : {"1,US!SAN!MAINE", "1,US!SAN JOSE!", "1,US!!MAINE", "3,US!A!MAINE"})
    EXPECT_THAT(find(none), ElementsAre()) << none;

  const auto wideKey = [](uint32_t country, uint32_t state, uint32_t city) {
    return country << 27 | state << 19 | city;
  };
  open("AdminInfo", 0x3030000, twoCountries + states + sized(enumTrie(elevenCities)));
  // All 27 bits below the country are set: 0x7FFFFFF for country 0 and 1 << 27 more, 0xFFFFFFF,
  // for country 1.
  EXPECT_THAT(find("2,!!"), ElementsAre(0x7FFFFFF, 0xFFFFFFF));
  EXPECT_THAT(find("2,US!!MAINE"), ElementsAre(wideKey(1, 1, 0x7FFFF)));
  EXPECT_THAT(find("1,US!SAN JOSE!MAINE"), ElementsAre(wideKey(1, 1, 2)));
}

TEST_F(NameKeys, FindAdminAreasByTheNumbersOfTheirNames) {
  const auto key = [](uint32_t country, uint32_t state, uint32_t city) {
    return country << 27 | state << 18 | city;
  };
  // The byte behind \x01 is the name's number. States keep it, so MARYLAND with 5 comes before
  // MAINE with 7. Cities 10 and 11 both become 2 in the key and give one key together, and 20
  // becomes 4. A missing field is 0 here.
  open("MultiLangAdmin", 0x3000101,
       twoCountries + u32(0) + sized(multiTrie({{1, {"MAINE\x01\x07", "MARYLAND\x01\x05"}}})) +
           sized(enumTrie({"San Diego\x01\x0A", "San Jose\x01\x0B", "San\x01\x14"})) + u32(0));
  EXPECT_THAT(find("2,!!"), ElementsAre(key(0, 0, 0), key(1, 0, 0)));
  EXPECT_THAT(find("2,US!!"), ElementsAre(key(1, 5, 0), key(1, 7, 0)));
  EXPECT_THAT(find("2,US!!MAIN"), ElementsAre(key(1, 7, 0)));
  EXPECT_THAT(find("2,US!SAN!"), ElementsAre(key(1, 0, 2), key(1, 0, 4)));
  EXPECT_THAT(find("2,US!SAN J!MA"), ElementsAre(key(1, 5, 2), key(1, 7, 2)));
  EXPECT_THAT(find("1,US!SAN!MAINE"), ElementsAre(key(1, 7, 4)));
  for (const char* none : {"1,US!SAN!", "1,US!!MAINE", "1,US!SAN!MAIN", "2,CA!!", "2,US!X!"})
    EXPECT_THAT(find(none), ElementsAre()) << none;
}

}  // namespace
