// From a map through routing to maneuvers.
#include <gmock/gmock.h>

#include <fstream>
#include <random>

#include "Judge.h"
#include "Scene.h"
#include "engine/ReaderGuard.h"
#include "maneuvers/builder/DerurevuVov.h"
#include "region/Drawing.h"
#include "region/Town.h"
#include "support/StartedEngine.h"

namespace micro {
namespace {

using namespace ruvadav;
using testing::ElementsAre;
using testing::IsEmpty;

class Guided : public StartedEngine {
 public:
  template <typename Source>
  explicit Guided(Source source, const region::Options& options = {})
      : StartedEngine(std::move(source), options) {
    ServiceRouting::GetInstance()->Initialize(folder.path().c_str(), folder.path().c_str());
    ServiceGuidance::GetInstance()->Initialize();
  }

  // In the middle of the road between two letters.
  Location on(const char* ends) const {
    const region::Region& region = map.region();
    const region::Point a = region.nodes[region.letters.at(ends[0])];
    const region::Point b = region.nodes[region.letters.at(ends[1])];
    return Trip::at({(a.x + b.x) / 2, (a.y + b.y) / 2});
  }
  Trip trip(const char* from, const char* to) const {
    Trip found({on(from), on(to)});
    EXPECT_EQ(found.result, 0);
    return found;
  }
};

NavRoute& whole(const Trip::Pieces& pieces) {
  EXPECT_EQ(pieces.size(), 1u);
  return dynamic_cast<NavRoute&>(*pieces.at(0));
}

// As "TYPE NAME,NAME | TYPE NAME".
std::string wordsOf(const Trip::Pieces& pieces) {
  std::string text;
  for (const auto& piece : pieces) {
    for (int i = 0; const Segment* maneuver = piece->GetSegmentAt(i); ++i) {
      text += (text.empty() ? "" : " | ") + std::to_string(maneuver->turnType) + ' ' +
              textsOf(maneuver->names);
    }
  }
  return text;
}

// Their arrows, with a star for those that lead along the route.
std::string lanesOf(const Segment& maneuver) {
  std::string text;
  for (const RUVADAV_LANE& lane : maneuver.lanes) {
    text += std::to_string(lane.arrows) + (lane.routeState ? "* " : " ");
  }
  return text;
}

constexpr char suburb[] = R"(
    A---M---B-----C---------D
             \
              \   G   J
               \  |   |
                E-F---H
                  |  / \
                  P K   L---N
                     \ /
                      O
                      |
                      Q

    road AMBCD "LAKE FREEWAY" motorway oneway limit=100 lanes=s,s,sr
    road BE ramp oneway
    road EFH "MILL ROAD"
    road GFP "OAK STREET"
    road HKOLH roundabout oneway
    road HJ "HILL ROAD"
    road OQ "PARK ROAD"
    road LN "BAY ROAD" left=1-99 right=2-98
    sign MBE "MILLTOWN" exit="12"
    sign MBC "LAKESIDE"
    lanes MBE 1/1
    view MBE "EXIT12.JPG"
    booth AMB
    camera MB limit=100
)";

TEST(Guidance, FromAHighwayToAHouseInEachMarket) {
  const char* const western = "13 LAKE FREEWAY,12 | 20 MILLTOWN,12 | 21  ,2 | 18 BAY ROAD";
  const std::pair<const char*, const char*> markets[] = {
      {"NA", western},
      {"EU", western},
      {"SA", western},
      {"GCC", western},
      {"CN", "13 LAKE FREEWAY | 0 匝道 | 20 MILL ROAD | 21 无名路,2 | 18 BAY ROAD"}};
  for (const auto& [market, words] : markets) {
    const Guided engine(suburb + std::string("market ") + market);
    Location home = engine.on("LN");
    home.address.doorNumber = "12";
    EXPECT_EQ(wordsOf(Trip({engine.on("AM"), home}).guide()), words) << market;
  }
}

TEST(Guidance, AManeuverCarriesWhatStandsByTheRoad) {
  const Guided engine(suburb);
  const auto pieces = engine.trip("AM", "LN").guide();
  NavRoute& route = whole(pieces);
  const Segment& exit = route.segments[0];
  EXPECT_NEAR(route.edges[0].length, 100, 2);  // half of the road
  EXPECT_EQ(textsOf(exit.signs), "MILLTOWN,12");
  EXPECT_EQ(lanesOf(exit), "1 1 3* ");
  std::vector<NavJunctionMedia> views;
  ASSERT_EQ(route.GetJunctionView(0, views), 1);
  EXPECT_EQ(views[0].format, 3);
  std::vector<QZ_CAMERA> cameras;
  ASSERT_EQ(route.GetCameraDataBySegment(0, 1, cameras), 1);
  EXPECT_EQ(cameras[0].speedLimit, 100);
  EXPECT_NEAR(cameras[0].longitude, engine.on("MB").longitude, 1);
  EXPECT_TRUE(route.edges[0].tollBooth && !route.edges[1].tollBooth && route.edges[1].oneWay);
  EXPECT_EQ(route.edges[1].speedLimit, 100);
  EXPECT_EQ(route.edges[1].admins.at(0).states.at(0), "CALIFORNIA");
}

TEST(Guidance, AnExitThatIsPassedIsListed) {
  const Guided engine(R"(
      A---B---C---E
           \
            D
      road ABC "LAKE FREEWAY" motorway oneway
      road BD ramp oneway
      sign ABD "MILLTOWN" route="CA 9")");
  const auto pieces = engine.trip("AB", "CE").guide();
  NavRoute& route = whole(pieces);
  RUVADAV_SIGNPOST exit;
  route.GetExit(0, exit);
  EXPECT_EQ(textsOf(exit.signs), "CA 9,MILLTOWN");
  EXPECT_TRUE(route.edges[0].rampOnRight && route.edges[0].signs.empty());
  EXPECT_EQ(route.edges[1].fans.at(0).signMatch, Fan::NamedSign | Fan::NumberedSign);
}

TEST(Guidance, BranchesKnowWhatIsForbiddenAndHowTheyAreNamed) {
  const Guided engine(R"(
                  F   H
                  |  /
                  | /
                  |/
      A---B---C---D-------E
                  |
                  G
      road ABCDF "MAIN STREET"
      road DE "OAK STREET"
      road GD "OAK STREET EXTENSION" oneway
      turn ABCDF
      turn BCDH period=010007010002
      fork CDE)");
  const auto fansAtD = [&](const char* from) {
    const auto pieces = engine.trip(from, "DE").guide();
    EXPECT_TRUE(whole(pieces).edges.back().bifurcationFromPrevious);
    std::map<int, std::array<int, 3>> fans;  // by eighths of the circle
    for (const Fan& fan : whole(pieces).edges.back().fans) {
      fans[(fan.angle + 22) / 45] = {fan.linkKind, fan.nameMatch, fan.length / 10};
    }
    return fans;
  };
  auto fans = fansAtD("AB");
  EXPECT_THAT(fans[6], ElementsAre(LINK_CLOSED, Fan::AsBefore, testing::Ge(19)));
  EXPECT_THAT(fans[7], ElementsAre(LINK_RESTRICTED, Fan::Nameless, 25));
  EXPECT_THAT(fans[2], ElementsAre(LINK_CLOSED, Fan::AsAfter, testing::Le(10)));
  EXPECT_EQ(fansAtD("BC")[6][0], LINK_ALLOWED);
}

TEST(Guidance, LanesOfARoadThatIsDrivenAgainstItsShape) {
  // From the right of the shape: one lane along it, then three against it, the middle one unmarked.
  const auto turningFrom = [](int connected) {
    region::Region map;
    region::readDrawing(R"(
        C
        |
        B---A
        |
        D
        road BA "MAIN STREET" left=1-9 right=2-8
        lanes ABD )" + std::to_string(connected) +
                            R"(/1
        lanes ABC 3/1,4/1)",
                        map);
    map.roads[*map.findRoad('B', 'A')].lanes = {1 << 24 | 0x1, 2 << 24 | 0x40, 2 << 24,
                                                2 << 24 | 0x4};
    const Guided engine(map);
    const auto pieces = engine.trip("AB", "BD").guide();
    EXPECT_EQ(whole(pieces).edges[0].leftAddressParity, Edge::Even);
    return lanesOf(whole(pieces).segments[0]);
  };
  EXPECT_EQ(turningFrom(2), "4* 2 2 ");
  EXPECT_EQ(turningFrom(3), "4 6* 2 ");
  EXPECT_EQ(turningFrom(9), "");
}

// Each junction has two other roads, so that a piece may end anywhere. No turn is tight.
constexpr char staircase[] = R"(
    A-B-C-D-E-1
      | | | |
      2 3 4 F-5
            |
          6-G-H-I-J-K-7
              | | | |
              8 9 0 L
    road ABCDE1 "FIRST STREET"
    road EFG "SECOND STREET" limit=10
    road 6GHIJK7 "THIRD STREET" limit=10
    road KL "FOURTH STREET"
    sign DEF "SOUTH"
)";

TEST(Guidance, PiecesEndWithWholeManeuvers) {
  const Guided engine(staircase);
  const Trip trip = engine.trip("AB", "KL");
  const std::string words = "2 FIRST STREET | 6 SECOND STREET | 2 THIRD STREET | 19 FOURTH STREET";
  EXPECT_EQ(wordsOf(trip.guide()), words);
  // The first cut falls at E, under the sign, and leaves no finished maneuver.
  const auto pieces = trip.guide(1);
  EXPECT_EQ(wordsOf(pieces), words);
  ASSERT_EQ(pieces.size(), 2u);
  EXPECT_EQ(pieces[0]->GetEdgeCount(), 6);
  EXPECT_EQ(textsOf(pieces[0]->GetSegmentAt(0)->signs), "SOUTH");
  EXPECT_NEAR(pieces[0]->GetSegmentAt(0)->length, 350, 4);
  EXPECT_EQ(pieces[1]->GetEdgeAt(0)->fans.size(), 1u);
  // Here it falls at F, and a first piece is not given out for its first half alone.
  EXPECT_EQ(trip.guide(200).at(0)->GetEdgeCount(), 6);
  EXPECT_EQ(trip.guide(470).at(0)->GetEdgeCount(), 4);
}

TEST(Guidance, ACutSplitsNoManeuver) {
  // In each, the cut falls at F.
  const std::tuple<const char*, int, const char*> cases[] = {
      {R"(
    A-----M-----N-----B---C
                       \
                        +---E---F-G-H-I
                           /    | | |
                          Z     P Q R
    road AMNBC "LAKE FREEWAY" motorway oneway
    road BE ramp oneway
    road ZE "MILL ROAD" oneway
    road EFGHI "MILL ROAD"
    sign NBE "" exit="12")",
       1200, "13 LAKE FREEWAY,12 | 19 MILL ROAD"},
      {R"(
                  N
                 / \
    A---------M-B   E---F-G-H-I
                 \ /    | | |
                  C     P Q R
                  |
                  D
    road AMB "PARK ROAD"
    road BCENB roundabout oneway
    road CD "OAK STREET"
    road EFGHI "MILL ROAD")",
       700, "20 PARK ROAD | 21  ,2 | 19 MILL ROAD"},
      {R"(
    P Q R
    | | |
  I-H-G-F-C---X
          |
      Y---B---Z
          |
          |
          M
          |
          |
          |
          A
    road AMB "PARK ROAD"
    road BC subtype=4 limit=10
    road XCFGHI "MILL ROAD" oneway
    road YBZ "MILL ROAD" oneway
    scale 20)",
       180, "6 PARK ROAD | 19 MILL ROAD"}};
  for (const auto& [drawing, budget, words] : cases) {
    EXPECT_EQ(wordsOf(Guided(drawing).trip("AM", "HI").guide(budget)), words);
  }
}

TEST(Guidance, ACutBehindATurnDoesNotMakeItTight) {
  const Guided engine(staircase + std::string("road EFG limit=36"));
  // The cut falls at F, 10 seconds behind the turn; the next one comes after 20.
  EXPECT_FALSE(engine.trip("AB", "KL").guide(470).at(0)->GetSegmentAt(0)->segmentFlags.tightTurn);
}

TEST(Guidance, FailuresAreNotHidden) {
  Guided engine(staircase);
  Trip trip = engine.trip("AB", "KL");
  ServiceGuidance& guidance = *ServiceGuidance::GetInstance();
  std::unique_ptr<INavRoute> piece;
  bool more = true;
  const auto next = [&](const Trip& of, int budget) {
    const int result = of.next(budget, piece, more);
    return std::pair(result, std::exchange(more, true));
  };
  guidance.Reset();
  guidance.Abort();  // of no call
  EXPECT_EQ(next(trip, -1), std::pair(0, false));
  EXPECT_EQ(next(trip, -1), std::pair(-3, false));  // behind the end
  guidance.Reset();
  EXPECT_EQ(next(Trip(), -1), std::pair(-3, false));
  {
    std::atomic<bool> aborted = true;
    std::unique_ptr<NavRoute> made;
    const ReaderGuard reader(ServiceId::guidance);
    EXPECT_EQ(DerurevuVov(aborted).GeneratePartialGuidance(*reader, trip.info, trip.odPoints, 1,
                                                           made, more),
              -3);
  }
  trip.info.legs[0].edges[6] = {};  // met only by the piece after the one that is handed on whole
  EXPECT_EQ(next(trip, 1), std::pair(-3, false));
  engine.proxy().Clear();
  EXPECT_EQ(next(trip, -1).first, -2);
}

TEST(Guidance, LegsEndAtWaypointsAndHaveTheirShortcutsExpanded) {
  const region::Town town{30, 30};
  const Guided engine(town.make(), {.shortcuts = true});
  const auto near = [&](int column, int row) {
    Location location = Trip::at(engine.map.region().nodes[town.node(column, row)]);
    location.longitude += 40;
    return location;
  };
  const Trip trip({near(1, 1), near(27, 2), near(2, 28)});
  const auto pieces = trip.guide();
  ASSERT_EQ(pieces.size(), 2u);
  for (size_t leg = 0; leg < 2; ++leg) {
    const NavRoute& route = dynamic_cast<NavRoute&>(*pieces[leg]);
    EXPECT_EQ(route.segments.back().turnType, leg == 0 ? TURN_WAYPOINT : TURN_DESTINATION);
    EXPECT_EQ(route.segments.back().turnIcon, leg == 0 ? 0 : 255);
    for (size_t i = 1; i < route.edges.size(); ++i) {
      ASSERT_EQ(route.edges[i - 1].points.back(), route.edges[i].points.front());
    }
  }
  EXPECT_GT(pieces[0]->GetEdgeCount() + pieces[1]->GetEdgeCount(),
            std::ssize(trip.info.legs[0].edges) + std::ssize(trip.info.legs[1].edges));
}

TEST(Guidance, ATurnAtAWaypointIsTold) {
  const std::string drawing = R"(
    C
    |
    B-------D-----------E-F-G
    |                     |
    A                     H
    road ABC "MAIN STREET"
    road BDEFG "OAK STREET"
    market )";
  const std::tuple<const char*, int, const char*> cases[] = {
      {"NA", 0, "99 MAIN STREET | 2 MAIN STREET | 19 OAK STREET"},
      {"CN", 0, "99 MAIN STREET | 2 MAIN STREET | 19 OAK STREET"},
      {"NA\nroad BD ramp", 0, "99 MAIN STREET | 2 MAIN STREET | 19 OAK STREET"},
      {"NA", 10, "2 MAIN STREET | 99 OAK STREET | 19 OAK STREET"}};
  for (const auto& [rest, east, words] : cases) {
    const Guided engine(drawing + rest);
    const region::Region& map = engine.map.region();
    const region::Point corner = map.nodes[map.letters.at('B')];
    const Location stop = Trip::at({corner.x + east, corner.y});
    const auto pieces = Trip({engine.on("AB"), stop, engine.on("FG")}).guide();
    EXPECT_EQ(wordsOf(pieces), words) << rest;
    const Segment& arrival = *pieces.at(0)->GetSegmentAt(pieces[0]->GetSegmentCount() - 1);
    EXPECT_EQ(arrival.segmentFlags.tightTurn, east == 0);  // "... and then turn right"
  }
}

TEST(Guidance, TheDeviceTakesOverWhatLiesInItsMap) {
  Guided engine(staircase);
  const auto pieces = engine.trip("AB", "KL").guide();
  NavRoute given = whole(pieces);
  const auto divide = [&](ServiceRouting* routing = ServiceRouting::GetInstance()) {
    INavRoute* made = nullptr;
    int covered = 0;
    const int result = ServiceGuidance::GetInstance()->GeneratePartialDivisionGuidance(
        given.segments, given.edges, engine.on("CD"), routing, &made, covered);
    const std::unique_ptr<INavRoute> route(made);
    return result == 0 ? std::to_string(covered) + " in " + std::to_string(route->GetEdgeCount())
                       : std::to_string(result);
  };
  EXPECT_EQ(divide(nullptr), "-8");
  EXPECT_EQ(divide(), "3 in 8");  // the last edge is cut off, and so no road of the map
  given.edges[9].points.back().latitude += 100000;
  EXPECT_EQ(divide(), "2 in 4");

  std::ofstream(engine.folder.path("micro_service.xml"))
      << R"(<MicroService><ServiceGuidance><MaxDivisionLength value="400"/></ServiceGuidance></MicroService>)";
  engine.restart();
  ServiceGuidance::GetInstance()->Initialize();
  EXPECT_EQ(divide(), "1 in 2");
  given.segments[0].edgeCount = 99;
  EXPECT_EQ(divide(), "-1");
}

class InTown : public testing::TestWithParam<const char*> {};

TEST_P(InTown, ManeuversAgreeWithTheGeometry) {
  region::Region town = region::Town{20, 20}.make();
  town.market = GetParam();
  const Guided engine(town);
  Judge judge(engine.map);
  std::mt19937 random(1);
  const region::Point ring =
      town.nodes[std::ranges::find(town.roads, 0, &region::Road::subType)->from];
  const auto within = [&](double metres) {
    std::vector<region::Point> shape;
    do {
      shape = town.shape(town.roads[random() % town.roads.size()]);
    } while (region::distance(shape[0], ring) > metres);
    return Trip::at({(shape[0].x + shape[1].x) / 2, (shape[0].y + shape[1].y) / 2});
  };
  for (int i = 0; i < 100; ++i) {
    const double metres = i % 3 ? 1e9 : 150;  // few would pass a roundabout by chance
    const Trip trip({within(metres), within(metres)});
    if (!trip.info.legs.empty()) judge.judge(trip, trip.guide(500), "trip " + std::to_string(i));
  }
  for (const auto* count :
       {&judge.edges, &judge.lengths, &judge.sides, &judge.silences, &judge.exits}) {
    EXPECT_GT(count->judged, 3);
    EXPECT_THAT(count->faults, IsEmpty());
  }
}

INSTANTIATE_TEST_SUITE_P(Markets, InTown, testing::Values("NA", "EU", "SA", "GCC", "CN"),
                         [](const auto& market) { return market.param; });

}  // namespace
}  // namespace micro
