#pragma once

#include <condition_variable>
#include <cstdint>
#include <functional>
#include <list>
#include <memory>
#include <mutex>

#include "foundation/tasks/TaskManager.h"
#include "onboard/common/AbstractRequest.h"

namespace Qz::Onboard {

// An executor: runs requests one at a time, in their order, on the task manager's workers. Any
// thread may call. It is owned by a shared pointer. Requests run and answer outside its lock; only
// their Abort and GiveWay are called under it.
class EncapsulatedThread : public std::enable_shared_from_this<EncapsulatedThread> {
 public:
  using RequestPtr = std::shared_ptr<AbstractRequest>;

  // Before an idle executor begins, so that a burst of requests costs one task.
  static constexpr uint32_t startDelayMs = 50;

  // Without a task manager requests wait for ever.
  explicit EncapsulatedThread(std::shared_ptr<Foundation::TaskManager> taskManager)
      : taskManager_(std::move(taskManager)) {}

  // False, and the request untouched, once it is retired.
  bool HandleRequest(const RequestPtr& request);

  // These drop what waits and abort what runs, without an answer.
  void CancelRequest(int64_t id);
  void CancelAllRequest();
  // Cancels the requests that pass the test, and asks the others to give way.
  void MakeWay(const std::function<bool(const AbstractRequest&)>& isCancelled);
  // The test is called under the lock, with the request and whether it runs.
  template <typename Test>
  void CancelIf(Test isCancelled) {
    const std::lock_guard lock(lock_);
    if (current_ && isCancelled(*current_, true)) current_->Abort();
    waiting_.remove_if([&](const RequestPtr& request) { return isCancelled(*request, false); });
  }

  // The running request ends; no other begins until Resume.
  void Pause();
  void Resume();

  // For good: refuses the requests that wait and returns when the running one has ended. Not from
  // a request's callback.
  void Retire();

 private:
  void StartThread();  // needs lock_
  void ThreadTask();
  RequestPtr TakeNext();

  const std::shared_ptr<Foundation::TaskManager> taskManager_;

  std::mutex lock_;  // guards all that follows; taken before the task manager's
  std::condition_variable requestEnded_;
  std::list<RequestPtr> waiting_;
  RequestPtr current_;
  bool isRunning_ = false;  // ThreadTask is posted or at work
  bool isPaused_ = false;
  bool isRetired_ = false;
};

using ServiceThread = EncapsulatedThread;

}  // namespace Qz::Onboard
