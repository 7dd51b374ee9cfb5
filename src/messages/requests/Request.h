/*
 * Ties request events to the events that answer them, at compile time, and carries the callbacks
 * for those answers. The specialisations of Answers are the table; ResultOf and ErrorOf look an
 * event up in it, and OnOk and OnErr derive the callback types from what they find. A Request
 * holds the event with both callbacks, and whoever serves it reports through succeed or fail.
 */
#pragma once

#include <functional>
#include <memory>
#include <type_traits>

#include "messages/MapTiles.h"
#include "messages/internal/DigitalSpeechRecognition.h"
#include "messages/internal/Misc.h"
#include "messages/internal/Navigation.h"
#include "messages/internal/SearchPoi.h"
#include "messages/internal/Tracking.h"
#include "messages/public/NavigationSDKBase/DigitalSpeechRecognitionEvents.h"
#include "messages/public/NavigationSDKBase/NavigationEvents.h"
#include "messages/public/NavigationSDKBase/PointOfInterestEvents.h"

// Requests for data, as the servers and the device take them.
namespace Qz::Requests {

// Many events have a namesake in the other family.
namespace Internal = ::Qz::Events::Internal;
namespace Public = ::Qz::DerUvo::Events;

// In the place of an event that a request is never answered with.
using None = int;

// A specialisation that names one event sets the result only; its error stays None.
template <typename ResultEvent = None, typename ErrorEvent = None>
struct AnsweredWith {
  using Result = ResultEvent;
  using Error = ErrorEvent;
};

// What answers each request. One without an error event tells its failure in its result; the
// cancellations and the later steps of a speech recognition have no answer.
template <typename Event>
struct Answers : AnsweredWith<> {};

// clang-format off
template <> struct Answers<Internal::GetRoutePlan> : AnsweredWith<Internal::RoutePlanResponse, Internal::RoutePlanError> {};
// A specialisation must stand before the first use of Answers for its event. Leaving one out is no
// error here: the general template then quietly gives None for both answers. The four navigation
// requests share a result but have an error event each, so a failure tells by its type which of
// them was asked.
template <> struct Answers<Internal::StartNavigation> : AnsweredWith<Internal::NavigationResponse, Internal::StartNavigationError> {};
template <> struct Answers<Internal::NavigateUsingRoute> : AnsweredWith<Internal::NavigationResponse, Internal::NavigateUsingRouteError> {};
template <> struct Answers<Internal::Reroute> : AnsweredWith<Internal::NavigationResponse, Internal::NavigationDeviationError> {};
template <> struct Answers<Internal::AvoidIncidentAhead> : AnsweredWith<Internal::NavigationResponse, Internal::AvoidIncidentAheadError> {};
template <> struct Answers<Internal::GetEdges> : AnsweredWith<Internal::GetEdgesResponse> {};
// The four reroutes share one result type, so the type alone doesn't tell which of them it
// answers.
template <> struct Answers<Internal::StaticMinimizeDelay> : AnsweredWith<Internal::DeciRerouteResponse> {};
template <> struct Answers<Internal::StaticAvoidSegment> : AnsweredWith<Internal::DeciRerouteResponse> {};
template <> struct Answers<Internal::DynamicMinimizeDelay> : AnsweredWith<Internal::DeciRerouteResponse> {};
template <> struct Answers<Internal::DynamicAvoidSegment> : AnsweredWith<Internal::DeciRerouteResponse> {};
template <> struct Answers<Internal::GetEta> : AnsweredWith<Internal::EtaResponse, Public::EtaError> {};
template <> struct Answers<Internal::ClearNavSessionIdRequest> : AnsweredWith<Internal::ClearNavSessionIdResponse> {};
template <> struct Answers<Internal::SearchPoi> : AnsweredWith<Internal::SearchPoiResponse, Public::PoiSearchError> {};
// Both answers are public events here, as for reverse geocoding and billboard ads, whereas
// SearchPoi above joins an internal result with a public error.
template <> struct Answers<Internal::AutocompleteAddress> : AnsweredWith<Public::AutocompleteAddressResponse, Public::AutocompleteAddressError> {};
template <> struct Answers<Internal::ReverseGeocodeRequest> : AnsweredWith<Public::ReverseGeocodeResponse, Public::ReverseGeocodeError> {};
template <> struct Answers<Internal::GetTrafficSummary> : AnsweredWith<Internal::GetTrafficSummaryResponse> {};
template <> struct Answers<Internal::GetTrafficAlerts> : AnsweredWith<Internal::GetTrafficAlertsResponse> {};
template <> struct Answers<Internal::GetBillBoardAdsRequest> : AnsweredWith<Public::GetBillBoardAdsResponse, Public::GetBillBoardAdsError> {};
template <> struct Answers<Internal::GetMissingAudio> : AnsweredWith<Internal::GetMissingAudioResponse> {};
template <> struct Answers<Internal::CrashLogUploadRequest> : AnsweredWith<Internal::CrashLogUploadResponse> {};
template <> struct Answers<Internal::GetTrackingPolicies> : AnsweredWith<Internal::TrackingPolicies> {};
template <> struct Answers<Internal::DsrInitializeRecognitionEngine> : AnsweredWith<Internal::DsrCommand, Public::DsrError> {};
template <> struct Answers<Internal::GetMapTile> : AnsweredWith<Internal::MapTileResponse, Internal::GetMapTileError> {};
// clang-format on

template <typename Event>
using ResultOf = typename Answers<Event>::Result;
template <typename Event>
using ErrorOf = typename Answers<Event>::Error;

// The pointer comes by non-const reference, so a callback may move it out and keep the result
// without another count.
template <typename Event>
using OnOk = std::function<void(std::shared_ptr<ResultOf<Event>>&)>;
// Gets the error and a copy of the request.
template <typename Event>
using OnErr = std::conditional_t<
    std::is_same_v<ErrorOf<Event>, None>, std::function<void(std::shared_ptr<None>&)>,
    std::function<void(std::shared_ptr<ErrorOf<Event>>&, std::shared_ptr<Event>&)>>;

// A request event with the callbacks that take its answer; either may be empty.
template <typename Event>
struct Request {
  Event event;
  // The empty defaults let a request be made from its event alone.
  OnOk<Event> onOk = {};
  OnErr<Event> onErr = {};

  // Without a callback the result is dropped. Nothing records that an answer was given, so a
  // second call would run the callback again.
  void succeed(ResultOf<Event> result) const {
    auto shared = std::make_shared<ResultOf<Event>>(std::move(result));
    if (onOk) onOk(shared);
  }
  void fail(ErrorOf<Event> error) const {
    auto shared = std::make_shared<ErrorOf<Event>>(std::move(error));
    // The callback gets a copy of its own, which it may change or keep after this request is gone.
    auto asked = std::make_shared<Event>(event);
    if (onErr) onErr(shared, asked);
  }
};

}  // namespace Qz::Requests
