/*
 * Builds the columns by which streets, roads, admin areas and airports are named, linked and
 * found. Names are gathered in sorted sets; a trie of each set goes into the column's common part,
 * while index keys and packed values hold a word's rank in the same set, so both must come from
 * exactly the same words. Packing functions share ownership of the tables made here but only refer
 * to the region and to other feature sets, which must outlive them. The sets of streets and roads
 * look up the sets they link to, so those must exist beforehand.
 */
#include <algorithm>
#include <cstdlib>
#include <memory>
#include <numeric>

#include "mapdb/codecs/EnumTrieWriter.h"
#include "mapdb/text/GeocodeStringUtils.h"
#include "region/Sets.h"
#include "region/Tables.h"

namespace region {
namespace {

using Qz::MapDb::MultiLzTrieCreate;
using Words = std::set<std::string>;

std::string enumTrie(const Words& words) {
  Qz::MapDb::LzTrie::EnumTrie trie;
  trie.Build(words);
  std::string bytes;
  trie.Write(bytes);
  return bytes;
}

std::string multiTrie(const std::map<uint32_t, Words>& tries) {
  std::string bytes;
  MultiLzTrieCreate::BuildMultiTrie(tries, bytes);
  return bytes;
}

// The size in front tells a reader where the block ends and the next one begins.
void appendSized(Bytes& out, const std::string& block) {
  out.u32(static_cast<uint32_t>(block.size())).append(block);
}

// The numbers that a trie gives its words: from 1, in their order. The words must outlive it.
class Ranks {
 public:
  Ranks() = default;
  explicit Ranks(const Words& words) : sorted_(words.begin(), words.end()) {}

  uint32_t operator()(std::string_view word) const {
    // A binary search, which works because a set hands over its words sorted. Of three words the
    // second gets 2. A word that is not in the list gets the rank of the next greater one instead
    // of an error, so ask only for words that were put in.
    return static_cast<uint32_t>(std::ranges::lower_bound(sorted_, word) - sorted_.begin()) + 1;
  }

 private:
  std::vector<std::string_view> sorted_;
};

// For short lists.
uint32_t rank(const Words& words, const std::string& word) {
  // Walks the set from its start, so the time grows with the list. An unknown word would get one
  // more than the number of words.
  return static_cast<uint32_t>(std::distance(words.begin(), words.find(word))) + 1;
}

// --- Streets

// As searches look for it.
std::string normalised(const std::string& name) {
  std::string text;
  // Upper case comes first, so names that differ only in case end up as one entry of the
  // dictionary.
  Qz::MapDb::GeocodeStringUtils::NormalizeStreetName(Qz::MapDb::StringToUpper(name), text);
  return text;
}

std::string streetDictionary(const Words& names, const std::map<uint32_t, Words>& ofAdmins) {
  const std::string characters = allBytes().data();
  const std::string words = CodeTable({std::string(2, '\0')}).data();
  Bytes out;
  // The sizes of the two code tables stand ahead of both. The three tries that follow bring their
  // own sizes: all names, the names by admin area, and the list.
  out.u16(1).u32(static_cast<uint32_t>(characters.size()));
  out.u32(static_cast<uint32_t>(words.size())).u32(0);
  out.append(characters).append(words).zeroEnded("A");  // a word that no name uses
  appendSized(out, enumTrie(names));
  appendSized(out, multiTrie(ofAdmins));
  appendSized(out, listTrie(names));
  return out.data();
}

// Runs of characters, each after a flag; a blank ends a run and a zero the name.
void packStreetName(Bytes& out, const CodeTable& characters, const std::string& name) {
  // "Elm St" becomes a flag, E, l, m, a blank, a flag, S, t and a zero. An empty name is still a
  // flag and a zero.
  out.bits(1, 1);
  for (const char c : name) {
    characters.pack(out, {c});
    if (c == ' ') out.bits(1, 1);
  }
  characters.pack(out, {'\0'});
}

// A count, then what the left side has, the right one, or both.
void packHouseNumbers(Bytes& out, const Road& road) {
  const HouseNumbers &left = road.left, &right = road.right;
  // 1 means left only, 2 right only and 3 both.
  const uint32_t sides = (left.isEmpty() ? 0 : 1) + (right.isEmpty() ? 0 : 2);
  out.u8(sides != 0);
  if (sides == 0) return;
  const HouseNumbers& first = left.isEmpty() ? right : left;
  out.bits(sides, 2);
  // With both sides, the right one is written as its distance from the left. Left 1 to 9 and right
  // 2 to 12 give the number 1, the length 8, then 1 for the first numbers and 3 for the last.
  packNumber(out, first.first);
  out.u32(first.last - first.first);
  if (sides == 3) out.u32(right.first - left.first).u32(right.last - left.last);
}

// All places, then all numbers as values, then as texts.
void packHouses(Bytes& out, const std::vector<House>& houses) {
  out.align().u16(static_cast<uint32_t>(houses.size()));
  for (const House& house : houses) packPoint(out, house.at);
  const auto digits = [](const House& house) { return std::to_string(house.number); };
  const auto size = [&](const House& house) { return static_cast<uint32_t>(digits(house).size()); };
  // The size here counts the digits alone, while the text below includes the suffix. House 12a
  // gives 1, 12 and 2 here, and there the size 3 with "12a".
  for (const House& house : houses) out.u8(1).u16(house.number).u8(size(house));
  for (const House& house : houses) {
    const std::string text = digits(house) + house.suffix;
    out.u8(static_cast<uint32_t>(text.size())).append(text);
  }
}

// --- Admin areas

// States and cities by name. Behind each name stand two bytes; the last is the number by which
// queries find the area. Numbers repeat where there are too many: a query then looks at more areas.
struct AdminNames {
  struct Name {
    std::string city, language;
  };
  static std::vector<Name> namesOf(const Admin& admin) {
    std::vector<Name> names{{admin.city, admin.language}};
    if (!admin.otherCity.empty()) names.push_back({admin.otherCity, admin.otherLanguage});
    return names;
  }

  // Works in stages, because a rank is final only when its set is complete: one more country would
  // shift those after it. So countries and languages are filled first, then the names of states
  // and cities are collected, and only then are numbers given out.
  explicit AdminNames(const Region& region) {
    for (const Admin& admin : region.admins) {
      countries.insert(admin.country);
      for (const Name& name : namesOf(admin)) languages.insert(name.language);
    }
    // Kept by country, so that states of the same name in two countries are numbered apart.
    std::map<std::string, std::set<std::string>> stateNames;
    std::set<std::string> cityNames;
    for (const Admin& admin : region.admins) {
      if (!admin.state.empty()) stateNames[admin.country].insert(admin.state);
      for (const Name& name : namesOf(admin)) cityNames.insert(name.city);
    }
    for (const auto& [country, names] : stateNames) {
      uint32_t number = 0;
      for (const std::string& name : names) {
        // Runs from 1 to 255 and then starts again, so the 256th state of a country shares 1 with
        // the first. It is never 0, which stands for no state and would put a zero byte into the
        // numbered name.
        stateNumbers[{country, name}] = number % 255 + 1;
        states[rank(countries, country) - 1].insert(numbered(name, number++ % 255 + 1));
      }
    }
    uint32_t number = 0;
    for (const std::string& name : cityNames) {  // five numbers share a key
      // The first city gets 5, the 51st 255 and the 52nd 5 again, so the number still fits into
      // the one byte behind the name. Index keys use it divided by five, which gives 1 to 51.
      cityNumbers[name] = 5 * (number++ % 51 + 1);
      cities.insert(numbered(name, cityNumbers[name]));
    }
    // Must come last, as it ranks the finished names. It holds views into the texts of cities, so
    // a copy of this object would still point into the original; users share one object instead.
    cityRanks = Ranks(cities);
  }

  static std::string numbered(const std::string& name, uint32_t number) {
    return name + '\x01' + static_cast<char>(number);
  }

  // Countries and languages count from 0, unlike the ranks of states and cities, which start at 1.
  uint32_t country(const Admin& admin) const { return rank(countries, admin.country) - 1; }
  uint32_t language(const Name& name) const { return rank(languages, name.language) - 1; }
  uint32_t stateNumber(const Admin& admin) const {
    const auto found = stateNumbers.find({admin.country, admin.state});
    return found == stateNumbers.end() ? 0 : found->second;
  }
  uint32_t state(const Admin& admin) const {
    // The largest value of the ten bits that a state gets in the packed record, so no rank of a
    // real state may reach it.
    constexpr uint32_t noState = 1023;
    if (admin.state.empty()) return noState;
    // The rank is among the states of the same country, and it is the full name with its number
    // that is looked up, since that is what the trie holds.
    return rank(states.at(country(admin)), numbered(admin.state, stateNumber(admin)));
  }
  uint32_t city(const Name& name) const {
    return cityRanks(numbered(name.city, cityNumbers.at(name.city)));
  }

  std::string common() const {
    Bytes out;
    for (const Words* list : {&countries, &languages}) {
      out.u32(static_cast<uint32_t>(list->size()));
      for (const std::string& text : *list) out.zeroEnded(text);
    }
    // The states come as one trie for each country, under the country's number from 0; the cities
    // of all countries share one.
    appendSized(out, multiTrie(states));
    appendSized(out, enumTrie(cities));
    return out.u32(0).data();  // no parts of cities
  }

  Words countries, languages, cities;
  Ranks cityRanks;
  std::map<uint32_t, Words> states;  // by country
  std::map<std::pair<std::string, std::string>, uint32_t> stateNumbers;
  std::map<std::string, uint32_t> cityNumbers;
};

uint32_t adminKey(uint32_t country, uint32_t state, uint32_t city) {
  // The city fills the bits below 18, the state nine bits from there and the country the top five,
  // which leaves room for 32 countries. Country 1, state 2 and city 3 give 134217728 + 524288 + 3
  // = 134742019. A zero part leaves that level open.
  return country << 27 | state << 18 | city;
}

}  // namespace

void addStreetColumns(const Region& region, const Sets& sets, FeatureSet& streets) {
  // Both sets are used without a check, so a region with streets needs admin areas and roads as
  // well.
  const FeatureSet& admins = *sets.find("AD");
  const FeatureSet& roads = *sets.find("RF");

  std::vector<std::string> filedAs;
  Words names;
  std::map<uint32_t, Words> ofAdmins;
  for (const Street& street : region.streets) {
    // The normalised names stay in the order of the streets, so that the keys below can be made
    // without normalising again; the set drops duplicates.
    names.insert(filedAs.emplace_back(normalised(street.name)));
    // The admin area goes by its index in the filing, not by its number in the region. The tries
    // and the keys must agree on this.
    ofAdmins[admins.filing.index(street.admin)].insert(filedAs.back());
  }
  // Shared with the packing function, which is still needed when this method has returned.
  const auto characters = std::make_shared<CodeTable>(allBytes());
  Column& name = streets.add("Street Name", "SingleName", 0x3080000,
                             [&region, characters](Bytes& out, uint32_t street) {
                               packStreetName(out, *characters, region.streets[street].name);
                             });
  name.common = streetDictionary(names, ofAdmins);
  name.isIndexed = true;
  const Ranks amongAll(names);
  const std::map<uint32_t, Ranks> inAdmin(ofAdmins.begin(), ofAdmins.end());
  for (uint32_t i = 0; i < region.streets.size(); ++i) {
    const uint32_t admin = admins.filing.index(region.streets[i].admin);
    // Each street is found in two ways. Within its admin area the key is the rank there in the low
    // 12 bits and the area above them: the second name in area 3 gives 2 + 12288 = 12290. The 12
    // bits allow 4095 different names in an area.
    name.keys.emplace_back(inAdmin.at(admin)(filedAs[i]) | admin << 12, i);
    // The top bit marks a rank among all names: the fifth gives 0x80000005. Streets of the same
    // normalised name share the key.
    name.keys.emplace_back(amongAll(filedAs[i]) | 0x80000000, i);
  }

  streets.add("Ad Id", "FeatureId", 0x3000000, [&](Bytes& out, uint32_t street) {
    admins.packId(out, region.streets[street].admin);
  });
  const auto roadsOf =
      std::make_shared<std::vector<std::vector<uint32_t>>>(region.roadsOfStreets());
  streets.add("Rd Ids", "MultiFeatureIds", 0x3000001,
              [&roads, roadsOf](Bytes& out, uint32_t street) {
                const std::vector<uint32_t>& list = (*roadsOf)[street];
                out.align().u32(static_cast<uint32_t>(list.size()));
                for (const uint32_t road : list) roads.packId(out, road);
              });

  const auto houses = std::make_shared<std::vector<std::vector<House>>>(region.streets.size());
  // Sorted by street once, so that packing a street need not search all houses.
  for (const House& house : region.houses) (*houses)[house.street].push_back(house);
  streets
      .add("Point Address", "PointAddress", 0x3000000,
           [houses](Bytes& out, uint32_t street) { packHouses(out, (*houses)[street]); })
      .has = [houses](uint32_t street) { return !(*houses)[street].empty(); };
}

// The streets that a road is part of, with the house numbers at its official name; or, for a road
// without a name, its city.
void addAddressColumn(const Region& region, const Sets& sets, FeatureSet& roads) {
  const FeatureSet *const streets = sets.find("ST"), *const admins = sets.find("AD");
  // A road without a name links to its city, so without admin areas the column cannot be made.
  if (!admins) return;
  constexpr unsigned countWidth = 8;

  const std::string counts = groupTable(countWidth), numbers = groupTable(32);
  const std::string toAdmins = linkTable(admins->id);
  // Without streets no link to one is written, but the table's place must still be filled, so that
  // the others keep their positions.
  const std::string toStreets = streets ? linkTable(streets->id) : toAdmins;
  const auto tables = {&counts, &numbers, &numbers, &toStreets, &toAdmins};
  Bytes common;
  // One list drives both loops, which keeps the sizes in the order of the tables. The table for
  // 32-bit numbers is used twice and therefore written twice.
  for (const std::string* table : tables) common.u32(static_cast<uint32_t>(table->size()));
  common.u32(countWidth);
  for (const std::string* table : tables) common.append(*table);

  Column& column =
      roads.add("Address", "StreetAddress", 0x3020002,
                [&, streets, admins, adminOf = region.adminsOfRoads()](Bytes& out, uint32_t i) {
                  const Road& road = region.roads[i];
                  // A link is coded from the road's own id together with the target's, so the same
                  // street can have different codes at different roads.
                  const auto link = [&, own = roads.feature(i)](const Feature& target) {
                    out.u32(linkCode(own.set, own.index, target.set, target.index));
                  };
                  out.bits(road.mainStreet().has_value(), 1).bits(0, 2);  // the same on both sides
                  if (!road.mainStreet()) return link(admins->feature(adminOf[i]));
                  const auto lists = {&road.names, &road.otherNames, &road.routeNumbers};
                  // Each count is written with the 8 bits that countWidth announces in the common
                  // part.
                  for (const auto* list : lists) out.u8(static_cast<uint32_t>(list->size()));
                  bool isFirst = true;
                  for (const auto* list : lists)
                    for (const uint32_t street : *list) {
                      link(streets->feature(street));
                      // The house numbers go with the first street that is linked; the others get
                      // an empty road, so that the numbers are not repeated under each name.
                      packHouseNumbers(out, isFirst ? road : Road());
                      isFirst = false;
                    }
                });
  column.common = common.data();
}

namespace {

// The place that each feature lies in. Where there is an index, a query for a country, a state or a
// city, with or without its state, finds them.
void addAdminInfo(const Region& region, FeatureSet& set, const std::string& name,
                  const std::vector<uint32_t>& adminOf) {
  // Made once for the column and shared with its packing function, which also keeps its own copy
  // of adminOf, since callers pass temporaries.
  const auto names = std::make_shared<AdminNames>(region);
  Column& info =
      set.add(name, "MultiLangAdmin", 0x3000101, [&region, names, adminOf](Bytes& out, uint32_t i) {
        const Admin& admin = region.admins[adminOf[i]];
        const uint32_t country = names->country(admin);
        // The record holds the city's number undivided and goes by the main name, even if the area
        // has another.
        out.align().u32(
            adminKey(country, names->stateNumber(admin), names->cityNumbers.at(admin.city)));
        const std::vector<AdminNames::Name> own = AdminNames::namesOf(admin);
        out.u8(static_cast<uint32_t>(own.size())).u8(0).u8(country).u8(0);
        // Eight bytes for each name: 32 bits of zero, 16 for the city, 10 for the state and 6 for
        // the language, which allows 64 languages.
        for (const AdminNames::Name& one : own)
          out.u32(0)
              .u16(names->city(one))
              .bits(names->state(admin), 10)
              .bits(names->language(one), 6);
      });
  info.common = names->common();
  info.isIndexed = set.type == "AD";
  for (uint32_t i = 0; i < adminOf.size(); ++i) {
    const Admin& admin = region.admins[adminOf[i]];
    const uint32_t country = names->country(admin), state = names->stateNumber(admin);
    for (const AdminNames::Name& one : AdminNames::namesOf(admin)) {
      // For country 0, state 2 and a city numbered 15, divided to 3, the keys are 0 for the
      // country, 524288 with the state, 524291 with state and city, and 3 for the city without its
      // state. An area without a state has number 0 there, so its keys come in equal pairs. A
      // second name adds four more.
      const uint32_t city = names->cityNumbers.at(one.city) / 5;
      for (const uint32_t key : {adminKey(country, 0, 0), adminKey(country, state, 0),
                                 adminKey(country, state, city), adminKey(country, 0, city)})
        info.keys.emplace_back(key, i);
    }
  }
}

void addZipCode(const Region& region, FeatureSet& set) {
  Column& zip = set.add("Zip Code", "ZipCode", 0x3000000, [&](Bytes& out, uint32_t i) {
    out.align().u32(1).zeroEnded(region.admins[i].zip);
  });
  // Areas without a code have neither a value nor a key.
  zip.has = [&](uint32_t i) { return !region.admins[i].zip.empty(); };
  zip.isIndexed = true;
  for (uint32_t i = 0; i < region.admins.size(); ++i)
    if (!region.admins[i].zip.empty())
      zip.keys.emplace_back(std::strtoul(region.admins[i].zip.c_str(), nullptr, 10), i);
}

void addCentre(const Region& region, FeatureSet& set, const std::string& name) {
  // The centre is read without a check, so each admin area must have one.
  set.add(name, "Point", 0x3010000,
          [&](Bytes& out, uint32_t i) { packPoint(out, *region.admins[i].centre); });
}

// For sets whose feature i is admin area i itself.
std::vector<uint32_t> eachItself(const Region& region) {
  std::vector<uint32_t> numbers(region.admins.size());
  std::iota(numbers.begin(), numbers.end(), 0);
  return numbers;
}

}  // namespace

void addAdminColumns(const Region& region, const Sets&, FeatureSet& admins) {
  addAdminInfo(region, admins, "Admin Info", eachItself(region));
  admins.add("Bounding Box", "BoundingBox", 0x3000000, [&](Bytes& out, uint32_t i) {
    const Box& box = region.admins[i].box;
    out.i32(box.west).i32(box.south).i32(box.east).i32(box.north);
  });
  addCentre(region, admins, "City Center");
  addZipCode(region, admins);
}

void addZipCentreColumns(const Region& region, const Sets&, FeatureSet& centres) {
  addCentre(region, centres, "ShapePoint");
  addZipCode(region, centres);
  addAdminInfo(region, centres, "Admin Info", eachItself(region));
}

// Searches ask for the place of an airport by two names.
void addAirportAdminColumns(const Region& region, const Sets&, FeatureSet& airports) {
  // Without admin areas the airports' numbers would point into an empty list.
  if (region.admins.empty()) return;
  std::vector<uint32_t> admins;
  for (const Airport& airport : region.airports) admins.push_back(airport.admin);
  for (const char* name : {"Admin Info", "Admin Area"})
    addAdminInfo(region, airports, name, admins);
}

void addCentreColumns(const Region& region, const Sets& sets, FeatureSet& centres) {
  // Steps of two from the corner of the one cell that there is.
  Column& point = centres.add("ShapePoint", "Point", 0x3000001, [&](Bytes& out, uint32_t i) {
    // Halving drops an odd unit: a centre 7 east of the corner is stored as 3 and read back as 6.
    // The reader must start from the same corner, the south-west one of the key box.
    packSigned(out, (region.admins[i].centre->x - sets.keyBox().west) / 2);
    packSigned(out, (region.admins[i].centre->y - sets.keyBox().south) / 2);
  });
  point.isIndexed = true;
  // With a single cell, every centre is filed under the same key, 1.
  for (uint32_t i = 0; i < region.admins.size(); ++i) point.keys.emplace_back(1, i);
  // Leads from the centre to the admin area of the same number, so both sets must follow the order
  // of the region's list.
  centres.add("FID", "FeatureId", 0x3000000,
              [admins = sets.find("AD")](Bytes& out, uint32_t i) { admins->packId(out, i); });
}

}  // namespace region
