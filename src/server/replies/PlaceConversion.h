#pragma once

#include "server/common/Protocol.h"
#include "server/common/Request.h"

// The servers' places as the host's records; messages/conversions/Places.h has the plain stops. Any
// thread may call.
namespace Qz::Offboard {

Public::PointOfInterest BasePoiToInterest(const protocol::ProtoBasePoi& poi);
// With the flags that its attributes stand for.
Public::PoiSearchResult searchResultOf(const protocol::ProtoBasePoi& poi);
Public::SponsoredResult PoiDetailToInterest(const protocol::ProtoPoiDetail& detail);

// The other way, as far as a server takes it.
protocol::ProtoBasePoi basePoiOfPlace(const Public::PointOfInterest& place);

}  // namespace Qz::Offboard
