#pragma once

#include <sys/types.h>

#include <cstdint>
#include <cstdio>
#include <string>

namespace CPNL {

// A broken-down time.
struct QzTime {
  int32_t m_nYear = 0;
  int32_t m_nMonth = 0;  // 1 to 12
  int32_t m_nDay = 0;
  int32_t m_nHour = 0;
  int32_t m_nMinute = 0;
  int32_t m_nSecond = 0;
  int32_t m_nMillisecond = 0;  // always 0
  int32_t m_nWeekday = 0;      // 0 is Sunday
};

// What the engine needs of the system. Any thread may call it.
namespace QzCommonFunc {

// Seconds since 1970.
int64_t GetCurrentGpsTime();
void GetCurrentUTCTime(int64_t seconds, QzTime& time);
// Now, by local time.
void GetDateTime(QzTime& time);
// The same as a part of file names: "[2020-01-02 03-04-05-000]".
std::string GetDateTimeName();

// The engine's files hold positions, so its folders are for their owner only. False when nothing
// was created, also for a folder that is there already.
bool CreateDir(const std::string& path, mode_t mode = 0700);
// Creates the missing parents, too.
bool CreateMultipleDirectory(const std::string& path);

// Null when the file can't be opened. For paths and modes of up to 511 bytes.
std::FILE* wfopen(const wchar_t* path, const wchar_t* mode);

// A formatted line with its line feed. A text of 512 characters or more is cut and ends in "...".
[[gnu::format(printf, 1, 2)]] std::string PrintToString(const char* format, ...);

}  // namespace QzCommonFunc
}  // namespace CPNL
