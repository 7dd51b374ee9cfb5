#pragma once

#include <atomic>
#include <utility>

#include "onboard/common/AbstractRequest.h"
#include "onboard/common/Errors.h"

namespace Qz::Onboard {

// What all kinds of request share: the event, and callbacks that fall silent at an abort.
template <typename Event>
class MicroRequest : public AbstractRequest {
 public:
  void Abort() final {
    isAborted_ = true;
    AbortEngine();
  }
  void Refuse() override {
    if (!isAnswered_) FailureResponse(refusalOf(GetEvent()));
  }
  // For any thread: whether the first part of its answer is out.
  bool HasBegunToAnswer() const { return hasBegunToAnswer_; }

 protected:
  explicit MicroRequest(Request<Event> request)
      : AbstractRequest(requestIdOf(request.event)), request_(std::move(request)) {}

  virtual void AbortEngine() = 0;

  const Event& GetEvent() const { return request_.event; }
  bool IsAborted() const { return isAborted_; }

  void SuccessResponse(ResultOf<Event> result, bool isLast = true) {
    isAnswered_ = isLast;
    hasBegunToAnswer_ = true;
    if (!isAborted_) request_.succeed(std::move(result));
  }
  void FailureResponse(ErrorOf<Event> error) {
    isAnswered_ = true;
    if (!isAborted_) request_.fail(std::move(error));
  }

 private:
  const Request<Event> request_;
  std::atomic<bool> isAborted_ = false;
  std::atomic<bool> hasBegunToAnswer_ = false;
  bool isAnswered_ = false;
};

}  // namespace Qz::Onboard
