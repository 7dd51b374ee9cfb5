#pragma once

#include <cstdint>

#include "region/Region.h"

namespace region {

// A town of streets in a grid, 100 metres apart, as large as wanted: about 2 x columns x rows
// roads. The same size always gives the same town. Streets run from west to east and avenues from
// north to south; the first node is the north-west corner and node(column, row) any other. It has
//   - through streets of three classes, the better the fewer, and pairs of one-way streets;
//   - a motorway with ramps, signs, lanes, a toll booth and a speed camera, crossed by bridges;
//   - roundabouts, forbidden turns over three roads, and a dead end;
//   - cities with house numbers, zip codes, parks, places, labels, a railway and an airport.
struct Town {
  uint32_t columns = 6, rows = 6;

  bool isValid() const { return columns >= 6 && rows >= 6 && columns <= 4000 && rows <= 4000; }
  Region make() const;
  uint32_t node(uint32_t column, uint32_t row) const { return row * columns + column; }
};

}  // namespace region
