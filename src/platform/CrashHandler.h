#pragma once

#include <string>

namespace Qz::Platform {

// Writes a minidump into the folder when the process crashes, and a line to the platform's log with
// its path. Once a process; it stays until the end.
//
// The host's virtual machine uses the same signals for its own ends, so the handler must come
// behind it. Android's does that by itself. A desktop machine needs its library libjsig, loaded
// first; where that is missing nothing is installed, the log says so, and the result is false.
bool installCrashHandler(const std::string& folder);

}  // namespace Qz::Platform
