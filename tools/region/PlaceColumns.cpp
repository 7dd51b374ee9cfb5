/*
 * Gives the sets of places, airports and cameras their columns. A column gets a function that
 * writes the value of the feature with a given number; these functions run later and refer to the
 * region's lists, so the region must outlive the sets. Columns that can be searched also get pairs
 * of a key and a feature number, made at once.
 */
#include <memory>

#include "mapdb/plugins/places/BrandNameText.h"
#include "mapdb/text/CommonStringUtil.h"
#include "region/Sets.h"
#include "region/Tables.h"

namespace region {
namespace {

// The words of a name as searches take them.
std::vector<std::string> wordsOf(const std::string& name) {
  // Both the trie and the keys take their words from here; if they split names differently, a key
  // would have no word in the trie.
  std::vector<std::string> words;
  Qz::MapDb::CommonStringUtil::SplitBySpace(Qz::MapDb::NormaliseBrandName(name, true), words);
  return words;
}

// One official name without a language.
void packBrandName(Bytes& out, const std::string& name) {
  out.align().u8(1).u8(1).u8(1).zeroEnded(name).u8(0);
}

// A column of such names, found by each of their words.
void addBrandNames(FeatureSet& set, const std::vector<std::string>& names) {
  std::set<std::string> words;
  for (const std::string& name : names)
    for (const std::string& word : wordsOf(name)) words.insert(word);
  // The names are copied into the function, because callers pass a list that is gone before it
  // runs.
  Column& column = set.add("Name", "MultiBrandName", 0x3030000,
                           [names](Bytes& out, uint32_t i) { packBrandName(out, names[i]); });
  const std::string trie = listTrie(words);
  column.common = Bytes().u32(static_cast<uint32_t>(trie.size())).append(trie).data();
  column.isIndexed = true;
  std::map<std::string, uint32_t> numbers;
  // Numbers run from 1 in the sorted order of the words: three words get 1, 2 and 3.
  for (const std::string& word : words) numbers.emplace(word, numbers.size() + 1);
  // A word that comes twice in a name gives the same pair twice.
  for (uint32_t i = 0; i < names.size(); ++i)
    for (const std::string& word : wordsOf(names[i])) column.keys.emplace_back(numbers[word], i);
}

template <typename Items>
std::vector<std::string> namesOf(const Items& items) {
  std::vector<std::string> names;
  for (const auto& item : items) names.push_back(item.name);
  return names;
}

// Up to ten digits in five bytes; all else as a text.
void packPhone(Bytes& out, const std::string& digits) {
  constexpr uint32_t textMark = 0xC0;
  out.align();
  // Anything but digits, such as a leading plus, also makes it a text.
  if (digits.size() > 10 || digits.find_first_not_of("0123456789") != digits.npos) {
    // The first byte holds mark and length in one, so no end mark is needed: 12 characters give
    // 0xCD. With longestPhone, 62, it reaches 0xFF, the most a byte can hold.
    out.u8(textMark + 1 + static_cast<uint32_t>(digits.size())).append(digits);
    return;
  }
  // Two digits share a byte, the earlier in the upper half, and 15 fills up the rest: 12345
  // becomes 12 34 5F FF FF in hexadecimal. A number with any digits starts with at most 0x9F,
  // below the first byte of a text.
  for (size_t i = 0; i < 10; i += 2) {
    const auto digit = [&](size_t at) { return at < digits.size() ? digits[at] - '0' : 15; };
    out.u8(static_cast<uint32_t>(digit(i) << 4 | digit(i + 1)));
  }
}

template <typename Items>
void addPhones(FeatureSet& set, const Items& items) {
  set.add("Phone Number", "PhoneNumber", 0x3000100,
          [&](Bytes& out, uint32_t i) { packPhone(out, items[i].phone); })
      .has = [&](uint32_t i) { return !items[i].phone.empty(); };
}

}  // namespace

void addPlaceColumns(const Region& region, const Sets&, FeatureSet& places) {
  const std::vector<Place>& all = region.places;
  places.add("ShapePoint", "Point", 0x3010000,
             [&](Bytes& out, uint32_t i) { packPoint(out, all[i].at); });
  addBrandNames(places, namesOf(all));

  Column& categories =
      places.add("Category String", "CategoryString", 0x3000001, [&](Bytes& out, uint32_t i) {
        // The count has one byte, which limits a place to 255 categories.
        out.align().u8(static_cast<uint32_t>(all[i].categories.size()));
        for (const uint16_t category : all[i].categories) out.u16(category);
      });
  categories.isIndexed = true;
  for (uint32_t i = 0; i < all.size(); ++i)
    for (const uint16_t category : all[i].categories) categories.keys.emplace_back(category, i);

  addPhones(places, all);

  // How many names and addresses there are: none, or one address.
  const std::string none(4, '\0'), one("\0\0\0\x01", 4);
  // Shared, because the function that packs with it is called after this one has returned. For the
  // same reason it holds copies of the two texts.
  const auto counts = std::make_shared<CodeTable>(std::set<std::string>{none, one});
  const std::string table = counts->data();
  places
      .add("Address", "PoiMultiAddress", 0x3010003,
           [&, none, one, counts](Bytes& out, uint32_t i) {
             constexpr uint32_t asText = 2, asNumber = 1, noAdmin = 3;
             const Place& place = all[i];
             // Without a street the value ends after the two bits that follow, and a house number
             // is left out too.
             counts->pack(out, place.street.empty() ? none : one);
             out.bits(noAdmin, 2);
             if (place.street.empty()) return;
             out.bits(asText, 2);
             packText(out, place.street);
             // House number 0 means none: two zero bits and nothing behind them.
             out.bits(place.houseNumber == 0 ? 0 : asNumber, 2);
             if (place.houseNumber != 0) packNumber(out, place.houseNumber);
           })
      .common = Bytes().u32(static_cast<uint32_t>(table.size())).append(table).data();
}

void addAirportColumns(const Region& region, const Sets&, FeatureSet& airports) {
  const std::vector<Airport>& all = region.airports;
  airports.add("ShapePoint", "Point", 0x3010000,
               [&](Bytes& out, uint32_t i) { packPoint(out, all[i].at); });
  Column& code = airports.add("Airport Code", "AirportCode", 0x3000000,
                              [&](Bytes& out, uint32_t i) { out.zeroEnded(all[i].code); });
  code.isIndexed = true;  // by the first letter
  // An airport without a code is filed under 0, the end mark of its empty text. The cast keeps
  // letters beyond ASCII from turning negative.
  for (uint32_t i = 0; i < all.size(); ++i)
    code.keys.emplace_back(static_cast<uint8_t>(all[i].code[0]), i);
  addBrandNames(airports, namesOf(all));
  addPhones(airports, all);
  airports
      .add("Actual address", "ActualAddress", 0x3000000,
           [&](Bytes& out, uint32_t i) {
             const uint32_t number = all[i].houseNumber;
             out.align().u8(1).zeroEnded(all[i].street).zeroEnded("");
             // A missing number still leaves an empty text, so the fields stay in their places.
             out.zeroEnded(number == 0 ? "" : std::to_string(number));
           })
      .has = [&](uint32_t i) { return !all[i].street.empty(); };
}

void addCameraColumns(const Region& region, const Sets&, FeatureSet& cameras) {
  const std::vector<Camera>& all = region.cameras;
  cameras.add("ShapePoint", "Point", 0x3010000,
              [&](Bytes& out, uint32_t i) { packPoint(out, all[i].at); });
  // Values that are not known go out as 0xFFFF, just as they stand in the region.
  cameras.add("Camera Info Comp", "CameraInfoComp", 0x3000000, [&](Bytes& out, uint32_t i) {
    out.u16(all[i].angle).u16(all[i].limit).u16(all[i].category);
  });
}

}  // namespace region
