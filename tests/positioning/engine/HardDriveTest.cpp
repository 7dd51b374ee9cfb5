/*
 * Sends one noisy drive through a small town and counts how many of its fixes the engine matches
 * with the road that the vehicle is really on. The roads of Town serve for everything: all of them
 * make the map tile, and the driven ones, in their order, make the route and the way of the Drive.
 * The same drive is run with tiles, with the route and with both, and each mode has its own share
 * of right matches to reach.
 */
#include <gtest/gtest.h>

#include <map>

#include "positioning/engine/Drive.h"

namespace {

using namespace CPNL;
using namespace CPNL::Test;

// Everything that confuses a matcher, in one town. The vehicle drives the roads 1 to 6 and 12.
//
//                       15|       11|
//     6 ----------------(12 5)------|----- 4 --- 3 ---.
//    10 -------------               |                 |
//     1 ------------------- 2 ------|----------- 3 ---'
//                                   |
struct Town {
  static const std::map<int, std::vector<Place>>& roads() {
    // In metres. Each driven road must begin where the one before ends, as way() and isRoadAt()
    // join them in this order.
    static const std::map<int, std::vector<Place>> all = {
        {1, {{0, 0}, {600, 0}}},
        {10, {{0, 15}, {600, 15}}},       // beside it
        {2, {{600, 0}, {1000, 0}}},       // a bridge
        {11, {{800, -200}, {800, 200}}},  // under it
        {3, {{1000, 0}, {1200, 0}, {1212, 6}, {1216, 15}, {1212, 24}, {1200, 30}, {1000, 30}}},
        {4, {{1000, 30}, {975, 30}}},
        {5, {{975, 30}, {971, 41}, {960, 45}}},  // a roundabout, against the clock
        {12, {{960, 45}, {949, 41}, {945, 30}}},
        {13, {{945, 30}, {949, 19}, {960, 15}}},
        {14, {{960, 15}, {971, 19}, {975, 30}}},
        {6, {{945, 30}, {500, 30}}},
        {15, {{960, 45}, {960, 300}}},
    };
    return all;
  }
  static inline const std::vector<int> driven = {1, 2, 3, 4, 5, 12, 6};
  static bool isOneWay(int id) { return id == 5 || (id >= 12 && id <= 14); }

  static std::unique_ptr<TxEdge> makeRoad(int id) {
    return road(id, roads().at(id), isOneWay(id) ? 1 : 2);
  }
  static std::vector<Place> way() {
    std::vector<Place> places;
    // Joined roads share a point, which is taken once. Twice would make a stretch of length 0, and
    // Drive divides by the length.
    for (const int id : driven)
      for (const Place place : roads().at(id))
        if (places.empty() || distanceOf(places.back(), place) > 0) places.push_back(place);
    return places;
  }
  // The road at a distance from the start, and the other one where two meet.
  static bool isRoadAt(double metres, int id) {
    // Near a joint both roads count as right: road 2 starts at 600 m, so at 595 m the answer may
    // be 1 or 2.
    constexpr double tolerance = 12;
    double start = 0;
    for (const int candidate : driven) {
      const double end = start + lengthOf(roads().at(candidate));
      if (candidate == id && metres > start - tolerance && metres < end + tolerance) return true;
      start = end;
    }
    return false;
  }
};

struct Share {
  int mode;
  int percent;  // of the fixes that must be matched with the right road. Raise it, never lower it.
};

class HardDrive : public testing::TestWithParam<Share> {
 protected:
  // Tile and route are given in every mode, and the mode alone decides what the engine uses. Both
  // use the same road numbers, so a match can be judged alike.
  HardDrive() {
    std::vector<std::unique_ptr<TxEdge>> roads;
    for (const auto& [id, places] : Town::roads()) roads.push_back(Town::makeRoad(id));
    passenger.AddMmTile(tileOf(1, std::move(roads)));
    std::vector<std::unique_ptr<TxEdge>> driven;
    for (const int id : Town::driven) driven.push_back(Town::makeRoad(id));
    setRoute(passenger.GetRouteManager(), 1, listOf(segmentOf(std::move(driven))));
    engine.SetUser(&passenger, GetParam().mode);
  }
  ~HardDrive() override { engine.SetUser(nullptr, 0); }

  // On the route its current edge counts, otherwise the road of the map. -1 is no road of the town
  // and so counts as wrong.
  int matchedRoad() {
    if (!passenger.has(NAV_STATUS_ROUTE)) return passenger.seen.m_MatIndicator.m_nEdgeID;
    const TxEdge* edge = passenger.seen.m_OnRoute.GetCurrentEdge();
    return edge ? edge->m_nEdgeID : -1;
  }
  void cycle(const TxVehicleLocation& fix) {
    engine.SetFix(fix);
    engine.OneProc();
    ++fixes;
    // Judged by the true distance, not by the fix, so noise and outliers are no excuse.
    if (Town::isRoadAt(drive.driven(), matchedRoad())) ++right;
  }

  // The same noise in each mode, since Drive seeds its random numbers with a constant.
  Drive drive{Town::way(), 10, 5};
  Passenger passenger;
  TxNavEngine engine{{}};
  int fixes = 0;
  int right = 0;
};

TEST_P(HardDrive, FindsTheRightRoad) {
  for (; !drive.isOver(); drive.goOn()) {
    const int metres = static_cast<int>(drive.driven());
    // The drive goes in steps of 10 m from 0, so it meets 300 and 400 exactly, once each.
    if (metres == 300)  // at a red light, for 20 s
      for (int i = 0; i < 20; ++i, drive.stand()) {
        cycle(drive.standingFix());
        // Random headings and noise must not make the standing vehicle wander.
        ASSERT_LT(distanceOf(passenger.place(), drive.place()), 8);
      }
    TxVehicleLocation fix = drive.fix();
    if (metres == 400) fix.m_nLat += 1800;  // 2 km off, once
    // On road 6, near the end. These cycles aren't counted, but 60 m later the vehicle must be at
    // the right place.
    if (metres > 1700 && metres < 1900)     // no reception for 20 s
      engine.OneProc();
    else
      cycle(fix);
  }
  RecordProperty("fixes", fixes);
  RecordProperty("right", right);
  // Of 198 fixes, 89 percent means that at least 177 are right.
  EXPECT_GE(right * 100, fixes * GetParam().percent) << right << " of " << fixes;
  EXPECT_LT(distanceOf(passenger.place(), Town::way().back()), 15);
}

// The mode's number goes into the name of each test, which keeps the names distinct.
INSTANTIATE_TEST_SUITE_P(Modes, HardDrive,
                         testing::Values(Share{NE_MODE_TILES, 89}, Share{NE_MODE_ROUTES, 93},
                                         Share{NE_MODE_TILES | NE_MODE_ROUTES, 93}),
                         [](const auto& test) { return "mode" + std::to_string(test.param.mode); });

}  // namespace
