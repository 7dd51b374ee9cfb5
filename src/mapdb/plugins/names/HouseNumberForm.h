#pragma once

#include <cstdint>

#include "mapdb/common/Bits.h"
#include "mapdb/records/HouseNumber.h"

namespace Qz::MapDb {

// How the house numbers of a stretch are stored: as texts, or as numbers on one side or on both.
enum class HouseNumberForm : uint8_t { Texts = 0, Left = 1, Right = 2, Both = 3 };

// The form that a writer gives them: numbers, where all that are there can be read back as such.
HouseNumberForm GetHouseNumberFormat(const HouseNumberInfo& info);

// Writes the first and the last number of a side as texts; the number of bits.
uint32_t AddHouseNumberRawString(BitWriter& out, const HouseNumberRange& range);

}  // namespace Qz::MapDb
