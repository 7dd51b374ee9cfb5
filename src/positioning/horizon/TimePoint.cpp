/*
 * Decides whether a time lies in a time domain, a byte expression whose leaves are periods and
 * whose inner nodes join two operands. Evaluate walks the tree; at a leaf Parts takes the start
 * and then the end or duration off the bytes, Pattern finds the start's occurrences around the
 * time, and two half-open periods come out. The change to local time uses the same evaluation for
 * its summer time domain. Unreadable bytes become an empty optional that is passed up until
 * IsTimeRestricted turns it into false.
 */
#include "positioning/horizon/TimePoint.h"

#include <algorithm>
#include <bit>

#include "positioning/common/Invariant.h"
#include "positioning/log/QzCommonFunc.h"

namespace CPNL {

using std::chrono::days;
using std::chrono::floor;
using std::chrono::hours;
using std::chrono::minutes;
using std::chrono::sys_days;
using std::chrono::weekday;
using std::chrono::year_month_day;
using Bytes = TimePoint::Bytes;
using Minutes = TimePoint::Minutes;

namespace {

constexpr int maxDepth = 32;
// February 29th can be eight years away.
constexpr int maxDaysBetween = 8 * 366;

// What a period's start, end and duration are made of, in the order of their bits and bytes.
enum Component {
  Year,
  Month,
  StartWeek,
  Week,
  Day,
  Weekday,           // 1 is Sunday
  WeekdayFromFirst,  // ten times the week in the month, and the weekday
  WeekdayFromLast,
  Hour,
  Minute,
  Second,
  Components
};

// A component's place in the enum is both its flag bit and its turn among the value bytes, so the
// order can't change: Hour is bit 8, Minute bit 9.
constexpr unsigned Bit(Component component) { return 1U << component; }
constexpr unsigned weeks = Bit(StartWeek) | Bit(Week);
constexpr unsigned lastDateParts =
    Bit(Day) | Bit(Weekday) | Bit(WeekdayFromFirst) | Bit(WeekdayFromLast);
constexpr unsigned dateParts = Bit(Year) | Bit(Month) | weeks | lastDateParts;
constexpr unsigned timeParts = Bit(Hour) | Bit(Minute) | Bit(Second);
constexpr unsigned inStart = (dateParts | timeParts) & ~Bit(Week);
constexpr unsigned inEnd = dateParts | timeParts;
constexpr unsigned inDuration = Bit(Year) | Bit(Month) | Bit(Week) | Bit(Day) | timeParts;

bool IsInRange(Component component, int value) {
  const auto between = [value](int min, int max) { return value >= min && value <= max; };
  switch (component) {
    case Year:
    case Components:
      return true;
    case Month:
      return Expect(between(1, 12), "nValue >= 1 && nValue <= 12");
    case StartWeek:
    case Week:
      return Expect(between(1, 53), "nValue >= 1 && nValue <= 53");
    case Day:
      return Expect(between(1, 31), "nValue >= 1 && nValue <= 31");
    case Weekday:
      return Expect(between(1, 7), "nValue >= 1 && nValue <= 7");
    // 23 is the second Tuesday: week 2, weekday 3.
    case WeekdayFromFirst:
    case WeekdayFromLast:
      return Expect(between(10, 59), "nWeekIndex >= 1 && nWeekIndex <= 5") &&
             Expect(value % 10 >= 1 && value % 10 <= 7, "nDayInWeek >= 1 && nDayInWeek <= 7");
    case Hour:
      return Expect(between(0, 23), "nValue >= 0 && nValue <= 23");
    case Minute:
    case Second:
      return Expect(between(0, 59), "nValue >= 0 && nValue <= 59");
  }
  return false;
}

// The components that a part of a leaf gives; the others are 0.
class Parts {
 public:
  // Takes the part's bytes off the front; nothing for damaged ones.
  static std::optional<Parts> Read(Bytes& bytes, unsigned allowed, bool ranged) {
    if (!Expect(bytes.size() >= 2, "the time domain is complete")) return {};
    Parts parts;
    // The flags are eleven bits, the low three of the first byte above the whole second one. The
    // upper bits of the first byte are the caller's, who has to test them before this call drops
    // them.
    parts.m_nGiven = (bytes[0] & 7U) << 8 | bytes[1];
    bytes = bytes.subspan(2);
    if (!Expect((parts.m_nGiven & ~allowed) == 0, "0") ||
        !Expect(parts.Has(Bit(Minute)) || !parts.Has(Bit(Second)), "(nFlag & (1 << 9)) != 0") ||
        !Expect(bytes.size() >= static_cast<size_t>(std::popcount(parts.m_nGiven)),
                "the time domain is complete"))
      return {};
    // The size check above leaves a byte for each flag, so front() doesn't meet an empty span.
    for (int i = 0; i < Components; ++i) {
      const auto component = static_cast<Component>(i);
      if (!parts.Has(Bit(component))) continue;
      // Signed, so that durations can be negative and years can lie before 2000.
      const int value = static_cast<int8_t>(bytes.front());
      bytes = bytes.subspan(1);
      if (ranged && !IsInRange(component, value)) return {};
      parts.m_nValues[component] = value;
    }
    return parts;
  }

  bool Has(unsigned components) const { return m_nGiven & components; }
  int operator[](Component component) const { return m_nValues[component]; }
  int GetYear() const { return 2000 + m_nValues[Year]; }
  int GetWeek() const { return m_nValues[StartWeek] + m_nValues[Week]; }

 private:
  unsigned m_nGiven = 0;
  std::array<int, Components> m_nValues{};
};

sys_days DateOf(int year, unsigned month, unsigned day) {
  return year_month_day(std::chrono::year(year), std::chrono::month(month), std::chrono::day(day));
}

// A point of time that comes again with the largest unit that isn't given.
class Pattern {
 public:
  explicit Pattern(const Parts& parts) : m_Parts(parts) {}

  bool IsValid() const {
    // Day, Weekday and the two weekdays of a month exclude each other, as MatchesLastPart looks at
    // just one.
    return Expect(!m_Parts.Has(lastDateParts) || HasOneLastPart(), "1 == nCount") &&
           Expect(m_Parts.Has(dateParts | Bit(Hour) | Bit(Minute)), "0");
  }

  // The occurrence that belongs to a time. A date is the latest one up to that day, so that its
  // time of day may still be to come.
  std::optional<Minutes> CurrentAt(Minutes time) const {
    // For a pattern of 22:00, a time of 06:00 gives 22:00 of the day before, and 23:00 gives that
    // of the same day.
    if (!m_Parts.Has(dateParts)) {
      const Minutes same = InSameUnit(time);
      return same <= time ? same : same - Unit();
    }
    if (const auto date = FindDate(floor<days>(time), -1)) return *date + TimeOfDay();
    return {};
  }

  std::optional<Minutes> FirstAfter(Minutes time) const {
    if (!m_Parts.Has(dateParts)) {
      const Minutes same = InSameUnit(time);
      return same > time ? same : same + Unit();
    }
    auto date = FindDate(floor<days>(time), 1);
    // The search starts on the time's own day. If the time of day has passed there or is just now,
    // the next matching day counts, since the result must be strictly later.
    if (date && *date + TimeOfDay() <= time) date = FindDate(*date + days(1), 1);
    if (date) return *date + TimeOfDay();
    return {};
  }

 private:
  bool HasOneLastPart() const {
    int count = 0;
    for (const Component part : {Day, Weekday, WeekdayFromFirst, WeekdayFromLast})
      count += m_Parts.Has(Bit(part));
    return count == 1;
  }

  minutes TimeOfDay() const { return hours(m_Parts[Hour]) + minutes(m_Parts[Minute]); }
  // Without a date a time comes again each day, a minute alone each hour.
  minutes Unit() const { return m_Parts.Has(Bit(Hour)) ? hours(24) : hours(1); }
  Minutes InSameUnit(Minutes time) const {
    return m_Parts.Has(Bit(Hour)) ? floor<days>(time) + TimeOfDay()
                                  : floor<hours>(time) + TimeOfDay();
  }

  std::optional<sys_days> FindDate(sys_days date, int step) const {
    // The bounded search might not reach a distant year, so it begins near the given one. Going
    // forward it starts six days early, because the first week can begin in the old year.
    if (m_Parts.Has(Bit(Year))) {
      const sys_days newYear = DateOf(m_Parts.GetYear(), 1, 1);
      date = step < 0 ? std::min(date, newYear + days(365)) : std::max(date, newYear - days(6));
    }
    // The bound ends the search for dates that never come, such as February 30th.
    for (int i = 0; i < maxDaysBetween; ++i, date += days(step))
      if (Matches(date)) return date;
    return {};
  }

  bool Matches(sys_days date) const {
    const year_month_day day(date);
    // With a week, the given year is the week's and not the calendar's, so IsInWeek tests it:
    // December 29th, 2024 is in week 1 of 2025.
    if (m_Parts.Has(weeks)) {
      // The last days of a year can belong to the next one's first week.
      const int year = static_cast<int>(day.year());
      if (!IsInWeek(date, year) && !IsInWeek(date, year + 1)) return false;
    } else if (m_Parts.Has(Bit(Year)) && static_cast<int>(day.year()) != m_Parts.GetYear()) {
      return false;
    }
    const int month = static_cast<int>(static_cast<unsigned>(day.month()));
    if (m_Parts.Has(Bit(Month)) && month != m_Parts[Month]) return false;
    return MatchesLastPart(date, day);
  }

  // Weeks begin on Sundays, the first one on or before January 1st.
  bool IsInWeek(sys_days date, int year) const {
    if (m_Parts.Has(Bit(Year)) && year != m_Parts.GetYear()) return false;
    const sys_days newYear = DateOf(year, 1, 1);
    // January 1st, 2025 is a Wednesday, three days after a Sunday, so week 1 starts on December
    // 29th and week 2 on January 5th.
    const sys_days start =
        newYear - (weekday(newYear) - std::chrono::Sunday) + days(7 * (m_Parts.GetWeek() - 1));
    return date >= start && date < start + days(7);
  }

  bool MatchesLastPart(sys_days date, const year_month_day& day) const {
    const int dayOfMonth = static_cast<int>(static_cast<unsigned>(day.day()));
    const int dayOfWeek = static_cast<int>(weekday(date).c_encoding()) + 1;
    if (m_Parts.Has(Bit(Day))) return dayOfMonth == m_Parts[Day];
    if (m_Parts.Has(Bit(Weekday))) return dayOfWeek == m_Parts[Weekday];
    if (m_Parts.Has(Bit(WeekdayFromFirst)))
      return ((dayOfMonth - 1) / 7 + 1) * 10 + dayOfWeek == m_Parts[WeekdayFromFirst];
    if (m_Parts.Has(Bit(WeekdayFromLast))) {
      // Counts back from the month's end: with 31 days, the 25th to the 31st are in week 1 and the
      // 24th is in week 2.
      const sys_days last = day.year() / day.month() / std::chrono::last;
      const int week = static_cast<int>((last - date).count()) / 7 + 1;
      return week * 10 + dayOfWeek == m_Parts[WeekdayFromLast];
    }
    // Without a last part the first day stands for the whole unit: the week's Sunday, the month's
    // 1st or the year's January 1st.
    if (m_Parts.Has(weeks)) return dayOfWeek == 1;
    return dayOfMonth == 1 && (m_Parts.Has(Bit(Month)) || day.month() == std::chrono::January);
  }

  Parts m_Parts;
};

Minutes Add(Minutes time, const Parts& duration) {
  const sys_days date = floor<days>(time);
  year_month_day day(date);
  day += std::chrono::years(duration[Year]);
  day += std::chrono::months(duration[Month]);
  // January 31st plus one month becomes February's last day, where the conversion alone would run
  // on into March. Weeks and days are added afterwards, from the corrected date.
  if (!day.ok()) day = day.year() / day.month() / std::chrono::last;
  return sys_days(day) + (time - date) + days(7 * duration[Week] + duration[Day]) +
         hours(duration[Hour]) + minutes(duration[Minute]);
}

}  // namespace

TimePoint::TimePoint(int year, int month, int day, int hour, int minute)
    : m_Time(DateOf(year, static_cast<unsigned>(month), static_cast<unsigned>(day)) + hours(hour) +
             minutes(minute)) {}

TimePoint TimePoint::NowUTC() {
  const std::chrono::sys_seconds now{std::chrono::seconds(QzCommonFunc::GetCurrentGpsTime())};
  return TimePoint(floor<minutes>(now));
}

void TimePoint::MoveTimePoint(int dayCount, int hourCount, int minuteCount) {
  m_Time += days(dayCount) + hours(hourCount) + minutes(minuteCount);
}

bool TimePoint::TransferLocalTime(bool toLocal, Bytes block) {
  if (block.empty()) return true;
  if (!Expect(block.size() >= 3, "the local time block is complete")) return false;
  // Both offsets are signed minutes. The zone has its low byte first, so 0x3C 0x00 is one hour.
  const minutes zone(static_cast<int16_t>(block[0] | block[1] << 8));
  const minutes summer(static_cast<int8_t>(block[2]));
  const Bytes summerDomain = block.subspan(3);
  if (toLocal) {
    m_Time += zone;
    if (IsTimeRestricted(summerDomain)) m_Time += summer;
  } else {
    // Both ways test the summer domain at the zone's time without summer time. On the way back
    // that time is known only after taking summer time off on trial: with both offsets at 60,
    // 14:00 is tested as 13:00 and ends as 12:00 UTC.
    if (TimePoint(m_Time - summer).IsTimeRestricted(summerDomain)) m_Time -= summer;
    m_Time -= zone;
  }
  return true;
}

bool TimePoint::IsTimeRestricted(Bytes expression) const {
  return !expression.empty() && Evaluate(expression, 0).value_or(false);
}

std::optional<bool> TimePoint::Evaluate(Bytes expression, int depth) const {
  enum Kind { Leaf, Or, AndNot, And };
  // The recursion follows the data, so its depth needs a limit.
  if (!Expect(depth < maxDepth, "the time domain is nested reasonably") ||
      !Expect(expression.size() >= 2, "the time domain is complete"))
    return {};
  const int kind = expression[0] >> 6;
  if (kind == Leaf) {
    const auto periods = ExtractAbsoluteTimePeriod(expression);
    if (!periods) return {};
    return (*periods)[0].Contains(*this) || (*periods)[1].Contains(*this);
  }

  // An inner node has 14 bits for the left operand's size; the right one takes all that remains.
  const size_t leftSize = (expression[0] & 0x3FU) << 8 | expression[1];
  const Bytes operands = expression.subspan(2);
  if (!Expect(leftSize <= operands.size(), "the time domain is complete")) return {};
  const auto left = Evaluate(operands.first(leftSize), depth + 1);
  // A true left side settles Or, a false one And and AndNot, and the right side is then not
  // evaluated. An unreadable left side is passed on as it is.
  if (!left || *left == (kind == Or)) return left;
  const auto right = Evaluate(operands.subspan(leftSize), depth + 1);
  if (right && kind == AndNot) return !*right;
  return right;
}

std::optional<std::array<TimePeriod, 2>> TimePoint::ExtractAbsoluteTimePeriod(Bytes leaf) const {
  if (!Expect(!leaf.empty() && (leaf[0] & 0xF0) == 0x30, "0x30 == (*pData & 0xF0)")) return {};
  const auto startParts = Parts::Read(leaf, inStart, true);
  // Read has moved leaf past the start, so leaf[0] is now the second part's first byte. Its bit
  // 0x10 tells an end from a duration, and only an end has its values range-checked.
  if (!startParts || !Expect(!leaf.empty() && (leaf[0] & 0xE0) == 0, "0x0 == (*pData & 0xE0)"))
    return {};
  const bool hasEnd = leaf[0] & 0x10;
  const auto secondParts = Parts::Read(leaf, hasEnd ? inEnd : inDuration, hasEnd);
  const Pattern start(*startParts);
  if (!secondParts || !start.IsValid()) return {};

  std::array<TimePeriod, 2> periods;
  const auto current = start.CurrentAt(m_Time);
  // Follows the current occurrence and not the time, as a dated one may still lie ahead today and
  // would otherwise be found twice.
  const auto next = start.FirstAfter(current.value_or(m_Time));
  if (hasEnd) {
    const Pattern end(*secondParts);
    if (!end.IsValid()) return {};
    // The end is strictly after the start, so 08:00 to 08:00 lasts a day. For 22:00 to 06:00 at a
    // time of 03:00, the period began yesterday at 22:00 and ends today at 06:00.
    const auto endTime = current ? end.FirstAfter(*current) : current;
    if (endTime) periods[0] = {TimePoint(*current), TimePoint(*endTime)};
    if (next) periods[1] = {TimePoint(*next), TimePoint(*next)};
    return periods;
  }
  if (current) periods[0] = {TimePoint(*current), TimePoint(Add(*current, *secondParts))};
  // With a duration of minus two hours and the next start at 22:00 this is 20:00 to 22:00. With a
  // positive duration it ends before it starts and so holds nothing, as the first period does with
  // a negative one.
  if (next) periods[1] = {TimePoint(Add(*next, *secondParts)), TimePoint(*next)};
  return periods;
}

bool IsTimeDependent(Bytes expression, Bytes block, TimePoint utc) {
  // utc is a copy, so the caller's time isn't moved. An incomplete block makes the condition
  // false.
  return utc.TransferLocalTime(true, block) && utc.IsTimeRestricted(expression);
}

}  // namespace CPNL
