#include "messages/Constants.h"
#include "messages/server/ProtoExtraEdgeResp.pb.h"
#include "messages/server/ProtoMultiRouteResp.pb.h"
#include "messages/server/ProtoRoutesResp.pb.h"
#include "messages/server/ProtoStopSessionResp.pb.h"
#include "server/common/CopyIfPresent.h"
#include "server/replies/CServerResponse.h"
#include "server/replies/GuidanceConversion.h"
#include "server/replies/ReplyHandlers.h"
#include "server/replies/RouteConversion.h"

// Replies that bring routes to follow, and what else a navigation session asks for.
namespace Qz::Offboard {
namespace {

using namespace Constants;
using namespace Internal;
using namespace protocol;

template <typename Message>
NavigationResponse MutliRouteToNavigtion(const Message& message, const ProtoMultiRoute& routes) {
  NavigationResponse result = responseForRoutes();
  result.setStatus(message.status()).setStatusMessage(message.errormessage());
  if (message.status() != 0) return result;
  result.setDataSource(Public::DataSource_Offboard)
      .setCompleted(false)
      .setNavSessionId(message.navsessionid());
  SaveMultiRoute(routes, result);
  return result;
}

NavigationResponse withGuidance(const ProtoRoutesResp& message) {
  NavigationResponse result = MutliRouteToNavigtion(message, message.multiroutes());
  RouteAudioConvert(message.routeaudio(), result.mutableGuidance());
  return result;
}

// A success that names no route is a failure.
bool lacksItsRoute(const NavigationResponse& result) {
  return result.getStatus() == 0 && result.routesCount() == 0;
}

template <typename PublicError>
void describeFailure(PublicError error, int32_t requestId) {
  error.setError(Public::NAVIGATION_ERROR_CODE_FAILED).setErrorString("").setRequestId(requestId);
}

// A reply of three packages: the routes, which are the answer, their guidance, and map tiles that
// nobody reads. Each gives a result, and the third is marked as completed.
template <typename Event>
class RoutesInPackages : public CServerResponse<Event> {
 public:
  using CServerResponse<Event>::CServerResponse;

 protected:
  using State = AbstractResponse::State;

  virtual void HandleRoutes(const ProtoMultiRouteResp& message) {
    DeliverRoutes(MutliRouteToNavigtion(message, message.multiroute()));
  }
  virtual void HandleOther(std::string_view, std::string_view) { Deliver({}, this->state_); }

  // Only the first package with routes counts.
  template <typename Message>
  bool TakeRoutes(std::string_view data, Message& message) {
    return this->state_ == State::Waiting && this->ParsePackage(data, message);
  }

  void DeliverRoutes(const NavigationResponse& result) {
    if (lacksItsRoute(result)) return this->Fail(QzUrl::FAILED);
    m_awaitsGuidance = result.getStatus() == 0 && !result.hasGuidance();
    Deliver(result, State::Answered);
  }

  void Deliver(NavigationResponse result, State next) {
    if (--m_remainingPackages == 0) result.setCompleted(true);
    if constexpr (requires { this->Asked().getRequestId(); })
      result.setRequestId(this->Asked().getRequestId());
    else
      result.setRequestId(0);
    this->SuccessResponse(result, next);
  }

  int m_remainingPackages = 3;

 private:
  // The prompts wait for the guidance: without its clips they are better than none.
  void HandleEndOfRest() final {
    if (m_awaitsGuidance) DeliverGuidance({});
  }

  void DeliverGuidance(const ProtoRouteAudio& clips) {
    m_awaitsGuidance = false;
    NavigationResponse result;
    RouteAudioConvert(clips, result.mutableGuidance());
    Deliver(result, this->state_);
  }

  void HandleResponse(std::string_view name, std::string_view data) final {
    if (name == PACKAGE_PROTO_MULTI_ROUTE || name == ACTION_STATIC_ROUTE) {
      ProtoMultiRouteResp message;
      if (TakeRoutes(data, message)) HandleRoutes(message);
    } else if (name == PACKAGE_PROTO_ROUTE_AUDIO) {
      ProtoRouteAudio clips;  // those before a damage are better than none
      clips.ParsePartialFromArray(data.data(), static_cast<int>(data.size()));
      DeliverGuidance(clips);
    } else {
      HandleOther(name, data);
    }
  }

  bool m_awaitsGuidance = false;
};

class StartNavigationResp : public RoutesInPackages<StartNavigation> {
 public:
  using RoutesInPackages::RoutesInPackages;

 private:
  void HandleOther(std::string_view name, std::string_view) override {
    if (name == PACKAGE_PROTO_MAP_TILE)
      Deliver({}, state_);
    else
      --m_remainingPackages;
  }

  void HandleError(QzUrl::ErrorCode) override {
    StartNavigationError error;
    describeFailure(error.mutableNavError(), Asked().getRequestId());
    FailureResponse(error);
  }
};

class NavigateUsingRouteResp : public RoutesInPackages<NavigateUsingRoute> {
 public:
  using RoutesInPackages::RoutesInPackages;

 private:
  void HandleOther(std::string_view name, std::string_view data) override {
    if (name != ACTION_TRAFFIC_SELECTED_REROUTE) return RoutesInPackages::HandleOther(name, data);
    ProtoRoutesResp message;
    if (TakeRoutes(data, message)) DeliverRoutes(withGuidance(message));
  }

  void HandleError(QzUrl::ErrorCode) override {
    NavigateUsingRouteError error;
    describeFailure(error.mutableUsingRouteError(), Asked().getRequestId());
    FailureResponse(error);
  }
};

class RerouteResp : public RoutesInPackages<Reroute> {
 public:
  using RoutesInPackages::RoutesInPackages;

 private:
  void HandleRoutes(const ProtoMultiRouteResp& message) override {
    if (message.status() == 0)
      RoutesInPackages::HandleRoutes(message);
    else
      FailureResponse(ErrorOf(message.errormessage()), State::Answered);
  }

  void HandleError(QzUrl::ErrorCode) override { FailureResponse(ErrorOf("")); }

  static NavigationDeviationError ErrorOf(const std::string& text) {
    NavigationDeviationError error;
    if (text.empty())
      error.mutableNavError().setError(Public::NavigationErrorCode_3);
    else
      error.mutableNavError().setError(Public::NAVIGATION_ERROR_CODE_FAILED).setErrorString(text);
    return error;
  }
};

class AvoidIncidentAheadResp
    : public MessageResponse<AvoidIncidentAhead, ProtoRoutesResp, ACTION_TRAFFIC_SELECTED_REROUTE> {
 public:
  using MessageResponse::MessageResponse;

 private:
  void Answer(const ProtoRoutesResp& message) override {
    NavigationResponse result = withGuidance(message);
    if (lacksItsRoute(result)) return Fail(QzUrl::FAILED);
    if (!message.has_navsessionid()) result.clearNavSessionId();
    SuccessResponse(result.setCompleted(true).setRequestId(Asked().getRequestId()));
  }

  void HandleError(QzUrl::ErrorCode) override {
    AvoidIncidentAheadError error;
    describeFailure(error.mutableNavError(), Asked().getRequestId());
    FailureResponse(error);
  }
};

class GetExtraEdgesResp
    : public MessageResponse<GetEdges, ProtoExtraEdgeResp, ACTION_GET_EXTRA_EDGE> {
 public:
  using MessageResponse::MessageResponse;

 private:
  void Answer(const ProtoExtraEdgeResp& message) override {
    GetEdgesResponse event;
    event.setStatus(message.status())
        .setErrorMessage(message.errormessage())
        .setRouteId(std::to_string(message.routepathid()))
        .setStartSegmentIndex(message.startsegmentid())
        .setEndSegmentIndex(message.endsegmentid());
    TO_EVENT_IF_PRESENT(NavSessionId, navsessionid);
    if (message.status() == 0) saveEdges(message.mapsection(), event);
    SuccessResponse(event);
  }

  void HandleError(QzUrl::ErrorCode code) override {
    SuccessResponse(GetEdgesResponse().setStatus(code));
  }
};

// One package for each session id, in their order. The answer names those that were stopped.
class ClearNavSessionResp : public CServerResponse<ClearNavSessionIdRequest> {
 public:
  using CServerResponse::CServerResponse;

 private:
  void HandleResponse(std::string_view name, std::string_view data) override {
    const int count = Asked().navSessionIdsCount();
    ProtoStopSessionResp message;
    if (name != ACTION_STOP_SESSION || m_next == count || !ParsePackage(data, message)) return;
    if (message.status() == 0) m_response.appendNavSessionIds(Asked().getNavSessionIds(m_next));
    if (++m_next == count) SuccessResponse(m_response);
  }

  void HandleError(QzUrl::ErrorCode) override { SuccessResponse(m_response); }

  ClearNavSessionIdResponse m_response;
  int m_next = 0;
};

}  // namespace

ReplyHandlerPtr makeReplyHandler(const Request<StartNavigation>& request) {
  return std::make_shared<StartNavigationResp>(request);
}

ReplyHandlerPtr makeReplyHandler(const Request<NavigateUsingRoute>& request) {
  return std::make_shared<NavigateUsingRouteResp>(request);
}

ReplyHandlerPtr makeReplyHandler(const Request<Reroute>& request) {
  return std::make_shared<RerouteResp>(request);
}

ReplyHandlerPtr makeReplyHandler(const Request<AvoidIncidentAhead>& request) {
  return std::make_shared<AvoidIncidentAheadResp>(request);
}

ReplyHandlerPtr makeReplyHandler(const Request<GetEdges>& request) {
  return std::make_shared<GetExtraEdgesResp>(request);
}

ReplyHandlerPtr makeReplyHandler(const Request<ClearNavSessionIdRequest>& request) {
  return std::make_shared<ClearNavSessionResp>(request);
}

}  // namespace Qz::Offboard
