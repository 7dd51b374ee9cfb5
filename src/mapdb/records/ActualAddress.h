#pragma once

#include <string>

namespace Qz::MapDb {

// A street and house number of a place.
struct ActualAddress {
  std::string houseNumber;
  std::string street;
  std::string middle;  // of the older encoding only

  bool operator==(const ActualAddress&) const = default;
};

}  // namespace Qz::MapDb
