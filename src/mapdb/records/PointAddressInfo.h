#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "mapdb/geometry/BinPoint.h"

namespace Qz::MapDb {

// The numbers in a house-number text, such as 12 and 14 in "12-14A", and the places in the text
// just behind each.
struct PANumber {
  std::vector<uint32_t> ends;
  std::vector<uint32_t> values;

  uint32_t GetCount() const { return static_cast<uint32_t>(values.size()); }
  bool operator==(const PANumber&) const = default;
};

// A house number and where it stands.
struct PointAddressInfo {
  BinPoint position;
  PANumber number;
  std::string text;

  bool operator==(const PointAddressInfo&) const = default;
};

}  // namespace Qz::MapDb
