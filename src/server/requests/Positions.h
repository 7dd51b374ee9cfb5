#pragma once

#include <memory>

#include "foundation/util/Util.h"
#include "messages/conversions/Places.h"
#include "messages/server/ProtoGpsList.pb.h"
#include "server/common/Request.h"
#include "server/transport/NetworkProxy.h"

// Where things are, as the servers take it: in 1e-5 degree.
namespace Qz::Offboard {

inline int32_t latitudeOf(const Public::Location& location) {
  return Common::Util::ConvertCoordinate(location.getLatitude());
}
inline int32_t longitudeOf(const Public::Location& location) {
  return Common::Util::ConvertCoordinate(location.getLongitude());
}

// Of a ProtoPoint or a ProtoStop.
template <typename Point>
void placeAt(Point& point, const Public::Location& location) {
  point.set_lat(latitudeOf(location));
  point.set_lon(longitudeOf(location));
}

// The vehicle's recent positions that an event carries.
template <typename Event>
Proxies::GpsListPtr positionsOf(const Event& event) {
  auto list = std::make_shared<protocol::ProtoGpsList>();
  for (const auto& position : event.allLocations())
    *list->add_gpsfix() = Messages::gpsFixOfPosition(position);
  return list;
}

}  // namespace Qz::Offboard
