#include "positioning/log/QzCommonFunc.h"

#include <sys/stat.h>

#include <array>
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

void GetCurrentUTCTime(int64_t seconds, QzTime& time) {
  const auto moment = static_cast<std::time_t>(seconds);
  std::tm calendar{};
  gmtime_r(&moment, &calendar);
  time = BreakDown(calendar);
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
