#pragma once

#include "server/common/Request.h"
#include "server/replies/AbstractResponse.h"

namespace Qz::Offboard {

// A reply handler that is bound to its own copy of the request event and to its callbacks.
template <typename Event>
class CServerResponse : public AbstractResponse {
 public:
  explicit CServerResponse(const Request<Event>& request) : request_(request) {
    request_.event.copyFrom(request.event);
  }

 protected:
  const Event& Asked() const { return request_.event; }

  void SuccessResponse(const ResultOf<Event>& result, State next = State::Closed) {
    state_ = next;
    request_.succeed(result);
  }
  void FailureResponse(const ErrorOf<Event>& error, State next = State::Closed) {
    state_ = next;
    request_.fail(error);
  }

 private:
  Request<Event> request_;
};

inline constexpr char anyPackage[] = "";

// The handler of a reply that is one message, in the first package of that name.
template <typename Event, typename Message, const char* packageName>
class MessageResponse : public CServerResponse<Event> {
 public:
  using CServerResponse<Event>::CServerResponse;

 protected:
  virtual void Answer(const Message& message) = 0;

 private:
  void HandleResponse(std::string_view name, std::string_view data) final {
    Message message;
    if ((*packageName == 0 || name == packageName) && this->ParsePackage(data, message))
      Answer(message);
  }
};

}  // namespace Qz::Offboard
