#pragma once

#include <algorithm>
#include <cmath>
#include <optional>
#include <random>
#include <vector>

#include "follower/route/Point.h"
#include "messages/public/NavigationSDKBase/LocationData.h"

namespace support {

using Qz::Navigation::Point;
using Way = std::vector<Point>;

inline constexpr double degree = M_PI / 180;
inline constexpr double metresPerDegree = 6378137 * degree;

inline Point moved(const Point& from, double east, double north) {
  return {from.latitude + north / metresPerDegree,
          from.longitude + east / metresPerDegree / std::cos(from.latitude * degree)};
}

// Metres to the east and to the north.
inline std::pair<double, double> stepBetween(const Point& a, const Point& b) {
  return {(b.longitude - a.longitude) * metresPerDegree * std::cos(a.latitude * degree),
          (b.latitude - a.latitude) * metresPerDegree};
}

inline double metresBetween(const Point& a, const Point& b) {
  const auto [east, north] = stepBetween(a, b);
  return std::hypot(east, north);
}

inline double headingBetween(const Point& a, const Point& b) {
  const auto [east, north] = stepBetween(a, b);
  return std::fmod(std::atan2(east, north) / degree + 360, 360);
}

inline double lengthOf(const Way& way) {
  double metres = 0;
  for (size_t i = 1; i < way.size(); ++i) metres += metresBetween(way[i - 1], way[i]);
  return metres;
}

// How somebody drives, and what his receiver makes of it.
struct Manner {
  double speed = 10;    // m/s
  double noise = 0;     // metres that a fix is off at most, to the east and to the north
  int stopEvery = 0;    // seconds from one stop of 20 s to the next; 0: none
  int outageEvery = 0;  // the same for 8 s without fixes
  bool hasHeading = true;
  bool hasSpeed = true;
  bool hasAccuracy = true;
  unsigned seed = 1;
};

// Drives along a way and gives the fixes that a host would, the same on every machine.
class Driver {
 public:
  explicit Driver(Way way, const Manner& manner = {})
      : way_(std::move(way)), length_(lengthOf(way_)), manner_(manner), random_(manner.seed) {}

  bool isOver() const { return driven_ >= length_; }
  double driven() const { return driven_; }

  // Where the receiver sees him now, unless it sees nothing. The time is since 1970.
  std::optional<Qz::DerUvo::Events::Position> fix(int64_t nowMs) {
    if (isDuring(manner_.outageEvery, 8)) return std::nullopt;
    const Point &from = way_[piece_], &to = way_[piece_ + 1];
    const double heading = headingBetween(from, to), along = driven_ - pieceStart_;
    const double east = along * std::sin(heading * degree) + manner_.noise * chance();
    const double north = along * std::cos(heading * degree) + manner_.noise * chance();
    const Point place = moved(from, east, north);

    Qz::DerUvo::Events::Position position;
    position.setLatitude(place.latitude).setLongitude(place.longitude);
    position.setTimestamp(nowMs).setValid(true);
    // A receiver that stands takes the noise for its heading.
    const double wobble = chance() * (speed() > 0 ? manner_.noise : 180);
    if (manner_.hasHeading)
      position.setHeading(static_cast<float>(std::fmod(heading + wobble + 360, 360)));
    if (manner_.hasSpeed) position.setSpeedInMS(static_cast<float>(speed()));
    if (manner_.hasAccuracy) position.setHorAccuracy(static_cast<float>(5 + manner_.noise));
    return position;
  }

  void driveASecond() {
    driven_ = std::min(driven_ + speed(), length_);
    ++second_;
    while (piece_ + 2 < way_.size()) {
      const double length = metresBetween(way_[piece_], way_[piece_ + 1]);
      if (pieceStart_ + length > driven_) break;
      pieceStart_ += length;
      ++piece_;
    }
  }

 private:
  bool isDuring(int every, int seconds) const {
    return every > 0 && second_ % every >= every - seconds;
  }
  double speed() const { return isOver() || isDuring(manner_.stopEvery, 20) ? 0 : manner_.speed; }
  double chance() { return static_cast<double>(random_()) / std::mt19937::max() * 2 - 1; }

  Way way_;
  double length_;
  Manner manner_;
  std::mt19937 random_;
  int second_ = 0;
  double driven_ = 0;
  size_t piece_ = 0;
  double pieceStart_ = 0;
};

}  // namespace support
