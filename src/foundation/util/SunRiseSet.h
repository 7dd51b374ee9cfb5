#pragma once

#include <cstdint>

enum class SunCourse { RisesAndSets, StaysUp, StaysDown };

// Sunrise and the end of the evening's civil twilight, as hours from 0 up to 24 in UTC, for a UTC
// date (month and day from 1) and a position in degrees, north and east positive. The hours mean
// something only on a day on which the sun rises and sets.
SunCourse GenSunRiseSetInGMT(int32_t year, int32_t month, int32_t day, float latitude,
                             float longitude, float& rise, float& set);
