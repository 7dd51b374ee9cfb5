#include <gmock/gmock.h>

#include <algorithm>
#include <atomic>
#include <thread>

#include "region/Database.h"
#include "search/places/CategoryLabel.h"
#include "search/places/PoiCategoryTree.h"
#include "search/places/SearchArea.h"
#include "search/places/ServicePoiQuery.h"
#include "support/StartedEngine.h"

namespace {

using namespace micro;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;
using Names = std::vector<std::string>;

class Places : public testing::Test {
 protected:
  Places() { EXPECT_EQ(service.Initialize(), 1); }

  BaseDoubleLatLon at(char letter) const {
    const region::Point point = engine.map.region().nodes[engine.map.region().letters.at(letter)];
    return {point.y / 1e6, point.x / 1e6};
  }
  // Of the items, after a search that answered the code.
  Names names(int code) const {
    EXPECT_EQ(code, 0);
    Names all;
    for (const PoiItem& item : items) all.push_back(item.name);
    return all;
  }
  int byName(const char* text, unsigned count = 10, const BaseDoubleLatLon* reference = nullptr,
             ServicePoiQuery::SEARCH_RANK rank = ServicePoiQuery::RankByRelevance) {
    return service.SearchName(text, at('A'), reference, 100, count, rank, items);
  }

  StartedEngine engine{R"(
       a  b   c    d                     z
      A------------------B

            e       f  g  h

      scale 400
      city "SPRINGTOWN"
      category "Food" id=100
      category "Restaurant" id=101
      category "Cafe" id=102
      category "Hotel" id=300
      place a "BLUE DOOR" category=101 phone=4085551234 street="MAIN STREET" house=12
      place b "BLUE MOON CAFE" category=102
      place c "OLD HOTEL" category=101
      place d "BLUE MOON" category=102
      place e "Joe's Crêpes" category=101
      place z "BLUE MOON FAR AWAY" category=102
      airport f "O'HARE FIELD" code=ORD phone=3125550000 street="RUNWAY ROAD" house=1
      airport g "FORT ORD FIELD" code=OAR
      airport h "NORTH FIELD" code=NOF
  )"};
  ServicePoiQuery& service = *ServicePoiQuery::GetInstance();
  std::vector<PoiItem> items;
};

TEST_F(Places, AreFoundByNameOrByTheWordForTheirCategory) {
  const BaseDoubleLatLon end = at('B');
  const auto byDistance = ServicePoiQuery::RankByDistance;
  EXPECT_THAT(names(byName("blue moon")), ElementsAre("BLUE MOON", "BLUE MOON CAFE", "BLUE DOOR"));
  EXPECT_THAT(names(byName("blue moon", 10, nullptr, byDistance)),
              ElementsAre("BLUE DOOR", "BLUE MOON CAFE", "BLUE MOON"));
  EXPECT_THAT(names(byName("blue", 2, &end, byDistance)),
              ElementsAre("BLUE MOON CAFE", "BLUE DOOR"));
  EXPECT_THAT(names(byName("joe's crêpes")), ElementsAre("Joe's Crêpes"));
  EXPECT_THAT(names(byName("joe’s crepes")), ElementsAre("Joe's Crêpes"));
  EXPECT_THAT(names(byName("joe")), ElementsAre("Joe's Crêpes"));  // the beginning of a word
  EXPECT_THAT(names(byName("Cafes")), ElementsAre("BLUE MOON CAFE", "BLUE MOON"));
  EXPECT_THAT(names(byName("hotel")), ElementsAre("OLD HOTEL"));  // the category has no places
  EXPECT_THAT(names(byName("zebra")), IsEmpty());

  ASSERT_THAT(names(byName("door")), ElementsAre("BLUE DOOR"));
  EXPECT_EQ(items[0].doorNumber + '|' + items[0].streetName + '|' + items[0].phone,
            "12|MAIN STREET|4085551234");
  EXPECT_THAT(items[0].categoryIds, ElementsAre(101));
  EXPECT_NEAR(items[0].position.lon, at('a').lon, 1e-5);
}

TEST_F(Places, AreFoundByCategory) {
  const BaseDoubleLatLon end = at('B');
  EXPECT_THAT(names(service.SearchCat({100}, at('A'), nullptr, 1, 3, items)),
              ElementsAre("BLUE DOOR", "BLUE MOON CAFE", "Joe's Crêpes"));
  EXPECT_THAT(names(service.SearchCat({102, 102}, at('A'), &end, 20000, 9, items)),
              ElementsAre("BLUE MOON", "BLUE MOON CAFE", "BLUE MOON FAR AWAY"));
  EXPECT_THAT(names(service.SearchCat({}, at('A'), nullptr, 1, 2, items)),
              ElementsAre("BLUE DOOR", "BLUE MOON CAFE"));
  for (const char centre : {'B', 'd', 'h'}) {
    EXPECT_EQ(service.SearchCat({}, at(centre), nullptr, HUGE_VAL, 99, items), 0);
    EXPECT_TRUE(std::ranges::is_sorted(items, {}, &PoiItem::distance)) << centre;
  }
  EXPECT_EQ(names(service.SearchCat({}, at('A'), nullptr, 1, 99, items)).size(), 5u);
  EXPECT_EQ(names(service.SearchCat({}, at('A'), nullptr, HUGE_VAL, 99, items)).size(), 6u);
}

TEST_F(Places, TheNearestAreFoundInWhicheverFileTheyLie) {
  region::Region neighbour = engine.map.region();
  neighbour.places = {{neighbour.nodes[neighbour.letters.at('A')], "BLUE BORDER", {101}, "", ""}};
  std::vector<region::DataFile> files = dataFiles(region::Sets(engine.map.region(), {}), "");
  for (region::DataFile file : dataFiles(region::Sets(neighbour, {}), "")) {
    file.name = "next-" + file.name;
    support::writeFile(engine.folder.path(file.name), file.data);
    files.push_back(file);
  }
  support::writeFile(engine.map.groupPath(), groupFile(files));
  ASSERT_EQ(engine.restart(), 0);
  EXPECT_THAT(names(byName("blue", 2)), ElementsAre("BLUE BORDER", "BLUE DOOR"));
  EXPECT_THAT(names(service.SearchCat({101}, at('A'), nullptr, 1, 9, items)),
              ElementsAre("BLUE BORDER", "BLUE DOOR", "Joe's Crêpes", "OLD HOTEL"));
}

TEST_F(Places, AreFoundAlongAPathFromItsStart) {
  const ServicePoiQuery::Path back = {at('B'), at('A')};
  const auto rank = ServicePoiQuery::RankByDistance;
  EXPECT_THAT(names(service.SearchCat(back, 500, nullptr, {}, 9, items)),
              ElementsAre("BLUE MOON", "OLD HOTEL", "BLUE MOON CAFE", "BLUE DOOR"));
  EXPECT_THAT(names(service.SearchCat(back, 900, nullptr, {101}, 9, items)),
              UnorderedElementsAre("OLD HOTEL", "Joe's Crêpes", "BLUE DOOR"));
  EXPECT_THAT(names(service.SearchName(back, 500, nullptr, "blue", 2, rank, items)),
              ElementsAre("BLUE MOON", "BLUE MOON CAFE"));
  EXPECT_THAT(names(service.SearchName(back, 500, nullptr, "restaurants", 1, rank, items)),
              ElementsAre("OLD HOTEL"));
  EXPECT_EQ(service.SearchName(back, 500, nullptr, "--", 1, rank, items), -4);
  EXPECT_EQ(service.SearchName(back, 500, nullptr, "blue", 0, rank, items), -8);
  EXPECT_EQ(service.SearchCat({at('A')}, 500, nullptr, {}, 1, items), -8);
  EXPECT_EQ(service.SearchCat({at('A'), {NAN, 0}}, 500, nullptr, {}, 1, items), -8);
}

TEST_F(Places, AirportsAreFoundByCodeThenByWords) {
  const BaseDoubleLatLon centre = at('B');
  const auto find = [&](const char* text, unsigned count) {
    return names(service.SearchAirport(text, &centre, count, items));
  };
  EXPECT_THAT(find("ord", 5), ElementsAre("O'HARE FIELD", "FORT ORD FIELD"));
  EXPECT_THAT(find("ord", 1), ElementsAre("O'HARE FIELD"));
  EXPECT_THAT(find("field", 2), ElementsAre("NORTH FIELD", "FORT ORD FIELD"));
  EXPECT_THAT(find("nort", 5), IsEmpty());
  ASSERT_THAT(find("field o'hare", 5), ElementsAre("O'HARE FIELD"));
  const PoiItem& item = items[0];
  EXPECT_EQ(item.airportCode + '|' + item.city + '|' + item.streetName + '|' + item.phone,
            "ORD|SPRINGTOWN|RUNWAY ROAD|3125550000");
  EXPECT_EQ(service.SearchAirport("--", &centre, 1, items), -4);
  EXPECT_EQ(service.SearchAirport("ord", nullptr, 1, items), -8);
}

TEST_F(Places, RefuseWhatCannotBeSearched) {
  for (const char* text : {"", "--", static_cast<const char*>(nullptr)})
    EXPECT_EQ(byName(text), -8);
  EXPECT_EQ(byName(std::string(1000000, 'a').c_str()), -8);
  for (const char* text : {"%s%n", "\xF0\x9F", "999999999999999999999999999999"})
    EXPECT_THAT(names(byName(text)), IsEmpty());
  EXPECT_EQ(byName("blue", 1, nullptr, ServicePoiQuery::SEARCH_RANK{2}), -8);
  EXPECT_EQ(service.SearchCat({100}, at('A'), nullptr, 0, 1, items), -8);

  std::filesystem::remove(engine.folder.path("labels.txt"));
  EXPECT_EQ(service.Initialize(), 1);
  EXPECT_EQ(byName("blue"), -10);
  const BaseDoubleLatLon centre = at('A');
  EXPECT_EQ(service.SearchAirport("ord", &centre, 1, items), 0);
  engine.proxy().Clear();
  EXPECT_EQ(service.SearchAirport("ord", &centre, 1, items), -2);
}

TEST_F(Places, OnlyTheRunningSearchIsAborted) {
  std::atomic<bool> isOver = false;
  std::thread other([&] {
    const BaseDoubleLatLon centre = at('A');
    std::vector<PoiItem> airports;
    for (int i = 0; i < 20; ++i) service.SearchAirport("field", &centre, 5, airports);
    while (!isOver) service.Abort();
  });
  int code = 0;
  while ((code = byName("blue")) == 0) EXPECT_EQ(items.size(), 3u);
  isOver = true;
  other.join();
  EXPECT_EQ(code, 1);
  EXPECT_EQ(names(byName("blue")).size(), 3u);
}

TEST(SearchArea, Grows) {
  for (const auto& [found, wanted, grown] :
       {std::tuple{4u, 9u, 0.015}, {10u, 11u, 0.012}, {1u, 100u, 0.02}, {0u, 1u, 0.02}}) {
    double half = 0.01;
    EXPECT_TRUE(ExpandBBox(half, found, wanted, 1));
    EXPECT_DOUBLE_EQ(half, grown);
  }
  for (const auto& [length, miles, end] : {std::tuple{0.05, 4, 0.05}, {2.0, 50, 0.7242}}) {
    Qz::MapDb::BinBandHull hull{0, {{0, 0}}};
    size_t next = 1;
    int steps = 0;
    for (double covered = 0; ExtendBandHull({{0, 0}, {length, 0}}, next, covered, hull, 0.7242048);)
      ++steps;
    EXPECT_EQ(steps, miles);
    EXPECT_NEAR(hull.points.back().GetLatitude(), end, 1e-4);
  }
}

TEST(Categories, ExpandToTheirLeaves) {
  const support::TemporaryFolder folder;
  support::writeFile(folder.path("tree"), "1,2,1,header\n100,,1,Food\n101,100,1," +
                                              std::string(300, 'x') +
                                              "\n102,100,,Cafe\n104;100;1;Bar\n7,8,,\n8,7,,\n"
                                              "103,101,1,Pizza, Pasta");
  PoiCategoryTree tree;
  EXPECT_EQ(tree.Initialize(folder.path("none")), -2);
  ASSERT_EQ(tree.Initialize(folder.path("tree")), 0);
  using Ids = std::vector<int32_t>;
  for (const auto& [id, leaves] :
       {std::pair<int, Ids>{100, {102, 103}}, {32767, {102, 103}}, {2, {2}}, {7, {}}}) {
    Ids ids;
    tree.QueryCategory(id, ids);
    EXPECT_EQ(ids, leaves) << id;
  }
  EXPECT_EQ(tree.GetRoot()->children[0].children[0].children[0].name, "Pizza, Pasta");
}

TEST(Categories, FrenchLabelsCountOnlyInTheirRegion) {
  const support::TemporaryFolder folder;
  support::writeFile(folder.path("cells"), "2177,575,\n2180,570,rest\n2175,575\n2699,0,\n");
  support::writeFile(folder.path("labels"),
                     "#1%Bank%ENGLISH\n58%Restaurant%ENGLISH\n59%Restaurants%ENGLISH\n"
                     "60%Bank%SPANISH\n61%FastFood%english\n62%Hôpital%FRENCH");
  CategoryLabel labels;
  EXPECT_FALSE(labels.Initialize("labels", "none", folder.path()));
  ASSERT_TRUE(labels.Initialize("labels", "cells", folder.path()));
  const struct {
    const char* text;
    double latitude;
    int radius;
    std::vector<int> wanted;
  } cases[] = {{"RESTAURANTS", 0, 0, {58}},
               {"fast-food", 0, 0, {61}},
               {"bank", 0, 0, {}},
               {" .,", 0, 0, {}},
               {"HÔPITAUX", 37.77, 0, {62}},
               {"hôpitaux", 37.5, 0, {}},
               {"hôpital", 37.5, 30000, {62}},
               {"hôpital", 90, 1000, {62}}};
  for (const auto& [text, latitude, radius, wanted] : cases) {
    std::vector<int> ids;
    EXPECT_EQ(labels.Search(text, latitude, -122.42, radius, ids), !wanted.empty());
    EXPECT_EQ(ids, wanted) << text << ' ' << latitude;
  }
}

}  // namespace
