#include "positioning/log/QzCommonFunc.h"

#include <sys/stat.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdarg>
#include <cstdlib>
#include <cstring>
#include <ctime>

namespace CPNL::QzCommonFunc {

namespace {

constexpr size_t maxText = 512;

QzTime BreakDown(const std::tm& calendar) {
  return {calendar.tm_year + 1900,
          calendar.tm_mon + 1,
          calendar.tm_mday,
          calendar.tm_hour,
          calendar.tm_min,
          calendar.tm_sec,
          0,
          calendar.tm_wday};
}

}  // namespace

int64_t GetCurrentGpsTime() { return std::time(nullptr); }

// Not by gmtime: on the device a time_t ends in 2038.
void GetCurrentUTCTime(int64_t seconds, QzTime& time) {
  namespace chrono = std::chrono;
  constexpr int64_t endOfYear9999 = 253'402'300'799;
  const chrono::sys_seconds moment(
      chrono::seconds(std::clamp(seconds, -endOfYear9999, endOfYear9999)));
  const chrono::sys_days day = chrono::floor<chrono::days>(moment);
  const chrono::year_month_day date(day);
  const auto ofDay = static_cast<int32_t>((moment - day).count());
  time = {static_cast<int>(date.year()),
          static_cast<int32_t>(static_cast<unsigned>(date.month())),
          static_cast<int32_t>(static_cast<unsigned>(date.day())),
          ofDay / 3600,
          ofDay / 60 % 60,
          ofDay % 60,
          0,
          static_cast<int32_t>(chrono::weekday(day).c_encoding())};
}

void GetDateTime(QzTime& time) {
  const std::time_t now = std::time(nullptr);
  std::tm calendar{};
  localtime_r(&now, &calendar);
  time = BreakDown(calendar);
}

std::string GetDateTimeName() {
  QzTime now;
  GetDateTime(now);
  char name[96];
  std::snprintf(name, sizeof name, "[%d-%02d-%02d %02d-%02d-%02d-%03d]", now.m_nYear, now.m_nMonth,
                now.m_nDay, now.m_nHour, now.m_nMinute, now.m_nSecond, now.m_nMillisecond);
  return name;
}

bool CreateDir(const std::string& path, mode_t mode) { return mkdir(path.c_str(), mode) == 0; }

bool CreateMultipleDirectory(const std::string& path) {
  const std::string whole = path.ends_with('/') ? path : path + "/";
  bool created = false;
  for (size_t slash = whole.find('/'); slash != std::string::npos;
       slash = whole.find('/', slash + 1))
    created = CreateDir(whole.substr(0, slash));
  return created;
}

std::FILE* wfopen(const wchar_t* path, const wchar_t* mode) {
  std::array<char, maxText> narrowPath{};
  std::array<char, maxText> narrowMode{};
  for (const auto& [wide, narrow] : {std::pair(path, &narrowPath), std::pair(mode, &narrowMode)})
    if (std::wcstombs(narrow->data(), wide, maxText) >= maxText) return nullptr;
  return std::fopen(narrowPath.data(), narrowMode.data());
}

std::string PrintToString(const char* format, ...) {
  if (!format) return "";
  if (std::strlen(format) > maxText)
    return "=============WARNING!!! string is too long.=============\n";

  char text[maxText];
  std::va_list arguments;
  va_start(arguments, format);
  const int length = std::vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  if (length >= 0 && static_cast<size_t>(length) < maxText) return std::string(text) + "\n";
  return std::string(text, strnlen(text, maxText - 4)) + "...\n";
}

}  // namespace CPNL::QzCommonFunc
