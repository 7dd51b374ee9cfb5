/*
 * Turns a queue of functions into a chain of turns, one at a time. The front element stands for
 * the turn that is posted or running: post starts the chain when it adds the first element, and
 * runNext passes it on while more are waiting.
 */
#include "foundation/tasks/SerialQueue.h"

#include "foundation/Factory.h"
#include "foundation/tasks/OwnableTask.h"
#include "foundation/tasks/TaskManager.h"

namespace Qz::Foundation {

void SerialQueue::post(std::function<void()> work) {
  const std::lock_guard lock(lock_);
  waiting_.push_back(std::move(work));
  if (waiting_.size() == 1) postTurn();
}

void SerialQueue::postAfter(uint32_t delayMs, std::function<void()> work) {
  FoundationFactory::GetTaskManagerObj()->RunTask(
      __FILE__, __LINE__,
      Common::OwnableTask([this, work = std::move(work)] { post(work); }, weak_from_this()),
      delayMs, TaskPriority::Medium, false);
}

void SerialQueue::postTurn() {
  FoundationFactory::GetTaskManagerObj()->RunTask(
      __FILE__, __LINE__, Common::OwnableTask([this] { runNext(); }, weak_from_this()), 0,
      TaskPriority::Medium, false);
}

void SerialQueue::runNext() {
  // Also after work that throws.
  struct HandOn {
    SerialQueue& queue;
    ~HandOn() {
      const std::lock_guard lock(queue.lock_);
      // Only after the work: with the front gone earlier, post could find the queue empty and
      // start a second turn beside it.
      queue.waiting_.pop_front();
      if (!queue.waiting_.empty()) queue.postTurn();
    }
  } const handOn{*this};

  std::function<void()> work;
  {
    const std::lock_guard lock(lock_);
    // Leaves an empty function in front; the work and its captures are destroyed before HandOn
    // takes the lock.
    work.swap(waiting_.front());
  }
  work();
}

}  // namespace Qz::Foundation
