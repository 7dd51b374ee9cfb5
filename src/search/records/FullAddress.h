#pragma once

#include <cstdint>
#include <string>

#include "engine/geometry/BaseLatLon.h"

namespace micro {

// An address in its parts. The fields called aux are the caller's; no search sets them.
struct CombinedAddress {
  std::string houseNumber{}, street{}, crossStreet{};
  std::string city{}, subCity{}, state{}, zipCode{}, country{};
  int32_t auxValue1 = 0;
  std::string auxText1{}, auxText2{};
  int32_t latitude = 0, longitude = 0;  // 1e-5 degree
  int32_t auxValue2 = 0;
};

// A request for an address, or a candidate that answers it.
struct FullAddress {
  std::string firstLine{};     // house number, street and cross street
  std::string secondLine{};    // city, state and zip code
  BaseIntLatLon center{0, 0};  // of a request: where to search, and from where to rank
  std::string country{};       // of a request: three capitals, or empty
  CombinedAddress combined{};  // of a candidate
};

}  // namespace micro
