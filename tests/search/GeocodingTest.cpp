#include <gmock/gmock.h>

#include "region/Town.h"
#include "search/OwnNames.h"
#include "search/geocoding/AddressLines.h"
#include "search/geocoding/FirstLine.h"
#include "search/geocoding/GeoCodingImpl.h"
#include "search/streets/RdSearcher.h"
#include "search/streets/StSearcher.h"
#include "support/StartedEngine.h"

namespace {

using namespace micro;
using testing::ElementsAre;
using testing::IsEmpty;
using Texts = std::vector<std::string>;

const char* const twoTowns = R"(
      G     H
      |     |
  A---B-----C-------D-------E---F
      |     |   x   |       |
      I     J       K       L    V---W---X

  M---N     O---P   Q---R   S---T
                                |
                                U

  city "SAN JOSE" zip=95101 at=B
  city "SAN JOSE HILLS" zip=95102 at=F
  city "PORT NEW YORK" state="NEW YORK" zip=10001 at=T
  road ABCD "MAIN STREET" left=1-59 right=2-60
  road DEF "MAIN STREET" left=61-99 city="SAN JOSE HILLS"
  road GBI "NORTH OAK AVENUE"
  road HCJ "SOUTH OAK AVENUE"
  road DK "PEÑA ROAD" left=20-10
  road EL "ELM LANE" city="SAN JOSE HILLS"
  road MN "101 HIGHWAY"
  road OP "O'NEIL COURT"
  road QR "MAINE WAY"
  road STU "DOCK STREET" city="PORT NEW YORK"
  road VW "SCOTT AND WHITE DRIVE" left=1-9
  road WX "SCOTT AND WHITE DRIVE" city="SAN JOSE HILLS"
  house x "MAIN STREET" number=44
  house R "MAINE WAY" number=7
  house S "DOCK STREET" number=12 suffix=A
  house T "DOCK STREET" number=12 suffix=B
  airport M "SAN JOSE FIELD" code=SJC
  airport N "SANTA FIELD" code=SAF
)";

class Geocoding : public testing::Test {
 protected:
  Geocoding() { EXPECT_EQ(service.Initialize(), 1); }

  region::Point node(char letter) const {
    return engine.map.region().nodes[engine.map.region().letters.at(letter)];
  }
  BaseIntLatLon at(char letter) const { return {node(letter).y / 10, node(letter).x / 10}; }
  // Whether something lies at a share of the way between two nodes.
  template <typename Record>
  bool lies(const Record& found, const char* ends, double share = 0.5) const {
    const region::Point a = node(ends[0]), b = node(ends[1]);
    const region::Point wanted{a.x + static_cast<int32_t>(share * (b.x - a.x)),
                               a.y + static_cast<int32_t>(share * (b.y - a.y))};
    return region::distance(ownNames::pointOf(found.latitude, found.longitude), wanted) < 3;
  }
  std::vector<FullAddress> find(const std::string& first, const std::string& second) {
    std::vector<FullAddress> candidates;
    EXPECT_EQ(service.GetAddressCandidates({first, second, at('A')}, candidates), 0);
    return candidates;
  }

  StartedEngine engine{twoTowns};
  ServiceGeoCoding& service = *ServiceGeoCoding::GetInstance();
  const Admin sanJose{"USA", "CALIFORNIA", "SAN JOSE", ""};
};

TEST_F(Geocoding, FindsWhatTwoLinesMean) {
  const std::string jose = "|SAN JOSE, CALIFORNIA", hills = "|SAN JOSE HILLS, CALIFORNIA",
                    port = "|PORT NEW YORK, NEW YORK";
  const struct {
    const char *first, *second;
    Texts lines;
    const char* ends = nullptr;  // between which the first candidate lies
  } cases[] = {
      {"25 main st", "san jose, california", {"25 MAIN STREET" + jose}, "BC"},
      {"25 main st", "San Jose, CA 95101", {"25 MAIN STREET" + jose}, "BC"},
      {"25 main st", "CA 95101", {"25 MAIN STREET" + jose}, "BC"},
      {"25 main st", "San Jose, CA, 95101-0001", {"25 MAIN STREET" + jose}, "BC"},
      {"25 main st", "San Jose, CA H2X 1Y4", {"25 MAIN STREET" + jose}, "BC"},
      {"25 main st", "San Jose, NY", {}},
      {"25 main", "San Jose", {"25 MAIN STREET" + jose}, "BC"},  // not MAINE WAY, which has no 25
      {"main", "san jose usa", {"MAIN STREET" + jose, "MAINE WAY" + jose}, "AB"},
      {"95 main st", "san jose", {"MAIN STREET" + jose, "95 MAIN STREET" + hills}, "CD"},
      {"95 main st", "", {"95 MAIN STREET" + hills}, "EF"},
      {"44 main st", "san jose", {"44 MAIN STREET" + jose}, "xx"},
      {"44 main st",
       "",
       {"44 MAIN STREET" + jose},
       "xx"},  // once, though two cities' streets lead there
      {"44-2 main st", "san jose", {"MAIN STREET" + jose}, "CD"},
      {"999 main", "san jose", {"MAIN STREET" + jose, "MAINE WAY" + jose}},
      {"999 peña rd", "", {"PEÑA ROAD" + jose}, "DK"},
      {"7 main", "san jose", {"7 MAIN STREET" + jose, "7 MAINE WAY" + jose}, "AB"},  // on no range
      {"oak ave", "san jose", {"NORTH OAK AVENUE" + jose, "SOUTH OAK AVENUE" + jose}},
      {"s oak ave", "san jose", {"SOUTH OAK AVENUE" + jose}},
      {"main st @ s oak",
       "95101",
       {"MAIN STREET @ NORTH OAK AVENUE" + jose, "MAIN STREET @ SOUTH OAK AVENUE" + jose},
       "BB"},
      {"elm and main street",
       " , ",
       {"MAIN STREET @ ELM LANE" + jose, "MAIN STREET @ ELM LANE" + hills},
       "EE"},
      {"scott and white dr", "san jose", {"SCOTT AND WHITE DRIVE" + jose}, "VW"},
      {"5 scott and white drive", "", {"5 SCOTT AND WHITE DRIVE" + jose}, "VW"},
      {"101 hwy", "san jose", {"101 HIGHWAY" + jose}, "MN"},
      {"101 hwy", "", {"101 HIGHWAY" + jose}, "MN"},
      {"peña road", "san jose", {"PEÑA ROAD" + jose}, "DK"},
      {"peña rd", "san jose", {"PEÑA ROAD" + jose}, "DK"},
      {"o'neil ct", "san jose", {"O'NEIL COURT" + jose}, "OP"},
      {"dock st", "port new york", {"DOCK STREET" + port}},
      {"12 dock st",
       "port new york ny",
       {"12A DOCK STREET" + port, "12B DOCK STREET" + port},
       "SS"},
      {"12b dock st", "port new york", {"12B DOCK STREET" + port}, "TT"},
      {"", "san", {jose, hills}, "BB"},
      {"", "9510", {jose + " 95101", hills + " 95102"}},
      {"", "san jose california 95101", {jose + " 95101"}},
      {"", "san jose 10001", {jose}},
      {"", "95101-0001", {jose + " 95101"}},
      {"", "777", {}},
      {"nowhere road", "san jose", {}},
  };
  for (const auto& [first, second, wanted, ends] : cases) {
    SCOPED_TRACE(std::string(first) + " / " + second);
    const std::vector<FullAddress> candidates = find(first, second);
    Texts lines;
    for (const FullAddress& found : candidates)
      lines.push_back(found.firstLine + '|' + found.secondLine);
    EXPECT_EQ(lines, wanted);
    EXPECT_TRUE(!ends || candidates.empty() || lies(candidates[0].combined, ends));
  }
}

TEST_F(Geocoding, SplitsOneLine) {
  const struct {
    const char *text, *country, *wanted;
  } cases[] = {
      {"12 Main St., San Jose, California 95101, USA", "",
       "12 MAIN ST|SAN JOSE CALIFORNIA 95101|USA"},
      {"main st san jose 95101 california", "USA", "MAIN ST|SAN JOSE CALIFORNIA 95101|USA"},
      {"main st 95101 new york", "USA", "MAIN ST|NEW YORK 95101|USA"},
      {"12-14 main st san jose", "USA", "12 14 MAIN ST|SAN JOSE|USA"},
      {"california 95101", "USA", "|CALIFORNIA|USA"},
      {"main st san jose 95101", "", "MAIN ST SAN JOSE| 95101|"},
      {"main st san jose, california 95101-0001", "USA", "MAIN ST|SAN JOSE CALIFORNIA 95101|USA"},
      {"main st port new york", "USA", "MAIN ST|PORT NEW YORK|USA"},
      {"main st usa", "CAN", "MAIN ST||CAN"},
      {"95101", "", "|95101|"},
      {",", "", "||"},
  };
  for (const auto& [text, country, wanted] : cases) {
    FullAddress address{.country = country};
    EXPECT_EQ(service.SplitOnebox(text, address), 0);
    EXPECT_EQ(address.firstLine + '|' + address.secondLine + '|' + address.country, wanted);
  }
  FullAddress address;
  EXPECT_EQ(service.SplitOnebox("", address), -8);
}

TEST_F(Geocoding, ListsAdminAreasAndAirports) {
  Texts texts;
  EXPECT_EQ(service.GetCountryList(texts), 0);
  EXPECT_EQ(service.GetStateCandidates("usa", "new", texts), 0);
  EXPECT_EQ(service.GetStateCandidates("can", "new", texts), -8);
  EXPECT_THAT(texts, ElementsAre("USA", "NEW YORK"));

  std::vector<CityCenterAddress> cities;
  const auto names = [&] {
    Texts all;
    for (const CityCenterAddress& city : cities) all.push_back(city.city);
    return all;
  };
  int count = 0;
  EXPECT_EQ(service.GetCityCandidates("usa", "california", "san", count, cities), 0);
  EXPECT_THAT(names(), ElementsAre("SAN JOSE", "SAN JOSE HILLS"));
  EXPECT_EQ(service.GetZipCandidate("10001", count, cities), 0);
  EXPECT_THAT(names(), ElementsAre("PORT NEW YORK"));
  EXPECT_EQ(service.GetNearestCities("usa", cities, at('T').lat, at('T').lon, 1000), 0);
  EXPECT_THAT(names(), ElementsAre("PORT NEW YORK", "SAN JOSE HILLS"));
  CityCenterAddress city{.city = "SAN JOSE HILLS", .state = "CALIFORNIA", .country = "USA"};
  EXPECT_EQ(service.ValidCityCenterAddress(&city), 0);
  EXPECT_TRUE(lies(city, "FF"));

  std::vector<AdminCenter> admins;
  const BaseIntLatLon position = at('A');
  EXPECT_EQ(service.GetAdminCandidates("777", "USA", admins, &position), -5);
  EXPECT_EQ(service.GetAdminCandidates("", "", admins, nullptr), -8);
  EXPECT_EQ(service.GetAdminCandidates("", "", admins, &position), 0);
  ASSERT_EQ(admins.size(), 3u);
  EXPECT_EQ(admins[0].GetDisplayString(), "SAN JOSE, CALIFORNIA, USA");

  std::vector<tagAirportInfo> airports;
  EXPECT_EQ(service.GetAirportList("", airports), 0);
  EXPECT_EQ(airports.size(), 2u);
  EXPECT_EQ(service.GetAirportList("sj", airports), 0);
  ASSERT_EQ(airports.size(), 1u);
  EXPECT_EQ(airports[0].name + '|' + airports[0].city, "SAN JOSE FIELD|SAN JOSE");
  EXPECT_TRUE(lies(airports[0], "MM"));
}

TEST_F(Geocoding, PlacesHouseNumbers) {
  const auto house = [&](const std::string& text) {
    std::vector<StreetAddress> found;
    EXPECT_EQ(service.GetDoorNumberCandidates("usa", "california", "san jose", text, found), 0);
    EXPECT_EQ(found.size(), 1u) << text;
    return found.empty() ? StreetAddress() : found[0];
  };
  EXPECT_TRUE(lies(house("main st 44"), "xx"));
  EXPECT_EQ(house("main st 44").matchKind, StreetAddress::PointExact);
  EXPECT_TRUE(lies(house("main st 1"), "AB", 0.05));
  EXPECT_TRUE(lies(house("main st 60"), "CD", 0.95));
  EXPECT_TRUE(lies(house("peña road 12"), "DK", 0.77));
  EXPECT_EQ(house("peña road 12").houseNumber, "12号");
  EXPECT_EQ(house("main street 95").houseNumber, "");  // lies in the next city

  std::vector<StreetAddress> lettered;
  service.GetDoorNumberCandidates("usa", "new york", "port new york", "dock st 12b", lettered);
  ASSERT_EQ(lettered.size(), 1u);
  EXPECT_TRUE(lies(lettered[0], "TT"));

  DoorNumberRange range;
  EXPECT_EQ(service.GetDoorNumberRange("usa", "california", "san jose", "main street", range), 0);
  EXPECT_EQ(range.first + '-' + range.last, "1-99");
  EXPECT_EQ(service.GetDoorNumberRange("usa", "california", "san jose", "peña road", range), 0);
  EXPECT_EQ(range.first + '-' + range.last, "10-20");

  const auto validate = [&](const char* number, const char* street) {
    StreetAddress address{.houseNumber = number,
                          .street = street,
                          .city = "SAN JOSE",
                          .state = "CALIFORNIA",
                          .country = "USA"};
    return std::pair(service.ValidateStreetAddress(&address), address.city);
  };
  EXPECT_THAT(validate("95", "Main Street"), testing::Pair(102, "SAN JOSE HILLS"));
  EXPECT_EQ(validate("500", "MAIN STREET").first, 101);
  EXPECT_EQ(validate("5", "MAIN").first, 100);
  EXPECT_EQ(validate("", "MAIN STREET").first, -8);
  StreetAddress middle{
      .street = "maine way", .city = "SAN JOSE", .state = "CALIFORNIA", .country = "USA"};
  EXPECT_EQ(service.GetStreetMiddleAddress(&middle), 0);
  EXPECT_TRUE(lies(middle, "QR"));
}

TEST_F(Geocoding, ListsStreetsAndTheirCrossings) {
  int count = 0;
  std::vector<StreetCandidate> streets;
  EXPECT_EQ(service.GetStreetCandidates("usa", "california", "san jose", "ma", count, streets), 0);
  EXPECT_EQ(count, 2);
  EXPECT_EQ(service.GetStreetCandidates("usa", "", "san jose", "ma", count, streets), -8);

  std::vector<XStreetInfo> crossings;
  EXPECT_EQ(service.GetCrossStreetCandidates("usa", "california", "san jose", "main st", "", count,
                                             crossings),
            0);
  ASSERT_EQ(crossings.size(), 4u);
  const char* const junctions[] = {"BB", "DD", "CC", "EE"};  // by city, then by name
  for (size_t i = 0; i < 4; ++i) EXPECT_TRUE(lies(crossings[i], junctions[i])) << crossings[i].name;
}

TEST_F(Geocoding, SearchersGiveTheFeaturesOfAStreet) {
  const GeoCodingReaderGuard reader;
  RdSearcher roads(*reader);
  ASSERT_TRUE(roads.Search({QueryType::Exact, sanJose, "NORTH OAK AVENUE"}));
  EXPECT_THAT(roads.roadIds(), testing::IsSupersetOf({engine.road("GB"), engine.road("BI")}));
  std::vector<Admin> admins;
  std::set<std::string> names;
  roads.GetAddress(engine.road("GB"), admins, names);
  EXPECT_THAT(admins, ElementsAre(sanJose, sanJose));
  EXPECT_THAT(names, ElementsAre("NORTH OAK AVENUE"));

  CityQuery cities(QueryType::Prefix, {"USA", "", "SAN", ""});
  cities.limit = 1;
  EXPECT_TRUE(AdSearcher(*reader).SearchCity(cities, admins));
  EXPECT_THAT(admins, ElementsAre(sanJose));

  StreetQuery query(QueryType::Prefix);
  query.name = "MAIN";
  query.box = {-BinPoint::maxX, -BinPoint::maxY, BinPoint::maxX, BinPoint::maxY};
  StSearcher searcher(*reader);
  EXPECT_FALSE(searcher.Search(query));  // of no admin area
  query.adminId = engine.id("AD", 0);
  std::vector<Street> streets;
  EXPECT_TRUE(searcher.SearchStreet(query, streets));
  ASSERT_EQ(streets.size(), 2u);
  EXPECT_EQ(streets[1].name, "MAINE WAY");
  EXPECT_EQ(streets[1].admin, sanJose);
}

TEST_F(Geocoding, AnyTextIsSafe) {
  std::string words;
  while (words.size() < 1000000) words += "A ";
  ASSERT_EQ(ServicePoiQuery::GetInstance()->Initialize(), 1);
  for (const std::string& text :
       {std::string(), words, std::string(1000000, 'x'), std::string(999, ','),
        std::string("\xF0\x9F"), std::string("MAIN \xC3"), std::string(30, '9'),
        std::string(30, '9') + " MAIN ST", "MAIN ST " + std::string(30, '9'), std::string("%s%n"),
        std::string("A\0B", 3), std::string("!;!;")}) {
    FullAddress address{.country = "USA"};
    service.SplitOnebox(text, address);
    find(address.firstLine, address.secondLine);
    find(text, "");
    find(text, "SAN JOSE");
    EXPECT_THAT(find("MAIN ST", text + " X"), IsEmpty());
    std::vector<StreetAddress> houses;
    service.GetDoorNumberCandidates("USA", "CALIFORNIA", "SAN JOSE", text, houses);
    for (const StreetAddress& house : houses) EXPECT_EQ(house.houseNumber, "");
    std::vector<PoiItem> items;
    const BaseDoubleLatLon centre{0, 0};
    ServicePoiQuery::GetInstance()->SearchAirport(text.c_str(), &centre, 5, items);
    EXPECT_THAT(items, IsEmpty());
  }
}

TEST(GeocodingInManyStates, FindsACityHoweverItIsWritten) {
  const StartedEngine engine(R"(
      A---B   C---D   E---F   G---H   I---J   K---L   M---N

      city "UNION" state=ND at=A
      city "UNION" state=NY at=B
      city "UNIÓN" state=NY at=B
      city "CHARLESTON" state="WEST VIRGINIA" at=C
      city "KEY WEST" state=VIRGINIA at=D
      city "PORT ANGELES" state=WASHINGTON at=E
      city "PORT WASHINGTON" state=NY at=F
      city "ST. MARY'S" state=MISSOURI at=G
      city "WILKES-BARRE" state=PENNSYLVANIA at=H
      city "COEUR D'ALENE" state=IDAHO at=I
      city "BONN" state="NORDRHEIN-WESTFALEN" zip=53111 at=J
      city "FORT WASHINGTON" state=MARYLAND zip=9 at=K
      city "O'FALLON" state=ILLINOIS at=L
      city "LEE'S SUMMIT" state=KANSAS at=M
      city "BIEL/BIENNE" state=BERN at=N
      city "ANTON" state=TEXAS at=M
      city "STANTON" state=TEXAS at=M
      city "Å" state=TEXAS at=M
      city "GENÈVE" state=TEXAS also="GENEVE" alsolanguage=GER at=M
      road GH "MAIN STREET" left=1-9 city="ST. MARY'S")");
  ServiceGeoCoding& service = *ServiceGeoCoding::GetInstance();
  ASSERT_EQ(service.Initialize(), 1);
  for (const auto& [first, second, wanted] :
       {std::tuple{"", "Union, New York", "|UNION, NY"},
        {"", "Charleston, West Virginia", "|CHARLESTON, WEST VIRGINIA"},
        {"", "Charleston, WV", "|CHARLESTON, WEST VIRGINIA"},
        {"", "Key West, Virginia", "|KEY WEST, VIRGINIA"},
        {"", "Port Washington", "|PORT WASHINGTON, NY"},
        {"", "Port, Washington", "|PORT ANGELES, WASHINGTON"},  // typed so far
        {"5 main st", "St. Mary's, Missouri", "5 MAIN STREET|ST. MARY'S, MISSOURI"},
        {"5 main st", "st marys", "5 MAIN STREET|ST. MARY'S, MISSOURI"},
        {"", "Wilkes-Barre, PA", "|WILKES-BARRE, PENNSYLVANIA"},
        {"", "Coeur d'Alene", "|COEUR D'ALENE, IDAHO"},
        {"", "coeur dalene", "|COEUR D'ALENE, IDAHO"},
        {"", "ofallon", "|O'FALLON, ILLINOIS"},
        {"", "lees summit", "|LEE'S SUMMIT, KANSAS"},
        {"", "Biel/Bienne", "|BIEL/BIENNE, BERN"},
        {"", "Bonn, Nordrhein-Westfalen", "|BONN, NORDRHEIN-WESTFALEN"},
        {"", "Biel/Bienne, Bern, 1011 AB", "|BIEL/BIENNE, BERN"},  // as Dutch codes are
        // The zip code 9 makes this a map that seems to know codes by their beginnings.
        {"", "53111-0001", "|BONN, NORDRHEIN-WESTFALEN 53111"}}) {
    std::vector<FullAddress> candidates;
    service.GetAddressCandidates({first, second}, candidates);
    ASSERT_EQ(candidates.size(), 1u) << second;
    EXPECT_EQ(candidates[0].firstLine + '|' + candidates[0].secondLine, wanted);
  }
  for (const auto& [text, wanted] :
       {std::pair{"main st fort washington", "MAIN ST|FORT WASHINGTON"},
        {"main st, anton", "MAIN ST|ANTON"}}) {
    FullAddress address{.country = "USA"};
    service.SplitOnebox(text, address);
    EXPECT_EQ(address.firstLine + '|' + address.secondLine, wanted);
  }
  std::vector<CityCenterAddress> cities;
  int count = 0;
  service.GetCityCandidates("USA", "TEXAS", "å", count, cities);
  ASSERT_EQ(cities.size(), 2u);
  EXPECT_EQ(cities[0].city, "Å");  // before ANTON
  CityCenterAddress geneva{.city = "GENEVE", .state = "TEXAS", .country = "USA"};
  EXPECT_EQ(service.ValidCityCenterAddress(&geneva), 0);
}

TEST(GeocodingAsPeopleWrite, FindsStreetsAndNumbers) {
  const StartedEngine engine(R"(
      A---B---C---D---E---F---G---H---I---J---K---W---Y
      |   |   |   |   |   |   |   |   |   |   |   |   |
      L   M   N   O   P   Q   R   S   T   U   V   X   Z

  q---a---b---c---d---e---f---g---h---k---l---m---n                i---j---o---p---r
                                                                               |   |
                                                                               s   t

      scale 300
      city "München" state="Baden-Württemberg" country=DEU at=A
      city "ŁÓDŹ" state="ŁÓDZKIE" country=DEU at=i
      city "DACHAU" state="Baden-Württemberg" country=DEU at=n
      city "APT" state="ŁÓDZKIE" country=DEU at=j
      city "HAUS" state="ŁÓDZKIE" country=DEU at=j
      city "HUIS TER HEIDE" state="ŁÓDZKIE" country=DEU at=j
      city "A RÚA" state="ŁÓDZKIE" country=DEU at=o
      city "VÄNGA" state="ŁÓDZKIE" country=DEU at=o
      city "VÅNGA" state="ŁÓDZKIE" country=DEU at=r
      road ABC "Lange Straße"
      road AL "Feldgasse" left=1-59
      road BM "BERLINER STRASSE" left=1-59
      road CN "Žižkova" left=1-59
      road DO "BROAD STREET" left=1-99
      road EP "EAST BROAD STREET" left=1501-1599
      road EF "SADOWA" left=1-59
      road FG "SĄDOWA" left=1-59
      road FQ "NORTHWEST COURT"
      road GR "COURTSIDE DRIVE"
      road GH "AMBERGER WEG"
      road HI "DR.-KARL-RENNER-STRASSE" left=1-59
      road IJ "BOULEVARD SAINT-GERMAIN" left=1-59
      road JK "ST. JOHN'S ROAD" left=1-59
      road HS "NORTH PARKWAY"
      road IT "NORTH WILMOT COURT"
      road JU "PARK ROAD E" left=1-59
      road WX "WEST BROAD STREET" left=1-99
      road WY "RUE DU LOT" left=1-59
      road DE "RUE DU LOTISSEMENT" left=1-59
      road YZ "O'HARA LANE" left=1-59
      road qa "B & K STREET" left=1-59
      road ab "K STREET NORTHEAST" left=1-59
      road bc "K STREET NORTHWEST" left=1-59
      road cd "K STREET ALLEY NORTHWEST" left=1-59
      road de "E STREET NORTHEAST" left=1-59
      road ef "E STREET NORTHWEST" left=1-59
      road fg "SAINT JAMES STREET" left=1-59
      road gh "LANE #7"
      road hk "RUE DUPONT" left=1-59
      road kl "中山路" left=1-59
      road lm "SOUTH 40TH STREET" left=1-59
      road KV "ALLÉE DE L’ÉGLISE" left=1-59
      road KW "ST JAMES STREET" left=1-59 city="DACHAU"
      road mn "BROAD STREET 12" left=1-59 city="DACHAU"
      road ij "ŁĄKOWA" left=1-59 city="ŁÓDŹ"
      road jo "BROAD STREET NORTH" left=1-59 city="APT"
      road oj "OHARA LANE" left=1-59 city="APT"
      road ops "MÅLARVÄGEN" left=1-9 city="VÄNGA"
      road prt "MÄLARVÄGEN" left=1-59 city="VÅNGA"
      house L "Feldgasse" number=12 suffix=a)",
                             {.index = region::Index::Blocks});
  ServiceGeoCoding& service = *ServiceGeoCoding::GetInstance();
  ASSERT_EQ(service.Initialize(), 1);
  for (const auto& [line, city, wanted] :
       {std::tuple{"Feldgasse 7", "München", "7 Feldgasse"},
        {"feldgasse 12a", "münchen, baden-württemberg", "12a Feldgasse"},
        {"12a Feldgasse Apt 5", "München", "12a Feldgasse"},
        {"Feldgasse 12 a", "München", "12a Feldgasse"},
        {"Feldgasse 7 bis", "München", "7 Feldgasse"},
        {"Feldgasse 7/3", "München", "7 Feldgasse"},
        {"Feldgasse 7b", "München", "7 Feldgasse"},
        {"7 bis Feldgasse", "München", "7 Feldgasse"},
        {"7 1/2 Feldgasse", "München", "7 Feldgasse"},
        {"7, rue Dupont", "München", "7 RUE DUPONT"},
        {"Rue Dup. 7, Stiege 2", "München", "7 RUE DUPONT"},
        {"R. Dupont No: 7", "München", "7 RUE DUPONT"},
        {"Flat 2, 7 O'Hara Lane", "München", "7 O'HARA LANE"},
        {"7 rue Dupont, 6th floor", "München", "7 RUE DUPONT"},
        {"Rue du Lot 7, DE 80331 München", "", "7 RUE DU LOT"},  // no flat
        {"7b O'Hara Lane", "München", "7 O'HARA LANE"},
        {"中山路7号", "München", "7 中山路"},
        {"Feldgasse, 7, 3º B", "München", "7 Feldgasse"},
        {"Feldgasse 7 Hinterhaus", "", "7 Feldgasse"},
        {"Feldgasse 7 huis", "", "7 Feldgasse"},  // not in Huis ter Heide
        {"Feldgasse 7, 80331 München", "", "7 Feldgasse"},
        {"Feldgasse 7, 90001 Łódź", "", ""},  // not that of München
        {"Łąkowa 7, 1011 AB Łódź", "", "7 ŁĄKOWA"},
        {"7 Łąkowa #5, Łódź, Łódzkie", "", "7 ŁĄKOWA"},
        {"7 Feldgasse Apt 5 Łódź", "", ""},  // nor here
        {"7, rue Dupont", "", "7 RUE DUPONT"},
        {"7 Broad St, Apt 5", "", "7 BROAD STREET"},     // not in the town of Apt,
        {"Broad St 7 Haus 2", "", "7 BROAD STREET"},     // of Haus
        {"Broad St 7, Portal A", "", "7 BROAD STREET"},  // or of A Rúa
        {"40, Dachau", "", ""},                          // no street
        {"Berliner Str.", "München", "BERLINER STRASSE"},
        {"Berliner Str. 7", "München", "7 BERLINER STRASSE"},
        {"Berliner Str. 7, Stiege 2", "München", "7 BERLINER STRASSE"},
        {"7 Berliner Straße", "München", "7 BERLINER STRASSE"},
        {"Berliner Straße 7", "", "7 BERLINER STRASSE"},
        {"Berliner Str. at Lange Str.", "München", "BERLINER STRASSE @ Lange Straße"},
        {"Lange Str. & Berliner Str.", "München", "BERLINER STRASSE @ Lange Straße"},
        {"Rue du Lot & O'Hara Ln", "München", "RUE DU LOT @ O'HARA LANE"},
        {"Courtside Dr & Am Berg", "München", ""},  // not Amberger Weg
        {"žižkova 7", "München", "7 Žižkova"},
        {"łąkowa 7", "łódź, łódzkie", "7 ŁĄKOWA"},
        {"Łąkowa", "Łódź", "ŁĄKOWA"},
        {"lakowa 7", "lodz, lodzkie", "7 ŁĄKOWA"},
        {"7 allee de l'eglise", "Munchen", "7 ALLÉE DE L’ÉGLISE"},
        {"7 rue du Pont", "München", ""},  // not Dupont
        {"7 O’Hara Ln", "München", "7 O'HARA LANE"},
        {"7 OHara Ln", "München", "7 O'HARA LANE"},
        {"7 OHara Ln", "", "7 O'HARA LANE"},  // not only the one in Apt
        {"7 broad st apt 5", "München", "7 BROAD STREET"},
        {"15 målarvägen", "Vänga", "MÅLARVÄGEN"},  // not Mälarvägen
        {"sądowa 7", "München", "7 SĄDOWA"},       // not Sadowa
        {"7 Broad St. #5", "München", "7 BROAD STREET"},
        {"7 O'Hara Ln., #5", "München", "7 O'HARA LANE"},
        {"7 feld ste anne", "München", ""},  // no suite
        {"7 park ste a", "München", ""},
        {"1501 broad st", "München", "1501 EAST BROAD STREET"},
        {"1501 broad st", "", "1501 EAST BROAD STREET"},
        {"1501 w broad st", "München", "WEST BROAD STREET"},  // not the east
        {"7 k st nw", "München", "7 K STREET NORTHWEST"},
        {"7 e st nw", "München", "7 E STREET NORTHWEST"},
        {"7 b & k st", "München", "7 B & K STREET"},  // no crossing
        {"st james st", "München", "SAINT JAMES STREET"},
        {"flat 2, 7 st james st", "München", "7 SAINT JAMES STREET"},  // not that of Dachau
        {"7 st johns rd", "München", "7 ST. JOHN'S ROAD"},
        {"7 e dr n", "München", ""},  // no doctor
        {"7 bd st germain", "München", "7 BOULEVARD SAINT-GERMAIN"},
        {"dr karl renner str 7", "München", "7 DR.-KARL-RENNER-STRASSE"},
        {"lane #7", "München", "LANE #7"},
        {"7 broad street 12", "München", "7 BROAD STREET 12"},  // outside, and no flat
        {"northwest ct", "München", "NORTHWEST COURT"},
        {"north pkwy", "München", "NORTH PARKWAY"},
        {"wilmot co", "München", "NORTH WILMOT COURT"},
        {"n wilmot co", "", "NORTH WILMOT COURT"},
        // Roads' numbers, and not those of houses or flats.
        {"pa 7", "München", ""},
        {"fe 7", "München", ""},
        {"7 park 9", "München", ""},
        {"park road 9", "München", ""},
        {"4 s 7 st", "München", ""},
        {"rue du 8 mai", "München", ""}}) {
    std::vector<FullAddress> candidates;
    const region::Point at = *engine.map.region().admins[0].centre;
    service.GetAddressCandidates({line, city, {at.y / 10, at.x / 10}}, candidates);
    EXPECT_EQ(candidates.empty() ? "" : candidates[0].firstLine, wanted) << line << " / " << city;
    EXPECT_LE(candidates.size(), 1u) << line << " / " << city;
  }
}

TEST(GeocodingNearby, FindsTheNearestOfManyStreets) {
  StartedEngine engine(R"(
      A---B   C---D   E---F   G---H   M---N---P
      |       |       |       |       |   |   |
      I       J       K       L       O   Q   R

      scale 1000
      city "ADA" at=A
      city "LIMA" at=C
      city "ROME" at=E
      city "TROY" at=G
      city "YORK" at=M
      road AB "MAIN STREET"
      road AI "OAK LANE"
      road CD "MAIN STREET" city="LIMA"
      road CJ "OAK LANE" city="LIMA"
      road EF "MAIN STREET" city="ROME"
      road EK "OAK LANE" city="ROME"
      road GH "MAIN STREET" city="TROY"
      road GL "OAK LANE" city="TROY"
      road MNP "MAIN STREET" city="YORK"
      road MO "OAK LANE" city="YORK"
      road NQ "OAK ALLEY" city="YORK"
      road PR "OAK COURT" city="YORK")",
                       {.index = region::Index::Blocks});
  support::writeFile(engine.folder.path("micro_service.xml"), R"(<MicroService><ServiceAC>
      <MaxCandidateCount value="2"/></ServiceAC></MicroService>)");
  ASSERT_EQ(engine.restart(), 0);
  ServiceGeoCoding& service = *ServiceGeoCoding::GetInstance();
  ASSERT_EQ(service.Initialize(), 1);
  const region::Region& map = engine.map.region();
  for (const region::Admin& city : map.admins)
    for (const auto& [line, wanted] :
         {std::pair{"main st", "MAIN STREET"}, {"main st and oak", "MAIN STREET @ OAK LANE"}}) {
      std::vector<FullAddress> candidates;
      service.GetAddressCandidates({line, "", {city.centre->y / 10, city.centre->x / 10}},
                                   candidates);
      ASSERT_EQ(candidates.size(), 2u) << line << ' ' << city.city;
      EXPECT_EQ(candidates[0].firstLine + '|' + candidates[0].combined.city,
                std::string(wanted) + '|' + city.city);
    }
}

TEST(GeocodingWithoutMap, AnswersWithCodes) {
  ServiceGeoCoding& service = *ServiceGeoCoding::GetInstance();
  std::vector<tagAirportInfo> airports;
  EXPECT_EQ(service.Initialize(), 0);
  EXPECT_EQ(service.GetAirportList("", airports), -10);
  {
    const StartedEngine engine(twoTowns);
    EXPECT_EQ(service.Initialize(), 1);
  }
  EXPECT_EQ(service.GetAirportList("", airports), -2);
}

TEST(FirstLines, MayMeanSeveralThings) {
  for (const auto& [text, wanted] :
       {std::pair{",", ""},
        {"Main@1st", "|MAIN 1ST; |MAIN@1ST; 1ST|MAIN"},
        {"7 bis rue Dumas", "7|BIS RUE DUMAS; |7 BIS RUE DUMAS; 7BIS|RUE DUMAS"},
        {"Feldgasse 7 b", "|FELDGASSE 7 B; 7B|FELDGASSE"},
        {"Feldgasse 7, 83646 Bad Tölz",
         "|FELDGASSE 7 83646 BAD TÖLZ; 83646|FELDGASSE 7, BAD TÖLZ; 7|FELDGASSE, BAD TÖLZ"},
        {"Scott and White Way", "|WHITE WAY @ SCOTT; |SCOTT AND WHITE WAY"},
        {"3 Maja 7", "3|MAJA 7; |3 MAJA 7; 3|MAJA; 7|3 MAJA"},
        {"P.zza d'Or",
         "|P ZZA D OR; |P.ZZA D'OR; |PZZA D OR; |PZZA D'OR; |PIAZZA D OR; |PIAZZA D'OR"},
        {"ул. Ленина", "|ул Ленина; |ул. Ленина; |УЛИЦА Ленина"},
        {"Oak Elm Str", "|OAK ELM STR; |OAK ELM STR..."},
        {"7 Oak Unit 5", "7|OAK UNIT 5; |7 OAK UNIT 5; 7|OAK; |7 OAK; 7|OAK...; |7 OAK..."},
        {"Ste Anne Co", "|STE ANNE CO; |SAINTE ANNE CO; |STE ANNE CO...; |SAINTE ANNE CO..."}}) {
    std::string readings;
    for (const FirstLine& line : readingsOf(text))
      readings += (readings.empty() ? "" : "; ") + line.houseNumber + '|' + line.street +
                  (line.crossStreet.empty() ? "" : " @ " + line.crossStreet) +
                  (line.behindNumber.empty() ? "" : ", " + line.behindNumber) +
                  (line.isUnfinished ? "..." : "");
    EXPECT_EQ(readings, wanted);
  }
}

TEST(StreetTexts, AreTakenApart) {
  for (const auto& [line, wanted] : {std::pair{"12 MAIN ST AND 1ST AVE", "12|MAIN ST|1ST AVE"},
                                     {"OAK AT MAIN ST.", "|MAIN ST|OAK"},
                                     {"MAIN@1ST", "|MAIN 1ST|"},
                                     {"101", "|101|"},
                                     {"#12-34 5TH", "12-34|5TH|"}}) {
    std::string street, crossStreet, number;
    ParseStreetText(line, street, crossStreet, number);
    EXPECT_EQ(number + '|' + street + '|' + crossStreet, wanted);
  }
  std::set<std::string> names;
  RdSearcher::ParseStreetName("%ON=7,Main St|x%AN=3,Elm%ON=3,Oak%&R=4,I 80", names);
  EXPECT_THAT(names, ElementsAre("ELM", "I 80", "MAIN ST"));
  EXPECT_FALSE(StreetMatchFactory::GetStretMatch(QueryType::Prefix)->Match("MAIN", "N MAIN"));
  EXPECT_TRUE(StreetMatchFactory::GetStretMatch(QueryType::Exact)->Match("MAIN", "N MAIN"));
  EXPECT_EQ(StreetMatchFactory::GetStretMatch(QueryType{4}), nullptr);
}

TEST(StreetTexts, HouseNumbersLieInRanges) {
  const struct {
    const char *number, *from, *to;
    bool isInside;
  } cases[] = {{"13", "2", "98", true},         {"12", "98", "2", true},
               {"99", "2", "98", false},        {"12", "A2", "A98", false},
               {"A12", "a2", "a98", true},      {"12B", "2", "98", false},
               {"4294967308", "2", "98", false}};
  for (const auto& [number, from, to, isInside] : cases) {
    const StreetAddress address{.houseNumber = number};
    EXPECT_EQ(RdSearcher::IsInDoorNumberRange(&address, {from, to}), isInside) << number;
  }
}

TEST(MadeTown, EverythingIsFoundByItsOwnName) {
  const StartedEngine engine(region::Town{26, 26}.make(),
                             {.index = region::Index::Blocks, .twoFiles = true});
  ASSERT_EQ(ServiceGeoCoding::GetInstance()->Initialize(), 1);
  ASSERT_EQ(ServicePoiQuery::GetInstance()->Initialize(), 1);
  ASSERT_EQ(ServiceRgc::GetInstance()->Initialize(), 1);
  const region::Region& map = engine.map.region();
  for (const ownNames::Verdict& verdict :
       {ownNames::streets(map, false), ownNames::streets(map, true), ownNames::houses(map),
        ownNames::places(map, true), ownNames::nearestStreets(map, 200)}) {
    EXPECT_GT(verdict.asked, 0u);
    EXPECT_THAT(verdict.missed, IsEmpty());
  }
}

}  // namespace
