#pragma once

#include "server/common/Request.h"
#include "server/replies/AbstractResponse.h"

// The handler that turns the reply to a request into calls of its callbacks; one for each request.
namespace Qz::Offboard {

// PlanReplies.cpp
ReplyHandlerPtr makeReplyHandler(const Request<Internal::GetRoutePlan>& request);
ReplyHandlerPtr makeReplyHandler(const Request<Internal::StaticMinimizeDelay>& request);
ReplyHandlerPtr makeReplyHandler(const Request<Internal::StaticAvoidSegment>& request);
ReplyHandlerPtr makeReplyHandler(const Request<Internal::DynamicMinimizeDelay>& request);
ReplyHandlerPtr makeReplyHandler(const Request<Internal::DynamicAvoidSegment>& request);

// NavigationReplies.cpp
ReplyHandlerPtr makeReplyHandler(const Request<Internal::StartNavigation>& request);
ReplyHandlerPtr makeReplyHandler(const Request<Internal::NavigateUsingRoute>& request);
ReplyHandlerPtr makeReplyHandler(const Request<Internal::Reroute>& request);
ReplyHandlerPtr makeReplyHandler(const Request<Internal::AvoidIncidentAhead>& request);
ReplyHandlerPtr makeReplyHandler(const Request<Internal::GetEdges>& request);
ReplyHandlerPtr makeReplyHandler(const Request<Internal::ClearNavSessionIdRequest>& request);

// SearchReplies.cpp
ReplyHandlerPtr makeReplyHandler(const Request<Internal::SearchPoi>& request);
ReplyHandlerPtr makeReplyHandler(const Request<Internal::AutocompleteAddress>& request);
ReplyHandlerPtr makeReplyHandler(const Request<Internal::ReverseGeocodeRequest>& request);

// ServiceReplies.cpp
ReplyHandlerPtr makeReplyHandler(const Request<Internal::GetTrafficSummary>& request);
ReplyHandlerPtr makeReplyHandler(const Request<Internal::GetTrafficAlerts>& request);
ReplyHandlerPtr makeReplyHandler(const Request<Internal::GetEta>& request);
ReplyHandlerPtr makeReplyHandler(const Request<Internal::GetMissingAudio>& request);
ReplyHandlerPtr makeReplyHandler(const Request<Internal::GetBillBoardAdsRequest>& request);
ReplyHandlerPtr makeReplyHandler(const Request<Internal::CrashLogUploadRequest>& request);
ReplyHandlerPtr makeReplyHandler(const Request<Internal::GetTrackingPolicies>& request);

// DsrChunkResponse.cpp
ReplyHandlerPtr makeReplyHandler(const Request<Internal::DsrInitializeRecognitionEngine>& request);

}  // namespace Qz::Offboard
