#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <string_view>

#include "foundation/util/TaggedLog.h"
#include "server/replies/RTTLogger.h"
#include "server/transport/CommonResponse.h"

namespace Qz::Offboard {

// Who sent a request hears of its reply, on a network worker and inside the handler's lock.
class ReplyObserver {
 public:
  // With each package, before that is handled.
  virtual void ReplyArrives(const Proxies::CServerRequest& request) = 0;
  // Nothing more will come.
  virtual void ClearCServerRequest(const Proxies::CServerRequest& request) = 0;
  virtual void SendMisLog(const std::shared_ptr<DerUvo::Events::SendMISLog>& record) = 0;

 protected:
  virtual ~ReplyObserver() = default;
};

// The frame of every reply handler. It times the round trip and sees to it that the request is
// answered once: a reply that ends without an answer counts as a failed transport, and a failure
// after the answer is not told.
class AbstractResponse : public Proxies::CommonResponse {
 public:
  // Both before the request is sent. The observer outlives the handler.
  void ReportTo(ReplyObserver& observer) { observer_ = &observer; }
  void StartAction(const std::string& action, size_t size) { timer_.StartAction(action, size); }

  // Answers a request that no server could serve, with its failure UNSUPPORTED.
  void Refuse();
  // Once it returns, no callback is running and none will be called. Not from one of them.
  void Cancel();

  void GetResponse(const Proxies::CServerRequest& request, std::string_view name,
                   std::string_view data) final;
  void NetworkError(QzUrl::ErrorCode code, const Proxies::CServerRequest& request) final;
  void ReplyEnded(const Proxies::CServerRequest& request) final;

 protected:
  enum class State {
    Waiting,
    Answered,  // but further packages are still handled
    Closed,
  };

  // All inside the lock. HandleError tells the failure in the way of the request's family.
  virtual void HandleResponse(std::string_view name, std::string_view data) = 0;
  virtual void HandleError(QzUrl::ErrorCode code) = 0;
  // After the last package, for an answer that is put together from several.
  virtual void HandleEnd() {}
  // The reply has ended behind the answer, maybe before all of its packages came.
  virtual void HandleEndOfRest() {}

  // For HandleResponse. A package that does not parse is a failed transport.
  template <typename Message>
  bool ParsePackage(std::string_view data, Message& message) {
    if (message.ParsePartialFromArray(data.data(), static_cast<int>(data.size()))) return true;
    Fail(QzUrl::FAILED);
    return false;
  }
  void Fail(QzUrl::ErrorCode code);

  State state_ = State::Waiting;

 private:
  void SendRoundTrip();

  ReplyObserver* observer_ = nullptr;
  std::mutex lock_;  // guards the timer, the state, and what the derived handlers keep
  RTTLogger timer_;
};

using ReplyHandlerPtr = std::shared_ptr<AbstractResponse>;

inline constexpr Common::TaggedLog logReply{"CServerResponse"}, logSpeech{"DsrService"};

}  // namespace Qz::Offboard
