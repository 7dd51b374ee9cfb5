#include "navigation/session/TripParameters.h"

namespace Qz::Navigation {

using namespace DerUvo::Events;

void TripParameters::Set(const NavigationParameters& parameters) {
  NavigationParameters copy;
  copy.copyFrom(parameters);
  const std::lock_guard lock(m_navParamsMutex);
  m_navParams = copy;
}

NavigationParameters TripParameters::Get() const {
  const std::lock_guard lock(m_navParamsMutex);
  return m_navParams;
}

bool TripParameters::GetOrigin(PointOfInterest& origin) const {
  const NavigationParameters trip = Get();
  if (trip.waypointsCount() < 2) return false;
  origin.copyFrom(trip.getWaypoints(0));
  return true;
}

bool TripParameters::GetDestination(PointOfInterest& destination) const {
  const NavigationParameters trip = Get();
  if (trip.waypointsCount() == 0) return false;
  destination.copyFrom(destinationOf(trip));
  return true;
}

PointOfInterest destinationOf(const NavigationParameters& trip) {
  PointOfInterest place;
  if (const int count = trip.waypointsCount(); count > 0)
    place.copyFrom(trip.getWaypoints(count - 1));
  return place;
}

std::string nameOfDestination(const PointOfInterest& destination) {
  const Address address = destination.getAddress();
  if (!address.getFormattedAddress().empty()) return address.getFormattedAddress();
  const std::string& area =
      address.getProvince().empty() ? address.getStateCode() : address.getProvince();
  return area.empty() ? "" : address.getCity() + ", " + area;
}

}  // namespace Qz::Navigation
