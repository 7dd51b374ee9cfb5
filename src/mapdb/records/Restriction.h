#pragma once

#include <cstdint>

namespace Qz::MapDb {

// One road's place in a forbidden way: the restrictions of all roads of the way have the same key.
using Restriction = uint32_t;

constexpr uint32_t RestrictionPosition(Restriction word) { return word & 3; }
constexpr uint32_t RestrictionKey(Restriction word) { return word >> 2 & 0x1FFFFFF; }
constexpr uint32_t RestrictionType(Restriction word) { return word >> 27 & 15; }
constexpr bool IsTimeDependent(Restriction word) { return word >> 31; }

constexpr Restriction MakeRestriction(uint32_t position, uint32_t key, uint32_t type,
                                      bool isTimeDependent) {
  return (position & 3) | (key & 0x1FFFFFF) << 2 | (type & 15) << 27 |
         uint32_t{isTimeDependent} << 31;
}

}  // namespace Qz::MapDb
