#include "mapdb/common/QzTime.h"

#include <chrono>
#include <ctime>

namespace Qz::MapDb {

QzTime QzTime::GetLocalTime() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  QzTime time(local.tm_year, local.tm_mon, local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec,
              0);
  time.weekday_ = local.tm_wday;
  return time;
}

QzTime QzTime::GetSystemTime() {
  const std::time_t now = std::time(nullptr);
  std::tm utc{};
  gmtime_r(&now, &utc);
  QzTime time(utc.tm_year, utc.tm_mon, utc.tm_mday, utc.tm_hour, utc.tm_min, utc.tm_sec, 0);
  time.weekday_ = utc.tm_wday;
  return time;
}

double QzTime::GetMicroSecond() {
  using namespace std::chrono;
  return static_cast<double>(
      duration_cast<microseconds>(system_clock::now().time_since_epoch()).count());
}

}  // namespace Qz::MapDb
