#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <optional>
#include <span>

namespace CPNL {

struct TimePeriod;

// A date and time to the minute, and the conditions in map data that depend on it. Those are bytes
// from outside: damaged ones are reported and never hold.
class TimePoint {
 public:
  using Bytes = std::span<const uint8_t>;
  using Minutes = std::chrono::sys_time<std::chrono::minutes>;

  TimePoint() = default;
  explicit TimePoint(Minutes time) : m_Time(time) {}
  TimePoint(int year, int month, int day, int hour, int minute);
  static TimePoint NowUTC();

  Minutes Time() const { return m_Time; }
  bool operator==(const TimePoint&) const = default;

  // By any amounts, back when they are negative.
  void MoveTimePoint(int days, int hours, int minutes);
  // Between UTC and the local time that the block describes; without a block they are the same.
  // False, and unmoved, for a damaged one.
  bool TransferLocalTime(bool toLocal, Bytes block);

  // Whether this time lies in the time domain.
  bool IsTimeRestricted(Bytes expression) const;
  // A domain's leaf means up to two periods around this time: one that has begun and one, for
  // negative durations, that ends when the next one begins.
  std::optional<std::array<TimePeriod, 2>> ExtractAbsoluteTimePeriod(Bytes leaf) const;

 private:
  std::optional<bool> Evaluate(Bytes expression, int depth) const;

  Minutes m_Time{};
};

// Holds no time when it ends before it starts.
struct TimePeriod {
  TimePoint m_Start;
  TimePoint m_End;

  bool Contains(TimePoint time) const {
    return m_Start.Time() <= time.Time() && time.Time() < m_End.Time();
  }
};

// Whether the condition holds at this time, whose local time the block describes.
bool IsTimeDependent(TimePoint::Bytes expression, TimePoint::Bytes block, TimePoint utc);

}  // namespace CPNL
