#pragma once

#include <ostream>

#include "engine/geometry/BaseLatLon.h"
#include "foundation/util/TaggedLog.h"

namespace micro {

inline std::ostream& operator<<(std::ostream& text, const BaseIntLatLon& position) {
  return text << position.lat << ',' << position.lon;
}
inline std::ostream& operator<<(std::ostream& text, const BaseDoubleLatLon& position) {
  return text << position.lat << ',' << position.lon;
}

}  // namespace micro

namespace Qz::Onboard {

// Writes the one line of a call into the engine, from its parts.
struct CallLog {
  Common::TaggedLog log;

  template <typename... Parts>
  void operator()(const Parts&... parts) const {
    log.info(parts...);
  }

  // For a line that tells the call's result behind its name; hands the result on.
  template <typename... Parts>
  int result(const char* call, int code, const Parts&... parts) const {
    (*this)(call, ':', code, parts...);
    return code;
  }
};

}  // namespace Qz::Onboard
