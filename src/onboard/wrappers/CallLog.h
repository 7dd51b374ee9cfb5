#pragma once

#include <sstream>
#include <string>

#include "engine/geometry/BaseLatLon.h"
#include "foundation/util/Util.h"

namespace Qz::Onboard {

inline std::ostream& operator<<(std::ostream& text, const micro::BaseIntLatLon& position) {
  return text << position.lat << ',' << position.lon;
}
inline std::ostream& operator<<(std::ostream& text, const micro::BaseDoubleLatLon& position) {
  return text << position.lat << ',' << position.lon;
}

// Writes the one line of a call into the engine, from its parts.
struct CallLog {
  const char* service;

  template <typename... Parts>
  void operator()(const Parts&... parts) const {
    std::ostringstream text;
    (text << ... << parts);
    Common::Util::log_info(std::string("MicroEngine:") + service, text.str(), true);
  }

  // For a line that tells the call's result behind its name; hands the result on.
  template <typename... Parts>
  int result(const char* call, int code, const Parts&... parts) const {
    (*this)(call, ':', code, parts...);
    return code;
  }
};

}  // namespace Qz::Onboard
