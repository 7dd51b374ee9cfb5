#pragma once

#include <string_view>

#include "foundation/log/Topic.h"

namespace Qz::Qzlink {

// A line of the link to the host, in two parts so that nothing is joined for a level that is off.
// Lines show once the log topics are raised to the level.
void debug_msg(Foundation::LogLevel level, std::string_view message, std::string_view detail = {});

inline void debug_msg(std::string_view message, std::string_view detail = {}) {
  debug_msg(Foundation::LogLevel_Verbose, message, detail);
}

}  // namespace Qz::Qzlink
