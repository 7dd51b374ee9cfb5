#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "mapdb/codecs/BitSpan.h"
#include "mapdb/records/TimeRelatedInfo.h"

// Periods and time zones repeat from record to record. A column's common data holds each one once,
// the most frequent first, and the records refer to them by numbers that count from 1.
//
// The block, in 32-bit numbers: the entries of the table of periods, those of the table of zones;
// both tables, whose entry n is the end of item n and whose entry 0 is 0; then the periods and the
// zones: offset, daylight shift and the period of the shift.
namespace Qz::MapDb {

// Decodes what single records hold. Readers of several threads may share it after Init.
class CommonTimeInfoRdr {
 public:
  // Takes a block, which stays the caller's and must outlive this. False, and nothing is decoded
  // from then on, when it is damaged.
  bool Init(const uint8_t* block, size_t size);
  void Reset() { *this = {}; }

  // Passes one record's information; the info, which is filled, is null when only the bits count.
  // False with a failed span when it is damaged.
  bool GetTimeRelatedInfo(BitSpan& in, TimeRelatedInfo* info) const;

 private:
  struct Items {
    const uint8_t* table = nullptr;
    uint32_t entries = 0;
    const uint8_t* data = nullptr;

    uint32_t end(uint32_t entry) const;
    bool ascends(uint32_t leastSize) const;
    uint32_t size() const { return entries == 0 ? 0 : end(entries - 1); }
    bool has(uint32_t item) const { return item > 0 && item < entries; }
    std::vector<uint8_t> get(uint32_t item, uint32_t skipped = 0) const;
  };

  Items periods_;
  Items zones_;
};

// Collects the information of all records and makes the block. For one thread.
class CommonTimeInfoGen {
 public:
  void AddTimeRelatedInfo(const TimeRelatedInfo& info);

  // The block of everything that was added; the numbers below are those of the last one.
  std::string GenCommonData();
  // 0 when the block has no such item.
  uint16_t GetTimeRestrictionIndex(const TimeRelatedRestriction& restriction) const;
  uint16_t GetTimeZoneIndex(const TimeZoneInfo& zone) const;

 private:
  // Shorter periods first, then by their bytes.
  struct PeriodOrder {
    bool operator()(const std::vector<uint8_t>& a, const std::vector<uint8_t>& b) const;
  };
  struct ZoneOrder {
    bool operator()(const TimeZoneInfo& a, const TimeZoneInfo& b) const;
  };

  std::map<std::vector<uint8_t>, uint32_t, PeriodOrder> periodCounts_;
  std::map<std::vector<uint8_t>, uint16_t, PeriodOrder> periodIndexes_;
  std::map<TimeZoneInfo, uint32_t, ZoneOrder> zoneCounts_;
  std::map<TimeZoneInfo, uint16_t, ZoneOrder> zoneIndexes_;
};

}  // namespace Qz::MapDb
