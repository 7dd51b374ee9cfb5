/*
 * Runs the horizon inside the complete engine along a route that turns at a junction, then sets
 * the route anew while the horizon still holds its path. The passenger collects the messages, and
 * each stretch of the drive takes them out of the queue. One path must last round the corner, and
 * a second one must begin after the new route.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <utility>

#include "positioning/engine/Drive.h"
#include "positioning/horizon/Messages.h"
#include "positioning/horizon/QzMpp.h"
#include "positioning/support/TJunction.h"

namespace CPNL::Test {

namespace {

void giveRoute(Passenger& passenger) {
  TxRouteManager& routes = passenger.GetRouteManager();
  TJunction::setRoute(routes);
  // The horizon says nothing about edges without this data, so the edges of the route get an empty
  // set.
  for (const auto& [id, edge] : routes.GetEdges()) edge->m_pAdas.reset(new TxEdgeAdas());
}

TEST(EngineHorizon, FollowsTheRouteRoundTheCornerAndSurvivesANewOne) {
  Passenger passenger;
  passenger.AddMmTile(TJunction::makeTile());
  TxNavEngine engine{{}};
  QzMppConfiguration configuration;
  configuration.m_nWeight_TurnAngle = configuration.m_nWeight_PreRouteSeg = 50;
  configuration.m_nLengthFactor = 10;
  passenger.CreateMpp();
  passenger.SetMppConfiguration(configuration);

  Drive drive({{-1000, 0}, {0, 0}, {0, -300}}, 10);
  const auto begin = [&] {
    giveRoute(passenger);
    engine.SetUser(&passenger, NE_MODE_TILES | NE_MODE_ROUTES);
    const TxVehicleLocation start = drive.fix();
    const auto lock = passenger.Lock();
    passenger.IniNav(&start);
  };
  const auto goOn = [&](double metres) {
    for (const double end = drive.driven() + metres; drive.driven() < end; drive.goOn()) {
      engine.SetFix(drive.fix());
      engine.OneProc();
    }
    // Empties the queue too, so each call returns just the messages of its own stretch.
    return std::exchange(passenger.GetIndicator().m_vEHMessageQueue, {});
  };
  begin();
  EXPECT_TRUE(goOn(50).empty()) << "off until it is switched on";
  passenger.SetMpp(true);

  const Messages positions = of(goOn(1100), MPPMESSAGE_POSITION);
  // 1100 m take 110 cycles, and the first one tells its position twice.
  EXPECT_EQ(positions.size(), 111U);
  const std::vector<int> paths = fields(positions, MppField::PathIndex);
  EXPECT_EQ(std::set(paths.begin(), paths.end()), std::set{8});
  const std::vector<int> offsets = fields(positions, MppField::Offset);
  EXPECT_TRUE(std::ranges::is_sorted(offsets));
  // 110 fixes lie 109 steps of 10 m apart.
  EXPECT_NEAR(offsets.back() - offsets.front(), 1090, 5);

  // The edges of the path are gone now.
  begin();
  const Messages after = of(goOn(20), MPPMESSAGE_POSITION);
  ASSERT_FALSE(after.empty());
  // The path before had index 8; the new route may not continue it.
  EXPECT_EQ(fieldOf(after.back(), MppField::PathIndex), 9);
  engine.SetUser(nullptr, 0);
}

}  // namespace

}  // namespace CPNL::Test
