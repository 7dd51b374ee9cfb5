#pragma once

#include "foundation/util/Util.h"

namespace Qz::Common {

// Writes lines of the SDK's log under its tag, from parts as a text stream writes them. They aren't
// put together while there is no log. What logs has one as a constant, mostly of its class:
//   static constexpr Common::TaggedLog log{"Heartbeater"};
//   log("PerformNetworkTest() return ", isReachable);
struct TaggedLog {
  // The levels are those of Util. A call without a name is log_debug.
  template <typename... Parts>
  void operator()(const Parts&... parts) const {
    write(Util::log_debug, true, parts...);
  }
  template <typename... Parts>
  void info(const Parts&... parts) const {
    write(Util::log_info, true, parts...);
  }
  template <typename... Parts>
  void error(const Parts&... parts) const {
    write(Util::log_error, true, parts...);
  }
  // For what comes often: log_debug, but not to the platform's log.
  template <typename... Parts>
  void toFile(const Parts&... parts) const {
    write(Util::log_debug, false, parts...);
  }

  const char* tag;

 private:
  template <typename... Parts>
  void write(decltype(Util::log_debug) level, bool toConsole, const Parts&... parts) const {
    if (Util::HasLogger()) level(tag, Util::ConvertToString(parts...), toConsole);
  }
};

}  // namespace Qz::Common
