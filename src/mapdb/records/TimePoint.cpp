/*
 * Does the arithmetic of the Gregorian calendar: weekdays, month lengths, steps in time and a
 * scale in seconds. Minutes carry into hours, hours into days and days into months, each step
 * calling the next larger one only when something is left to carry. MaxDays underlies most of
 * this, and its 0 for a month outside 1 to 12 keeps odd months from adding days.
 */
#include "mapdb/records/TimePoint.h"

#include <algorithm>

namespace Qz::MapDb {
namespace {

constexpr int32_t firstYear = 1970;
constexpr uint32_t secondsPerDay = 86400;

// Rounds down where plain division rounds towards zero: -1 by 60 gives -1, so minute -1 becomes
// minute 59 of the hour before.
int32_t floorDivide(int32_t value, int32_t by) { return value / by - (value % by < 0); }

int32_t daysInYear(int32_t year) { return TimePoint::IsLeapYear(year) ? 366 : 365; }

// Days of the years up to the end of this one.
uint32_t daysUpTo(uint32_t year) { return year * 365 + year / 4 - year / 100 + year / 400; }

}  // namespace

bool TimePoint::IsLeapYear(int32_t year) {
  return year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
}

int32_t TimePoint::MaxDays(int32_t year, int32_t month) {
  constexpr int32_t daysOfMonths[] = {0, 31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  if (month < 1 || month > 12) return 0;
  return daysOfMonths[month] + (month == 2 && IsLeapYear(year));
}

int32_t TimePoint::DayInWeek(int32_t year, int32_t month, int32_t day) {
  // January and February count as months 13 and 14 of the year before, which puts the leap day at
  // the end. 1 January 1970 gives 2482 days, 4 over whole weeks, so 5: Thursday.
  if (month < 3) {
    month += 12;
    --year;
  }
  const int32_t days = day + 1 + 2 * month + 3 * (month + 1) / 5 + year + floorDivide(year, 4) -
                       floorDivide(year, 100) + floorDivide(year, 400);
  return days - floorDivide(days, 7) * 7 + 1;
}

int32_t TimePoint::DayInMonth(int32_t year, int32_t month, int32_t n, int32_t weekday,
                              bool fromStart) {
  const int32_t last = MaxDays(year, month);
  const int32_t weeks = 7 * (n - 1);
  // Adding 7 keeps the remainder from going negative. In a month that begins on a Wednesday (4),
  // the second Monday (2) is 1 + 5 + 7 = 13.
  const int32_t day = fromStart ? 1 + (weekday - DayInWeek(year, month, 1) + 7) % 7 + weeks
                                : last - (DayInWeek(year, month, last) - weekday + 7) % 7 - weeks;
  return day >= 1 && day <= last ? day : 0;
}

uint32_t TimePoint::ToSeconds() const {
  // The day goes in as it is, not less one, so 1 January 1970 gives 86400.
  uint32_t days = static_cast<uint32_t>(day);
  if (year > firstYear) days += daysUpTo(static_cast<uint32_t>(year) - 1) - daysUpTo(firstYear - 1);
  for (int32_t i = 1; i < std::min(month, 13); ++i) days += static_cast<uint32_t>(MaxDays(year, i));
  return secondsPerDay * days + 3600 * static_cast<uint32_t>(hour) +
         60 * static_cast<uint32_t>(minute);
}

TimePoint TimePoint::FromSeconds(uint32_t seconds) {
  auto days = static_cast<int32_t>(seconds / secondsPerDay);
  const auto rest = static_cast<int32_t>(seconds % secondsPerDay);
  TimePoint time{firstYear, 1, 0, rest / 3600, rest % 3600 / 60};
  // Days count from 1 here, so a rest equal to the year's length is still 31 December: 365 stays
  // in 1970, 366 becomes 1 January 1971.
  for (; days > daysInYear(time.year); ++time.year) days -= daysInYear(time.year);
  for (; days > MaxDays(time.year, time.month); ++time.month)
    days -= MaxDays(time.year, time.month);
  time.day = days;
  return time;
}

void TimePoint::AddMinutes(int32_t n) {
  minute += n;
  const int32_t hours = floorDivide(minute, 60);
  minute -= hours * 60;
  if (hours != 0) AddHours(hours);
}

void TimePoint::AddHours(int32_t n) {
  hour += n;
  const int32_t days = floorDivide(hour, 24);
  hour -= days * 24;
  if (days != 0) AddDays(days);
}

void TimePoint::AddDays(int32_t n) {
  day += n;
  while (day > MaxDays(year, month)) {
    // Taken before the month moves, since it is the month being left that counts: 30 January plus
    // 3 is day 33, less 31 is 2 February.
    const int32_t length = MaxDays(year, month);
    if (n <= 0 && month < 1) return;  // from the 31st of a shorter month
    day += n > 0 ? -length : length;
    AddMonths(n > 0 ? 1 : -1);
  }
}

void TimePoint::AddMonths(int32_t n) {
  month += n;
  for (; month > 12; month -= 12) ++year;
}

// Only the sign can be compared between results: a 1 may stand for a year or for a minute.
int32_t TimePoint::operator-(const TimePoint& other) const {
  if (year != other.year) return year - other.year;
  if (month != other.month) return month - other.month;
  if (day != other.day) return day - other.day;
  if (hour != other.hour) return hour - other.hour;
  return minute - other.minute;
}

}  // namespace Qz::MapDb
