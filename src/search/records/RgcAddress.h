#pragma once

#include <string>

#include "engine/BaseStreetAddress.h"

namespace micro {

// A street near a position, at its nearest point. Door number and postal code stay empty.
struct RgcAddress : BaseStreetAddress {
  std::string crossStreet;
};

}  // namespace micro
