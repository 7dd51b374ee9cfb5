#pragma once

#include <mutex>
#include <string>

#include "messages/public/NavigationSDKBase/NavigationData.h"
#include "messages/public/NavigationSDKBase/PointOfInterestData.h"

namespace Qz::Navigation {

// Without fields when there is none.
DerUvo::Events::PointOfInterest destinationOf(const DerUvo::Events::NavigationParameters& trip);

// What the host gave for a trip. Any thread may call.
class TripParameters {
 public:
  void Set(const DerUvo::Events::NavigationParameters& parameters);
  // For reading only; a later `Set` doesn't change it.
  DerUvo::Events::NavigationParameters Get() const;

  // Both leave the argument as it is when there is no such waypoint.
  bool GetOrigin(DerUvo::Events::PointOfInterest& origin) const;
  bool GetDestination(DerUvo::Events::PointOfInterest& destination) const;
  DerUvo::Events::PointOfInterest Destination() const { return destinationOf(Get()); }

 private:
  mutable std::mutex m_navParamsMutex;  // guards the next
  DerUvo::Events::NavigationParameters m_navParams;
};

// What a list of legs calls its end: the address, or else the city with its province or state.
std::string nameOfDestination(const DerUvo::Events::PointOfInterest& destination);

}  // namespace Qz::Navigation
