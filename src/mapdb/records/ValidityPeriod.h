#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "mapdb/codecs/BitSpan.h"
#include "mapdb/records/TimePoint.h"

namespace Qz::MapDb {

// When something on the road holds, such as every day from 7:00 for two hours: a tree of periods
// joined by union, difference and intersection, kept as its bytes, which stay the caller's. Times
// are local. A damaged tree contains nothing.
//
// A node begins with two bytes, the top two bits its kind. 1 "+", 2 "-" and 3 "*": the other 14
// bits (high byte first) are the length of the left operand, which follows; the right one stands
// behind. 0: a period, its start and its end or duration, each two bytes of flags and a signed byte
// for each field present; field i has bit i, counted from the second byte on. Bit 12 of the end's
// flags says that it is a time and no duration.
class ValidityPeriod {
 public:
  ValidityPeriod() = default;
  ValidityPeriod(const uint8_t* bytes, size_t length);

  // The length of the tree at the front of the bytes, 0 when they hold no sound one.
  static uint32_t ByteSize(const uint8_t* bytes, size_t length);

  uint32_t ByteSize() const { return length_; }
  const uint8_t* RowData() const { return bytes_; }

  // Whether the time, or any time between the two, lies within the period. Its first and last
  // minute do not.
  bool IsContain(const TimePoint& time) const { return IsContain(time, time); }
  bool IsContain(const TimePoint& from, const TimePoint& to) const;

  // Such as "[(h7){h2}]"; empty for an empty tree.
  std::string ToString() const;

  // The period of a leaf that the reference lies in or after, and the next one. False without a
  // leaf and for a day that never comes.
  static bool ExtractAbsoluteTimePeriod(const TimePoint& reference, BitSpan leaf,
                                        TimePoint (&starts)[2], TimePoint (&ends)[2]);

 private:
  const uint8_t* bytes_ = nullptr;
  uint32_t length_ = 0;
};

}  // namespace Qz::MapDb
