#include "messages/conversions/RouteOptions.h"
#include "messages/conversions/Units.h"
#include "messages/server/ProtoCheckSelectedDeviationReq.pb.h"
#include "messages/server/ProtoDecimatedMultiRouteReq.pb.h"
#include "messages/server/ProtoDecimatedMultiRouteWithSegmentReq.pb.h"
#include "messages/server/ProtoDynamicRouteReq.pb.h"
#include "messages/server/ProtoETAReq.pb.h"
#include "messages/server/ProtoExtraEdgeReq.pb.h"
#include "messages/server/ProtoSelectionRouteReq.pb.h"
#include "messages/server/ProtoStaticRouteReq.pb.h"
#include "messages/server/ProtoStopSessionReq.pb.h"
#include "messages/server/ProtoTrafficAvoidIncidentsRerouteReq.pb.h"
#include "messages/server/ProtoTrafficAvoidSelectedSegRerouteReq.pb.h"
#include "messages/server/ProtoTrafficMinDelayRerouteReq.pb.h"
#include "messages/server/ProtoTrafficSelectedRerouteReq.pb.h"
#include "messages/server/ProtoTrafficStaticAvoidSelectedSegRerouteReq.pb.h"
#include "messages/server/ProtoTrafficStaticMinDelayRerouteReq.pb.h"
#include "server/OffboardDataReformatter.h"
#include "server/common/CopyIfPresent.h"
#include "server/requests/Positions.h"

namespace Qz::Offboard {
namespace {

using namespace Internal;
using namespace Messages;
using namespace protocol;
using Nav = Proxies::NavServiceProxy;
using Public::NavigationParameters;

constexpr int32_t withoutId = 0;  // of reroutes and edge requests, which no cancel names

ProtoStop destinationOf(const NavigationParameters& trip) {
  const int types = trip.destinationTypeCount();
  return destinationOfPlace(trip.getWaypoints(trip.waypointsCount() - 1),
                            types > 0 ? trip.getDestinationType(types - 1) : 0);
}

// A static trip has no vehicle: the server is told that one stands at the origin.
template <typename Event>
Proxies::GpsListPtr positionsOfTrip(const Event& event) {
  constexpr int fixesNeeded = 3;
  if (!event.getNav().getIsStaticNavigation()) return positionsOf(event);
  auto list = std::make_shared<ProtoGpsList>();
  const Public::PointOfInterest origin = event.getNav().getWaypoints(0);
  if (!origin.hasLocation()) return list;
  Public::VehiclePosition position;
  position.setMatchedLocation(origin.getLocation()).setTime(Common::Util::GetTimestamp());
  for (int i = 0; i < fixesNeeded; ++i) *list->add_gpsfix() = gpsFixOfPosition(position);
  return list;
}

template <typename Message, typename Event>
Message tripMessage(const Event& event) {
  Message message;
  message.set_routestyle(routeStyle(event.getNav().getComputationMode()));
  message.set_avoidsetting(avoidSetting(event.getNav()));
  message.set_navsessionid(event.getNavSessionId());
  if constexpr (requires { message.lastknownheading(); })
    message.set_lastknownheading(std::to_string(event.getLastKnownHeading()));
  if constexpr (requires { message.deststop(); })
    *message.mutable_deststop() = destinationOf(event.getNav());
  else
    *message.mutable_dest() = destinationOf(event.getNav());
  return message;
}

// Another way on from the vehicle's place on its route.
template <typename Message, typename Event>
Message dynamicReroute(const Event& event) {
  Message message;
  TO_MESSAGE_IF_PRESENT(LastKnownHeading, lastknownheading);
  TO_MESSAGE_IF_PRESENT(RouteStyle, routestyle);
  if (event.hasRoutePathId()) message.set_routepathid(idOfText(event.getRoutePathId()));
  TO_MESSAGE_IF_PRESENT(SegmentIndex, segmentindex);
  TO_MESSAGE_IF_PRESENT(EdgeIndex, edgeindex);
  TO_MESSAGE_IF_PRESENT(PointIndex, pointindex);
  TO_MESSAGE_IF_PRESENT(Offset, offset);
  TO_MESSAGE_IF_PRESENT(NavSessionId, navsessionid);
  return message;
}

template <typename Message, typename Event>
Message staticReroute(const Event& event) {
  Message message;
  TO_MESSAGE_IF_PRESENT(RouteStyle, routestyle);
  TO_MESSAGE_IF_PRESENT(CommuteAlertID, commutealertid);
  if (event.hasOrig()) *message.mutable_orig() = stopOfPlace(event.getOrig());
  TO_MESSAGE_IF_PRESENT(NavSessionId, navsessionid);
  return message;
}

template <typename Message, typename Event>
Message avoidingEdges(Message message, const Event& event) {
  for (int i = 0; i < event.avoidEdgeIdsCount(); ++i)
    message.add_avoidedgeids(event.getAvoidEdgeIds(i));
  return message;
}

ProtoETAReqItem etaItemOf(const NavigationParameters& trip) {
  ProtoETAReqItem item;
  if (const auto origin = trip.getWaypoints(0); origin.hasLocation()) {
    item.set_originlat(latitudeOf(origin.getLocation()));
    item.set_originlon(longitudeOf(origin.getLocation()));
  }
  if (const auto destination = trip.getWaypoints(1); destination.hasLocation()) {
    item.set_destlat(latitudeOf(destination.getLocation()));
    item.set_destlon(longitudeOf(destination.getLocation()));
  }
  item.set_routestyle(routeStyle(trip.getComputationMode()));
  return item;
}

}  // namespace

void OffboardDataReformatter::SendRequestToOffboard(const Request<GetRoutePlan>& request) {
  const GetRoutePlan& event = request.event;
  if (event.getNav().waypointsCount() == 0) return makeReplyHandler(request)->Refuse();
  const Entry entry{Entry::RoutePlan, event.getRequestId()};
  if (GetUrlByKey(Constants::ACTION_DECIMATED_MULTI_ROUTE_WITH_SEGMENT).empty())
    Send(request, Nav::GetDecimateMultiRoute, tripMessage<ProtoDecimatedMultiRouteReq>(event),
         positionsOfTrip(event), entry);
  else
    Send(request, Nav::GetDecimateMultiRouteWithSegment,
         tripMessage<ProtoDecimatedMultiRouteWithSegmentReq>(event), positionsOfTrip(event), entry);
}

void OffboardDataReformatter::SendRequestToOffboard(const Request<StartNavigation>& request) {
  const StartNavigation& event = request.event;
  if (event.getNav().waypointsCount() == 0) return makeReplyHandler(request)->Refuse();
  // Without an id it is a reroute, from a route that the server does not know.
  const int32_t id = event.getRequestId();
  const Entry entry{id == withoutId ? Entry::Reroute : Entry::Start, id};
  if (!event.getNav().getIsStaticNavigation())
    return Send(request, Nav::GetChunkedDynamicRoute, tripMessage<ProtoDynamicRouteReq>(event),
                positionsOf(event), entry);
  auto message = tripMessage<ProtoStaticRouteReq>(event);
  *message.mutable_orig() = stopOfPlace(event.getNav().getWaypoints(0));
  Send(request, Nav::GetStaticRoute, message, nullptr, entry);
}

void OffboardDataReformatter::SendRequestToOffboard(const Request<NavigateUsingRoute>& request) {
  const NavigateUsingRoute& event = request.event;
  if (!event.hasPathId()) return;
  const NavigationParameters trip = event.getNav();
  const bool hasDestination = trip.waypointsCount() > 0;
  const auto sendAs = [&](const auto& method, auto message) {
    *message.mutable_dest() = hasDestination ? destinationOf(trip) : ProtoStop();
    message.set_navsessionid(event.getNavSessionId());
    Send(request, method, message,
         hasDestination ? positionsOfTrip(event) : std::make_shared<ProtoGpsList>(),
         Entry{Entry::UsingRoute, event.getRequestId()});
  };
  if (event.getAcceptNewRoute())
    return sendAs(Nav::GetTrafficSelectedReroute, ProtoTrafficSelectedRerouteReq());
  constexpr int dynamicRoute = 0, staticRoute = 1;
  ProtoSelectionRouteReq message;
  message.set_routepathid(idOfText(event.getPathId()));
  message.set_routetype(hasDestination && !trip.getIsStaticNavigation() ? dynamicRoute
                                                                        : staticRoute);
  sendAs(Nav::GetChunkSelectionRoute, message);
}

void OffboardDataReformatter::SendRequestToOffboard(const Request<Reroute>& request) {
  const Reroute& event = request.event;
  if (!event.hasRouteId() || !event.hasNav()) return;
  ProtoCheckSelectedDeviationReq message;
  message.set_lastknownheading(cutToInt(event.getHeading()));
  message.set_routepathid(idOfText(event.getRouteId()));
  message.set_navsessionid(event.getNavSessionId());
  message.set_getspt(false);
  if (const auto trip = event.getNav(); trip.waypointsCount() > 0)
    *message.mutable_dest() = destinationOf(trip);
  Send(request, Nav::ChunkedCheckSelectedDeviation, message, positionsOf(event),
       Entry{Entry::Reroute, withoutId});
}

void OffboardDataReformatter::SendRequestToOffboard(const Request<AvoidIncidentAhead>& request) {
  Send(request, Nav::GetTrafficAvoidIncidentsReroute,
       dynamicReroute<ProtoTrafficAvoidIncidentsRerouteReq>(request.event),
       positionsOf(request.event), Entry{Entry::Detour, request.event.getRequestId()});
}

// The next one takes the place of the former, whose route may be gone.
void OffboardDataReformatter::SendRequestToOffboard(const Request<GetEdges>& request) {
  const GetEdges& event = request.event;
  if (!event.hasRouteId()) return;
  ProtoExtraEdgeReq message;
  message.set_routepathid(idOfText(event.getRouteId()));
  message.set_startsegmentid(event.getStartSegmentIndex());
  message.set_endsegmentid(event.getEndSegmentIndex());
  message.set_navsessionid(event.getNavSessionId());
  const Entry entry{Entry::Edges, withoutId};
  Withdraw(entry);
  Send(request, Nav::GetExtraEdge, message, nullptr, entry);
}

void OffboardDataReformatter::SendRequestToOffboard(const Request<StaticMinimizeDelay>& request) {
  Send(request, Nav::GetTrafficStaticMinDelayDeciReroute,
       staticReroute<ProtoTrafficStaticMinDelayRerouteReq>(request.event));
}

void OffboardDataReformatter::SendRequestToOffboard(const Request<StaticAvoidSegment>& request) {
  Send(request, Nav::GetTrafficStaticAvoidSelectedSegDeciReroute,
       avoidingEdges(staticReroute<ProtoTrafficStaticAvoidSelectedSegRerouteReq>(request.event),
                     request.event));
}

void OffboardDataReformatter::SendRequestToOffboard(const Request<DynamicMinimizeDelay>& request) {
  Send(request, Nav::GetTrafficMinDelayDeciReroute,
       dynamicReroute<ProtoTrafficMinDelayRerouteReq>(request.event), positionsOf(request.event));
}

void OffboardDataReformatter::SendRequestToOffboard(const Request<DynamicAvoidSegment>& request) {
  Send(request, Nav::GetTrafficAvoidSelectedSegDeciReroute,
       avoidingEdges(dynamicReroute<ProtoTrafficAvoidSelectedSegRerouteReq>(request.event),
                     request.event),
       positionsOf(request.event));
}

void OffboardDataReformatter::SendRequestToOffboard(const Request<GetEta>& request) {
  ProtoETAReq message;
  for (const auto& trip : request.event.allNav())
    if (trip.waypointsCount() >= 2) *message.add_etareqitems() = etaItemOf(trip);
  Send(request, Nav::GetETA, message);
}

void OffboardDataReformatter::SendRequestToOffboard(
    const Request<ClearNavSessionIdRequest>& request) {
  const auto sent = std::make_shared<Proxies::CServerRequest>();
  ClearNavSessionIdResponse all;
  for (int i = 0; i < request.event.navSessionIdsCount(); ++i) {
    ProtoStopSessionReq message;
    message.set_navsessionid(request.event.getNavSessionIds(i));
    sent->m_packageList.push_back({Constants::ACTION_STOP_SESSION, message.SerializeAsString()});
    all.appendNavSessionIds(message.navsessionid());
  }
  sent->m_url = GetUrlByKey(Constants::ACTION_STOP_SESSION);
  if (sent->m_url.empty()) return request.succeed(all);  // such a server keeps no sessions
  sent->m_responseHandler = makeReplyHandler(request);
  m_offboardRequest.SendRequestToCServer(std::vector{sent});
}

void OffboardDataReformatter::SendRequestToOffboard(const Request<Public::StopNavigationRequest>&) {
  WithdrawIf([](const Entry& live) { return live.kind != Entry::Search; });
}

template <typename Cancel>
void OffboardDataReformatter::CancelRouteRequest(const Cancel& event, Entry::Kind kind) {
  if (event.getRequestId() == withoutId) return;
  log("Receive " + event.getClassName());
  Withdraw({kind, event.getRequestId()});
}

void OffboardDataReformatter::SendRequestToOffboard(
    const Request<Public::CancelRoutePlanRequest>& request) {
  CancelRouteRequest(request.event, Entry::RoutePlan);
}

void OffboardDataReformatter::SendRequestToOffboard(
    const Request<Public::CancelStartNavigationRequest>& request) {
  CancelRouteRequest(request.event, Entry::Start);
}

void OffboardDataReformatter::SendRequestToOffboard(
    const Request<Public::CancelNavigateUsingRouteRequest>& request) {
  CancelRouteRequest(request.event, Entry::UsingRoute);
}

void OffboardDataReformatter::SendRequestToOffboard(
    const Request<Public::CancelAvoidIncidentAheadRequest>& request) {
  const int32_t id = request.event.getRequestId();
  if (id == withoutId) return log("Receive CancelAvoidIncidentAheadRequest without request id!");
  const bool found = Withdraw({Entry::Detour, id});
  log("Receive CancelAvoidIncidentAheadRequest. Id " + std::to_string(id) +
      (found ? " found and cancel" : " not found"));
}

}  // namespace Qz::Offboard
