/*
 * Posts the follower's work to the thread pool and drops it if the follower has been released by
 * the time it runs.
 */
#include "follower/FollowerState.h"

#include "foundation/tasks/OwnableTask.h"

namespace Qz::Navigation {

void FollowerState::post(const std::weak_ptr<void>& token, uint32_t delayMs,
                         Foundation::TaskPriority priority, std::function<void()> work) {
  auto gated = [this, work = std::move(work)] {
    // Held until work() returns; being shared, it lets tasks run side by side.
    const std::shared_lock gate(taskGate);
    if (!isReleased) work();
  };
  service->GetThreadPool()->RunTask(__FILE__, __LINE__,
                                    Common::DoubleOwnableTask(std::move(gated), owner, token),
                                    delayMs, priority, false);
}

}  // namespace Qz::Navigation
