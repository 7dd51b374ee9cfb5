/*
 * Reads periods of time stored as a binary tree and tells whether a span of time meets them. A
 * leaf holds a start pattern and then an end pattern or a duration; other nodes join two subtrees
 * by union, difference or intersection. The constructor measures the tree with sizeOf and keeps
 * length 0 for one that does not hold together, so contains and append walk it without checking
 * bounds again. For a leaf, contains has ExtractAbsoluteTimePeriod turn the patterns into two
 * concrete periods near the span's beginning and tests these for overlap.
 */
#include "mapdb/records/ValidityPeriod.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <utility>

namespace Qz::MapDb {
namespace {

// The order is part of the stored form: a field's number is its bit in the presence mask, its turn
// among the stored values and its index in letters.
enum Field {
  Year,
  Month,
  YearWeek,
  Weeks,
  Day,
  Weekday,
  FromFirst,
  FromLast,
  Hour,
  Minute,
  Second
};
constexpr unsigned fieldCount = 11;
constexpr char letters[] = "yMWwdtflhms";
// A year is stored as a signed byte relative to this, which reaches from 1872 to 2127. Durations
// hold plain counts of years instead.
constexpr int32_t yearBase = 2000;

constexpr unsigned headerSize = 2;
// Bounds the recursion of sizeOf, and with it that of contains and append, which only see trees
// that sizeOf has accepted.
constexpr unsigned deepest = 256;
// The values are the stored bits, and append uses them as an index for its operator signs.
enum Kind { Leaf, Union, Difference, Intersection };

// The two bytes at the front of a node: the kind in the upper 2 bits, the left subtree's length in
// the other 14. 0x41 0x02 is a union whose left part has 0x102 = 258 bytes. In a leaf the same
// bytes already belong to the start pattern.
struct Node {
  Kind kind;
  uint32_t leftLength;

  explicit Node(const uint8_t* bytes)
      : kind(static_cast<Kind>(bytes[0] >> 6)), leftLength((bytes[0] & 0x3Fu) << 8 | bytes[1]) {}
};

// One field group of a leaf: a start, an end or a duration.
class Fields {
 public:
  // Two bytes of flags come first, then one signed byte for each field present, in the order of
  // Field. 0x11 0x10 is a time with mask 0x110, bits 4 and 8, so a day and an hour follow.
  explicit Fields(BitSpan& in) {
    const uint32_t high = in.read(8);
    present_ = (high & 7) << 8 | in.read(8);
    isTime_ = (high & 0x10) != 0;
    for (unsigned i = 0; i < fieldCount; ++i)
      if (has(static_cast<Field>(i))) values_[i] = static_cast<int8_t>(in.readSigned(8));
  }

  bool isTime() const { return isTime_; }
  bool has(Field field) const { return present_ >> field & 1; }
  int32_t get(Field field, int32_t otherwise = 0) const {
    return has(field) ? values_[field] : otherwise;
  }
  // Weeks is left out because it counts only in durations, see add.
  bool hasDate() const {
    return has(Year) || has(Month) || has(YearWeek) || has(Day) || has(Weekday) || has(FromFirst) ||
           has(FromLast);
  }

 private:
  uint32_t present_ = 0;
  bool isTime_ = false;
  std::array<int8_t, fieldCount> values_{};
};

// The days that a pattern names. Those that it leaves out come back every year, month or week.
class DayPattern {
 public:
  explicit DayPattern(const Fields& fields) : fields_(fields) {}

  // The last such day up to the given one; its time is that of the argument.
  std::optional<TimePoint> upTo(TimePoint time) const {
    // A later time moves back to the last day of the named year; otherwise the loop would stop at
    // once, being outside that year.
    if (fields_.has(Year) && time.year > year()) time = {year(), 12, 31, time.hour, time.minute};
    int32_t last = time.day;
    // The limit ends the search for days that no month has, such as 30 February, which isSound
    // lets through.
    for (int32_t tries = mostMonths; tries > 0 && isInYear(time); --tries) {
      if (const int32_t day = isInMonth(time) ? lastDay(time, last) : 0) {
        time.day = day;
        return time;
      }
      // Borrowed by hand, as AddMonths does not carry backwards into the year.
      if (--time.month < 1) {
        time.month = 12;
        --time.year;
      }
      // The given day limits only the first month; earlier ones are searched from their end.
      last = TimePoint::MaxDays(time.year, time.month);
    }
    return {};
  }

  // The first such day from the given one on.
  std::optional<TimePoint> from(TimePoint time) const {
    if (fields_.has(Year) && time.year < year()) time = {year(), 1, 1, time.hour, time.minute};
    int32_t first = time.day;
    for (int32_t tries = mostMonths; tries > 0 && isInYear(time); --tries) {
      if (const int32_t day = isInMonth(time) ? firstDay(time, first) : 0) {
        time.day = day;
        return time;
      }
      time.AddMonths(1);
      first = 1;
    }
    return {};
  }

 private:
  // A fifth weekday of February comes back after 40 years at the latest.
  static constexpr int32_t mostMonths = 41 * 12;

  int32_t year() const { return yearBase + fields_.get(Year); }
  bool isInYear(const TimePoint& time) const { return !fields_.has(Year) || time.year == year(); }
  // A year without a month, week or weekday means its January alone, so that the pattern names one
  // day: 2024 by itself is 1 January 2024.
  bool isInMonth(const TimePoint& time) const {
    const bool isYearOnly = fields_.has(Year) && !fields_.has(YearWeek) && !fields_.has(Weekday) &&
                            !fields_.has(FromFirst) && !fields_.has(FromLast);
    if (!fields_.has(Month)) return !isYearOnly || time.month == 1;
    return time.month == fields_.get(Month);
  }

  // A weekday without a day, week or count comes several times a month, while the other patterns
  // name at most one day in it, which oneDay finds.
  bool isEveryWeek() const {
    return fields_.has(Weekday) && !fields_.has(Day) && !fields_.has(YearWeek) &&
           !fields_.has(FromFirst) && !fields_.has(FromLast);
  }

  int32_t lastDay(const TimePoint& time, int32_t last) const {
    if (!isEveryWeek()) return oneDay(time) <= last ? oneDay(time) : 0;
    const int32_t weekday = TimePoint::DayInWeek(time.year, time.month, last);
    // From Thursday the 10th back to a Monday: (5 - 2 + 7) % 7 = 3, so the 7th. From Thursday the
    // 2nd the result would be -1, and 0 sends the search to the month before.
    return std::max(last - (weekday - fields_.get(Weekday) + 7) % 7, 0);
  }

  int32_t firstDay(const TimePoint& time, int32_t first) const {
    if (!isEveryWeek()) return oneDay(time) >= first ? oneDay(time) : 0;
    const int32_t weekday = TimePoint::DayInWeek(time.year, time.month, first);
    const int32_t day = first + (fields_.get(Weekday) - weekday + 7) % 7;
    return day <= TimePoint::MaxDays(time.year, time.month) ? day : 0;
  }

  // The only such day of the month, or 0.
  int32_t oneDay(const TimePoint& time) const {
    const int32_t length = TimePoint::MaxDays(time.year, time.month);
    // A month without that day gives 0 and is skipped, so the 31st passes over April.
    if (fields_.has(Day)) return fields_.get(Day) <= length ? fields_.get(Day) : 0;
    // The value holds the count and the weekday as two digits: 23 is the second Tuesday, counted
    // from the month's first or last day.
    for (const Field field : {FromFirst, FromLast})
      if (fields_.has(field))
        return TimePoint::DayInMonth(time.year, time.month, fields_.get(field) / 10,
                                     fields_.get(field) % 10, field == FromFirst);
    if (fields_.has(YearWeek)) return dayOfWeek(time, length);
    return 1;
  }

  // Weeks begin on Monday, the first one holds 4 January and is cut at the year's start.
  int32_t dayOfWeek(const TimePoint& time, int32_t length) const {
    const auto sinceMonday = [](int32_t weekday) { return (weekday + 5) % 7; };
    // Monday of week 1, then whole weeks, then the weekday, Monday if none is named. In 2024, 4
    // January is a Thursday, so week 1 begins on day 4 - 3 = 1 and week 10 on day 64; less 31 and
    // 29 that is 4 March, and other months get 0.
    int32_t day = 4 - sinceMonday(TimePoint::DayInWeek(time.year, 1, 4)) +
                  7 * (fields_.get(YearWeek) - 1) + sinceMonday(fields_.get(Weekday, 2));
    // Week 1 may begin in December: in 2025 its Monday would be day -1, so it starts on 1 January.
    day = std::max(day, 1);
    for (int32_t month = 1; month < time.month; ++month)
      day -= TimePoint::MaxDays(time.year, month);
    return day >= 1 && day <= length ? day : 0;
  }

  const Fields& fields_;
};

// Checks a point in time, not a duration, whose numbers may be negative or larger. Fields that are
// absent pass, and hour 24 is allowed as the end of a day.
bool isSound(const Fields& fields) {
  const auto isIn = [&fields](Field field, int32_t low, int32_t high) {
    return !fields.has(field) || (fields.get(field) >= low && fields.get(field) <= high);
  };
  const auto isWeekday = [&fields](Field field) {
    return !fields.has(field) || (fields.get(field) / 10 >= 1 && fields.get(field) % 10 >= 1 &&
                                  fields.get(field) % 10 <= 7);
  };
  return isIn(Month, 1, 12) && isIn(YearWeek, 1, 53) && isIn(Day, 1, 31) && isIn(Weekday, 1, 7) &&
         isWeekday(FromFirst) && isWeekday(FromLast) && isIn(Hour, 0, 24) && isIn(Minute, 0, 59);
}

// The day before or after, with all carries.
TimePoint beside(TimePoint time, int32_t days) {
  time.AddDays(days);
  // AddDays leaves day 0 when it goes back from the 1st. Callers step by one day, so borrowing one
  // month is enough: 1 March becomes day 0, then 28 or 29 February.
  if (time.day < 1) {
    if (--time.month < 1) {
      time.month = 12;
      --time.year;
    }
    time.day += TimePoint::MaxDays(time.year, time.month);
  }
  return time;
}

// Works for steps of one hour only, since the same number then serves as the carry in days: hour
// 23 plus 1 becomes hour 0 of the next day.
TimePoint hourBeside(TimePoint time, int32_t hours) {
  time.hour += hours;
  if (time.hour >= 0 && time.hour < 24) return time;
  time.hour -= hours * 24;
  return beside(time, hours);
}

// The time of day that a pattern names on the day of the time.
TimePoint withClock(TimePoint time, const Fields& fields) {
  // A date without an hour begins at midnight. A pattern of minutes alone keeps the hour it is
  // given, which makes it come back every hour.
  if (fields.has(Hour) || fields.hasDate()) time.hour = fields.get(Hour);
  time.minute = fields.get(Minute);
  return time;
}

// Where the pattern begins the last time up to the reference, and where the next time.
bool findStarts(const Fields& fields, const TimePoint& reference, TimePoint (&starts)[2]) {
  if (fields.hasDate()) {
    const DayPattern days(fields);
    std::optional<TimePoint> first = days.upTo(reference);
    if (!first) first = days.from(reference);  // a year that is still to come
    if (!first) return false;
    starts[0] = withClock(*first, fields);
    // The search goes on from the day after, or it would find the same day again. A date that does
    // not come back gives the same start twice.
    starts[1] = withClock(days.from(beside(*first, 1)).value_or(*first), fields);
    return true;
  }
  if (!fields.has(Hour) && !fields.has(Minute)) return false;
  // A pattern with an hour repeats daily, one with only minutes hourly. For hour 22 and a
  // reference at 08:00, today's 22:00 is still to come, so the starts are 22:00 yesterday and
  // 22:00 today.
  const auto step = fields.has(Hour) ? beside : hourBeside;
  starts[0] = withClock(reference, fields);
  if (starts[0] - reference > 0) starts[0] = step(starts[0], -1);
  starts[1] = step(starts[0], 1);
  return true;
}

// The first time behind the start that the pattern names; the start itself when there is none.
TimePoint findEnd(const Fields& fields, const TimePoint& start) {
  if (fields.hasDate()) {
    const DayPattern days(fields);
    std::optional<TimePoint> day = days.from(start);
    // The day search ignores the clock, so the day found may name a time that is not behind the
    // start. From Monday 22:00 to Monday 06:00 the end is thus a week later.
    if (day && withClock(*day, fields) - start <= 0) day = days.from(beside(start, 1));
    return day ? withClock(*day, fields) : start;
  }
  if (!fields.has(Hour) && !fields.has(Minute)) return start;
  const TimePoint end = withClock(start, fields);
  // An end at 06:00 for a start at 22:00 lies before it on the same day and moves to the next.
  if (end - start > 0) return end;
  return fields.has(Hour) ? beside(end, 1) : hourBeside(end, 1);
}

TimePoint add(TimePoint time, const Fields& duration) {
  // Years and months go first because the days after them carry by the length of the month
  // reached. From January 2024, -14 months is -1 year and -2 months, so month -1 of 2023, which
  // the carry turns into November 2022.
  const int32_t months = duration.get(Month);
  time.year += duration.get(Year) + months / 12;
  time.month += months % 12;
  if (time.month > 12 || time.month < 1) {
    const int32_t carry = time.month > 12 ? 1 : -1;
    time.year += carry;
    time.month -= carry * 12;
  }
  // Not without need: adding no days moves a day that its month does not have.
  if (duration.has(Weeks)) time.AddDays(duration.get(Weeks) * 7);
  if (duration.has(Day)) time.AddDays(duration.get(Day));
  time.AddHours(duration.get(Hour));
  time.AddMinutes(duration.get(Minute));
  return time;
}

// The length of the tree at the front of the bytes, 0 when they hold no sound one.
size_t sizeOf(const uint8_t* bytes, size_t length, unsigned depth) {
  if (length < headerSize || depth > deepest) return 0;
  const Node node(bytes);
  if (node.kind == Leaf) {
    BitSpan in(bytes, length);
    // Both read from the same reader, so the start has to come first.
    const Fields start(in), end(in);
    return in.failed() ? 0 : in.position() / 8;
  }
  const size_t right = headerSize + size_t{node.leftLength};
  // The right subtree begins where the header says, even if the left one needs fewer bytes. Bytes
  // behind the right one are not counted, so the given length may exceed the tree's.
  if (right >= length || sizeOf(bytes + headerSize, node.leftLength, depth + 1) == 0) return 0;
  const size_t rightSize = sizeOf(bytes + right, length - right, depth + 1);
  return rightSize == 0 ? 0 : right + rightSize;
}

// From here on the tree is known to be sound.
bool contains(const uint8_t* bytes, size_t length, const TimePoint& from, const TimePoint& to) {
  const Node node(bytes);
  if (node.kind != Leaf) {
    const bool isLeft = contains(bytes + headerSize, node.leftLength, from, to);
    // A union is settled by a left side that contains the span, the other two by one that does
    // not.
    if (isLeft == (node.kind == Union)) return isLeft;  // whatever the right one contains
    const size_t right = headerSize + size_t{node.leftLength};
    // Here the right side decides alone: as it is for union and intersection, turned round for
    // difference.
    return contains(bytes + right, length - right, from, to) != (node.kind == Difference);
  }
  TimePoint starts[2], ends[2];
  if (!ValidityPeriod::ExtractAbsoluteTimePeriod(from, BitSpan(bytes, length), starts, ends))
    return false;
  for (int i = 0; i < 2; ++i) {
    // A negative duration puts the end before the start, so the two change places.
    const bool isForward = ends[i] - starts[i] >= 0;
    const TimePoint &low = isForward ? starts[i] : ends[i], &high = isForward ? ends[i] : starts[i];
    // An overlap is enough; the span need not lie inside the period. Touching does not count:
    // 08:00 to 10:00 does not meet a span that begins at 10:00.
    if (to - low > 0 && from - high < 0) return true;
  }
  return false;
}

void appendFields(const Fields& fields, bool isDuration, std::string& text) {
  bool isSigned = false;
  text += isDuration ? '{' : '(';
  for (unsigned i = 0; i < fieldCount; ++i) {
    const auto field = static_cast<Field>(i);
    if (!fields.has(field)) continue;
    const int32_t value = fields.get(field);
    // One sign stands before the first negative value and the numbers follow without theirs: -2
    // hours and -30 minutes become "{-h2m30}".
    if (isDuration && value < 0 && !std::exchange(isSigned, true)) text += '-';
    text += letters[i];
    text += std::to_string(isDuration ? std::abs(value) : value + (field == Year ? yearBase : 0));
  }
  text += isDuration ? '}' : ')';
}

void append(const uint8_t* bytes, size_t length, std::string& text) {
  const Node node(bytes);
  text += '[';
  if (node.kind == Leaf) {
    BitSpan in(bytes, length);
    const Fields start(in), end(in);
    appendFields(start, false, text);
    appendFields(end, !end.isTime(), text);
  } else {
    const size_t right = headerSize + size_t{node.leftLength};
    append(bytes + headerSize, node.leftLength, text);
    // The blank holds the place of Leaf, which never gets here. A union reads "[[...]+[...]]".
    text += " +-*"[node.kind];
    append(bytes + right, length - right, text);
  }
  text += ']';
}

}  // namespace

ValidityPeriod::ValidityPeriod(const uint8_t* bytes, size_t length)
    : bytes_(bytes), length_(ByteSize(bytes, length)) {}

uint32_t ValidityPeriod::ByteSize(const uint8_t* bytes, size_t length) {
  return bytes ? static_cast<uint32_t>(sizeOf(bytes, length, 0)) : 0;
}

bool ValidityPeriod::IsContain(const TimePoint& from, const TimePoint& to) const {
  return length_ > 0 && contains(bytes_, length_, from, to);
}

std::string ValidityPeriod::ToString() const {
  std::string text;
  if (length_ > 0) append(bytes_, length_, text);
  return text;
}

bool ValidityPeriod::ExtractAbsoluteTimePeriod(const TimePoint& reference, BitSpan leaf,
                                               TimePoint (&starts)[2], TimePoint (&ends)[2]) {
  // The reader is a copy, so the caller's keeps its position. Both patterns are read before failed
  // is asked, which covers them together.
  const Fields start(leaf), end(leaf);
  if (leaf.failed() || !isSound(start) || (end.isTime() && !isSound(end)) ||
      !findStarts(start, reference, starts))
    return false;
  for (int i = 0; i < 2; ++i) ends[i] = end.isTime() ? starts[i] : add(starts[i], end);
  // With an end pattern only the first period gets its end; the second stays a point at its start,
  // which contains still counts when the span runs across it.
  if (end.isTime()) ends[0] = findEnd(end, starts[0]);
  return true;
}

}  // namespace Qz::MapDb
