#include "server/replies/AbstractResponse.h"

#include "messages/Constants.h"

namespace Qz::Offboard {

using Common::Util;

// The observer hears of it before the callback, which may send the next one under the same id.
void AbstractResponse::GetResponse(const Proxies::CServerRequest& request, std::string_view name,
                                   std::string_view data) {
  const std::lock_guard guard(lock_);
  logReply("Action=" + std::string(name) + ";Size=" + std::to_string(data.size()));
  if (observer_) observer_->ReplyArrives(request);
  if (name != Constants::PACKAGE_SSO_TOKEN && state_ != State::Closed) HandleResponse(name, data);
  if (!timer_.ActionStarted()) return;
  timer_.EndAction(data.size());
  timer_.RecordMISLog(DerUvo::Events::MISLogAttr_Timestamp, Util::GetTimestampInMs());
  SendRoundTrip();
}

void AbstractResponse::NetworkError(QzUrl::ErrorCode code, const Proxies::CServerRequest& request) {
  constexpr size_t sizeOfAFailure = 4;  // what the usage log's readers take for one
  const std::lock_guard guard(lock_);
  logReply("NetworkError:" + std::to_string(code));
  if (observer_) observer_->ClearCServerRequest(request);
  Fail(code);
  if (!timer_.ActionStarted()) return;
  timer_.EndAction(sizeOfAFailure);
  SendRoundTrip();
}

void AbstractResponse::ReplyEnded(const Proxies::CServerRequest& request) {
  const std::lock_guard guard(lock_);
  if (observer_) observer_->ClearCServerRequest(request);
  if (state_ == State::Waiting) HandleEnd();
  Fail(QzUrl::FAILED);
}

void AbstractResponse::Refuse() {
  const std::lock_guard guard(lock_);
  Fail(QzUrl::UNSUPPORTED);
}

void AbstractResponse::Cancel() {
  const std::lock_guard guard(lock_);
  state_ = State::Closed;
}

void AbstractResponse::Fail(QzUrl::ErrorCode code) {
  if (state_ == State::Waiting)
    HandleError(code);
  else if (state_ == State::Answered)
    HandleEndOfRest();
  state_ = State::Closed;
}

void AbstractResponse::SendRoundTrip() {
  if (observer_) observer_->SendMisLog(timer_.BuildMISLogRequest());
}

}  // namespace Qz::Offboard
