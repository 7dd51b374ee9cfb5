/*
 * Turns plain arguments into requests and passes them on, mostly through the shared instance of
 * the proxy concerned. Two functions fill a protobuf message from strings first, one posts
 * finished requests, and the GPS functions build their request directly. A datagram skips the
 * proxy's instance and goes straight to the NetworkManager.
 */
#include "server/transport/ServiceProxies.h"

#include "messages/server/ProtoCacheCitiesReq.pb.h"
#include "messages/server/ProtoSyncServiceLocatorReq.pb.h"
#include "server/transport/NetworkManager.h"

namespace Qz::Proxies {

RequestPtr ResourceProxy::GetCacheCities(const std::string& url, const std::string& lat,
                                         const std::string& lon, HandlerPtr handler,
                                         const ProfilePtr& ownProfile, const GpsFixPtr& ownFix) {
  protocol::ProtoCacheCitiesReq message;
  message.set_lat(lat);
  message.set_lon(lon);
  return GetInstance()->Send({"CacheCities"}, url, message, std::move(handler), ownProfile, ownFix);
}

RequestPtr ResourceProxy::SyncServiceLocator(const std::string& url, const std::string& version,
                                             HandlerPtr handler, const ProfilePtr& ownProfile,
                                             const GpsFixPtr& ownFix) {
  protocol::ProtoSyncServiceLocatorReq message;
  message.set_servicemappingversion(version);
  return GetInstance()->Send({"SyncServiceLocator"}, url, message, std::move(handler), ownProfile,
                             ownFix);
}

void CommonProxy::SendRequests(const std::vector<RequestPtr>& requests) {
  // Each request is handed over singly, and an empty list does nothing.
  for (const RequestPtr& request : requests) GetInstance()->SendRequest(request, false);
}

RequestPtr GpsUdpProxy::GetGpsTrackingPolicy(const std::string& url, HandlerPtr handler) {
  // The empty braces are the body, as a GET carries none.
  return GetInstance()->SendRequest(
      CreateCServerRequest(url, {"GpsPolicy"}, {}, std::move(handler)), true);
}

RequestPtr GpsUdpProxy::SendGpsUDPRequest(const std::string& host, const std::string& port,
                                          std::string data) {
  RequestPtr request = CreateCServerRequest(host, {"GPS_COLLECTION"}, std::move(data), nullptr);
  // CreateCServerRequest takes only the host, so the port must be set before the request is handed
  // over. With a null handler, the returned request is all the caller gets.
  request->m_port = port;
  Network::NetworkManager::GetInstance()->SendUDPRequest(request);
  return request;
}

}  // namespace Qz::Proxies
