#pragma once

#include <iomanip>
#include <string>

#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"

// The log lines of the navigation service, from parts that a text stream can write.
namespace Qz::Navigation::ServiceLog {

inline constexpr Common::TaggedLog log{"NavigationService"};
inline constexpr int digits = 8;  // a metre in a coordinate

template <typename... Parts>
std::string text(const Parts&... parts) {
  return Common::Util::ConvertToString(std::setprecision(digits), parts...);
}

// For a field that may be absent.
template <typename... Parts>
std::string textIf(bool isPresent, const Parts&... parts) {
  return isPresent ? text(parts...) : std::string();
}

template <typename Location>
std::string coordinates(const Location& location) {
  return text(location.getLatitude(), ",", location.getLongitude());
}

// Code and message of an error event.
template <typename Error>
std::string reason(const Error& error, const char* codeLabel = " error = ") {
  return textIf(error.hasError(), codeLabel, error.getError()) +
         textIf(error.hasErrorString(), " message = ", error.getErrorString());
}

template <typename... Parts>
void debug(const Parts&... parts) {
  log(std::setprecision(digits), parts...);
}

// For what comes every second: not to the platform's log.
template <typename... Parts>
void toFile(const Parts&... parts) {
  log.toFile(std::setprecision(digits), parts...);
}

template <typename... Parts>
void error(const Parts&... parts) {
  log.error(std::setprecision(digits), parts...);
}

}  // namespace Qz::Navigation::ServiceLog
