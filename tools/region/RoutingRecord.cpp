/*
 * Packs a record as a head of fixed layout, followed by the optional parts that it has. Neither
 * part tells which options follow, so the word behind wordIndex must flag them.
 */
#include "region/RoutingRecord.h"

#include <cstdlib>

namespace region {

uint32_t restrictionWord(uint32_t position, uint32_t id, uint32_t type, bool hasPeriod) {
  // The position has 2 bits, the id 25, the type 4 and the period 1. Position 1 and id 5 give 1 +
  // 5 * 4 = 21, to which the type is added.
  return position | id << 2 | type << 27 | uint32_t{hasPeriod} << 31;
}

void RoutingRecord::packHead(Bytes& out, uint32_t wordIndex, uint32_t downLinkCount) const {
  // A difference is stored as its size, with a separate bit that is set when it is positive: -3
  // gives 3 and a 0 bit.
  const auto size = [](int32_t difference) { return static_cast<uint32_t>(std::abs(difference)); };
  out.align().u32(wordIndex);
  out.bits(from.isConnected, 1).bits(to.isConnected, 1);
  out.bits(from.nextIndex > 0, 1).bits(from.arrivesForward, 1);
  out.bits(to.nextIndex > 0, 1).bits(to.arrivesForward, 1);
  out.bits(from.heading, 10).bits(to.heading, 10);
  // The four zero bits fill up a word of 32.
  out.bits(from.nextSet > 0, 1).bits(to.nextSet > 0, 1).bits(0, 4);
  out.u16(size(from.nextSet)).u16(size(to.nextSet));
  out.u32(length);
  out.u32(size(from.nextIndex)).u32(size(to.nextIndex));
  out.u32(downLinkCount).u32(0);
}

void RoutingRecord::packOptions(Bytes& out) const {
  if (hasRestrictions()) {
    const auto first = static_cast<uint32_t>(to.restrictions.size());
    const auto second = static_cast<uint32_t>(from.restrictions.size());
    // Counts up to 14 share one byte: 3 and 2 give 3 + 2 * 16 = 35. Such a byte cannot be 0xFF,
    // which therefore marks two separate counts.
    if (first > 14 || second > 14)
      out.u8(0xFF).u8(first).u8(second);
    else
      out.u8(first | second << 4);
    for (const uint32_t restriction : to.restrictions) out.u32(restriction);
    for (const uint32_t restriction : from.restrictions) out.u32(restriction);
    out.u32(static_cast<uint32_t>(periods.size()));
    if (!periods.empty()) out.i32(utcOffset).u32(0).u32(0);  // without summer time
    for (const auto& [id, period] : periods)
      out.u32(id).u32(static_cast<uint32_t>(period.size())).append(period);
  }
  if (hasLevels()) out.u16(from.level).u16(to.level);
  if (hasUpLink()) out.u8(upLinkStatus).u16(upLinkSet).u32(upLinkIndex);
}

}  // namespace region
