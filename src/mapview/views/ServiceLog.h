/*
 * Builds log text for the map service's views: logFor puts a request's class name and view name in
 * front of the caller's pieces, under one shared tag.
 */
#pragma once

#include <string>

#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"

namespace Qz::MapEngine {

template <typename... Pieces>
std::string join(const Pieces&... pieces) {
  return Common::Util::ConvertToString(pieces...);
}

inline constexpr Common::TaggedLog log{"OGLMapService"};

// A line about a request to a view.
template <typename Request, typename... Pieces>
void logFor(const Request& request, const Pieces&... pieces) {
  log('[', request.getClassName(), "] viewName: ", request.getViewName(), pieces...);
}

}  // namespace Qz::MapEngine
