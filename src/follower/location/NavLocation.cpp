/*
 * Translates a position fix between the host's events, the follower's own value and the engine's
 * integer records, and rates whether the incoming times still advance. A conversion into a
 * NavLocation sets just the fields its source supplies, so a reused object keeps the others from
 * before. The conversions for the larger engine record build on those for the smaller one. The
 * rating depends on state that the whole process shares, not on the fix alone.
 */
#include "follower/location/NavLocation.h"

#include <algorithm>
#include <mutex>
#include <tuple>

#include "foundation/util/CoordinateOffset.h"
#include "foundation/util/Util.h"
#include "messages/conversions/Units.h"
#include "messages/public/NavigationSDKBase/NavigationEvents.h"
#include "positioning/model/TxVehicleLocation.h"

namespace Qz::Navigation {

namespace {

using namespace DerUvo::Events;
using Messages::cutToInt;

constexpr double unitsPerDegree = 100000;
constexpr uint16_t unknownErrorSize = 0xFFFF;

// Stops one short of 0xFFFF, so that a huge measured error can't be taken for an unknown one. The
// callers sort out negative values first.
uint16_t engineLength(float metres) {
  return static_cast<uint16_t>(std::min(Messages::errorSizeOfMetres(metres), unknownErrorSize - 1));
}

// 0, as for a fix without a time, when the engine cannot take differences of it.
int32_t engineTime(int64_t seconds) {
  return seconds >= 0 && seconds <= INT32_MAX ? static_cast<int32_t>(seconds) : 0;
}

// Tells a receiver that delivers from one that repeats its last fix.
class Freshness {
 public:
  // The first time ever seen rates as invalid, since it may be an old fix that the receiver
  // repeats; a second, different time proves that it delivers. Say time 1001 is first repeated at
  // 1002 by our clock: it stays valid up to 1062, is stale at 1063 and invalid from 2201 on, when
  // it is 1200 seconds old.
  PositionStatus rate(int64_t time, int64_t now) {
    const std::lock_guard lock(mutex_);
    if (time != lastTime_) {
      // A change counts in either direction, but not the one from the initial 0.
      hasAdvanced_ |= lastTime_ != 0;
      repeatedSince_ = 0;
    } else if (repeatedSince_ == 0 && lastTime_ != 0) {
      // The grace period starts at the first repetition that we see, not at the time within the
      // fix, so a receiver whose clock is off isn't punished while it advances.
      repeatedSince_ = now;
    }
    lastTime_ = time;

    if (time == 0) return POSITION_STATUS_NO_FIX;
    if (!hasAdvanced_) return POSITION_STATUS_INVALID;
    if (repeatedSince_ == 0 || now - repeatedSince_ <= freshSeconds) return POSITION_STATUS_VALID;
    // A repeated time that lies ahead of our clock fails the first test and ends up invalid.
    const bool isStale = time < now - freshSeconds && time > now - uselessSeconds;
    return isStale ? POSITION_STATUS_STALE : POSITION_STATUS_INVALID;
  }

 private:
  static constexpr int64_t freshSeconds = 60;
  static constexpr int64_t uselessSeconds = 1200;

  std::mutex mutex_;  // guards the rest
  int64_t lastTime_ = 0;
  int64_t repeatedSince_ = 0;  // by our own clock; 0 while the time advances
  bool hasAdvanced_ = false;
};

// Initialised at compile time, so it is ready even for calls made while other static objects are
// still being constructed.
constinit Freshness freshness;

}  // namespace

void NavLocation::FromLocation(const Position& position) {
  m_latitude = position.getLatitude();
  m_longitude = position.getLongitude();
  m_accuracy = position.hasHorAccuracy() ? position.getHorAccuracy() : -1;
  m_speed = position.hasSpeedInMS() ? position.getSpeedInMS() : -1;
  m_heading = position.hasHeading() ? position.getHeading() : -1;
  m_altitude = position.hasAltitude() ? static_cast<float>(position.getAltitude()) : -1;
  // The host counts in milliseconds.
  m_time = engineTime(position.getTimestamp() / 1000);
  m_bValid = position.getValid();
}

void NavLocation::FromLocation(const VehiclePosition& position) {
  m_latitude = position.getMatchedLocation().getLatitude();
  m_longitude = position.getMatchedLocation().getLongitude();
  m_speed = position.getSpeed();
  m_heading = position.getHeading();
  m_accuracy = position.getPositionErrorRadiusInMeters();
  m_time = engineTime(position.getTime());
}

void NavLocation::ToLocation(VehiclePosition& position) const {
  // Clearing first drops whatever else a reused position's matched location held.
  position.clearMatchedLocation();
  position.mutableMatchedLocation().setLatitude(m_latitude).setLongitude(m_longitude);
  position.setSpeed(m_speed).setHeading(m_heading).setPositionErrorRadiusInMeters(m_accuracy);
  position.setTime(static_cast<uint32_t>(m_time));
}

void NavLocation::FromLocation(const CPNL::TxLocation& location) {
  m_latitude = location.m_nLat / unitsPerDegree;
  m_longitude = location.m_nLon / unitsPerDegree;
  m_speed = static_cast<float>(location.m_nSpeed / 10 * Messages::exactMetresOfRouteUnits(1));
  m_heading = location.m_nHeading;
}

void NavLocation::ToLocation(CPNL::TxLocation& location) const {
  location.m_nLat = cutToInt(m_latitude * unitsPerDegree);
  location.m_nLon = cutToInt(m_longitude * unitsPerDegree);
  // The clamp keeps the speed within 0 and the largest 16-bit value.
  location.m_nSpeed = std::clamp(Messages::routeSpeedOfMetresPerSecond(m_speed), 0, INT16_MAX);
  location.m_nHeading = static_cast<int16_t>(cutToInt(m_heading));
}

void NavLocation::FromLocation(const CPNL::TxVehicleLocation& location) {
  // The cast selects the overload for the base record. Without it this function would call itself
  // without end.
  FromLocation(static_cast<const CPNL::TxLocation&>(location));
  m_accuracy = Messages::exactMetresOfRouteUnits(location.m_nErrSize);
  m_altitude = Messages::exactMetresOfRouteUnits(location.m_nAltitude);
  m_time = location.m_nSecTimeTag;
  m_bValid = location.m_bIsValid != 0;
  m_accelerateStatus = static_cast<int32_t>(location.m_nUserTag);
}

void NavLocation::ToLocation(CPNL::TxVehicleLocation& location) const {
  ToLocation(static_cast<CPNL::TxLocation&>(location));
  location.m_nErrSize = m_accuracy < 0 ? unknownErrorSize : engineLength(m_accuracy);
  // A negative altitude means not available here, and the record gets 0 for it.
  location.m_nAltitude = m_altitude < 0 ? 0 : engineLength(m_altitude);
  location.m_nSecTimeTag = m_time;
  location.SpeedToVelocity();
  location.m_nFixSource = 1;
  location.m_bIsValid = m_bValid;
  // The status travels in the user tag, from which the opposite conversion reads it back.
  location.m_nUserTag = static_cast<uint32_t>(m_accelerateStatus);
}

bool NavLocation::IsSameGps(const NavLocation& a, const NavLocation& b) {
  // Ties references, so nothing is copied. The comparison is exact: the smallest difference in a
  // coordinate makes two fixes differ.
  const auto fields = [](const NavLocation& fix) {
    return std::tie(fix.m_latitude, fix.m_longitude, fix.m_speed, fix.m_heading, fix.m_time,
                    fix.m_accuracy, fix.m_altitude, fix.m_spare, fix.m_bValid);
  };
  return fields(a) == fields(b);
}

void NavLocation::CheckPositionStatus(VehiclePosition& position) {
  // Each call feeds the shared rating, so checking the same position twice already counts as a
  // repetition.
  position.setPositionStatus(freshness.rate(position.getTime(), Common::Util::GetTimestamp()));
}

// The qualified name reaches the free function; the bare one would find this member, which takes
// no arguments.
int NavLocation::EncryptGPS() { return Navigation::EncryptGPS(m_latitude, m_longitude, m_time); }

}  // namespace Qz::Navigation
