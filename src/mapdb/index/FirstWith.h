#pragma once

#include <cstdint>

namespace Qz::MapDb {

// The first number of [first, last) that the test holds for, else last. It holds for all behind it.
template <typename Test>
uint32_t FirstWith(uint32_t first, uint32_t last, const Test& test) {
  while (first < last) {
    const uint32_t middle = first + (last - first) / 2;
    if (test(middle))
      last = middle;
    else
      first = middle + 1;
  }
  return first;
}

// The same for a number that is mostly near the first one: looks ahead in growing steps.
template <typename Test>
uint32_t FirstWithNear(uint32_t first, uint32_t last, const Test& test) {
  uint32_t end = first;
  for (uint32_t step = 1; end < last && !test(end); step *= 2) {
    first = end + 1;
    end = last - end > step ? end + step : last;
  }
  return FirstWith(first, end, test);
}

}  // namespace Qz::MapDb
