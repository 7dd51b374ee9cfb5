#pragma once

#include <cstdint>

namespace Qz::MapDb {

// A broken-down time. From the clock it holds the C library's fields as they stand: years since
// 1900, months from 0, weekdays from Sunday = 0, and no milliseconds.
class QzTime {
 public:
  QzTime() = default;
  QzTime(int32_t year, int32_t month, int32_t day, int32_t hour, int32_t minute, int32_t second,
         int32_t millisecond)
      : year_(year),
        month_(month),
        day_(day),
        hour_(hour),
        minute_(minute),
        second_(second),
        millisecond_(millisecond) {}

  static QzTime GetLocalTime();
  static QzTime GetSystemTime();   // UTC
  static double GetMicroSecond();  // since 1970

  int32_t GetYear() const { return year_; }
  int32_t GetMonth() const { return month_; }
  int32_t GetDay() const { return day_; }
  int32_t GetHour() const { return hour_; }
  int32_t GetMinute() const { return minute_; }
  int32_t GetSecond() const { return second_; }
  int32_t GetWDay() const { return weekday_; }
  int32_t GetMillisecond() const { return millisecond_; }

 private:
  int32_t year_ = 0, month_ = 0, day_ = 0, hour_ = 0, minute_ = 0, second_ = 0, weekday_ = 0,
          millisecond_ = 0;
};

}  // namespace Qz::MapDb
