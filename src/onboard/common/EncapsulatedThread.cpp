/*
 * Works off a queue of requests with at most one task posted at a time. HandleRequest queues and
 * StartThread posts the task, whose loop in ThreadTask takes one request after another through
 * TakeNext until none is left or the executor is paused. Requests run and are refused outside
 * lock_, so their callbacks may queue or cancel others.
 */
#include "onboard/common/EncapsulatedThread.h"

#include <exception>
#include <string>

#include "foundation/tasks/OwnableTask.h"
#include "foundation/util/TaggedLog.h"

namespace Qz::Onboard {
namespace {

// False when it threw.
bool attempt(AbstractRequest& request, void (AbstractRequest::*step)()) {
  std::string reason = "unknown";
  try {
    (request.*step)();
    return true;
  } catch (const std::exception& exception) {
    reason = exception.what();
  } catch (...) {
  }
  Common::TaggedLog{"EncapsulatedThread"}.error("A request broke off: ", reason);
  return false;
}

}  // namespace

bool EncapsulatedThread::HandleRequest(const RequestPtr& request) {
  const std::lock_guard lock(lock_);
  if (isRetired_) return false;
  // A null request adds nothing, but still gives waiting work a start.
  if (request) waiting_.push_back(request);
  StartThread();
  return true;
}

void EncapsulatedThread::CancelRequest(int64_t id) {
  CancelIf([id](const AbstractRequest& request, bool) { return request.id == id; });
}

void EncapsulatedThread::CancelAllRequest() {
  CancelIf([](const AbstractRequest&, bool) { return true; });
}

void EncapsulatedThread::MakeWay(const std::function<bool(const AbstractRequest&)>& isCancelled) {
  CancelIf([&](AbstractRequest& request, bool isRunning) {
    if (isCancelled(request)) return true;
    request.GiveWay(isRunning);
    return false;
  });
}

void EncapsulatedThread::Pause() {
  const std::lock_guard lock(lock_);
  isPaused_ = true;
}

void EncapsulatedThread::Resume() {
  const std::lock_guard lock(lock_);
  isPaused_ = false;
  StartThread();
}

void EncapsulatedThread::Retire() {
  std::list<RequestPtr> unserved;
  std::unique_lock lock(lock_);
  isRetired_ = true;
  unserved.swap(waiting_);
  lock.unlock();
  // Refused outside the lock, because an answer runs callbacks. isRetired_ is already set, so
  // nothing can join the queue meanwhile.
  for (const RequestPtr& request : unserved) attempt(*request, &AbstractRequest::Refuse);
  lock.lock();
  // The running request is not aborted, so this lasts as long as it does. Called from that
  // request's own callback, it would wait for ever.
  requestEnded_.wait(lock, [this] { return !current_; });
}

void EncapsulatedThread::StartThread() {
  if (isRunning_ || isPaused_ || waiting_.empty() || !taskManager_) return;
  taskManager_->RunTask(__FILE__, __LINE__,
                        Common::OwnableTask([this] { ThreadTask(); }, weak_from_this()),
                        startDelayMs, Foundation::TaskPriority::Medium, false);
  // Still under lock_, so a worker that starts at once waits in TakeNext until the flag is set. If
  // RunTask throws, the flag stays false and a later call can try again.
  isRunning_ = true;
}

void EncapsulatedThread::ThreadTask() {
  while (const RequestPtr request = TakeNext())
    if (!attempt(*request, &AbstractRequest::RequestAndResponse))
      attempt(*request, &AbstractRequest::Refuse);
}

EncapsulatedThread::RequestPtr EncapsulatedThread::TakeNext() {
  RequestPtr ended;  // its callbacks end outside the lock
  const std::lock_guard lock(lock_);
  ended.swap(current_);
  requestEnded_.notify_all();
  // If Pause and Resume both come during one request, this stays true and no second task is
  // posted. If still paused here, it turns false and Resume posts a new task.
  isRunning_ = !isPaused_ && !waiting_.empty();
  if (isRunning_) {
    current_ = std::move(waiting_.front());
    waiting_.pop_front();
  }
  return current_;
}

}  // namespace Qz::Onboard
