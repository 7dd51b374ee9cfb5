#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <utility>

#include "foundation/tasks/OwnableTask.h"
#include "foundation/tasks/TaskManager.h"
#include "hybrid/SessionManager.h"
#include "messages/requests/Request.h"

namespace Qz::Hybrid {

using namespace Requests;

// Sees one request through: it goes to the server, and to the device too once the server has failed
// or is late. The source that succeeds first is the only one heard from then on; when both fail,
// the second error is the answer. It is owned by a shared pointer, and lives on while a source
// holds its callbacks. Any thread may call.
//
// The request's callbacks, `onWin` and `toDevice` are called under its lock, which is recursive
// because the device may fail a request before it returns.
template <typename Event>
class TimedHandler : public std::enable_shared_from_this<TimedHandler<Event>> {
 public:
  using Send = std::function<void(const Request<Event>&)>;
  using OnWin = std::function<void(ActionHandleMethod)>;

  TimedHandler(Request<Event> request, Send toDevice, OnWin onWin = {})
      : request_(std::move(request)), toDevice_(std::move(toDevice)), onWin_(std::move(onWin)) {}

  // Once. Without a task manager the server may take as long as it likes.
  void start(const Send& toServer, Foundation::TaskManager* taskManager, uint32_t timeoutMs) {
    toServer(answeredBy(ActionHandleNetwork));
    if (taskManager)
      taskManager->RunTask(
          __FILE__, __LINE__,
          Common::OwnableTask([this] { handleNetworkTimeout(); }, this->weak_from_this()),
          timeoutMs, Foundation::TaskPriority::Medium, false);
  }

  // Nothing is sent or answered afterwards. What the sources have is the caller's to withdraw.
  void cancel() {
    const std::lock_guard lock(lock_);
    isOver_ = true;
  }

  const Event& event() const { return request_.event; }

 private:
  Request<Event> answeredBy(ActionHandleMethod source) {
    const auto self = this->shared_from_this();
    return {request_.event, [self, source](auto& result) { self->succeeded(source, *result); },
            [self, source](auto& error, auto&) { self->failed(source, *error); }};
  }

  bool hears(ActionHandleMethod source) const {
    return !isOver_ && (winner_ ? winner_ == source : failed_ != source);
  }

  void succeeded(ActionHandleMethod source, const ResultOf<Event>& result) {
    const std::lock_guard lock(lock_);
    if (!hears(source)) return;
    if (!std::exchange(winner_, source) && onWin_) onWin_(source);
    request_.succeed(result);
  }

  void failed(ActionHandleMethod source, const ErrorOf<Event>& error) {
    const std::lock_guard lock(lock_);
    if (!hears(source)) return;
    if (!winner_ && !failed_) {
      failed_ = source;
      return askDevice();
    }
    isOver_ = true;
    request_.fail(error);
  }

  void handleNetworkTimeout() {
    const std::lock_guard lock(lock_);
    if (!isOver_ && !winner_) askDevice();
  }

  void askDevice() {
    if (!std::exchange(isDeviceAsked_, true)) toDevice_(answeredBy(ActionHandleLocal));
  }

  const Request<Event> request_;
  const Send toDevice_;
  const OnWin onWin_;

  // Guards all that follows. Taken after the lock of a server's reply, and before the others of the
  // server, the device's and the bus's.
  std::recursive_mutex lock_;
  std::optional<ActionHandleMethod> winner_;
  std::optional<ActionHandleMethod> failed_;  // the first; what it still sends is no answer
  bool isDeviceAsked_ = false;
  bool isOver_ = false;
};

using HybridGetRoutePlanHandler = TimedHandler<Internal::GetRoutePlan>;
using HybridRerouteHandler = TimedHandler<Internal::Reroute>;

}  // namespace Qz::Hybrid
