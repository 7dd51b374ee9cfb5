#pragma once

#include <sstream>

#include "foundation/util/Util.h"

namespace Qz::Hybrid {

// Writes a line of the debug log, from its parts.
struct Log {
  const char* tag;
  bool toConsole = true;

  template <typename... Parts>
  void operator()(const Parts&... parts) const {
    std::ostringstream text;
    (text << ... << parts);
    Common::Util::log_debug(tag, text.str(), toConsole);
  }
};

}  // namespace Qz::Hybrid
