/*
 * Calculates routes on regions with shortcuts, single edges of a higher level that stand for a
 * chain of roads, and checks that the roads behind them come out right. Most regions are promoted
 * with a count of 1, so that a search climbs as early as it can and uses shortcuts even on short
 * roads. One fixture holds the bytes of the data file: a test changes them, reopens the engine and
 * calculates again, and expects the right route or a code. The last tests build their own regions
 * for loops, changes of level and the limit of a search.
 */
#include <gmock/gmock.h>

#include "engine/ReaderGuard.h"
#include "mapdb/attributes/AttrImplBase.h"
#include "mapdb/common/LittleEndian.h"
#include "mapdb/plugins/routing/RouteAttrsEx.h"
#include "mapdb/query/OrvikReader.h"
#include "routing/RoutedRegion.h"
#include "routing/costs/AvoidEdgeGenerator.h"
#include "routing/network/ShortcutCommon.h"
#include "routing/service/Loops.h"
#include "routing/service/RouteShapes.h"

// Routes over shortcuts, and what damaged records make of them.
namespace {

using namespace micro;

// A main road A-H with side streets. At D a road of class 2 ends its chain of level 2 only.
const std::string mainRoad = R"(
    R-S-A--B---C----D--E---F----G--H-T-U
           |        |      |
           b        d      f

    road AB class=3
    road DCB class=3
    road DEFGH class=3
    road Dd class=2
)";

class Shortcuts : public testing::Test {
 protected:
  Shortcuts() { map.promoteAt(1); }

  // Goes up one level from the edge, in its own driving direction. The result stays empty when
  // nothing lies above, which the tests use to find the top.
  DirectedEdgeId above(const DirectedEdgeId& edge) {
    const ReaderGuard reader(ServiceId::routing);
    RouteAttrsAccess access(reader.get());
    DirectedEdgeId uplink;
    DirectedEdges chain;
    ShortcutCommon::GetUplink(edge, uplink, chain, access);
    return uplink;
  }
  // Its roads, found by following the network.
  std::string traced(const DirectedEdgeId& shortcut) {
    const ReaderGuard reader(ServiceId::routing);
    RouteAttrsAccess access(reader.get());
    DirectedEdges roads;
    // Goes down as far as it can, so a shortcut made of shortcuts also ends in plain roads.
    ShortcutCommon::ExpandFcShortcutToBaseEdge(shortcut, roads, access);
    return map.tell(roads);
  }

  RoutedRegion map{mainRoad, {.shortcuts = true}};
};

TEST_F(Shortcuts, LeadUpFromEveryRoadAndDownAgainInTravelOrder) {
  EXPECT_EQ(traced(above(map.edge("BC"))), "ABCD");
  EXPECT_EQ(traced(above(map.edge("BA"))), "DCBA");
  // The first step up leads to the shortcut between H and D, the second to the one over the whole
  // road, because D ends the lower chain only.
  const DirectedEdgeId whole = above(above(map.edge("FE")));
  EXPECT_EQ(traced(whole), "HGFEDCBA");
  EXPECT_FALSE(isFeature(above(whole).id));
  EXPECT_FALSE(isFeature(above(map.edge("Bb")).id));

  const ReaderGuard reader(ServiceId::guidance);
  DirectedEdges roads(7);
  const auto expand = [&](const DirectedEdgeId& edge, int32_t room) {
    return ServiceRouting::GetBaseEdges(&edge, roads.data(), room, reader.get(), nullptr, nullptr);
  };
  // A plain road has no roads below it and gives a code, as does a buffer that is too small. In
  // that case nothing is written past the room given, so the third entry is still empty.
  EXPECT_EQ(expand(map.edge("AB"), 7), -8);
  EXPECT_EQ(expand(whole, 2), -6);
  EXPECT_FALSE(isFeature(roads[2].id));
  EXPECT_EQ(expand(whole, 7), 7);
  EXPECT_EQ(map.tell(roads), "HGFEDCBA");
  EXPECT_TRUE(ShortcutCommon::VerifyShortcutShapePoints(roads, reader.get()));
}

TEST_F(Shortcuts, CarryThePenaltiesOfTheirAvoidedRoads) {
  const DirectedEdgeId first = above(map.edge("AB")), whole = above(first);
  const ReaderGuard reader(ServiceId::routing);
  RouteAttrsAccess access(reader.get());
  const RcmItem model;
  const TravelByCar car(model);
  ShortestCM costs(car);
  // BC is named twice, by itself and as part of the first shortcut, but counts once.
  AvoidEdgeGenerator::AddEdges({map.edge("BC"), map.edge("EF"), first}, costs, access);
  const auto penalty = [](int metres, int roads) { return 900 * metres + 100000 * roads; };
  EXPECT_EQ(costs.avoided.Get(map.edge("BC")), penalty(200, 1));
  EXPECT_EQ(costs.avoided.Get(first), penalty(600, 3));
  // The first shortcut gives 600 m and three roads, EF adds 200 m and one: 900 * 800 + 100000 * 4
  // = 1120000.
  EXPECT_EQ(costs.avoided.Get(whole), penalty(800, 4));
  // Only the named direction is avoided.
  EXPECT_FALSE(costs.avoided.IsContain(reversed(whole)));

  // Emptied first, or the new penalties would meet the old ones.
  costs.avoided = {};
  AvoidEdgeGenerator::SetAvoidDirectEdgeIDs({map.edge("BC")}, costs, access);
  // Here a shortcut pays for its full length and not for the 200 m of BC, but still for one road.
  EXPECT_EQ(costs.avoided.Get(first), penalty(600, 1));
  EXPECT_EQ(costs.avoided.Get(whole), penalty(access.GetLength(whole.id), 1));
}

// A main road of many shortcuts, which a search climbs onto at once.
const std::string longRoad = R"(
    R-S-A--B--C--D--E--F--G--H--I--J--K--L-T-U-V
              |     |     |     |     |
              c     e     g     i     k

    road ABCDEFGHIJKL "LONG ROAD" class=2
    road Cc class=2
    road Ee class=2
    road Gg class=2
    road Ii class=2
    road Kk class=2
)";

// The same with its data file at hand.
class LongRoad : public testing::Test {
 protected:
  // The path comes from the reader, as the file that holds AB. The edge is taken before anything
  // is damaged, so middle stays the right name in the tests.
  LongRoad() {
    map.promoteAt(1);
    const ReaderGuard reader(ServiceId::routing);
    path = map.folder.path(reader->GetFileName(map.road("AB")));
    bytes = support::readFile(path);
    RouteAttrsAccess access(reader.get());
    DirectedEdges chain;
    ShortcutCommon::GetUplink(map.edge("EF"), middle, chain, access);
  }

  // Where a feature's record lies in the file.
  std::pair<size_t, size_t> recordOf(const FeatureId& id) {
    const ReaderGuard reader(ServiceId::routing);
    const Qz::MapDb::EncodedFeature record = reader->GetEncodedFeature(id);
    const std::string_view stored(reinterpret_cast<const char*>(record.data), record.length);
    // The record is found by its content, so bytes must still hold it as the engine last read it.
    // Offsets have to be taken before the record is changed.
    return {bytes.find(stored), record.length};
  }
  // The place of the length in a routing record, which the fields of interest lie around.
  size_t lengthField(const FeatureId& id, uint32_t metres) {
    // Looks for the length as four little-endian bytes from the start of the record on, so metres
    // must be the exact stored length.
    std::string field(4, 0);
    Qz::MapDb::StoreLittle(reinterpret_cast<uint8_t*>(field.data()), metres);
    return bytes.find(field, recordOf(id).first);
  }
  uint8_t* at(size_t offset) { return reinterpret_cast<uint8_t*>(&bytes.at(offset)); }
  // The bit at which the middle shortcut lists one of its roads.
  size_t listed(const char* ends) {
    const auto [start, length] = recordOf(middle.id);
    // The listed roads do not begin on whole bytes, so the search goes back bit by bit from the
    // end of the record. A shift of up to 7 leaves 57 of the 64 bits, enough for the 48 of an id.
    // The road must be in the list, as nothing else stops the loop.
    size_t bit = 8 * (start + length);
    while ((Qz::MapDb::LoadLittle<uint64_t>(at(bit / 8)) >> bit % 8 & 0xFFFFFFFFFFFF) !=
           stored(map.road(ends)))
      --bit;
    return bit;
  }
  static uint64_t stored(const FeatureId& id) { return id.featSet | uint64_t{id.index} << 16; }
  // Works by exclusive or: to turn one stored value into another, pass both combined in the same
  // way. Up to 57 bits fit at any position.
  void flip(size_t bit, uint64_t bits) {
    Qz::MapDb::StoreLittle(at(bit / 8),
                           Qz::MapDb::LoadLittle<uint64_t>(at(bit / 8)) ^ bits << bit % 8);
  }
  // Lets the road's up link name something else.
  void leadUp(const char* ends, const FeatureId& to) {
    size_t offset = recordOf(map.road(ends)).first;
    const ReaderGuard reader(ServiceId::routing);
    FeatureId shortcut;
    // The link is asked from the engine and then looked for byte by byte in the record, since its
    // offset is not the same for each road.
    RouteAttrsAccess(reader.get()).GetRouteAttrsDirectly(map.road(ends))->GetUpLink(shortcut);
    while (FeatureId::Load(at(offset)) != shortcut) ++offset;
    to.Store(at(offset));
  }
  void reopen() {
    // The readers are let go before the file under them is replaced. A failed restart ends this
    // helper, but not the test that called it.
    map.proxy().Clear();
    support::writeFile(path, bytes);
    ASSERT_EQ(map.restart(), 0);
  }

  BaseIntLatLon pointF() const {
    const region::Point node = map.map.region().nodes[map.map.region().letters.at('F')];
    return {node.y / 10, node.x / 10};
  }
  int32_t calculateVia() {
    // The waypoint stays set for later calculations, until another call replaces it.
    map.service.SetWaypoints({map.at("TU")});
    return map.calculate(map.at("RS"), map.at("UV"));
  }
  std::vector<BaseIntLatLon> displayPoints(int32_t scale) {
    RoutePathPoints points;
    map.service.GetRouteDisplayPoints(map.handle, points, scale, {}, {}, 0);
    std::vector<BaseIntLatLon> line;
    for (const auto& edge : points.legPoints.at(0).edgePoints)
      line.insert(line.end(), edge.begin(), edge.end());
    return line;
  }

  RoutedRegion map{longRoad, {.shortcuts = true}};
  std::string path, bytes;
  DirectedEdgeId middle;  // E to G
};

TEST_F(LongRoad, OnlyLegsBetweenWaypointsKeepTheirShortcutsAndShowTheSame) {
  ASSERT_EQ(map.tell(map.at("RS"), map.at("TU")), "RSABCDEFGHIJKLTU");
  const BaseRouteInfo roads = map.routes()[0].route;
  ASSERT_EQ(calculateVia(), 0);
  // The leg up to the waypoint, to be compared with the leg to the same place as a destination,
  // which has plain roads.
  const BaseRouteInfo shortcuts{{map.routes()[0].route.legs[0]}};
  ASSERT_THAT(shortcuts.legs[0].edges, testing::Contains(middle));
  EXPECT_EQ(shortcuts.legs[0].length, roads.legs[0].length);

  std::vector<int32_t> expected, shape;
  // Fifteen roads with two points each.
  EXPECT_EQ(map.service.GetRouteShapePointsAll(roads, expected), 30);
  map.service.GetRouteShapePointsAll(shortcuts, shape);
  EXPECT_EQ(shape, expected);
  std::vector<SummarySegment> streets;
  map.service.GetRouteSummary(shortcuts, streets);
  ASSERT_EQ(streets.size(), 1u);
  // The eleven roads from A to L have 150 m each.
  EXPECT_EQ(streets[0].name + ' ' + std::to_string(streets[0].length), "LONG ROAD 1650");
  const std::vector<BaseIntLatLon> line = displayPoints(1);
  // The road runs due east, so a shortcut expanded in the wrong order would show as a step back in
  // longitude. F lies inside the middle shortcut and appears only when that is expanded.
  EXPECT_TRUE(std::ranges::is_sorted(line, {}, &BaseIntLatLon::lon));
  EXPECT_THAT(line, testing::Contains(pointF()));

  const ReaderGuard reader(ServiceId::routing);
  RouteAttrsAccess access(reader.get());
  EXPECT_EQ(toLatLon(RouteShapes::GetShapePoints(middle, access).at(1)), pointF());
}

TEST_F(LongRoad, DamagedShortcutsGiveTheRightRouteOrACode) {
  const std::string right = "RSABCDEFGHIJKLTU";
  const size_t downLink = lengthField(middle.id, 300) + 20;
  // The byte holds 2, for EF and FG, so flipping the bit of value 2 makes it 0.
  const size_t count = listed("EF") - 10;  // a byte, before the two directions
  const auto leadDownToItself = [&] { middle.Store(at(downLink)); };
  const auto listNothing = [&] { flip(count, 2); };
  const struct {
    const char* damage;
    std::function<void()> make;
    std::string wanted;
  } cases[] = {
      {"lists a road that is not installed", [&] { flip(listed("FG") + 8, 1); }, "-301"},
      {"lists itself", [&] { flip(listed("FG"), stored(map.road("FG")) ^ stored(middle.id)); },
       "-301"},
      {"lists nothing", listNothing, right},
      {"leads down to itself", leadDownToItself, right},
      {"both",
       [&] {
         // Either the list or the way down through the network is enough to find the roads. With
         // both gone the calculation has to give a code.
         listNothing();
         leadDownToItself();
       },
       "-301"},
      {"a road leads up to itself", [&] { leadUp("AB", map.road("AB")); }, right},
      {"roads lead up to each other",
       [&] {
         leadUp("AB", map.road("KL"));
         leadUp("KL", map.road("AB"));
       },
       right},
  };
  // Each case starts from the sound bytes. They are put back and reopened at the end, because the
  // next one looks up its records through the engine.
  const std::string sound = bytes;
  for (const auto& [damage, make, wanted] : cases) {
    SCOPED_TRACE(damage);
    make();
    reopen();
    // Clears the waypoint that the case before has left.
    map.service.SetWaypoints({});
    EXPECT_EQ(map.tell(map.at("RS"), map.at("TU")), wanted);
    EXPECT_EQ(calculateVia(), wanted == right ? RouteResult::found : RouteResult::missingFiles);
    if (wanted == right) {
      EXPECT_THAT(displayPoints(1), testing::Contains(pointF()));
    }
    bytes = sound;
    reopen();
  }
}

TEST_F(LongRoad, ACompressedRecordKeepsOnlyACountThatTheNetworkDoesNotGive) {
  const auto keptCount = [&] {
    const ReaderGuard reader(ServiceId::routing);
    Qz::MapDb::FcShortcutAttrExImpl codec;
    const Qz::MapDb::AttrValuePtr value = MakeAttrValue(&codec, reader.get());
    EXPECT_EQ(value->FromFeature(middle.id), 0u);
    return dynamic_cast<RouteAttrsValue&>(*value).GetDownLinkCount();
  };
  EXPECT_EQ(keptCount(), 0u);
  *at(lengthField(middle.id, 300) + 12) = 1;
  // The byte now says 1, while the network gives the two roads EF and FG. A count that agrees is
  // not kept and reads as 0, one that differs is. The change reaches the engine only by reopening.
  reopen();
  EXPECT_EQ(keptCount(), 1u);
}

TEST_F(LongRoad, ARingThatNeverClosesEndsTheRoute) {
  // At E all three roads name the one to e as the next, which begins there.
  for (const auto& [name, metres, isToEnd] :
       {std::tuple("DE", 150, true), {"EF", 150, false}, {"Ee", 100, false}}) {
    const size_t length = lengthField(map.road(name), metres);
    // The next road is stored as a distance between indices, its sign and its amount apart. For Ee
    // itself it is 0, so the ring stays on Ee and never comes back to the road it was entered
    // from.
    const auto step = static_cast<int32_t>(map.road("Ee").index - map.road(name).index);
    const int shift = isToEnd ? 4 : 2;
    *at(length - 8) = static_cast<uint8_t>((*at(length - 8) & ~(3 << shift)) | (step > 0) << shift);
    *at(length + (isToEnd ? 8 : 4)) = static_cast<uint8_t>(std::abs(step));
  }
  reopen();
  // With so high a count the search stays on the plain roads and has to pass E, where a shortcut
  // would have taken it across.
  map.promoteAt(60000);
  EXPECT_EQ(map.tell(map.at("TU"), map.at("RS")), "-11");
}

TEST_F(LongRoad, NoChangedByteOfARecordHarmsACalculation) {
  const std::pair<size_t, size_t> records[] = {recordOf(middle.id), recordOf(map.road("CD")),
                                               recordOf(map.road("SA"))};
  for (const auto& [start, length] : records)
    for (size_t i = start; i < start + length; ++i)
      for (const uint8_t change : {0x01, 0xFF}) {
        *at(i) ^= change;
        // The file is written between the two changes, so bytes is sound again while the engine
        // reads the damaged record.
        reopen();
        *at(i) ^= change;
        const bool isFound = calculateVia() == RouteResult::found;
        // A code must not come with a route, nor a success without one.
        ASSERT_EQ(map.routes().size(), isFound ? 1u : 0u);
        if (!isFound) continue;
        std::vector<int32_t> shape;
        map.service.GetRouteShapePointsAll(map.routes()[0].route, shape);
        // Nothing is expected of the points. Drawing a route from a damaged record just has to
        // come to an end.
        displayPoints(1);
      }
}

TEST(Loops, AreCutOutWhereTheirTurnMayBeDriven) {
  const std::string block = R"(
      w--x--y
         |
      A--B--C
         |  |
         D--E
)";
  // After the loop B-C-E-D-B is cut, AB must lead straight into Bx. The turns ABx and ABxy forbid
  // the shortened way, so the loop stays, while ABxw concerns a road that is not taken. Cutting
  // ABCEDBA would leave a turn back at B.
  const struct {
    const char* table;
    std::string route, expected;
  } cases[] = {
      {"", "ABCEDBxy", "ABxy"},
      {"", "ABCEDBA", "ABCEDBA"},  // nobody turns round on the way
      {"turn ABx", "ABCEDBxy", "ABCEDBxy"},
      {"turn ABxy", "ABCEDBxy", "ABCEDBxy"},
      {"turn ABxw", "ABCEDBxy", "ABxy"},
  };
  for (const auto& [table, letters, expected] : cases) {
    SCOPED_TRACE(letters + ' ' + table);
    RoutedRegion map(block + table);
    DirectedEdges route;
    for (size_t i = 1; i < letters.size(); ++i)
      route.push_back(map.edge(letters.substr(i - 1, 2).c_str()));
    const ReaderGuard reader(ServiceId::routing);
    RouteAttrsAccess access(reader.get());
    const RcmItem model;
    const TravelByCar car(model);
    const FastestCM costs(car);
    TravelNetwork network(access, costs, AbstractNetwork::Forward);
    EXPECT_EQ(map.tell(WithoutLoops(route, 1, network, access)), expected);
  }
}

TEST(Levels, AForbiddenWayHoldsWhereASearchChangesItsLevel) {
  // The street joins the main road at C, and must not go on through E.
  RoutedRegion map(R"(
      A--B--C--E--F--G--H--I--J--K
            |  |     |     |
      P--Q--R  e-----g     i

      road ABCEFGHIJK class=2 oneway
      road EegG class=2 oneway
      road Ii class=2
      road PQRC oneway
      road CE class=3 oneway
      turn RCEF)",
                   {.shortcuts = true});
  map.promoteAt(1);
  // EF and FG are 300 m, the way round by e and g is 500 m. A search that forgot the begun turn
  // RCE on its way up would take the shorter, forbidden one.
  EXPECT_EQ(map.tell(map.at("PQ"), map.at("JK")), "PQRCEegGHIJK");
  // Coming from B the same roads are allowed, so the restriction must not stick to CE alone.
  EXPECT_EQ(map.tell(map.at("AB"), map.at("JK")), "ABCEFGHIJK");
}

TEST(Levels, MainRoadsThatDoNotHangTogetherAreLeftAgain) {
  RoutedRegion map(R"(
      A-B-C-D-E-F-G-H-I-J-K-L-M-N

      road ABCD class=2
      road KLMN class=2)",
                   {.shortcuts = true});
  // Both sides climb at once, but D and K are not connected on the upper level. The route exists
  // only if the search comes down again.
  map.promoteAt(1);
  EXPECT_EQ(map.tell(map.at("AB"), map.at("MN")), "ABCDEFGHIJKLMN");
}

TEST(Levels, ASideWithMoreVerticesThanItHoldsFails) {
  // One long street. The backward side is promoted at once, and waits for the forward one.
  constexpr uint32_t roads = 70000;
  region::Region street;
  // One node more than there are roads, as each road ends where the next begins.
  for (uint32_t i = 0; i <= roads; ++i)
    street.nodes.push_back({static_cast<int32_t>(i) * 400, 10000000});
  for (uint32_t i = 0; i < roads; ++i) {
    region::Road& road = street.roads.emplace_back();
    road.from = i;
    road.to = i + 1;
    road.backward = false;
    // Only the last ten roads are of the higher class, so the forward side has to cross nearly the
    // whole street on the lowest level.
    road.functionClass = i + 10 < roads ? 1 : 2;
  }
  RoutedRegion map(std::move(street));
  map.promoteAt(1);
  const Location end = map.between(roads - 1, roads);
  EXPECT_EQ(map.calculate(map.between(0, 1), end), RouteResult::noRoute);
  // From here some 10000 roads are left, which a side can hold. The failure above is therefore due
  // to the number of vertices and not to the street.
  EXPECT_EQ(map.calculate(map.between(60000, 60001), end), RouteResult::found);
}

}  // namespace
