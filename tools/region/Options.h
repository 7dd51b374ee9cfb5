#pragma once

#include <cstdint>

#include "region/Filing.h"

namespace region {

// How a region is stored. Readers find the same in all forms.
struct Options {
  Index index = Index::Flat;
  bool shortcuts = false;  // over the better roads; large regions need them for long routes
  bool twoFiles = false;   // the roads of the eastern half lie in a data file of their own
  // Areas and lines with more points are filed in pieces, where the index is a deep one. 0: never.
  uint32_t piecePoints = 0;
};

}  // namespace region
