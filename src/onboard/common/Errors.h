/*
 * Builds the error event for a request, choosing its form at compile time from what the event
 * types offer. refusalOf picks the code for the kind of request, errorOf writes it into whichever
 * error part the answer has, and requestIdOf finds the id that ties the answer to its request.
 */
#pragma once

#include <type_traits>

#include "messages/requests/Request.h"

// The error events with which the device answers each kind of request.
namespace Qz::Onboard {

using namespace Requests;

template <typename Event>
int requestIdOf(const Event& event) {
  // The first accessor that exists decides, and the other branches are discarded. An event with
  // none of them gets 0.
  if constexpr (requires { event.getRequestId(); })
    return event.getRequestId();
  else if constexpr (requires { event.getReq(); })
    return event.getReq().getRequestId();
  else if constexpr (requires { event.getPoiSearch(); })
    return event.getPoiSearch().getRequestId();
  else
    return 0;
}

template <typename Event, typename Code>
ErrorOf<Event> errorOf(const Event& event, Code code) {
  ErrorOf<Event> error;
  // Takes either a mutable view or the error itself. The 0 below only probes for the setter and is
  // never passed to it.
  const auto fill = [&](auto&& forTheHost) {
    forTheHost.setError(code);
    if constexpr (requires { forTheHost.setRequestId(0); })
      forTheHost.setRequestId(requestIdOf(event));
  };
  if constexpr (requires { error.mutableNavError(); })
    fill(error.mutableNavError());
  else if constexpr (requires { error.mutableRoutePlanError(); })
    fill(error.mutableRoutePlanError());
  else if constexpr (requires { error.mutableUsingRouteError(); })
    fill(error.mutableUsingRouteError());
  else
    fill(error);
  return error;
}

// For a request that the device cannot serve.
template <typename Event>
ErrorOf<Event> refusalOf(const Event& event) {
  using std::is_same_v;
  // A tile error carries the whole request back in place of a code.
  if constexpr (is_same_v<Event, Internal::GetMapTile>)
    return {.request = event};
  else if constexpr (is_same_v<Event, Internal::Reroute>)
    return errorOf(event, Public::NavigationErrorCode_4);
  else if constexpr (is_same_v<Event, Internal::AutocompleteAddress>)
    return errorOf(event, Public::AutocompleteError_Failed);
  else if constexpr (is_same_v<Event, Internal::SearchPoi> ||
                     is_same_v<Event, Internal::ReverseGeocodeRequest>)
    return errorOf(event, Public::SearchError_Failed);
  else
    return errorOf(event, Public::NAVIGATION_ERROR_CODE_FAILED);
}

}  // namespace Qz::Onboard
