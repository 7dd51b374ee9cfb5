#pragma once

#include <cstdint>

// Sunrise and the end of the evening's civil twilight, as hours from 0 up to 24 in UTC, for a UTC
// date (month and day from 1) and a position in degrees, north and east positive. Where the sun
// doesn't set that day, both fall on local midnight; where it doesn't rise, both on local noon.
void GenSunRiseSetInGMT(int32_t year, int32_t month, int32_t day, float latitude, float longitude,
                        float& rise, float& set);
