#pragma once

#include <cstdint>
#include <string>

namespace Qz::MapDb {

// What a signpost says to those who go from one road to another.
struct SRInfo {
  uint32_t id = 0xFFFFFFFF;  // shared by the records of all roads of the sign
  uint8_t kind = 0;

  // Each a list of tokens with "|" between them, such as "%ON=4,Main": the key, the number of
  // bytes, the text.
  std::string officialNames;      // ON
  std::string placeNames;         // PN
  std::string otherDestinations;  // OD
  std::string exitNumbers;        // @X
  std::string routeNumbers;       // &R
};

}  // namespace Qz::MapDb
