#pragma once

#include <sstream>
#include <string>

#include "foundation/util/Util.h"

namespace Qz::Navigation {

enum class LogTo { File, FileAndConsole };

// One line of the debug log, of parts as a stream writes them. They aren't put together while the
// process has no log.
template <LogTo target = LogTo::FileAndConsole, class... Parts>
void logLine(const char* tag, const Parts&... parts) {
  bool isLogging = false;
  Common::Util::AttachLogger([&](const auto& logger) { isLogging = logger != nullptr; });
  if (!isLogging) return;
  std::ostringstream line;
  (line << ... << parts);
  Common::Util::log_debug(tag, line.str(), target == LogTo::FileAndConsole);
}

}  // namespace Qz::Navigation
