/*
 * Moves a vehicle over a small junction and checks the messages that describe the road ahead:
 * positions, segments, stubs, profiles and metadata. The helpers of the fixture play the engine's
 * part: they hand over the indicator and the tiles, run one update and take the messages out, so a
 * result covers a single cycle. The horizon itself remembers its path, offsets and counters
 * between cycles. The order of the drives therefore matters, and each needs a new second, as a
 * repeated one yields nothing.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <utility>

#include "positioning/horizon/Messages.h"
#include "positioning/horizon/Network.h"
#include "positioning/horizon/QzMpp.h"
#include "positioning/indicator/TxIndicator.h"
#include "positioning/log/NAVLogWriter.h"
#include "positioning/snapping/Snap.h"
#include "support/TemporaryFolder.h"

namespace CPNL::Test {

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

//            | right (300 m, from its far end)
//   from     |    ahead
//   ---------+-----------------
//     300 m  |    500 m
//            | left (300 m)
class Horizon : public testing::Test {
 protected:
  Horizon() {
    // Edges without this data silence the horizon. The 49 comes back as the country in the
    // metadata.
    for (TxEdge* edge : {&from, &ahead, &right, &left}) edge->m_pAdas->m_nCountry = 49;
    // Joins the ends that meet in the middle. The road on the right is drawn towards the junction,
    // so it takes part with its tail.
    Network::join(
        {&Network::tail(from), &Network::head(ahead), &Network::tail(right), &Network::head(left)});
    config.m_nWeight_TurnAngle = 100;
    config.m_nLengthFactor = 10;
    config.m_nDetailLevel = 6;
    horizon.SetMppParametes(config);
  }

  // A cycle of the engine, at 10 m/s.
  Messages drive(TxEdgeNode& node, double metres, int second, int status = NAV_STATUS_ROAD) {
    QzSnapCandidate place;
    place.m_pNode = &node;
    // Counts from the node at which the edge is entered: 10 m from the tail of the first road is
    // 10 m from the junction.
    place.m_dOffset = units(metres);
    place.m_nDirection = node.IsTail() ? ROAD_DIRECTION_BACKWARD : ROAD_DIRECTION_FORWARD;
    // Needs the node, offset and direction set above; the heading and position used for the fix
    // come from it.
    Snap::ReadSnapCandidate(place);
    TxVehicleLocation fix = fixAt({}, place.m_nHeading, 10, second);
    fix.m_nLat = place.m_dLat;
    fix.m_nLon = place.m_dLon;
    horizon.SetIndicator(&indicator);
    horizon.SetTileManager(&tiles);
    horizon.UpdateMpp(&fix, place, status, second);
    // Leaves the queue empty for the next cycle.
    return std::exchange(indicator.m_vEHMessages, {});
  }
  Messages driveOffRoad(int second, int status = 0) {
    // 2 km north of the junction, far from the roads of the fixture.
    const TxVehicleLocation fix = fixAt({0, 2000}, 90, 10, second);
    horizon.SetIndicator(&indicator);
    horizon.SetTileManager(&tiles);
    horizon.SendMessageWhenOffRoad(&fix, status);
    // The path is dropped after the message, so the next drive on a road begins a new one.
    horizon.ClearMpp();
    return std::exchange(indicator.m_vEHMessages, {});
  }

  // Must stay ahead of the edges, whose initialisers add them to it.
  Network network;
  TxEdge& from = network.add(1, {{-300, 0}, {-200, 0}, {-100, 0}, {0, 0}});
  TxEdge& ahead = network.add(2, {{0, 0}, {200, 0}, {500, 0}});
  TxEdge& right = network.add(3, {{0, -300}, {0, 0}});
  TxEdge& left = network.add(4, {{0, 0}, {0, 300}});
  QzMppConfiguration config;
  TxTileManager tiles;
  TxIndicator indicator;
  // Declared last and so destroyed first, while the tiles and the indicator it was given still
  // exist.
  QzMpp horizon{nullptr, false};
};

TEST_F(Horizon, TheFirstCycleTellsWhereThePathBegins) {
  indicator.m_MatIndicator.m_dMMProbability = 0.5;
  indicator.m_MatIndicator.m_dMMConfidence = 0.5;
  const Messages told = drive(Network::head(from), 50, 1);
  const Messages position = of(told, MPPMESSAGE_POSITION, 1);
  // The path starts with offset 50 wherever the vehicle is on its edge; a first fix at 280 m gets
  // the same in other tests. The first cycle tells the position twice, with counters 0 and 1.
  EXPECT_EQ(fields(position, MppField::Offset), (std::vector{50, 50}));
  EXPECT_EQ(fields(position, MppField::CyclicCounter), (std::vector{0, 1}));
  EXPECT_EQ(fieldOf(position[0], MppField::PathIndex), 8);
  EXPECT_EQ(fieldOf(position[0], MppField::Speed), 64 + 49);
  EXPECT_EQ(fieldOf(position[0], MppField::PositionProbability), 15);
  EXPECT_EQ(fieldOf(position[0], MppField::PositionConfidence), 3);
  // 8191 is no place on the path: positions off the road carry it as well.
  EXPECT_EQ(fields(of(told, MPPMESSAGE_SEGMENT, 1), MppField::Offset), (std::vector{8191, 8191}));
  EXPECT_EQ(fields(of(told, MPPMESSAGE_METADATA), MppField::CountryCode), std::vector{49});
  const Messages stub = of(told, MPPMESSAGE_STUB);
  ASSERT_THAT(stub, SizeIs(1));
  EXPECT_EQ(fieldOf(stub[0], MppField::Offset), 8191);
  EXPECT_EQ(fieldOf(stub[0], MppField::SubPathIndex), 8);
  // The stretch behind the vehicle comes first.
  EXPECT_EQ(fields(of(told, MPPMESSAGE_SEGMENT, 2), MppField::Offset), std::vector{0});
}

TEST_F(Horizon, EverythingOnThePathIsToldOnceAndAtItsPlace) {
  Messages told;
  for (int second = 1; second <= 60; ++second) {
    const double metres = 10.0 * second;
    const Messages cycle = metres < 300 ? drive(Network::head(from), metres, second)
                                        : drive(Network::head(ahead), metres - 300, second);
    const Messages position = of(cycle, MPPMESSAGE_POSITION);
    ASSERT_THAT(position, SizeIs(second == 1 ? 2 : 1));
    // The first fix, at 10 m, has offset 50, so offsets run 40 ahead of the metres, also across
    // the junction.
    EXPECT_NEAR(fieldOf(position[0], MppField::Offset), 40 + metres, 1);
    told.insert(told.end(), cycle.begin(), cycle.end());
  }

  // The junction lies 290 m beyond the first fix, whose offset is 50 m.
  const Messages stubs = of(told, MPPMESSAGE_STUB);
  ASSERT_THAT(stubs, SizeIs(4));
  // Starts at 1, as the first stub announces the path itself and has no place on it.
  for (size_t i = 1; i < 4; ++i) EXPECT_NEAR(fieldOf(stubs[i], MppField::Offset), 340, 1);
  // Straight on is 0 and angles grow clockwise: a quarter turn to the right gives 63, one to the
  // left 191.
  EXPECT_EQ(fields(stubs, MppField::TurnAngle), (std::vector{0, 0, 63, 191}));
  // The three branches share the 30 of the path: 15, 8 and 7. With weight on the turn angle alone,
  // straight on gets the most.
  EXPECT_EQ(fields(stubs, MppField::RelativeProbability), (std::vector{30, 15, 8, 7}));
  // 6 marks the branch that the path follows, 5 the others.
  EXPECT_EQ(fields(stubs, MppField::SubPathIndex), (std::vector{8, 6, 5, 5}));
  EXPECT_EQ(fields(stubs, MppField::LastStubAtOffset), (std::vector{1, 0, 0, 1}));
  EXPECT_EQ(fields(stubs, MppField::RightOfWay), (std::vector{3, 2, 2, 2}));

  // Shape points come as latitude and longitude. The first one lies behind the vehicle.
  std::vector<int> offsets;
  const Messages points = of(told, MPPMESSAGE_PROFILELONG);
  // Messages come in pairs for one point, so both of a pair must have the same offset.
  for (size_t i = 0; i < points.size(); i += 2) {
    EXPECT_EQ(fieldOf(points[i], MppField::ProfileType), 2);
    EXPECT_EQ(fieldOf(points[i], MppField::Offset), fieldOf(points[i + 1], MppField::Offset));
    offsets.push_back(fieldOf(points[i], MppField::Offset));
  }
  using testing::AllOf;
  const auto near = [](int offset) {
    return AllOf(testing::Ge(offset - 2), testing::Le(offset + 2));
  };
  // The points lie 0, 100, 200 and 300 m along the first road and 200 m along the next, plus 40.
  // The point at the junction belongs to both roads but is told once.
  EXPECT_THAT(offsets, ElementsAre(near(40), near(140), near(240), near(340), near(540)));

  // Carries on over all cycles of the drive: a lost or doubled message would break the count,
  // which wraps after 3.
  int next = 0;
  for (const EHMessageIndi& message : of(told, MPPMESSAGE_PROFILESHORT))
    EXPECT_EQ(fieldOf(message, MppField::CyclicCounter), next++ % 4);
}

TEST_F(Horizon, TheEdgeAfterTheVehiclesOwnIsComparedWithIt) {
  ahead.m_pAdas->m_nTunnel = 1;
  const Messages segments = of(drive(Network::head(from), 260, 1), MPPMESSAGE_SEGMENT);
  const auto tunnel = std::ranges::find_if(segments, [](const EHMessageIndi& segment) {
    return fieldOf(segment, MppField::Tunnel) == 1;
  });
  ASSERT_NE(tunnel, segments.end());
  // The first fix has offset 50, and the junction, where the tunnel begins, is 40 m further on.
  EXPECT_NEAR(fieldOf(*tunnel, MppField::Offset), 50 + 40, 1);
}

TEST_F(Horizon, SegmentsTellTheRoadsAttributes) {
  TxEdgeAdas& adas = *from.m_pAdas;
  adas.m_nTunnel = 1;
  adas.m_nFRC = 2;
  adas.m_nFOW = 5;
  adas.m_nLanesAlong = 7;
  adas.m_nLanesAgainst = 4;
  // The second number is the direction: the 10 holds along the edge, the 20 against it.
  adas.m_vSpeedLimits = {{20, 2, 1}, {10, 1, 1}};
  // Returns a copy, which matters because the filtered messages are gone when the lambda ends.
  const auto segment = [](const Messages& told) { return of(told, MPPMESSAGE_SEGMENT, 1).back(); };
  const auto check = [](const EHMessageIndi& message,
                        std::vector<std::pair<MppField, int>> values) {
    for (const auto& [field, value] : values)
      EXPECT_EQ(fieldOf(message, field), value) << static_cast<int>(field);
  };
  // 7 lanes are told as 6, since 7 is what the last check expects when nothing is known. Of the 4
  // lanes against the vehicle 2 are told, but all 4 once it drives that way.
  check(segment(drive(Network::head(from), 50, 1)), {{MppField::PathIndex, 4},
                                                     {MppField::Tunnel, 1},
                                                     {MppField::FunctionalRoadClass, 2},
                                                     {MppField::FormOfWay, 5},
                                                     {MppField::LanesAlong, 6},
                                                     {MppField::LanesAgainst, 2},
                                                     {MppField::SpeedLimit, 10},
                                                     {MppField::SpeedLimitType, 1},
                                                     {MppField::PartOfRoute, 0}});

  // A limit for certain times beats the plain one while it holds: here, all day.
  TxEdgeAdas::SpecialSpeedLimit& special = adas.m_vSpecialSpeedLimits.emplace_back();
  special = {6, 3, 4, {0, 0, 0}, {0x31, 0, 0, 1, 0, 24}};
  check(segment(drive(Network::tail(from), 250, 2)),
        {{MppField::LanesAlong, 4}, {MppField::SpeedLimit, 6}, {MppField::SpeedLimitType, 4}});
  // The shortened time domain no longer holds, so the plain limit for this direction, 20, returns.
  special.m_vTimeDomain.pop_back();
  check(segment(drive(Network::tail(from), 260, 3)), {{MppField::SpeedLimit, 20}});

  // The data is still there, yet the edge now counts as unknown, and the fields take their values
  // for that.
  from.m_bNoSample = true;
  check(segment(drive(Network::tail(from), 270, 4)), {{MppField::PathIndex, 1},
                                                      {MppField::Tunnel, 3},
                                                      {MppField::FormOfWay, 15},
                                                      {MppField::LanesAlong, 7},
                                                      {MppField::SpeedLimit, 31},
                                                      {MppField::PartOfRoute, 3}});
}

TEST_F(Horizon, ANewPathBeginsWhereTheVehicleLeavesTheOldOne) {
  const auto pathIndex = [](const Messages& told) {
    return fieldOf(of(told, MPPMESSAGE_POSITION).back(), MppField::PathIndex);
  };
  EXPECT_EQ(pathIndex(drive(Network::head(from), 280, 1)), 8);
  EXPECT_EQ(pathIndex(drive(Network::head(ahead), 5, 2)), 8);
  // The path led straight on, so turning left starts a new one, which then stays.
  EXPECT_EQ(pathIndex(drive(Network::head(left), 10, 3)), 9);
  EXPECT_EQ(pathIndex(drive(Network::head(left), 20, 4)), 9);
  // It turns round: without a route at once, on one only when it has gone some way.
  EXPECT_EQ(pathIndex(drive(Network::tail(left), 10, 5)), 10);
  // Even without a route in it, the manager changes how turning round is treated: 10 m are too few
  // for a new path, 30 m are enough.
  TxRouteManager routes;
  horizon.SetRouteManager(&routes);
  EXPECT_EQ(pathIndex(drive(Network::head(left), 10, 6)), 10);
  EXPECT_EQ(pathIndex(drive(Network::head(left), 30, 7)), 11);
}

TEST_F(Horizon, ADeadEndIsNoReasonForNewPaths) {
  // The vehicle reaches the end after 10 seconds and then stands there, where no road is left to
  // extend the path.
  for (int second = 1; second <= 20; ++second)
    drive(Network::head(ahead), std::min(400.0 + 10 * second, 500.0), second);
  const Messages told = drive(Network::head(ahead), 500, 21);
  EXPECT_EQ(fields(of(told, MPPMESSAGE_POSITION), MppField::PathIndex), std::vector{8});
}

TEST_F(Horizon, ThePathFollowsTheRouteFromItsStart) {
  TxRouteManager routes;
  // The route holds copies, so its edges cannot be recognised by their address.
  setRoute(
      routes, 5,
      listOf(segmentOf(listOf(std::make_unique<TxEdge>(from), std::make_unique<TxEdge>(left)))));
  // Outweighs the 100 for the turn angle; otherwise the path would go straight on instead of left
  // with the route.
  config.m_nWeight_PreRouteSeg = 200;
  horizon.SetMppParametes(config);
  horizon.SetRouteManager(&routes);
  const Messages stubs = of(drive(Network::head(from), 280, 1), MPPMESSAGE_STUB);
  EXPECT_EQ(fields(stubs, MppField::SubPathIndex), (std::vector{8, 5, 5, 6}));
  EXPECT_EQ(fields(stubs, MppField::PartOfRoute), (std::vector{1, 0, 0, 1}));
}

TEST_F(Horizon, ARouteMayTurnRoundOnAnEdge) {
  // The way back is an edge of its own, with another ID and its points reversed. The vehicle is
  // still matched to the original edge, entered at its tail.
  auto back = std::make_unique<TxEdge>(from);
  back->m_nEdgeID = 100;
  std::ranges::reverse(back->m_vPoints);
  back->Resolve();
  TxRouteManager routes;
  setRoute(routes, 5, listOf(segmentOf(listOf(std::make_unique<TxEdge>(from), std::move(back)))));
  horizon.SetRouteManager(&routes);
  const auto pathIndex = [&](TxEdgeNode& node, double metres, int second) {
    const Messages told = drive(node, metres, second, NAV_STATUS_ROAD | NAV_STATUS_ROUTE);
    return fieldOf(of(told, MPPMESSAGE_POSITION).back(), MppField::PathIndex);
  };
  // 10 m before the turn and then 10 m after it are one path. Going back to the first direction is
  // not what the route does, so that starts another.
  EXPECT_EQ(pathIndex(Network::head(from), 290, 1), 8);
  EXPECT_EQ(pathIndex(Network::tail(from), 10, 2), 8);
  EXPECT_EQ(pathIndex(Network::head(from), 290, 3), 9);
  EXPECT_EQ(pathIndex(Network::tail(from), 30, 4), 10) << "too far from where it turns";
}

TEST_F(Horizon, SpeedLimitsAreToldAheadOfTheirPlace) {
  from.m_pAdas->m_vSpeedLimits = {{10, 3, 1}};
  from.m_pAdas->m_nClassCode = 0;
  ahead.m_pAdas->m_vSpeedLimits = {{20, 3, 1}};
  ahead.m_pAdas->m_nClassCode = 1;
  std::map<int, std::vector<int>> offsets;
  // The first fix is at 50 m and has offset 50, so offsets equal metres here, and the junction
  // lies at 300.
  for (int second = 0; second < 20; ++second)
    for (const EHMessageIndi& message :
         of(drive(Network::head(from), 50 + 10 * second, second + 1), MPPMESSAGE_PROFILESHORT))
      offsets[fieldOf(message, MppField::ProfileType)].push_back(
          fieldOf(message, MppField::Offset));
  // Both types begin with an entry at 0. For the next road, type 22 comes 1 m after the junction
  // and type 17 comes 50 m before it.
  EXPECT_EQ(offsets[22], (std::vector{0, 301}));
  EXPECT_EQ(offsets[17], (std::vector{0, 250}));
}

TEST_F(Horizon, GoesOnInTheNextTileWhereThePieceBeforeItEnds) {
  // 500 m, of which the last 50 m lie in both pieces.
  TxEdge& first = network.add(10, {{0, 0}, {300, 0}});
  TxEdge& second = network.add(11, {{250, 0}, {400, 0}, {500, 0}});
  second.m_FeatureID = first.m_FeatureID;
  // Tells where the road goes on: 50 m into the second piece, as the first piece covers the part
  // before.
  Network::tail(first).m_Clone = {&Network::head(second), units(50)};
  // The vehicle at 280 m has offset 50, so the end of the first piece gets 70 and the point at 400
  // m gets 170, each as latitude and longitude. The start of the second piece, in the overlap, is
  // not told.
  EXPECT_EQ(
      fields(of(drive(Network::head(first), 280, 1), MPPMESSAGE_PROFILELONG), MppField::Offset),
      (std::vector{70, 70, 170, 170}));
  const Messages told = drive(Network::head(second), 60, 2);
  // 60 m into the second piece are 310 m of the road, 30 m beyond the last fix: 50 + 30.
  EXPECT_EQ(fields(of(told, MPPMESSAGE_POSITION), MppField::Offset), std::vector{80});
  EXPECT_EQ(fields(of(told, MPPMESSAGE_POSITION), MppField::PathIndex), std::vector{8});
}

TEST_F(Horizon, StubsTellTheRightOfWay) {
  // Their order counts: the numbers are passed on as the mode of the configuration.
  enum { ByPriority, BySigns, Neither };
  const struct {
    const char* what;
    int mode;
    int own;     // road class: lower ones are more important
    int others;  // of the branch ahead; that on the right is one better
    // The road classes in these cases point the other way, so the result must come from the signs.
    // With both signs present, the 35 beats the 20.
    std::vector<TxEdgeAdas::TrafficSign> signs;
    int expected;
  } cases[] = {
      {"more important", ByPriority, 2, 5, {}, 0},
      {"less important", ByPriority, 6, 5, {}, 1},
      {"as important", ByPriority, 5, 5, {}, 2},
      {"priority sign", BySigns, 6, 5, {{0, 20}, {0, 35}}, 0},
      {"yield sign", BySigns, 2, 5, {{0, 20}}, 1},
      {"no sign", BySigns, 2, 5, {}, 2},
      {"unknown", Neither, 2, 5, {}, 3},
  };
  int second = 0;
  for (const auto& test : cases) {
    config.m_nRightOfWayMode = test.mode;
    horizon.SetMppParametes(config);
    from.m_pAdas->m_nFRC = static_cast<uint8_t>(test.own);
    from.m_pAdas->m_vTrafficSigns1 = test.signs;
    // When its own class equals that of the branch ahead, the result stays 2, even though the
    // branch on the right is better.
    ahead.m_pAdas->m_nFRC = left.m_pAdas->m_nFRC = static_cast<uint8_t>(test.others);
    right.m_pAdas->m_nFRC = static_cast<uint8_t>(test.others - 1);
    // Drops the path of the case before, so that the stubs are told again with the new setting.
    horizon.ClearMpp();
    const Messages stubs = of(drive(Network::head(from), 280, ++second), MPPMESSAGE_STUB);
    EXPECT_EQ(fields(stubs, MppField::RightOfWay),
              (std::vector{3, test.expected, test.expected, test.expected}))
        << test.what;
  }

  // Roundabouts have it, but for those in the list.
  left.m_nFormOfWay = 0;
  from.m_OfficialNames.m_vNames.resize(1);
  from.m_OfficialNames.m_vNames.front().SetOwnText("Ring");
  config.m_nRightOfWayMode = ByPriority;
  // The classes left by the last case, 2 against 5, would give 0. The first round expects 1
  // because of the roundabout; the second one finds the name of the road that leads there in the
  // list and returns to 0.
  for (const int expected : {1, 0}) {
    horizon.SetMppParametes(config);
    horizon.ClearMpp();
    const Messages stubs = of(drive(Network::head(from), 280, ++second), MPPMESSAGE_STUB);
    EXPECT_EQ(fields(stubs, MppField::RightOfWay), (std::vector{3, expected, expected, expected}));
    config.m_vRoundAbouts = {{"Ring", 1}};
  }
}

TEST_F(Horizon, RoadsOfTheNextTileAreStubsToo) {
  const TxIndex beyond(0, 0, 20, 0, FID::TYPE_TILE_FEATURE);
  auto tile = std::make_unique<TxTile>();
  tile->m_nTileID = 78;
  auto copy = std::make_unique<TxEdge>(from);
  copy->m_nTileID = 78;
  // In this tile the road also leads to an edge that the network of the fixture does not know.
  copy->m_pLink->m_vTailConnect = {ahead.m_FeatureID, beyond};
  auto branch = road(20, {{0, 0}, {200, 200}});
  branch->m_FeatureID = beyond;
  // Filed under the ID of the original, by which the copy can be found from the linked tile.
  tile->AddEdge(from.m_FeatureID, std::move(copy));
  tile->AddEdge(ahead.m_FeatureID, std::make_unique<TxEdge>(ahead));
  tile->AddEdge(beyond, std::move(branch));
  tiles.AddTile(std::move(tile), false);
  from.m_pLink->m_vLinkedTiles = {78};

  const Messages stubs = of(drive(Network::head(from), 280, 1), MPPMESSAGE_STUB);
  // The additional stub gets probability 0 and leaves the shares of the others as they are.
  EXPECT_EQ(fields(stubs, MppField::RelativeProbability), (std::vector{30, 0, 15, 8, 7}));
  EXPECT_NEAR(fieldOf(stubs[1], MppField::TurnAngle), 222, 1);  // 45 degrees to the left
}

TEST_F(Horizon, TheTraceTellsWhatTheMessagesLeaveOut) {
  const support::TemporaryFolder folder;
  NAVLogWriter::GetInstance().SetNavlog_Path(folder.path());
  // Needs the folder set before; the file appears in a subfolder of it.
  horizon.SetMppLog(true, "trace.xml");
  for (int second = 1; second < 14; ++second) drive(Network::head(from), 170 + 10 * second, second);
  // Must come before the file is read: switching the log off ends it, and the closing tag is
  // checked below.
  horizon.SetMppLog(false, nullptr);
  const std::string text = support::readFile(folder.path("MppLog/trace.xml"));
  EXPECT_THAT(text, testing::HasSubstr("\n  <!-- <STP>170,4800000,1100000</STP> -->\n  <ST TC="));
  EXPECT_THAT(text, testing::HasSubstr("</PO><!-- Stub 0:4800000,"));
  EXPECT_THAT(text, testing::HasSubstr("</SG><!-- SG:0,PO:50,Diff:-50 -->\n"));
  EXPECT_THAT(text, testing::ContainsRegex(
                        "\n  <KMLInfo>2,[0-9]+,2,4800000,[0-9,]+,89,[0-9]+,0</KMLInfo>\n"));
  EXPECT_TRUE(text.ends_with("</MPP>"));
}

TEST_F(Horizon, OffRoadThereIsAPositionASecondAndMetadataNowAndThen) {
  // While the status still names a road, nothing is sent.
  EXPECT_THAT(driveOffRoad(10, NAV_STATUS_ROAD), IsEmpty());
  const Messages first = driveOffRoad(11);
  ASSERT_THAT(first, SizeIs(3));
  EXPECT_EQ(fieldOf(first[0], MppField::Offset), 8191);
  EXPECT_EQ(fieldOf(first[0], MppField::PathIndex), 2);
  EXPECT_EQ(fieldOf(first[0], MppField::Speed), 511);
  EXPECT_EQ(fieldOf(first[0], MppField::RelativeHeading), 254);
  EXPECT_EQ(fieldOf(first[1], MppField::PathIndex), 4);
  EXPECT_EQ(fieldOf(first[2], MppField::DrivingSide), 1);
  // The same second again yields nothing.
  EXPECT_THAT(driveOffRoad(11), IsEmpty());
  // The metadata of second 11 is repeated at 16, five seconds later; until then a cycle has two
  // messages.
  EXPECT_THAT(driveOffRoad(15), SizeIs(2));
  EXPECT_THAT(driveOffRoad(16), SizeIs(3));

  // Metadata comes from an edge around the fix.
  auto near = road(9, {{-50, 1900}, {50, 1900}});
  near->m_pAdas.reset(new TxEdgeAdas());
  near->m_pAdas->m_nCountry = 43;
  std::vector<std::unique_ptr<TxEdge>> roads;
  roads.push_back(std::move(near));
  tiles.AddTile(tileOf(5, std::move(roads)), false);
  // The edge lies 100 m from the fix and still supplies the country. Second 21 is again five after
  // the last metadata, which comes at the end.
  EXPECT_EQ(fieldOf(driveOffRoad(21).back(), MppField::CountryCode), 43);
}

TEST_F(Horizon, StaysSilentWithoutWhatItNeeds) {
  drive(Network::head(from), 50, 1);
  EXPECT_THAT(drive(Network::head(from), 60, 1), IsEmpty());  // the same second
  ahead.m_pAdas.reset();
  EXPECT_THAT(drive(Network::head(ahead), 60, 2), IsEmpty());
  // A configuration without weights switches the horizon off, on the road and beside it.
  horizon.SetMppParametes({});  // no weights
  EXPECT_THAT(drive(Network::head(from), 60, 3), IsEmpty());
  EXPECT_THAT(driveOffRoad(4), IsEmpty());
}

TEST_F(Horizon, KeepsTheTilesOfItsPath) {
  TxTile tile;
  // The tile that the edges of the network claim to come from; just the ID is compared here.
  tile.m_nTileID = Network::tileId;
  EXPECT_TRUE(horizon.NotifyDeleteTile(&tile));
  drive(Network::head(from), 50, 1);
  // False objects to the deletion: the path still uses edges of this tile. Clearing the path lifts
  // the objection.
  EXPECT_FALSE(horizon.NotifyDeleteTile(&tile));
  horizon.ClearMpp();
  EXPECT_TRUE(horizon.NotifyDeleteTile(&tile));
}

// Two tiny circles that lead into each other, and edges without length.
TEST_F(Horizon, EndlessRoadsEnd) {
  TxEdge& there = network.add(10, {{300, 0}, {302, 0}}, 1);
  TxEdge& back = network.add(11, {{302, 0}, {300, 0}}, 1);
  TxEdge& loop = network.add(12, {{302, 0}, {302, 0}}, 1);
  // Makes the two short edges parts of a roundabout.
  there.m_nFormOfWay = back.m_nFormOfWay = 0;
  TxEdge& entrance = network.add(13, {{0, 0}, {300, 0}});
  // Links in one direction only, so the successors form circles: there and back again, and the
  // loop into itself.
  const auto link = [](TxEdge& a, TxEdge& b) { Network::tail(a).AddSuccessors(&Network::head(b)); };
  link(entrance, there);
  link(there, back);
  link(there, loop);
  link(loop, loop);
  link(loop, there);
  link(back, there);
  // Asks for far more road than the circles have, so following them by length alone would take
  // very long, and the edge without length would never end.
  config.m_nLengthFactor = 1000;
  horizon.SetMppParametes(config);
  // That each cycle returns at all is the main point; it must still have something to tell.
  for (int second = 1; second < 10; ++second)
    EXPECT_FALSE(drive(Network::head(entrance), 250, second).empty());
}

}  // namespace

}  // namespace CPNL::Test
