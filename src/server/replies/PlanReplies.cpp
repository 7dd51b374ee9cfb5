#include <algorithm>

#include "messages/Constants.h"
#include "messages/conversions/RouteShapes.h"
#include "messages/conversions/Units.h"
#include "messages/server/ProtoDecimatedMultiRouteResp.pb.h"
#include "messages/server/ProtoDecimatedMultiRouteWithSegmentResp.pb.h"
#include "server/common/CopyIfPresent.h"
#include "server/replies/CServerResponse.h"
#include "server/replies/ReplyHandlers.h"
#include "server/replies/RouteConversion.h"

// Replies that offer routes to choose from, each with a coarse shape.
namespace Qz::Offboard {
namespace {

using namespace Constants;
using namespace Internal;
using namespace protocol;
using Common::Util;

template <typename Route>
concept WithSegments = requires(const Route& route) {
  route.segments();
};

double metresOf(int32_t length) {
  return static_cast<uint32_t>(Messages::metresOfRouteUnits(length));
}

void convertTurn(const ProtoRouteSegment& message, Public::RouteTurn event) {
  event.setTurnType(turnTypeOf(message.turntype()))
      .setTotalLegDistanceInMeters(metresOf(message.length()));
  TO_EVENT_IF_PRESENT(DisplayStreetName, streetname);
  TO_EVENT_IF_PRESENT(AlternateDisplayStreetName, streetalias);
}

template <typename Route>
void convertRoute(const Route& route, RouteSummary summary) {
  const auto seconds = static_cast<uint64_t>(route.staticeta()) +  // whatever a server sends
                       static_cast<uint64_t>(route.delaytime());
  Public::RouteSummary shown = summary.mutableRouteSummary();
  shown.setTotalTimeInSeconds(static_cast<int64_t>(seconds))
      .setTotalDistanceInMeters(metresOf(route.totaldistance()))
      .setRouteName(std::to_string(route.routepathid()));
  if constexpr (WithSegments<Route>)
    for (const auto& segment : route.segments()) convertTurn(segment, shown.addTurn());
  for (const Messages::RoutePoint& point : Messages::decodeRouteShape(route.routebin()))
    summary.addRoute()
        .setLatitude(Util::ConvertCoordinate(point.latitude))
        .setLongitude(Util::ConvertCoordinate(point.longitude));
}

template <typename Message>
void convertPlan(const Message& message, RoutePlanResponse plan) {
  plan.setStatus(message.status()).setStatusString(message.errormessage());
  if (message.status() != 0) return;
  for (const auto& route : message.decimateroutes()) convertRoute(route, plan.addRoutes());
}

template <typename Route>
std::string describe(const Route& route) {
  std::string text = " RouteName = " + std::to_string(route.routepathid()) +
                     " ETA = " + std::to_string(route.staticeta()) +
                     " delayTime = " + std::to_string(route.delaytime()) +
                     " distance = " + std::to_string(route.totaldistance());
  if constexpr (WithSegments<Route>)
    text += " totalSegments = " + std::to_string(route.segments_size());
  return text + "; ";
}

class GetRoutePlanResp : public CServerResponse<GetRoutePlan> {
 public:
  using CServerResponse::CServerResponse;

 private:
  void HandleResponse(std::string_view name, std::string_view data) override {
    if (name == PACKAGE_DECIMATED_MULTI_ROUTE) Answer<ProtoDecimatedMultiRouteResp>(name, data);
    if (name == ACTION_DECIMATED_MULTI_ROUTE_WITH_SEGMENT)
      Answer<ProtoDecimatedMultiRouteWithSegmentResp>(name, data);
  }

  template <typename Message>
  void Answer(std::string_view name, std::string_view data) {
    Message message;
    if (!ParsePackage(data, message)) return;
    if (message.status() == 0 && message.decimateroutes().empty()) return Fail(QzUrl::FAILED);
    RoutePlanResponse plan;
    plan.setRequestId(Asked().getRequestId()).setNavSessionId(message.navsessionid());
    convertPlan(message, plan);
    if (message.status() == 0) {
      std::string text = "GetRoutePlanResp::HandleResponse action=" + std::string(name);
      for (const auto& route : message.decimateroutes()) text += describe(route);
      logReply(text);
    }
    SuccessResponse(plan);
  }

  void HandleError(QzUrl::ErrorCode code) override {
    RoutePlanError error;
    error.mutableRoutePlanError()
        .setError(code == QzUrl::UNSUPPORTED ? Public::NAVIGATION_ERROR_CODE_FAILED
                                             : Public::NavigationErrorCode_3)
        .setRequestId(Asked().getRequestId());
    FailureResponse(error);
  }
};

// Of the four reroutes around traffic; each takes the package of any.
template <typename Event>
class MultiRerouteResp : public CServerResponse<Event> {
 public:
  using CServerResponse<Event>::CServerResponse;

 private:
  void HandleResponse(std::string_view name, std::string_view data) override {
    static constexpr std::string_view packages[] = {
        ACTION_TRAFFIC_AVOID_SELECTED_SEG_DECI_REROUTE,
        ACTION_TRAFFIC_STATIC_AVOID_SELECTED_SEG_DECI_REROUTE,
        ACTION_TRAFFIC_MIN_DELAY_DECI_REROUTE, ACTION_TRAFFIC_STATIC_MIN_DELAY_DECI_REROUTE};
    ProtoDecimatedMultiRouteResp message;
    if (std::ranges::count(packages, name) == 0 || !this->ParsePackage(data, message)) return;
    DeciRerouteResponse event;
    event.setReqId(this->Asked().getReqId());
    TO_EVENT_IF_PRESENT(NavSessionId, navsessionid);
    convertPlan(message, event.mutableRoutePlan());
    this->SuccessResponse(event);
  }

  void HandleError(QzUrl::ErrorCode) override {
    this->SuccessResponse(DeciRerouteResponse().setReqId(this->Asked().getReqId()));
  }
};

}  // namespace

ReplyHandlerPtr makeReplyHandler(const Request<GetRoutePlan>& request) {
  return std::make_shared<GetRoutePlanResp>(request);
}

ReplyHandlerPtr makeReplyHandler(const Request<StaticMinimizeDelay>& request) {
  return std::make_shared<MultiRerouteResp<StaticMinimizeDelay>>(request);
}

ReplyHandlerPtr makeReplyHandler(const Request<StaticAvoidSegment>& request) {
  return std::make_shared<MultiRerouteResp<StaticAvoidSegment>>(request);
}

ReplyHandlerPtr makeReplyHandler(const Request<DynamicMinimizeDelay>& request) {
  return std::make_shared<MultiRerouteResp<DynamicMinimizeDelay>>(request);
}

ReplyHandlerPtr makeReplyHandler(const Request<DynamicAvoidSegment>& request) {
  return std::make_shared<MultiRerouteResp<DynamicAvoidSegment>>(request);
}

}  // namespace Qz::Offboard
