#pragma once

#include <cstdint>

namespace Qz::MapDb {

// A minute of the Gregorian calendar, without a time zone.
struct TimePoint {
  int32_t year = 0;
  int32_t month = 0;  // 1 to 12
  int32_t day = 0;    // from 1; 0 and less after going backwards, see below
  int32_t hour = 0;
  int32_t minute = 0;

  static bool IsLeapYear(int32_t year);
  static int32_t MaxDays(int32_t year, int32_t month);                 // 0 for no month
  static int32_t DayInWeek(int32_t year, int32_t month, int32_t day);  // 1 Sunday .. 7 Saturday
  // The day of the n-th such weekday from the first day of the month, or back from its last; 0 when
  // the month has no such day.
  static int32_t DayInMonth(int32_t year, int32_t month, int32_t n, int32_t weekday,
                            bool fromStart);

  bool IsInvalidDay() const { return day < 0 || day > MaxDays(year, month); }

  // A scale for carrying times around: it starts one day before 1 January 1970.
  uint32_t ToSeconds() const;
  static TimePoint FromSeconds(uint32_t seconds);

  // Forwards these carry into days, months and years. Backwards, a day or month that falls to 0 or
  // below stays so; it still compares as it should with the times around it.
  void AddMinutes(int32_t n);
  void AddHours(int32_t n);
  void AddDays(int32_t n);
  void AddMonths(int32_t n);

  // Positive when this is later, 0 when both are the same: the difference of the first fields that
  // differ.
  int32_t operator-(const TimePoint& other) const;
  bool operator==(const TimePoint&) const = default;
};

}  // namespace Qz::MapDb
