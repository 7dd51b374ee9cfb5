/*
 * Compares texts without regard to ASCII letter case; where one begins the other, the shorter is
 * less.
 */
#include "mapdb/records/LangTag.h"

#include <algorithm>

namespace Qz::MapDb {

int CompareNoCase(std::string_view a, std::string_view b) {
  const auto fold = [](char byte) {
    // Unsigned, so that the 0xFF bytes of a default LangTag sort behind letters.
    const auto value = static_cast<uint8_t>(byte);
    return value >= 'a' && value <= 'z' ? value - 'a' + 'A' : int{value};
  };
  for (size_t i = 0; i < std::min(a.size(), b.size()); ++i)
    if (const int difference = fold(a[i]) - fold(b[i])) return difference;
  return (a.size() > b.size()) - (a.size() < b.size());
}

}  // namespace Qz::MapDb
