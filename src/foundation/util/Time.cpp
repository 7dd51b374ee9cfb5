/*
 * Answers the clock and calendar calls with the C and C++ libraries. timeInMs counts from a base
 * that GetCurrentTime reads once, while static objects are set up. The calls that return pointers
 * use the reentrant POSIX forms with a buffer for each thread, and the rest pass straight through.
 */
#include "foundation/util/Time.h"

#include <chrono>

namespace Qz::Foundation {
namespace {

constexpr size_t calendarTextSize = 26;  // what asctime_r and ctime_r ask for

}  // namespace

const int64_t TimeStd::m_baseTimeInMs = TimeStd::GetCurrentTime();

int64_t TimeStd::GetCurrentTime() {
  using std::chrono::milliseconds;
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  return std::chrono::duration_cast<milliseconds>(now).count();
}

// Keeps the low 32 bits of the difference: 4294967297 ms after the base gives 1.
uint32_t TimeStd::timeInMs() { return static_cast<uint32_t>(GetCurrentTime() - m_baseTimeInMs); }

std::clock_t TimeStd::clock() { return std::clock(); }

char* TimeStd::asctime(const std::tm* calendar) {
  // asctime and ctime have a buffer each, so one doesn't overwrite the other's text.
  thread_local char text[calendarTextSize];
  return asctime_r(calendar, text);
}

char* TimeStd::ctime(const std::time_t* seconds) {
  thread_local char text[calendarTextSize];
  return ctime_r(seconds, text);
}

double TimeStd::difftime(std::time_t end, std::time_t start) { return std::difftime(end, start); }

std::tm* TimeStd::gmtime(const std::time_t* seconds) {
  thread_local std::tm calendar;
  return gmtime_r(seconds, &calendar);
}

std::tm* TimeStd::localtime(const std::time_t* seconds) {
  thread_local std::tm calendar;
  return localtime_r(seconds, &calendar);
}

std::time_t TimeStd::mktime(std::tm* calendar) { return std::mktime(calendar); }

std::time_t TimeStd::time(std::time_t* seconds) { return std::time(seconds); }

size_t TimeStd::strftime(char* buffer, size_t size, const char* format, const std::tm* calendar) {
  return std::strftime(buffer, size, format, calendar);
}

}  // namespace Qz::Foundation
