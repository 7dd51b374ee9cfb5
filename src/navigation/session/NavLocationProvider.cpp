#include "navigation/session/NavLocationProvider.h"

#include <algorithm>
#include <cmath>

#include "foundation/util/TaggedLog.h"
#include "messages/conversions/Units.h"

namespace Qz::Navigation {

using namespace DerUvo::Events;
using Common::Util;

namespace {

constexpr ProviderType providerInMapFrame = ProviderType_7;
constexpr float headingSpeed = 3;   // m/s; the heading of a slower fix is rough,
constexpr float creepingSpeed = 2;  // and below this one it is noise, or a walker's
constexpr int64_t headingLastsSeconds = 3600;
constexpr double headingReachesMetres = 50;
constexpr float greatestErrorMetres = 200;

template <typename... Parts>
void log(const Parts&... parts) {
  Common::TaggedLog{"NavLocationProvider"}(std::fixed, parts...);
}

bool isOnEarth(const Position& position) {
  return std::abs(position.getLatitude()) <= 90 && std::abs(position.getLongitude()) <= 180;
}

}  // namespace

void NavLocationProvider::Init(std::function<void(const NavLocation&)> receiver) {
  m_receiver = std::move(receiver);
  joinBus();
}

void NavLocationProvider::handle(const LocationUpdatedRequest& request) {
  if (!request.hasLocation()) return;
  const Position position = request.getLocation();
  if (!isOnEarth(position)) return log("A fix that is not on the earth is dropped");
  NavLocation fix;
  fix.FromLocation(position);
  fix.m_bValid = true;
  log("GPS lag log: ", fix.m_time, ",", int64_t{Util::GetTimestamp()} - fix.m_time);
  if (request.getProvider() != providerInMapFrame) fix.EncryptGPS();
  CheckFillRecents(fix);
  log(" Events::LocationUpdated. Provider = ", request.getProvider(),
      " timestamp = ", position.getTimestamp() / 1000, " location = ", position.getLatitude(), ",",
      position.getLongitude(), " speed = ", position.getSpeedInMS(),
      " heading = ", position.getHeading(), " errsize = ", position.getHorAccuracy());

  const bool hasTime = fix.m_time != 0;
  if (hasTime) m_receiver(fix);
  if (m_bUpdateVehiclePosition || !hasTime) Publish(fix);
}

void NavLocationProvider::CheckFillRecents(const NavLocation& fix) {
  const std::lock_guard lock(m_mutex);
  m_recentLocations.insert(m_recentLocations.begin(), fix);
  m_recentLocations.resize(keptFixes, fix);
  if (fix.m_heading >= 0 && fix.m_speed > creepingSpeed) m_lastCreepingFix = fix;
  if (fix.m_heading >= 0 && fix.m_speed > headingSpeed) {
    m_lastMovingFix = fix;
    m_lastKnownHeadingTime = Util::GetTimestamp();
  }
}

void NavLocationProvider::Publish(const NavLocation& fix) const {
  VehiclePosition position;
  fix.ToLocation(position);
  NavLocation::CheckPositionStatus(position);
  log("Send Events::VehiclePosition ", fix.m_latitude, ",", fix.m_longitude);
  broadcast(position);
}

NavLocation NavLocationProvider::GetRecentLocation() {
  const std::lock_guard lock(m_mutex);
  return m_recentLocations.empty() ? NavLocation() : m_recentLocations.front();
}

std::vector<NavLocation> NavLocationProvider::GetRecentLocations(unsigned count) {
  const std::lock_guard lock(m_mutex);
  std::vector<NavLocation> fixes = m_recentLocations;
  if (fixes.size() > count) fixes.resize(count);
  return fixes;
}

int32_t NavLocationProvider::GetLastKnownHeading() const {
  const std::lock_guard lock(m_mutex);
  const bool isFresh = Util::GetTimestamp() - m_lastKnownHeadingTime < headingLastsSeconds;
  if (!isFresh || m_recentLocations.empty()) return -1;
  const NavLocation& here = m_recentLocations.front();
  const auto isNear = [&here](const NavLocation& fix) {
    return Util::GeoDistance(fix.m_latitude, fix.m_longitude, here.m_latitude, here.m_longitude) <=
           headingReachesMetres;
  };
  if (isNear(m_lastMovingFix)) return Messages::cutToInt(m_lastMovingFix.m_heading);
  return isNear(m_lastCreepingFix) ? Messages::cutToInt(m_lastCreepingFix.m_heading) : -1;
}

NavLocation FakeGpsErrorSize(NavLocation fix) {
  fix.m_accuracy = std::min(fix.m_accuracy, greatestErrorMetres);
  if (fix.m_speed < 0) fix.m_speed = fix.m_heading = 0;
  if (fix.m_heading < 0) fix.m_heading = 0;
  return fix;
}

}  // namespace Qz::Navigation
