#pragma once

#include <cstdint>
#include <vector>

namespace Qz::MapDb {

struct TimeZoneInfo {
  int32_t offset = 0;           // from UTC
  int32_t daylightShift = 0;    // 0: no summer time
  std::vector<uint8_t> period;  // when the shift applies, as ValidityPeriod reads it
};

struct TimeRelatedRestriction {
  uint32_t key = 0;             // of the restrictions that it limits, see RestrictionKey
  std::vector<uint8_t> period;  // as ValidityPeriod reads it
};

// When the time-dependent restrictions of a road hold.
struct TimeRelatedInfo {
  TimeZoneInfo zone;
  std::vector<TimeRelatedRestriction> restrictions;

  void Clear() {
    zone.offset = zone.daylightShift = 0;
    zone.period.clear();
    restrictions.clear();
  }
};

}  // namespace Qz::MapDb
