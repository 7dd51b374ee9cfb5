#include <gmock/gmock.h>

#include <map>

#include "messages/map/map.vector.pb.h"
#include "navigation/session/NavLocationProvider.h"
#include "navigation/session/PendingTiles.h"
#include "navigation/session/SpeedLimitAlerter.h"
#include "navigation/session/TripSummaryLogger.h"
#include "navigation/traffic/TrafficAlertsEngine.h"
#include "support/QuickClock.h"

namespace {

using namespace testing;
using namespace Qz::DerUvo::Events;
using namespace Qz::Navigation;
using support::QuickClock;
namespace Internal = Qz::Events::Internal;

TEST(SpeedLimitAlerter, ToleratesAWholeTenthAndReportsChanges) {
  SpeedLimitAlerter alerter;
  alerter.SetAlertSetting(true);
  EXPECT_THAT(alerter.CheckSpeedAlert(99, 50, {}), FieldsAre(3, false));
  alerter.SetEnableAlertFeature(true);
  const std::tuple<float, float, int, bool> steps[] = {
      {49.9f, 50, 3, false}, {50, 50, 2, true}, {54.9f, 50, 2, false}, {55, 50, 1, true},
      {49, 45, 1, false},    {99, 0, 3, true},  {9, 9, 1, true}};
  for (const auto& [speed, limit, severity, changed] : steps)
    EXPECT_THAT(alerter.CheckSpeedAlert(speed, limit, {}), FieldsAre(severity, changed)) << speed;
  EXPECT_TRUE(alerter.ClearStatus());
  EXPECT_FALSE(alerter.ClearStatus());
  EXPECT_THAT(alerter.CheckSpeedAlert(9, 9, {}), FieldsAre(1, true));
}

TEST(TripSummaryLogger, CountsAnOutageOnceAndOnlyWithinTheTrip) {
  QuickClock& clock = QuickClock::get();
  TripSummaryLogger logger;
  logger.NetworkLoss();
  logger.StartTrip({48.1234567, 11}, {48.1234567, 11});
  for (const char signal : std::string("+---++--")) {
    signal == '+' ? logger.GpsRecover() : logger.GpsLoss();
    clock.pass(1000);
  }
  logger.EndTrip({48.1234567, 11}, false, true, 5, 6);
  std::string entry;
  const auto event = logger.m_recorder.BuildMISLogRequest();
  for (const auto& item : event->allLogitems())
    entry += std::to_string(item.getAttr()) + "=" + item.getValue() + " ";
  EXPECT_EQ(
      entry,
      "10101=4812345 10102=1100000 10103=4812345 10104=1100000 10012=8000 11032=0 10120=2 "
      "10121=5000 10122=0 10123=0 11015=0 11026=1 11027=0 11018=Auto 11028=0 11029=5 11012=6 ");
}

TEST(NavLocationProvider, KeepsHandsOnAndPublishesFixes) {
  QuickClock& clock = QuickClock::get();
  support::Recorder<VehiclePosition> published;
  std::vector<NavLocation> received;
  NavLocationProvider provider;
  provider.Init([&](const NavLocation& fix) { received.push_back(fix); });
  const auto send = [](int64_t seconds, float speed, ProviderType type) {
    const Position inBeijing = Position().setLatitude(39.9).setLongitude(116.4).setHeading(90.7f);
    LocationUpdatedRequest update =
        LocationUpdatedRequest().setProvider(type).setLocation(inBeijing);
    update.mutableLocation().setTimestamp(seconds * 1000).setSpeedInMS(speed);
    support::publish(update);
  };
  const auto time = [](int seconds) { return Field(&NavLocation::m_time, seconds); };
  EXPECT_FALSE(provider.GetRecentLocation().m_bValid);

  send(1, 3, ProviderType_7);
  EXPECT_EQ(provider.GetRecentLocation().m_longitude, 116.4);
  EXPECT_EQ(provider.GetLastKnownHeading(), -1);
  provider.StopUpdateVehiclePosition();
  send(2, 3.1f, ProviderType_1);
  EXPECT_NEAR(provider.GetRecentLocation().m_longitude, 116.4062, 1e-4);
  EXPECT_THAT(provider.GetRecentLocations(5), ElementsAre(time(2), time(1), time(1)));
  send(0, 0, ProviderType_1);
  EXPECT_THAT(received, ElementsAre(time(1), time(2)));
  EXPECT_THAT(published.seen, ElementsAre(Property(&VehiclePosition::getTime, 1),
                                          Property(&VehiclePosition::getTime, 0)));

  clock.pass(3'599'000);
  EXPECT_EQ(provider.GetLastKnownHeading(), 90);
  send(3, 0, ProviderType_7);  // half a kilometre on
  EXPECT_EQ(provider.GetLastKnownHeading(), -1);
  send(3, 2.1f, ProviderType_7);  // as in a jam
  send(3, 0, ProviderType_7);
  EXPECT_EQ(provider.GetLastKnownHeading(), 90);
  send(3, 0, ProviderType_1);
  EXPECT_EQ(provider.GetLastKnownHeading(), 90);
  clock.pass(1000);
  EXPECT_EQ(provider.GetLastKnownHeading(), -1);
}

TEST(PendingTiles, AsksEvery30SecondsForWhatBroughtNoRoads) {
  QuickClock& clock = QuickClock::get();
  support::Recorder<Internal::GetMapTile> requests;
  PendingTiles tiles;
  const int64_t keys[] = {Internal::tileKey(1, 1), Internal::tileKey(2, 1),
                          Internal::tileKey(3, 1)};
  const auto askedAfter = [&](int seconds) {
    clock.pass(seconds * 1000);
    const bool isSent = tiles.request(keys);
    clock.pass();
    return isSent ? requests.take().at(0).tileIds : std::vector<long long>();
  };
  using Tile = com::quilfex::proto::VectorMapTile;
  const auto empty = std::make_shared<Tile>(), road = std::make_shared<Tile>();
  road->add_rf()->set_roadtype(com::quilfex::proto::RoadType_Street);
  road->mutable_rf(0)->add_lines()->add_latlon(1);

  EXPECT_THAT(askedAfter(0), ElementsAre(1, 2, 3));
  EXPECT_THAT(tiles.accept({2, {{1, road, ""}}}), IsEmpty());  // another zoom level
  EXPECT_EQ(tiles.accept({1, {{1, road, ""}, {2, empty, ""}, {4, road, ""}}}).size(), 2u);
  EXPECT_THAT(askedAfter(29), ElementsAre(1));
  EXPECT_THAT(askedAfter(1), ElementsAre(2, 3));
  EXPECT_THAT(askedAfter(1), IsEmpty());
}

// On a road due north, where an incident's id, edge and latitude are its place in route units.
class Alerts : public Test {
 protected:
  using Incident = TrafficAlertsEngine::Incident;
  static constexpr int camera = IncidentType::camera, trap = IncidentType::speedTrap, jam = 2;

  static Incident at(int place, int type, int severity = 2) {
    return Incident().setId(place).setEdgeID(place).setLat(place).setType(type).setSeverity(
        severity);
  }

  // Until jams are spoken, too.
  void start() {
    engine_.Start();
    clock_.pass(15'000);
  }

  // What is spoken on the way, as the place of each incident and its distance.
  std::vector<std::pair<int, int>> driveTo(int place) {
    while (vehicle_ < place) {
      vehicle_ += 50;
      clock_.pass(1000);
    }
    return std::exchange(spoken_, {});
  }

  QuickClock& clock_ = QuickClock::get();
  int vehicle_ = 0;
  int fetches_ = 0;
  std::vector<std::pair<int, int>> spoken_;
  std::vector<int> shown_;
  TrafficAlertsEngine engine_{{
      .m_runTask =
          [](std::function<void()> task, uint32_t delay) {
            Qz::Foundation::FoundationFactory::GetTaskManagerObj()->RunTask({}, 0, task, delay, {},
                                                                            false);
          },
      .m_fetchTrafficAlerts = [this] { ++fetches_; },
      .m_getCurrentPoint =
          [this] {
            return GeoPoint{vehicle_, 0};
          },
      .m_getPointOnCurrentEdge = [](int) { return GeoPoint(); },
      .m_getDistanceToEdgePoint =
          [this](int, GeoPoint point, int limit) {
            const int distance = point.latitude - vehicle_;
            return distance > 0 && distance <= limit ? distance : -1;
          },
      .m_playTrafficAudio =
          [this](int distance, const Incident& it) { spoken_.emplace_back(it.getLat(), distance); },
      .m_showTrafficAhead = [this](int, const Incident& it) { shown_.push_back(it.getLat()); },
      .m_withdrawTrafficAhead = [] {},
      .m_update = [] {},
  }};
};

TEST_F(Alerts, EachStartFetchesAtOnceAndLeavesOneBeat) {
  start();
  engine_.Stop();
  start();
  start();  // a new route on the way
  EXPECT_EQ(fetches_, 3);
  clock_.pass(600'000);
  EXPECT_EQ(fetches_, 5);
  engine_.FetchAgainSoon();
  clock_.pass(61'000);
  EXPECT_EQ(fetches_, 6);
  clock_.pass(299'000);
  EXPECT_EQ(fetches_, 6);
  engine_.FetchAgainSoon();  // no later than without it
  clock_.pass(1000);
  EXPECT_EQ(fetches_, 7);
  engine_.Stop();
  clock_.pass(600'000);
  EXPECT_EQ(fetches_, 7);
}

TEST_F(Alerts, AfterAStartTheFirstDirectionGoesBeforeAJamButNotBeforeACamera) {
  engine_.Start();
  engine_.AddTrafficIncidents({at(400, camera), at(6000, jam)}, "1");
  EXPECT_THAT(driveTo(1000), ElementsAre(Pair(400, 400), Pair(6000, 5250)));

  engine_.Start();
  engine_.AddTrafficIncidents({at(1500, jam, 1), at(3000, jam)}, "2");
  EXPECT_THAT(driveTo(2000), ElementsAre(Pair(3000, 1250))) << "the first was passed in silence";
}

TEST_F(Alerts, TheWorstOfEachGroupIsSpokenOnce) {
  start();
  const std::vector answer{at(500, jam), at(1500, jam, 1), at(4000, jam, 1), at(7000, jam)};
  engine_.AddTrafficIncidents(answer, "1");
  engine_.AddTrafficIncidents(answer, "1");
  EXPECT_THAT(shown_, ElementsAre(1500));
  EXPECT_THAT(driveTo(1600), ElementsAre(Pair(1500, 1500), Pair(4000, 2500)));

  // The one at 4000 is over, and there is a new one.
  engine_.AddTrafficIncidents({at(6500, jam, 1), at(7000, jam)}, "1");
  EXPECT_THAT(driveTo(8000), ElementsAre(Pair(6500, 4900)));

  // What is far yet is told in time, though the next answer may be lost.
  engine_.AddTrafficIncidents({at(25'000, jam)}, "1");
  EXPECT_THAT(driveTo(12'000), ElementsAre(Pair(25'000, Gt(13'000))));
}

TEST_F(Alerts, ACameraAheadHidesNoJamBeforeItAndADissolvedOneIsForgotten) {
  start();
  engine_.AddTrafficIncidents({at(2500, jam), at(5500, jam), at(9000, camera)}, "1");
  EXPECT_THAT(driveTo(3000), ElementsAre(Pair(2500, 2500), Pair(5500, 3000)));
  engine_.AddTrafficIncidents({at(7900, jam)}, "1");
  engine_.AddTrafficIncidents({}, "1");
  spoken_.clear();
  shown_.clear();
  EXPECT_THAT(driveTo(9500), ElementsAre(Pair(9000, 450)));
  EXPECT_THAT(shown_, Each(9000));
}

TEST_F(Alerts, CamerasAreSpokenWhenNearAndNotTwiceAtOnePlace) {
  for (const char* drive : {"today", "tomorrow"}) {
    vehicle_ = 0;
    start();
    engine_.AddTrafficIncidents({at(1000, camera), at(1200, camera), at(3000, trap)}, "1");
    EXPECT_THAT(driveTo(4000), ElementsAre(Pair(1000, 450), Pair(3000, 700))) << drive;
    engine_.Stop();
  }
}

TEST_F(Alerts, EachDriveTellsOfItsOwnJams) {
  for (const char* drive : {"today", "tomorrow"}) {
    vehicle_ = 0;
    shown_.clear();
    start();
    EXPECT_THAT(shown_, IsEmpty()) << drive;
    engine_.AddTrafficIncidents({at(500, jam), at(6000, jam)}, "1");
    EXPECT_THAT(driveTo(1000), ElementsAre(Pair(500, 500), Pair(6000, 5500))) << drive;
    engine_.Stop();  // before the second
  }
}

TEST_F(Alerts, WhatIsSwitchedOffIsOnlyShownAndAnotherRouteForgetsAll) {
  start();
  engine_.m_trafficCameraEnabled = false;
  engine_.AddTrafficIncidents({at(400, camera), at(2000, trap)}, "1");
  EXPECT_THAT(driveTo(200), IsEmpty());
  EXPECT_THAT(shown_, ElementsAre(400));
  engine_.AddTrafficIncidents({at(5000, trap)}, "2");
  EXPECT_THAT(driveTo(3000), IsEmpty());
  engine_.ReduceMemoryUsage();
  EXPECT_THAT(driveTo(6000), IsEmpty());

  engine_.AddTrafficIncidents({at(7000, trap)}, "2");
  engine_.Start();
  EXPECT_THAT(driveTo(6500), IsEmpty()) << "it would count as told when the new route has it, too";
  engine_.AddTrafficIncidents({at(7000, trap)}, "3");
  EXPECT_THAT(driveTo(7000), ElementsAre(Pair(7000, 500)));
}

}  // namespace
