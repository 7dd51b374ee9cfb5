/*
 * Checks time domains, the byte strings that say when a restriction holds, along with the date
 * arithmetic and local time they depend on. The helpers at the top build the bytes: append()
 * writes one time, lasting() and until() make a leaf of two times, and combine() joins leaves into
 * a tree. The tests evaluate such domains at given times, including damaged and very deeply nested
 * ones.
 */
#include <gtest/gtest.h>

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "positioning/horizon/TimePoint.h"
#include "support/Bytes.h"

namespace CPNL {

namespace {

using Data = std::vector<uint8_t>;
using Parts = std::map<char, int>;

// Writes two head bytes, then one byte for each part. The mask has one bit per letter in the order
// of letters, its upper three bits sharing the first byte with head. Hour 22 with head 0x30 sets
// bit 8 and gives 0x31, 0x00, 22.
void append(Data& data, uint8_t head, const Parts& parts) {
  constexpr std::string_view letters = "yMWwdtflhms";
  unsigned mask = 0;
  Data values;
  // Walking the letters and not the map keeps the values in the order of their mask bits; the map
  // would sort them by character.
  for (size_t i = 0; i < letters.size(); ++i)
    if (const auto part = parts.find(letters[i]); part != parts.end()) {
      mask |= 1U << i;
      // A negative part is stored modulo 256, so -2 becomes 254.
      values.push_back(static_cast<uint8_t>(part->second));
    }
  data.push_back(static_cast<uint8_t>(head | mask >> 8));
  data.push_back(static_cast<uint8_t>(mask));
  data.insert(data.end(), values.begin(), values.end());
}

Data lasting(const Parts& start, const Parts& duration) {
  Data leaf;
  append(leaf, 0x30, start);
  // Head 0 marks the second time as a duration, where 0x10 in until() marks it as an end.
  append(leaf, 0, duration);
  return leaf;
}

Data until(const Parts& start, const Parts& end) {
  Data leaf;
  append(leaf, 0x30, start);
  append(leaf, 0x10, end);
  return leaf;
}

// The kind goes into the top two bits of a node. They are 0 in a leaf, so the kinds start at 1.
enum Kind { Or = 1, AndNot = 2, And = 3 };
// The left side's length takes 14 bits, six in the first byte and eight in the second, so it must
// stay below 16384. The right side has no length and simply takes the rest.
Data combine(Kind kind, const Data& left, const Data& right) {
  Data node{static_cast<uint8_t>(kind << 6 | left.size() >> 8), static_cast<uint8_t>(left.size())};
  node.insert(node.end(), left.begin(), left.end());
  node.insert(node.end(), right.begin(), right.end());
  return node;
}

const Data night = lasting({{'h', 22}}, {{'h', 8}});
// Days of the week count from Sunday as 1, so this runs from Saturday to the start of Monday.
const Data weekend = until({{'t', 7}}, {{'t', 2}});
// The second head byte is absent, so this can't be read as a time.
const Data broken = {0x30};

TEST(TimePoint, TimeDomainsHoldWhenTheySay) {
  const Data mondayNight = lasting({{'t', 2}, {'h', 22}}, {{'h', 8}});
  const Data holidays = until({{'M', 12}, {'d', 24}}, {{'M', 1}, {'d', 6}});
  // A negative duration reaches back from the start: this covers 6:30 to 8:30.
  const Data beforeHalfPastEight = lasting({{'h', 8}, {'m', 30}}, {{'h', -2}});
  // The tens digit is the number of the week within the month and the ones digit the day, so 21 is
  // the second Sunday. With l, the count runs from the end of the month.
  const Data secondSunday = lasting({{'f', 21}}, {{'d', 1}});
  const Data lastSunday = lasting({{'l', 11}}, {{'d', 1}});
  const Data week20 = lasting({{'W', 20}}, {{'w', 1}});
  const Data quarterPast = lasting({{'m', 15}}, {{'m', 10}});
  const Data year2013 = lasting({{'y', 13}}, {{'y', 1}});
  // Periods include their start but not their end: a night from 22:00 for 8 hours holds at 5:59
  // and no longer at 6:00. A broken side that has to be read makes the whole domain fail, even
  // under AndNot, where a plain negation would let it hold.
  const struct {
    const char* what;
    Data domain;
    TimePoint time;
    bool holds;
  } cases[] = {
      {"night, late", night, {2013, 5, 7, 23, 0}, true},
      {"night, early", night, {2013, 5, 7, 5, 59}, true},
      {"night, over", night, {2013, 5, 7, 6, 0}, false},
      {"night, not yet", night, {2013, 5, 7, 21, 59}, false},
      {"night, since February 29th", night, {2012, 3, 1, 5, 0}, true},
      {"Monday night on Tuesday", mondayNight, {2013, 5, 7, 3, 0}, true},
      {"Monday night", mondayNight, {2013, 5, 6, 23, 0}, true},
      {"Monday morning", mondayNight, {2013, 5, 6, 3, 0}, false},
      {"holidays in December", holidays, {2013, 12, 30, 0, 0}, true},
      {"holidays in January", holidays, {2014, 1, 3, 0, 0}, true},
      {"holidays over", holidays, {2014, 1, 7, 0, 0}, false},
      {"two hours before", beforeHalfPastEight, {2013, 5, 7, 7, 0}, true},
      {"just before", beforeHalfPastEight, {2013, 5, 7, 8, 0}, true},
      {"after", beforeHalfPastEight, {2013, 5, 7, 8, 40}, false},
      {"too early", beforeHalfPastEight, {2013, 5, 7, 6, 0}, false},
      {"second Sunday", secondSunday, {2013, 5, 12, 23, 59}, true},
      {"first Sunday", secondSunday, {2013, 5, 5, 12, 0}, false},
      {"last Sunday", lastSunday, {2013, 3, 31, 12, 0}, true},
      {"last Sunday but one", lastSunday, {2013, 3, 24, 12, 0}, false},
      {"week 20 begins", week20, {2013, 5, 12, 0, 0}, true},
      {"week 20 is over", week20, {2013, 5, 19, 0, 0}, false},
      {"quarter past", quarterPast, {2013, 5, 7, 9, 20}, true},
      {"half past", quarterPast, {2013, 5, 7, 9, 30}, false},
      {"2013", year2013, {2013, 12, 31, 23, 59}, true},
      {"not 2013", year2013, {2014, 1, 1, 0, 0}, false},
      {"not 2013 yet", year2013, {2012, 1, 1, 0, 0}, false},
      {"or, right side not read", combine(Or, night, broken), {2013, 5, 7, 23, 0}, true},
      {"or, right side broken", combine(Or, night, broken), {2013, 5, 7, 12, 0}, false},
      {"and", combine(And, weekend, night), {2013, 5, 11, 23, 0}, true},
      {"and, one fails", combine(And, weekend, night), {2013, 5, 8, 23, 0}, false},
      {"and not", combine(AndNot, weekend, night), {2013, 5, 11, 12, 0}, true},
      {"and not, both", combine(AndNot, weekend, night), {2013, 5, 11, 23, 0}, false},
      {"and not, right side broken", combine(AndNot, weekend, broken), {2013, 5, 11, 12, 0}, false},
      {"two last parts", lasting({{'d', 1}, {'t', 1}}, {{'y', 9}}), {2013, 5, 7, 0, 0}, false},
      {"month 13", lasting({{'M', 13}}, {{'y', 9}}), {2013, 5, 7, 0, 0}, false},
      {"no domain", {}, {2013, 5, 7, 0, 0}, false},
  };
  for (const auto& test : cases)
    EXPECT_EQ(test.time.IsTimeRestricted(test.domain), test.holds) << test.what;
}

// With the month left out, a start comes again every month; with only the year left out, every
// year. Dates that don't exist are skipped, so the 31st goes from January to March and February
// 29th from 2012 to 2016.
TEST(TimePoint, OccurrencesComeAgainWithTheLargestUnitLeftOut) {
  const struct {
    Parts start;
    TimePoint time;
    TimePoint current;
    TimePoint next;
  } cases[] = {
      {{{'f', 21}}, {2013, 5, 6, 0, 0}, {2013, 4, 14, 0, 0}, {2013, 5, 12, 0, 0}},
      {{{'M', 5}, {'t', 2}}, {2013, 6, 10, 0, 0}, {2013, 5, 27, 0, 0}, {2014, 5, 5, 0, 0}},
      {{{'M', 5}, {'t', 2}}, {2013, 4, 10, 0, 0}, {2012, 5, 28, 0, 0}, {2013, 5, 6, 0, 0}},
      {{{'d', 31}}, {2013, 3, 1, 0, 0}, {2013, 1, 31, 0, 0}, {2013, 3, 31, 0, 0}},
      {{{'M', 2}, {'d', 29}}, {2013, 3, 1, 0, 0}, {2012, 2, 29, 0, 0}, {2016, 2, 29, 0, 0}},
      // On its own day a time may still be to come.
      {{{'t', 2}, {'h', 22}}, {2013, 5, 6, 3, 0}, {2013, 5, 6, 22, 0}, {2013, 5, 13, 22, 0}},
  };
  for (const auto& test : cases) {
    const auto periods = test.time.ExtractAbsoluteTimePeriod(lasting(test.start, {{'d', 1}}));
    ASSERT_TRUE(periods);
    EXPECT_EQ((*periods)[0].m_Start, test.current);
    // The end of the second period is where the next occurrence starts.
    EXPECT_EQ((*periods)[1].m_End, test.next);
  }
}

// For example, 400 days back from June 30th, 2013 is 365 days to June 30th, 2012 and 35 more to
// May 26th.
TEST(TimePoint, MovesAcrossMonthsAndYears) {
  const struct {
    TimePoint from;
    int days;
    int minutes;
    TimePoint to;
  } cases[] = {
      {{2013, 12, 31, 23, 45}, 0, 30, {2014, 1, 1, 0, 15}},
      {{2012, 3, 1, 0, 0}, -1, 0, {2012, 2, 29, 0, 0}},
      {{2013, 6, 30, 0, 0}, -400, 0, {2012, 5, 26, 0, 0}},
      {{2013, 6, 30, 0, 0}, 400, 0, {2014, 8, 4, 0, 0}},
  };
  for (const auto& test : cases) {
    TimePoint time = test.from;
    time.MoveTimePoint(test.days, 0, test.minutes);
    EXPECT_EQ(time, test.to);
  }
}

TEST(TimePoint, LocalTimeKnowsSummer) {
  // One 60 counts all year and the other only while the domain appended below holds, so 12:00
  // becomes 13:00 in January and 14:00 in July.
  Data block = {60, 0, 60};
  const Data summer = until({{'M', 3}, {'l', 11}}, {{'M', 10}, {'l', 11}});
  block.insert(block.end(), summer.begin(), summer.end());
  for (const auto& [month, hour] : {std::pair(7, 14), {1, 13}}) {
    const TimePoint utc(2013, month, 10, 12, 0);
    TimePoint time = utc;
    EXPECT_TRUE(time.TransferLocalTime(true, block));
    EXPECT_EQ(time, TimePoint(2013, month, 10, hour, 0));
    // Going back has to undo the same shift, summer time included.
    EXPECT_TRUE(time.TransferLocalTime(false, block));
    EXPECT_EQ(time, utc);
  }
  // The condition is one of local time, and a damaged block makes it fail.
  const Data fromTwo = lasting({{'h', 14}}, {{'h', 1}});
  EXPECT_TRUE(IsTimeDependent(fromTwo, block, {2013, 7, 10, 12, 0}));
  EXPECT_FALSE(IsTimeDependent(fromTwo, block, {2013, 1, 10, 12, 0}));
  // 14:00 would fit the condition without any shift, so the false result comes from the block
  // being too short.
  EXPECT_FALSE(IsTimeDependent(fromTwo, Data{60, 0}, {2013, 7, 10, 14, 0}));
}

TEST(TimePoint, SurvivesDamagedDomains) {
  const Data good = combine(And, combine(Or, night, weekend), combine(AndNot, weekend, night));
  support::feedDamaged(std::string(good.begin(), good.end()), [](const std::string& damaged) {
    const Data domain(damaged.begin(), damaged.end());
    // The result doesn't matter here; the call only has to return for whatever bytes it gets.
    TimePoint(2013, 5, 11, 23, 0).IsTimeRestricted(domain);
  });
  // Nested so deeply that no recursion should follow.
  Data deep = night;
  for (int i = 0; i < 4000; ++i) deep = combine(Or, {}, deep);
  // Rewrites the nodes from the outside in so that each holds the rest as its left side, leaving
  // only the innermost as it was. The lengths can be patched in place because each node added
  // exactly two bytes, and the 8006 bytes in all still fit into 14 bits.
  for (size_t i = 0; i + 2 < deep.size() - night.size(); i += 2) {
    const size_t left = deep.size() - i - 2;
    deep[i] = static_cast<uint8_t>(Or << 6 | left >> 8);
    deep[i + 1] = static_cast<uint8_t>(left);
  }
  // The night itself holds at 23:00, so the false result shows that the evaluation gave up on the
  // depth.
  EXPECT_FALSE(TimePoint(2013, 5, 11, 23, 0).IsTimeRestricted(deep));
}

}  // namespace

}  // namespace CPNL
