#pragma once

#include <string_view>

namespace Qz::Foundation {

// Whether a name from outside is one part of a path, so that it stays in the folder it is joined
// to. Ask before such a name is opened, renamed or deleted.
constexpr bool isPlainName(std::string_view name) {
  constexpr std::string_view forbidden("/\\\0", 3);
  return !name.empty() && name != "." && name != ".." && name.find_first_of(forbidden) == name.npos;
}

}  // namespace Qz::Foundation
