#pragma once

#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/util/TaggedLog.h"
#include "server/replies/AbstractResponse.h"
#include "server/transport/DsrProxy.h"
#include "server/transport/ServiceProxies.h"

namespace Qz::Offboard {

// Hands finished messages to their proxies, with the user profile, and holds the one upload of a
// speech recognition. Any thread may call.
class OffboardRequest {
 public:
  static constexpr Common::TaggedLog log{"OffboardRequest"};

  struct Sending {
    Proxies::NetworkProxy& proxy;
    const Proxies::ServerAction& action;
    std::string url;
    const Proxies::CServerRequest::Message& message;
    Proxies::GpsListPtr positions;  // empty: those that last went through this proxy
    ReplyHandlerPtr handler;
  };

  // An empty one changes nothing.
  void SetUserProfile(Proxies::ProfilePtr profile);

  // Starts the handler's round-trip timer.
  Proxies::RequestPtr SendRequestToCServer(const Sending& sending);
  // Requests that the caller has made; they are not timed.
  void SendRequestToCServer(const std::vector<Proxies::RequestPtr>& requests);
  void CancelRequest(const Proxies::RequestPtr& request);

  // Takes the place of an upload that still runs.
  void StartDsrRequest(const std::string& url, protocol::ProtoDSRReq message,
                       Proxies::GpsListPtr positions, ReplyHandlerPtr handler);
  void SendDsrAudio(std::string_view audio);
  // Both end the upload with a signal. After the first its reply is still awaited.
  void SendDsrEndOfAudio();
  void SendDsrCancel();
  // Without a signal.
  void CancelDsrRequest();

  void ShutDown();

 private:
  void SendLastSignal(const char* signal);

  // Guards both, and keeps a proxy's profile and positions for the request that they are set for.
  std::mutex lock_;
  Proxies::ProfilePtr userProfile_;
  Proxies::RequestPtr dsrRequest_;
};

}  // namespace Qz::Offboard
