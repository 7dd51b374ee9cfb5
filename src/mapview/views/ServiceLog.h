#pragma once

#include <sstream>
#include <string>

#include "foundation/util/Util.h"

namespace Qz::MapEngine {

template <typename... Pieces>
std::string join(const Pieces&... pieces) {
  std::ostringstream text;
  (text << ... << pieces);
  return text.str();
}

template <typename... Pieces>
void log(const Pieces&... pieces) {
  Common::Util::log_debug("OGLMapService", join(pieces...), true);
}

// A line about a request to a view.
template <typename Request, typename... Pieces>
void logFor(const Request& request, const Pieces&... pieces) {
  log('[', request.getClassName(), "] viewName: ", request.getViewName(), pieces...);
}

}  // namespace Qz::MapEngine
