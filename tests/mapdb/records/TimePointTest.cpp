#include <gtest/gtest.h>

#include "mapdb/records/TimePoint.h"

namespace Qz::MapDb {
namespace {

TEST(TimePoint, KnowsTheCalendar) {
  EXPECT_EQ(TimePoint::DayInWeek(2024, 1, 1), 2);
  EXPECT_EQ(TimePoint::DayInWeek(2024, 1, 7), 1);
  EXPECT_EQ(TimePoint::DayInWeek(2024, 3, 0), TimePoint::DayInWeek(2024, 2, 29));
  EXPECT_EQ(TimePoint::MaxDays(2000, 2), 29);
  EXPECT_EQ(TimePoint::MaxDays(1900, 2), 28);
  EXPECT_EQ(TimePoint::MaxDays(2024, 0), 0);
  EXPECT_EQ(TimePoint::MaxDays(2024, 13), 0);
  EXPECT_EQ(TimePoint::DayInMonth(2024, 2, 5, 5, true), 29);
  EXPECT_EQ(TimePoint::DayInMonth(2023, 2, 5, 5, true), 0);
  EXPECT_EQ(TimePoint::DayInMonth(2024, 10, 1, 1, false), 27);  // the last Sunday
  EXPECT_TRUE((TimePoint{2023, 2, 29, 0, 0}).IsInvalidDay());
  EXPECT_FALSE((TimePoint{2023, 2, 0, 0, 0}).IsInvalidDay());
}

TEST(TimePoint, CountsSecondsFromTheDayBeforeTheEpoch) {
  const std::pair<uint32_t, TimePoint> cases[] = {{0, {1970, 1, 0, 0, 0}},
                                                  {86400, {1970, 1, 1, 0, 0}},
                                                  {365 * 86400, {1970, 12, 31, 0, 0}},
                                                  {366 * 86400, {1971, 1, 1, 0, 0}},
                                                  {1709210220 + 86400, {2024, 2, 29, 12, 37}}};
  for (const auto& [seconds, time] : cases) {
    EXPECT_EQ(time.ToSeconds(), seconds);
    EXPECT_EQ(TimePoint::FromSeconds(seconds), time);
  }
}

TEST(TimePoint, CarriesForwardsOnly) {
  const auto after = [](TimePoint time, void (TimePoint::*add)(int32_t), int32_t n) {
    (time.*add)(n);
    return time;
  };
  using P = TimePoint;
  EXPECT_EQ(after({2023, 12, 31, 5, 0}, &P::AddDays, 1), (P{2024, 1, 1, 5, 0}));
  EXPECT_EQ(after({2023, 12, 31, 23, 59}, &P::AddMinutes, 1), (P{2024, 1, 1, 0, 0}));
  EXPECT_EQ(after({2024, 2, 28, 0, 0}, &P::AddHours, 48), (P{2024, 3, 1, 0, 0}));
  EXPECT_EQ(after({2024, 5, 1, 0, 30}, &P::AddHours, -1), (P{2024, 5, 0, 23, 30}));
  EXPECT_EQ(after({2024, 1, 31, 0, 0}, &P::AddMonths, 1), (P{2024, 2, 31, 0, 0}));
  EXPECT_EQ(after({2024, 1, 1, 0, 0}, &P::AddMonths, -1), (P{2024, 0, 1, 0, 0}));
  // A day that its month does not have ends going backwards, too.
  EXPECT_EQ(after({2024, 2, 31, 0, 0}, &P::AddDays, -1).month, 0);

  EXPECT_GT((P{2024, 1, 1, 0, 0}) - (P{2023, 12, 31, 23, 59}), 0);
  EXPECT_EQ((P{2024, 1, 1, 7, 5}) - (P{2024, 1, 1, 7, 9}), -4);
}

}  // namespace
}  // namespace Qz::MapDb
