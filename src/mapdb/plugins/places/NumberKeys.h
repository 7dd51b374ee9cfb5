#pragma once

#include <string_view>

#include "mapdb/attributes/AttrImplBase.h"
#include "mapdb/plomb/PlombObject.h"

namespace Qz::MapDb {

// Adds the numbers between the commas of a text, as many as there is room for. The last piece
// counts even when it is empty, as 0; the others only when empty ones are to be kept.
inline void AddNumbers(const char* text, bool keepEmpty, AttrKeys& keys) {
  if (!text || !*text) return;
  std::string_view rest = text;
  for (size_t comma; (comma = rest.find(',')) != rest.npos; rest.remove_prefix(comma + 1))
    if ((comma > 0 || keepEmpty) &&
        !keys.add(static_cast<uint32_t>(ReadPlombInt(rest.substr(0, comma)))))
      return;
  keys.add(static_cast<uint32_t>(ReadPlombInt(rest)));
}

}  // namespace Qz::MapDb
