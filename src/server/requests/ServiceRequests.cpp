#include "http/HttpHeaders.h"
#include "messages/conversions/RouteOptions.h"
#include "messages/server/ProtoAudioReq.pb.h"
#include "messages/server/ProtoBillBoardAdsReq.pb.h"
#include "messages/server/ProtoClientLoggingReq.pb.h"
#include "messages/server/ProtoTrafficAlertsMovingMapReq.pb.h"
#include "messages/server/ProtoTrafficSummaryReq.pb.h"
#include "server/OffboardDataReformatter.h"
#include "server/common/CopyIfPresent.h"
#include "server/requests/Positions.h"
#include "server/tiles/OffboardMapProxy.h"

namespace Qz::Offboard {
namespace {

using namespace Internal;
using namespace protocol;
using namespace Proxies;

// The traffic ahead of the vehicle's place on its route.
template <typename Message, typename Event>
Message trafficMessage(const Event& event) {
  Message message;
  if (event.hasRoutePathId()) message.set_routepathid(Messages::idOfText(event.getRoutePathId()));
  TO_MESSAGE_IF_PRESENT(SegmentIndex, segmentindex);
  TO_MESSAGE_IF_PRESENT(EdgeIndex, edgeindex);
  TO_MESSAGE_IF_PRESENT(NavSessionId, navsessionid);
  for (int i = 0; i < event.alertIDCount(); ++i) message.add_alertid(event.getAlertID(i));
  return message;
}

}  // namespace

void OffboardDataReformatter::SendRequestToOffboard(const Request<GetTrafficAlerts>& request) {
  const GetTrafficAlerts& event = request.event;
  auto message = trafficMessage<ProtoTrafficAlertsMovingMapReq>(event);
  TO_MESSAGE_IF_PRESENT(ShowTrafficCamera, showtrafficcamera);
  TO_MESSAGE_IF_PRESENT(ShowSpeedTrap, showspeedtrap);
  Send(request, NavServiceProxy::GetTrafficAlertsMovingMap, message);
}

void OffboardDataReformatter::SendRequestToOffboard(const Request<GetTrafficSummary>& request) {
  Send(request, NavServiceProxy::GetTrafficSummary,
       trafficMessage<ProtoTrafficSummaryReq>(request.event));
}

void OffboardDataReformatter::SendRequestToOffboard(
    const Request<GetBillBoardAdsRequest>& request) {
  const GetBillBoardAdsRequest& event = request.event;
  ProtoBillBoardAdsReq message;
  if (event.hasRouteName()) message.set_routeid(Messages::idOfText(event.getRouteName()));
  TO_MESSAGE_IF_PRESENT(NavSessionId, navsessionid);
  for (const auto& location : event.allRouteLocation()) placeAt(*message.add_points(), location);
  Send(request, PoiServiceProxy::GetBillBoardAds, message, positionsOf(event));
}

void OffboardDataReformatter::SendRequestToOffboard(const Request<GetMissingAudio>& request) {
  ProtoAudioReq message;
  for (const auto& clip : request.event.allMissingAudio()) {
    ProtoMissingAudio& wanted = *message.add_missingaudio();
    wanted.set_type(0);
    wanted.set_id(clip.getAudioId());
  }
  Send(request, ResourceProxy::GetMissingAudio, message);
}

void OffboardDataReformatter::SendRequestToOffboard(const Request<CrashLogUploadRequest>& request) {
  ProtoClientLoggingReq message;
  ProtoClientLogging& file = *message.add_clientlogging();
  file.set_filename(request.event.getFileName());
  file.set_filepostfix(request.event.getFilePostfix());
  file.set_sendtime(request.event.getSendTime());
  file.set_logdata(request.event.getLogData());
  Send(request, ResourceProxy::ClientLogging, message);
}

void OffboardDataReformatter::SendRequestToOffboard(const Request<GetTrackingPolicies>& request) {
  GpsUdpProxy::GetGpsTrackingPolicy(GetUrlByKey(Constants::SERVICE_TRACKING_POLICY),
                                    makeReplyHandler(request));
}

void OffboardDataReformatter::SendRequestToOffboard(const Request<GetMapTile>& request) {
  const auto source = OffboardMapProxy::GetInstance();
  source->SetBaseURL(GetUrlByKey(Constants::SERVICE_VECTOR_MAP));
  source->SendMapRequest(request.event, request.onOk, request.onErr);
}

void OffboardDataReformatter::SendRequestToOffboard(const Request<CancelMapTile>& request) {
  OffboardMapProxy::GetInstance()->CancelMapRequest(request.event);
}

void OffboardDataReformatter::SendTrackingData(const Internal::SendTrackingData& event) {
  const std::string address = GetUrlByKey(Constants::SERVICE_UDP_SERVER);
  if (const size_t colon = address.find(':'); colon != address.npos)
    GpsUdpProxy::SendGpsUDPRequest(address.substr(0, colon), address.substr(colon + 1),
                                   event.getData());
}

RequestPtr OffboardDataReformatter::SendTrafficTileRequest(const CServerRequest::Message& message,
                                                           HandlerPtr handler) {
  const std::string url = GetUrlByKey(Constants::SERVICE_TRAFFIC_MAP);
  log("SendTrafficTileRequest() ," + Url::urlForLog(url));
  if (url.empty()) return nullptr;
  {
    const std::lock_guard guard(m_stateLock);
    if (m_userProfile) NavServiceProxy::GetInstance()->SetUserProfile(m_userProfile);
  }
  return NavServiceProxy::GetTrafficTile(url, message, std::move(handler));
}

void OffboardDataReformatter::CancelTrafficTileRequest(const RequestPtr& request) {
  NavServiceProxy::CancelRequest(request);
}

}  // namespace Qz::Offboard
