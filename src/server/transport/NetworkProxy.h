#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "server/common/Protocol.h"
#include "server/transport/CServerRequest.h"

namespace Qz::Proxies {

using HandlerPtr = std::shared_ptr<CommonResponse>;
using ProfilePtr = std::shared_ptr<const protocol::ProtoUserProfile>;
using GpsListPtr = std::shared_ptr<const protocol::ProtoGpsList>;
using GpsFixPtr = std::shared_ptr<const protocol::ProtoGpsFix>;

// How the requests of one server action travel.
struct ServerAction {
  const char* name;
  bool streamedReply = false;
  int32_t priority = CServerRequest::usualPriority;
  int32_t repeats = CServerRequest::usualRepeats;
  int32_t repeatsOfFullForm = repeats;  // with a profile and a fix of the request's own
};

// What the service proxies share: each makes requests, and adds to them the user profile and the
// positions that it holds at that moment. Any thread may call.
class NetworkProxy {
 public:
  // Nobody changes these messages any more. An empty pointer leaves the package out.
  void SetUserProfile(ProfilePtr profile);
  void SetGpsList(GpsListPtr gpsList);

  // All return at once; the request that they return serves to cancel.
  RequestPtr Send(const ServerAction& action, const std::string& url,
                  const CServerRequest::Message& message, HandlerPtr handler);
  // The caller keeps profile and fix alive until the request has gone out.
  RequestPtr Send(const ServerAction& action, const std::string& url,
                  const CServerRequest::Message& message, HandlerPtr handler,
                  const ProfilePtr& ownProfile, const GpsFixPtr& ownFix);
  RequestPtr SendRequest(RequestPtr request, bool isGet);
  static void CancelRequest(const RequestPtr& request);

 protected:
  static RequestPtr CreateCServerRequest(const std::string& url, const ServerAction& action,
                                         std::string data, HandlerPtr handler);
  void AppendCommonRequest(CServerRequest& request) const;

 private:
  mutable std::mutex m_lock;  // guards both
  ProfilePtr m_userProfile;
  GpsListPtr m_gpsList;
};

template <typename Proxy>
class ProcessWideProxy : public NetworkProxy {
 public:
  // Made at the first call and never destroyed.
  static Proxy* GetInstance() {
    static auto* const instance = new Proxy;
    return instance;
  }
};

}  // namespace Qz::Proxies
