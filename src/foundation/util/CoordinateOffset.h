#pragma once

#include <cstdint>

namespace Qz::Navigation {

// Moves a GPS fix in place into the shifted frame that maps of mainland China are drawn
// in. Coordinates are degrees, the time of the fix seconds. Gives 0, or a failure code for a fix
// outside the frame's region, which stays as it is. The frame wants some noise: the same fix moved
// twice lies up to two metres apart. For the bus thread only.
int EncryptGPS(double& latitude, double& longitude, std::int32_t time);

// The same for a place on a map, which has no time. Any thread may call it.
int s_ShiftLatLon(double& latitude, double& longitude);
bool isInShiftedRegion(double latitude, double longitude);

}  // namespace Qz::Navigation
