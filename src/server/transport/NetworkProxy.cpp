#include "server/transport/NetworkProxy.h"

#include "messages/server/ProtoGpsList.pb.h"
#include "messages/server/ProtoUserProfile.pb.h"
#include "server/transport/NetworkManager.h"

namespace Qz::Proxies {

using Network::NetworkManager;

void NetworkProxy::SetUserProfile(ProfilePtr profile) {
  const std::lock_guard guard(m_lock);
  m_userProfile = std::move(profile);
}

void NetworkProxy::SetGpsList(GpsListPtr gpsList) {
  const std::lock_guard guard(m_lock);
  m_gpsList = std::move(gpsList);
}

void NetworkProxy::AppendCommonRequest(CServerRequest& request) const {
  const std::lock_guard guard(m_lock);
  request.m_sharedUserProfile = m_userProfile;
  request.m_sharedGpsList = m_gpsList;
}

RequestPtr NetworkProxy::CreateCServerRequest(const std::string& url, const ServerAction& action,
                                              std::string data, HandlerPtr handler) {
  auto request = std::make_shared<CServerRequest>();
  request->m_packageList.push_back({action.name, std::move(data)});
  request->m_url = url;
  request->m_responseHandler = std::move(handler);
  request->m_bChunkResponse = action.streamedReply;
  request->m_requestPriority = action.priority;
  request->m_retryCount = action.repeats;
  return request;
}

RequestPtr NetworkProxy::Send(const ServerAction& action, const std::string& url,
                              const CServerRequest::Message& message, HandlerPtr handler) {
  return SendRequest(
      CreateCServerRequest(url, action, message.SerializePartialAsString(), std::move(handler)),
      false);
}

RequestPtr NetworkProxy::Send(const ServerAction& action, const std::string& url,
                              const CServerRequest::Message& message, HandlerPtr handler,
                              const ProfilePtr& ownProfile, const GpsFixPtr& ownFix) {
  auto request =
      CreateCServerRequest(url, action, message.SerializePartialAsString(), std::move(handler));
  request->m_retryCount = action.repeatsOfFullForm;
  request->m_ownUserProfile = ownProfile;
  request->m_ownGpsFix = ownFix;
  return SendRequest(std::move(request), false);
}

RequestPtr NetworkProxy::SendRequest(RequestPtr request, bool isGet) {
  if (request) AppendCommonRequest(*request);
  NetworkManager::GetInstance()->SendRequset(request, isGet);
  return request;
}

void NetworkProxy::CancelRequest(const RequestPtr& request) {
  NetworkManager::GetInstance()->Cancel(request);
}

}  // namespace Qz::Proxies
