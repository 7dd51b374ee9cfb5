/*
 * Checks the clock: its milliseconds start close to the start of the process, and its calendar
 * results stay in place while another thread asks for its own.
 */
#include <gtest/gtest.h>

#include <string>
#include <thread>

#include "foundation/util/Time.h"

namespace {

using Qz::Foundation::TimeStd;

TEST(Time, CountsFromTheLoadOfTheLibrary) {
  TimeStd clock;
  const int64_t now = TimeStd::GetCurrentTime();
  EXPECT_NEAR(static_cast<double>(now / 1000), static_cast<double>(clock.time(nullptr)), 1);
  EXPECT_LT(clock.timeInMs(), 60'000u);
}

TEST(Time, GivesEachThreadItsOwnCalendar) {
  TimeStd clock;
  // Forty days after the first of January is the tenth of February, month 1.
  const std::time_t first = 0, second = 86'400 * 40;
  const std::tm* const calendar = clock.gmtime(&first);
  const std::string text = clock.asctime(calendar);
  const char* const kept = clock.asctime(calendar);
  std::thread([&] {
    EXPECT_EQ(clock.gmtime(&second)->tm_mon, 1);
    clock.asctime(clock.localtime(&second));
  }).join();
  EXPECT_EQ(calendar->tm_mon, 0);
  // The string is a copy and the pointer leads to the buffer, so they differ if the other thread
  // wrote there.
  EXPECT_EQ(kept, text);
  EXPECT_EQ(text, "Thu Jan  1 00:00:00 1970\n");
}

}  // namespace
