/*
 * Builds a map database of random places, writes it to disk and checks that searches through its
 * spatial and category indexes find the same places as a plain scan of the list. placesFile lays
 * out the bytes; the fixture's constructor makes the places, registers the Category plugin and
 * opens the file through a group file. The tests read hits back with walk and placeOf and compare
 * them with expected, which relies on places_ staying sorted by point. The suite runs once for
 * each index layout and cache size listed at the end.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <sstream>

#include "mapdb/attributes/AttrBrandName.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/index/SpatialIndex.h"
#include "mapdb/query/AttrNNSearcher.h"
#include "mapdb/query/SmallDatabase.h"
#include "mapdb/query/TestPlugins.h"
#include "support/TemporaryFolder.h"

namespace Qz::MapDb {
namespace {

using small_database::words;

// A category from 0 to 255 whose name is its number. A pattern names categories, with blanks
// between them; each is a key of the index.
struct CategoryKeys : NoCommonData {
  // Reading stops at the first thing that is not a number: "1 9 x 2" gives the keys 1 and 9. A
  // pattern without numbers adds no key and still returns true.
  bool KeysForQuery(const char* pattern, AttrKeys& keys) const {
    std::istringstream numbers(pattern);
    for (uint32_t number; numbers >> number;) keys.add(number);
    return true;
  }
};

class Category : public AttrValueOf<Category, AttrBrandName, CategoryKeys> {
 public:
  static constexpr AttrEncoding attrEncoding{"TestCategory", 0x3000000, "category"};
  // The 8 bits are taken even without a value, so the position afterwards is the same either way.
  // The number becomes text here and placeOf turns it back.
  static bool Walk(const Context&, BitSpan& bits, Category* value) {
    const uint32_t number = bits.read(8);
    if (value) value->name_.name = std::to_string(number);
    return true;
  }
  void Clear() { name_ = {}; }
  uint32_t GetON(const SingleName** names) const override {
    *names = &name_;
    return 1;
  }
  uint32_t GetAN(const SingleName**) const override { return 0; }
  uint32_t GetTN(const SingleName**) const override { return 0; }

 private:
  SingleName name_;
};

struct Place {
  BinPoint point;
  uint32_t category;

  // The order looks at the point alone, while equality also compares the category. Sorting and
  // std::includes therefore ignore the category; comparing two lists with EXPECT_EQ does not.
  auto operator<=>(const Place& other) const {
    return std::tie(point.x, point.y) <=> std::tie(other.point.x, other.point.y);
  }
  bool operator==(const Place&) const = default;
};
using Places = std::vector<Place>;

// The levels and the margin go both to the key generator and into the file. They must agree, or a
// search would look under other keys than those written.
struct IndexKind {
  const char* name;
  int32_t firstLevel, deepestLevel;
  float margin;
  bool twoLevels;
  size_t cacheBytes;
};

// A data file of places with a spatial index and an index of their categories.
std::string placesFile(const Places& places, const IndexKind& kind) {
  // The square is a little wider than the 32000 that the places use. Only the places must fit the
  // signed 16 bits of a record; the square itself is written in 32-bit words.
  constexpr int32_t reach = 33000;
  constexpr unsigned blockBits = 20;
  const SpatialKeyGenerator keys({{-reach, -reach}, {reach, reach}}, kind.firstLevel,
                                 kind.deepestLevel, kind.margin, 8);
  std::vector<std::pair<uint32_t, Place>> sorted;
  for (const Place& place : places)
    sorted.push_back({static_cast<uint32_t>(keys.IndexKey(place.point)), place});
  // Records go out by rising key, and by point within a key. A feature's number follows from its
  // position in this order, so later steps must not reorder the list.
  std::sort(sorted.begin(), sorted.end());

  // Room for seven words of four bytes, filled in at the end when the offsets are known.
  std::string file(28, '\0');
  const auto here = [&file] { return static_cast<uint32_t>(file.size()); };
  std::vector<SpatialKeyDwordItem> items;
  for (const auto& [key, place] : sorted) {
    items.push_back({key, here()});
    // Six bytes: mask number 0, x and y with 16 bits each, and the category. surviveDamage relies
    // on this size to step over the records.
    file += '\0' + test_plugins::u16({place.point.x, place.point.y}) +
            static_cast<char>(place.category);
  }
  // One item more than there are places holds the end of the last record. Its key is the largest
  // possible, so the keys still rise.
  items.push_back({0xFFFFFFFF, here()});

  const auto count = static_cast<uint32_t>(sorted.size());
  // indexes[i] is the feature number of sorted[i], which depends on the layout. With two levels
  // there must be at least one place, because indexes.back() is read below.
  std::vector<uint32_t> indexes(count);
  std::string table, body;
  if (kind.twoLevels) {
    uint32_t blocks = 0, last = 0;
    for (uint32_t at = 0; at < count; at += last, ++blocks) {
      SecondLevelBlock block(blockBits, 200, 1);
      // Fill may take fewer items than it is offered. GetCount then tells how many went in, and
      // the next block starts after them.
      EXPECT_TRUE(block.Fill(&items[at], count - at));
      const std::vector<uint8_t> bytes = block.Encode();
      // The table keeps the first key and the address of each block, so the address is taken
      // before the block is appended.
      table += words(items[at].key, here());
      file.append(bytes.begin(), bytes.end());
      last = static_cast<uint32_t>(block.GetCount());
      // The upper 20 bits hold the block and the lower 12 the position in it: item 5 of block 2
      // gets (2 << 12) + 5 = 8197. Numbers therefore have gaps between blocks.
      for (uint32_t i = 0; i < last; ++i) indexes[at + i] = (blocks << (32 - blockBits)) + i;
    }
    const uint32_t tableOffset = here();
    file += table;
    body = static_cast<char>(blockBits) + words(200, indexes.back() + 1, blocks, tableOffset);
  } else {
    body = words(count);
    // This writes one pair more than the count in front says, since items ends with the extra
    // item.
    for (const SpatialKeyDwordItem& item : items) body += words(item.key, item.address);
    for (uint32_t i = 0; i < count; ++i) indexes[i] = i;
  }
  const uint32_t bodyOffset = here();
  file += body;
  const uint32_t spatial = here();
  file += words(kind.twoLevels ? 2 : 1, -reach, -reach, reach, reach, kind.firstLevel,
                kind.deepestLevel);
  // The margin is appended as a float, because words would cut 0.25 down to 0.
  AppendLittle(file, kind.margin);
  file += words(bodyOffset);

  std::string firstLevel;
  uint32_t categories = 0;
  for (uint32_t category = 0; category < 256; ++category) {
    std::vector<uint32_t> members, memberKeys;
    for (uint32_t i = 0; i < count; ++i)
      if (sorted[i].second.category == category) {
        // Following the order of sorted makes the feature numbers of a category rise in both
        // layouts.
        members.push_back(indexes[i]);
        memberKeys.push_back(sorted[i].first);
      }
    if (members.empty()) continue;
    std::vector<std::vector<uint8_t>> blocks;
    FeatIndexCompress::Compress(members.data(), static_cast<uint32_t>(members.size()), 40, blocks);
    std::string secondLevel = words(blocks.size());
    size_t at = 0;
    for (const std::vector<uint8_t>& bytes : blocks) {
      // The count stored in a block tells where its members end. Blocks of 30 and 12 members cover
      // 0 to 29 and 30 to 41, and each entry gets the spatial keys at both ends.
      const size_t last = at + AttrIndex3rdLv::Load(bytes.data()).count - 1;
      secondLevel += words(memberKeys[at], memberKeys[last], here());
      file.append(bytes.begin(), bytes.end());
      at = last + 1;
    }
    // The address must be taken before secondLevel is appended, as it is where that list will
    // begin, right after its blocks.
    firstLevel += words(category, here());
    file += secondLevel;
    ++categories;
  }
  const uint32_t attributeIndex = here();
  file += words(categories, 0, 0) + firstLevel;

  using small_database::text;
  const uint32_t masks = here();
  // There is a single mask, with the two low bits set for the two columns; the records name it by
  // its number 0.
  file += words(1) + '\0' + '\3';
  const uint32_t encodings = here();
  // The last word of a column is the offset of its attribute index. TestPoint has 0 there, so only
  // the category can be searched by key.
  file += '\0' + text("TestPoint", 32) + words(0x3000000, masks, 0) + text("TestCategory", 32) +
          words(0x3000000, masks, attributeIndex);
  const uint32_t names = here();
  file += '\0' + text("ShapePoint", 32) + text("Name", 32);
  const uint32_t attributes = here();
  file += '\2' + words(masks, encodings, names);
  const uint32_t header = here();
  file += words(-reach, -reach, reach, reach, attributes, spatial);
  const uint32_t sets = here();
  // This byte and the zero that follows are the 16-bit number of sets, low byte first.
  file += '\1';
  file += '\0' + text("PF", 15) + '\0' + words(header);
  const std::string start = words(0x4F5256FE, 0x01000000, 0, 0, 0, sets, here());
  // The replacement is exactly as long as the room kept for it, so no offset moves. The digest
  // covers these words too and has to come last.
  file.replace(0, start.size(), start);
  return file + small_database::digest(file);
}

class Searchers : public testing::TestWithParam<IndexKind> {
 protected:
  Searchers() {
    // The fixed seed gives the tests of one build the same places in each run.
    std::mt19937 random(5);
    const auto number = [&](int reach) {
      return std::uniform_int_distribution<int>(-reach, reach)(random);
    };
    // Every third place has y within 900 of zero, which crowds a narrow band. Categories are
    // multiples of 3 from 0 to 57, which leaves numbers such as 1, 4 and 77 for keys without
    // places.
    for (int i = 0; i < 3000; ++i)
      places_.push_back(
          {{number(32000), number(i % 3 ? 32000 : 900)}, static_cast<uint32_t>(random() % 20 * 3)});
    std::sort(places_.begin(), places_.end());
    // Only one place may stay at a point. The order ignores the category, so two at one point
    // could come out either way round and make equal results look different.
    places_.erase(std::unique(places_.begin(), places_.end(),
                              [](const Place& a, const Place& b) { return a.point == b.point; }),
                  places_.end());
    const RegisterAttrImpl plugin = RegisterAttrImpl::Of<AttrImpl<Category>>();
    static_cast<OrvikEnv*>(env_)->GetAttrMgr().Register(&plugin);
    open(placesFile(places_, GetParam()));
  }

  // ASSERT_EQ needs a function that returns nothing and cannot stand in the constructor itself. If
  // it fails, GoogleTest skips the test's body.
  void open(const std::string& file) {
    support::writeFile(folder_.path("a.orvik"), file);
    // The group entry takes the digest from the end of the data file, so it must be made from the
    // same bytes that were written above.
    support::writeFile(
        folder_.path("a.grp"),
        small_database::groupFile({{"a.orvik", file}}, {{"PF", {"ShapePoint", "Name"}}}));
    const size_t cache = GetParam().cacheBytes;
    ASSERT_EQ(
        reader_.OpenGrpFile(folder_.path("a.grp"), ORVIK_OPEN_MODE::File, cache, cache, cache), 0u);
  }

  // A missing attribute or an attribute of another family gives an empty Place, so the test fails
  // in the comparison instead of on a null pointer.
  Place placeOf(const FeatureId& id) {
    auto* const point = dynamic_cast<AttrPoint*>(reader_.GetFeatureAttribute(id, 0));
    auto* const name = dynamic_cast<AttrBrandName*>(reader_.GetFeatureAttribute(id, 1));
    const SingleName* text = nullptr;
    if (!point || !name || !name->GetON(&text)) return {};
    return {BinPoint::FromLatLon(point->GetLatitude(), point->GetLongitude()),
            static_cast<uint32_t>(std::stoul(text->name))};
  }

  // Results come in the order of the search, so they are sorted before they can be compared with
  // places_. The set is used up afterwards.
  Places walk(ResultSet& results, bool exact) {
    Places found;
    while (results.Next(exact)) found.push_back(placeOf(results.GetFeatureId()));
    std::sort(found.begin(), found.end());
    return found;
  }

  template <typename Test>
  Places expected(Test test) {
    Places found;
    // Copying keeps the order of places_, so the result needs no sorting.
    std::copy_if(places_.begin(), places_.end(), std::back_inserter(found), test);
    return found;
  }

  support::TemporaryFolder folder_;
  test_plugins::Environment env_;
  // The reader is built from env_ and must be destroyed before it. Members go in reverse order, so
  // it also ends before the folder with its files is removed.
  OrvikReader reader_{env_, true};
  Places places_;  // by place
};

TEST_P(Searchers, findPlacesInRectangles) {
  // The second box holds all the places, and the last one reaches far beyond the square of the
  // index.
  for (const BinRectangle& box :
       {BinRectangle(-5000, -5000, 9000, 300), BinRectangle(-33000, -33000, 33000, 33000),
        BinRectangle(20, 100, 900, 130), BinRectangle(-99000, -99000, 0, 0)}) {
    ResultSet results;
    ASSERT_EQ(reader_.Query(results, "PF", box), 0u);
    EXPECT_EQ(walk(results, true), expected([&](const Place& p) { return box.Contains(p.point); }));
    // The keys that no place has must not end the walk.
    ASSERT_EQ(reader_.Query(results, "PF", box, "Name", "1 9 2 30 77"), 0u);
    EXPECT_EQ(walk(results, true), expected([&](const Place& p) {
                return box.Contains(p.point) && (p.category == 9 || p.category == 30);
              }));
  }
}

TEST_P(Searchers, findEveryPlaceOnce) {
  ResultSet results;
  ASSERT_EQ(reader_.Query(results, "PF", false), 0u);
  EXPECT_EQ(walk(results, false), places_);
  ASSERT_EQ(reader_.Query(results, "PF", false, "Name", "4 12"), 0u);
  EXPECT_EQ(walk(results, false), expected([](const Place& p) { return p.category == 12; }));
  // A set that has come to its end stays there and does not start again.
  EXPECT_TRUE(walk(results, false).empty());
}

TEST_P(Searchers, findPlacesAlongCorridors) {
  const BinBandHull corridor{200, {{-20000, -3000}, {0, 15000}, {25000, 15000}}};
  // The limit of 199 stays one unit below the corridor's 200, so that rounding at its edge cannot
  // decide the test.
  const auto isNear = [&](const Place& place) {
    BinPoint nearest;
    return BinSegment(corridor.points[0], corridor.points[1]).DistToSegment(place.point, nearest) <
               199 ||
           BinSegment(corridor.points[1], corridor.points[2]).DistToSegment(place.point, nearest) <
               199;
  };
  // The cast gives both elements one type, without which the list could not be deduced. The null
  // pattern runs the corridor without keys.
  for (const char* pattern : {static_cast<const char*>(nullptr), "0 3 6 9 12 15 18"}) {
    ResultSet results;
    ASSERT_EQ(reader_.Query(results, "PF", corridor, "Name", pattern), 0u);
    const Places found = walk(results, false);
    const Places inside =
        expected([&](const Place& p) { return isNear(p) && (!pattern || p.category <= 18); });
    // An empty list is included in any other, so the next check would mean nothing without enough
    // places. It allows extra hits, because the walk is not exact.
    EXPECT_GT(inside.size(), 20u);
    EXPECT_TRUE(std::includes(found.begin(), found.end(), inside.begin(), inside.end()));
  }
}

TEST_P(Searchers, tellTheKeyThatFoundAPlace) {
  ResultSet results;
  uint32_t key = 0;
  ASSERT_EQ(reader_.Query(results, "PF", BinRectangle(-9000, -9000, 9000, 9000), "Name", "5 9 12"),
            0u);
  // There is no current key before the first Next.
  EXPECT_EQ(results.CurrentAttrKey(key), -1);
  while (results.Next(true)) {
    const int32_t position = results.CurrentAttrKey(key);
    EXPECT_EQ(key, placeOf(results.GetFeatureId()).category);
    // Positions count from 0 in the pattern "5 9 12". No place has 5, so only 9 at position 1 and
    // 12 at position 2 can turn up.
    EXPECT_EQ(position, key == 9 ? 1 : 2);
  }
}

TEST_P(Searchers, findTheNearestPlacesFirst) {
  struct {
    BinPoint from;
    const char* pattern;
    uint64_t reach;
    uint32_t perRound;
    bool filter;
  } const cases[] = {{{100, 200}, "9", 100000, 1, false},
                     {{-31000, 31000}, "3 5 12", 100000, 10, false},
                     {{5000, -8000}, "3 6 9", 900, 5, false},
                     {{5000, -8000}, "9 12", 100000, 0, true},
                     {{0, 0}, "1", 100000, 5, false}};
  for (const auto& c : cases) {
    const FeatSetBase* const set = reader_.GetFeatSet(0);
    ASSERT_TRUE(set && set->GetAttrIndex(1));
    AttrNNSearcher searcher(*set->GetAttrIndex(1), &reader_, 0);
    searcher.Init(1, "PF", c.pattern, {c.from, 0, c.perRound, c.reach, c.filter});
    // Blanks around the pattern and the number keep 3 from matching inside 30 or 33.
    const std::string wanted = std::string(" ") + c.pattern + " ";
    std::vector<uint64_t> distances;
    for (const Place& place : places_) {
      // Distances are cut to whole numbers before they are compared with the reach, so 900.7 still
      // counts as within 900. Only distances are compared later, as places equally far away may
      // come in either order.
      const auto distance = static_cast<uint64_t>(BinSegment(c.from, place.point).EarthDist());
      if (distance <= c.reach &&
          wanted.find(" " + std::to_string(place.category) + " ") != std::string::npos)
        distances.push_back(distance);
    }
    std::sort(distances.begin(), distances.end());
    // The second round shows that Reset brings the searcher back to its start.
    for (int round = 0; round < 2; ++round) {
      std::vector<uint64_t> found;
      for (uint32_t index; (index = searcher.Next()) != noFeatIndex;) {
        const SearchResult& result = searcher.GetSearchResult();
        EXPECT_EQ(result.GetFeatIndex(), index);
        EXPECT_EQ(result.GetFeatRelevance().level,
                  c.filter ? Relevance::HalfTheWords : Relevance::None);
        found.push_back(static_cast<uint64_t>(result.GetFeatDistance()));
        EXPECT_EQ(found.back(),
                  static_cast<uint64_t>(BinSegment(c.from, placeOf({0, index}).point).EarthDist()));
      }
      EXPECT_EQ(found, distances) << c.pattern;
      searcher.Reset();
    }
  }
}

// Any byte may be wrong: searches then find something else, and end.
TEST_P(Searchers, surviveDamage) {
  // Few places keep the file short, since it is written and searched again for each damaged byte.
  places_.resize(20);
  const BinRectangle box(-33000, -33000, 20000, 20000);
  const auto countFound = [&](const std::string& file) {
    support::writeFile(folder_.path("b.orvik"), file);
    OrvikReader reader(env_, true);
    // A damaged file may be refused, which counts as nothing found.
    if (reader.OpenFile(folder_.path("b.orvik"), ORVIK_OPEN_MODE::File) != 0) return size_t{0};
    const size_t cache = GetParam().cacheBytes;
    reader.SetCacheSize(cache, cache, cache);
    // These are all the categories that places have, so with an intact file the pattern leaves
    // none out.
    const char* const pattern = "0 3 6 9 12 15 18 21 24 27 30 33 36 39 42 45 48 51 54 57";
    size_t found = 0;
    const auto count = [&found](ResultSet& results) {
      // The limit ends the walk even if damage makes a search give results without end.
      for (int i = 0; i < 100 && results.Next(true); ++i) ++found;
    };
    ResultSet results;
    reader.Query(results, "PF", box);
    count(results);
    reader.Query(results, "PF", false);
    count(results);
    reader.Query(results, "PF", box, "Name", pattern);
    count(results);
    reader.Query(results, "PF", {0, 0}, 0, false, 1e5, 3, "Name", pattern);
    count(results);
    return found;
  };
  const std::string good = placesFile(places_, GetParam());
  const size_t inBox = static_cast<size_t>(std::count_if(
      places_.begin(), places_.end(), [&](const Place& p) { return box.Contains(p.point); }));
  // Two of the four queries are bound to the box. The other two, over the whole set and by
  // distance from the origin, find all 20 places.
  EXPECT_EQ(countFound(good), 2 * inBox + 2 * places_.size());
  // The walk starts behind the header and the records, at 28 + 6 * 20 = 148, and stops before the
  // 16 bytes of the digest. Steps of 5 reach each byte position of the four-byte words in turn.
  for (size_t i = 28 + 6 * places_.size(); i + 16 < good.size(); i += 5) {
    std::string damaged = good;
    damaged[i] = static_cast<char>(~damaged[i]);
    // Four queries with at most 100 results each give 400.
    EXPECT_LE(countFound(damaged), 400u);
  }
}

// The names become part of the test names, so they must differ and hold only letters, digits and
// underscores. The last three layouts limit the cache to 3000, 0 and 10 bytes, beside blocks of up
// to 200.
INSTANTIATE_TEST_SUITE_P(Indexes, Searchers,
                         testing::Values(IndexKind{"Flat", 0, 0, 0, false, 1 << 20},
                                         IndexKind{"Deep", 0, 9, 0.1f, false, 1 << 20},
                                         IndexKind{"TwoLevels", 0, 9, 0.25f, true, 1 << 20},
                                         IndexKind{"TwoLevelsFromLevel2", 2, 7, 0, true, 3000},
                                         IndexKind{"TwoLevelsUncached", 0, 8, 0, true, 0},
                                         IndexKind{"TwoLevelsTooLarge", 0, 8, 0, true, 10}),
                         [](const auto& kind) { return std::string(kind.param.name); });

}  // namespace
}  // namespace Qz::MapDb
