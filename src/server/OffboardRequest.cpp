#include "server/OffboardRequest.h"

#include "http/HttpHeaders.h"
#include "messages/server/ProtoDSRReq.pb.h"
#include "server/transport/NetworkManager.h"

namespace Qz::Offboard {
namespace {

using namespace Constants;
using Proxies::DsrProxy;

constexpr char signalPackage[] = "Dsr_Signal";
constexpr char audioPackage[] = "Dsr_Audio";

// A request is logged under the name of its message, with four exceptions.
void logSending(const OffboardRequest::Sending& sending) {
  const std::string_view action = sending.action.name;
  if (action == ACTION_GET_ETA || action == ACTION_GET_MISSING_AUDIO) return;
  std::string name = sending.message.GetTypeName();
  name.erase(0, name.rfind('.') + 1);
  if (action == ACTION_CLIENT_LOGGING) name = action;
  if (action == ACTION_TRAFFIC_SELECTED_REROUTE) {
    name = "ProtoTrafficSelectionRerouteReq";
    if (sending.url.empty())
      OffboardRequest::log("FATAL::url for ", name, " is empty, need cserver configure it");
  }
  OffboardRequest::log(Url::urlForLog(sending.url), " Action = ", name);
}

}  // namespace

void OffboardRequest::SetUserProfile(Proxies::ProfilePtr profile) {
  const std::lock_guard guard(lock_);
  if (profile) userProfile_ = std::move(profile);
}

Proxies::RequestPtr OffboardRequest::SendRequestToCServer(const Sending& sending) {
  logSending(sending);
  sending.handler->StartAction(sending.action.name, sending.message.ByteSizeLong());
  const std::lock_guard guard(lock_);
  sending.proxy.SetUserProfile(userProfile_);
  if (sending.positions) sending.proxy.SetGpsList(sending.positions);
  return sending.proxy.Send(sending.action, sending.url, sending.message, sending.handler);
}

void OffboardRequest::SendRequestToCServer(const std::vector<Proxies::RequestPtr>& requests) {
  const std::lock_guard guard(lock_);
  Proxies::CommonProxy::GetInstance()->SetUserProfile(userProfile_);
  Proxies::CommonProxy::SendRequests(requests);
}

void OffboardRequest::CancelRequest(const Proxies::RequestPtr& request) {
  if (!request) return;
  log(" Action = CancelRequest" + Url::urlForLog(request->m_url));
  Proxies::NetworkProxy::CancelRequest(request);
}

void OffboardRequest::StartDsrRequest(const std::string& url, protocol::ProtoDSRReq message,
                                      Proxies::GpsListPtr positions, ReplyHandlerPtr handler) {
  const std::lock_guard guard(lock_);
  if (dsrRequest_) {
    logSpeech("Error :: OffboardRequest :: init reocognizer but request is not null");
    DsrProxy::CancelRequest(dsrRequest_);  // or it would keep its worker, waiting for more
  }
  logSpeech("OffboardRequest :: create chunk dsr request");
  DsrProxy& proxy = *DsrProxy::GetInstance();
  proxy.SetUserProfile(userProfile_);
  proxy.SetGpsList(std::move(positions));
  dsrRequest_ = DsrProxy::CreateChunkDsrRequest(url, std::move(handler));
  message.mutable_signal()->set_signal("INIT_RECOGNIZER");
  proxy.SendChunkDsrRequest(signalPackage, dsrRequest_, message, false);
}

void OffboardRequest::SendDsrAudio(std::string_view audio) {
  const std::lock_guard guard(lock_);
  if (!dsrRequest_)
    return logSpeech("Error :: OffboardRequest :: try to send audio data but requester is null");
  DsrProxy::SendChunkDataRequest(audioPackage, dsrRequest_, audio, false);
}

void OffboardRequest::SendLastSignal(const char* signal) {
  DsrProxy& proxy = *DsrProxy::GetInstance();
  proxy.SetUserProfile(nullptr);
  proxy.SetGpsList(nullptr);
  protocol::ProtoDSRReq message;
  message.mutable_signal()->set_signal(signal);
  proxy.SendChunkDsrRequest(signalPackage, dsrRequest_, message, true);
}

void OffboardRequest::SendDsrEndOfAudio() {
  const std::lock_guard guard(lock_);
  if (!dsrRequest_)
    return logSpeech("Error :: OffboardRequest :: send end audio signal but requester is null");
  logSpeech("OffboardRequest :: send end audio signal");
  SendLastSignal("END_AUDIO");
}

void OffboardRequest::SendDsrCancel() {
  const std::lock_guard guard(lock_);
  if (!dsrRequest_)
    return logSpeech("Error :: OffboardRequest :: send cancel dsr request but requester is null");
  logSpeech("OffboardRequest :: send cancel dsr request");
  SendLastSignal("DSR_CANCEL");
  DsrProxy::CancelRequest(std::exchange(dsrRequest_, nullptr));
}

void OffboardRequest::CancelDsrRequest() {
  const std::lock_guard guard(lock_);
  DsrProxy::CancelRequest(std::exchange(dsrRequest_, nullptr));
}

void OffboardRequest::ShutDown() { Network::NetworkManager::GetInstance()->Shutdown(); }

}  // namespace Qz::Offboard
