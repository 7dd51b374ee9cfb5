#pragma once

#include <cstddef>
#include <cstdint>
#include <ctime>

namespace Qz::Foundation {

// The clock and the calendar. Objects hold no state, and any thread may call them. The texts and
// broken-down times that pointers lead to belong to the calling thread and last until its next
// call.
class Time {
 public:
  virtual ~Time() = default;

  // Milliseconds since the library was loaded, by the wall clock: it wraps after 49.7 days and
  // moves with the device's clock. Compare by unsigned subtraction; measure waits with the steady
  // clock.
  virtual uint32_t timeInMs() = 0;
  virtual std::clock_t clock() = 0;
  virtual char* asctime(const std::tm* calendar) = 0;
  virtual char* ctime(const std::time_t* seconds) = 0;
  virtual double difftime(std::time_t end, std::time_t start) = 0;
  virtual std::tm* gmtime(const std::time_t* seconds) = 0;
  virtual std::tm* localtime(const std::time_t* seconds) = 0;
  virtual std::time_t mktime(std::tm* calendar) = 0;
  virtual std::time_t time(std::time_t* seconds) = 0;
  virtual size_t strftime(char* buffer, size_t size, const char* format,
                          const std::tm* calendar) = 0;
};

class TimeStd : public Time {
 public:
  // The wall clock in milliseconds since 1970.
  static int64_t GetCurrentTime();

  uint32_t timeInMs() override;
  std::clock_t clock() override;
  char* asctime(const std::tm* calendar) override;
  char* ctime(const std::time_t* seconds) override;
  double difftime(std::time_t end, std::time_t start) override;
  std::tm* gmtime(const std::time_t* seconds) override;
  std::tm* localtime(const std::time_t* seconds) override;
  std::time_t mktime(std::tm* calendar) override;
  std::time_t time(std::time_t* seconds) override;
  size_t strftime(char* buffer, size_t size, const char* format, const std::tm* calendar) override;

 private:
  static const int64_t m_baseTimeInMs;
};

}  // namespace Qz::Foundation
