#pragma once

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "positioning/engine/TxNavEngine.h"
#include "positioning/engine/TxNavEngineUser.h"
#include "positioning/support/RoadMap.h"

namespace CPNL::Test {

constexpr int onRoute = NAV_STATUS_ROAD | NAV_STATUS_ROUTE | NAV_STATUS_ALIGNED;

inline double distanceOf(Place a, Place b) {
  return std::hypot(a.east - b.east, a.north - b.north);
}

inline double lengthOf(const std::vector<Place>& way) {
  double length = 0;
  for (size_t i = 1; i < way.size(); ++i) length += distanceOf(way[i - 1], way[i]);
  return length;
}

// The fixes of a vehicle that follows a way at constant speed, one a second, each off by up to
// `noise` metres to the east and to the north.
class Drive {
 public:
  Drive(std::vector<Place> way, double speed, double noise = 0)
      : m_Way(std::move(way)), m_Speed(speed), m_Noise(noise) {}

  bool isOver() const { return m_Driven > lengthOf(m_Way); }
  double driven() const { return m_Driven; }
  // Where the vehicle is, without noise.
  Place place() const { return placeAt(m_Driven).first; }

  TxVehicleLocation fix() { return fix(placeAt(m_Driven).second, m_Speed); }
  // The receiver of a standing vehicle takes the noise for its heading.
  TxVehicleLocation standingFix() { return fix(static_cast<int>(m_Random() % 360), 0); }

  void goOn() {
    m_Driven += m_Speed;
    ++m_Second;
  }
  void stand() { ++m_Second; }

 private:
  TxVehicleLocation fix(int heading, double speed) {
    Place place = this->place();
    place.east += error();
    place.north += error();
    return fixAt(place, heading, speed, m_Second);
  }
  std::pair<Place, int> placeAt(double metres) const {
    size_t i = 1;
    for (; i + 1 < m_Way.size() && metres > distanceOf(m_Way[i - 1], m_Way[i]); ++i)
      metres -= distanceOf(m_Way[i - 1], m_Way[i]);
    const Place from = m_Way[i - 1];
    const Place to = m_Way[i];
    const double share = std::min(metres / distanceOf(from, to), 1.0);
    const double heading = std::atan2(to.east - from.east, to.north - from.north) * 180 / M_PI;
    return {
        {from.east + share * (to.east - from.east), from.north + share * (to.north - from.north)},
        (static_cast<int>(std::lround(heading)) + 360) % 360};
  }
  // The same on every machine.
  double error() { return (m_Random() / 4294967295.0 * 2 - 1) * m_Noise; }

  std::vector<Place> m_Way;
  double m_Speed;
  double m_Noise;
  double m_Driven = 0;
  int m_Second = 1000;
  std::mt19937 m_Random{1};
};

// Keeps what the engine told last.
class Passenger : public TxNavEngineUser {
 public:
  explicit Passenger(SOLUTION_TYPE solution = SOLUTION_SDK) : TxNavEngineUser(solution) {}

  TxIndicator seen;
  int notified = 0;

  void GotNotification() override {
    seen = GetIndicator();
    ++notified;
  }

  bool has(int status) const { return (seen.m_NavStatus & status) == status; }
  Place place() const {
    const double shrink = std::cos(originLat / 1e5 * M_PI / 180);
    return {(seen.m_VehicleLocation.m_nLon - originLon) * metresPerUnit * shrink,
            (seen.m_VehicleLocation.m_nLat - originLat) * metresPerUnit};
  }
  double metresToTurn() const { return seen.m_OnRoute.m_nDist2Turn * metresPerUnit; }
};

}  // namespace CPNL::Test
