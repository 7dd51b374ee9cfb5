#pragma once

#include <cstdint>
#include <string_view>

#include "maneuvers/names/INameLogic.h"

namespace ruvadav {

struct Generator;
struct LocalDataLogic;

// All in which one market is guided otherwise than another. markets/Markets.cpp has their table.
struct Market {
  // What the steps that markets share ask.
  struct Traits {
    bool marksSplit = false;    // a maneuver ends where the map's class mark changes
    bool exitSignsName = true;  // the signs of an ordinary exit may name its road
    bool mergesToBest = false;  // merged roads get the name that they share, and the higher class
    bool sideByNumber = false;  // BasicDestProcessor asks only house numbers for the side
  };

  std::string_view country;  // as its maps name it
  std::int32_t dataVariant;  // how they draw junctions, for templates that several markets use
  const INameLogic& names;
  Generator (*generator)(const LocalDataLogic&);
  Traits traits = {};
};

}  // namespace ruvadav
