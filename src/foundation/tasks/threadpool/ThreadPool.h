#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <utility>

#include "foundation/tasks/threadpool/Policies.h"
#include "foundation/tasks/threadpool/detail/PoolCore.h"

namespace threadpool {

// A fixed set of threads that run jobs. Any thread may schedule jobs, and a job may too. Copies of
// the pool share it; when the last one goes it shuts down, which its own workers must not do under
// a policy that waits for them.
template <class Job = std::function<void()>,
          template <class> class SchedulingPolicy = fifo_scheduler, class SizePolicy = static_size,
          class ShutdownPolicy = wait_for_all_tasks>
class thread_pool {
 public:
  explicit thread_pool(unsigned size)
      : m_core(std::make_shared<core>()),
        m_shutdownTrigger(nullptr, [core = m_core](std::nullptr_t) { core->shutdown(); }) {
    m_core->resize(size);
  }

  bool schedule(Job job) { return m_core->schedule(std::move(job)); }
  // Drops the jobs that wait.
  void clear() { m_core->clear(); }
  // Before the last copy goes. Jobs that are scheduled afterwards never run.
  void shutdown() { m_core->shutdown(); }
  // `size_controller().resize(n)` changes the number of workers; surplus ones end after their job.
  auto size_controller() { return resize_controller(m_core); }
  unsigned size() const { return m_core->size(); }
  // Workers that run a job or have not yet begun to wait for one.
  unsigned active() const { return m_core->active(); }

 private:
  using core = detail::pool_core<Job, SchedulingPolicy, SizePolicy, ShutdownPolicy>;
  std::shared_ptr<core> m_core;
  std::shared_ptr<void> m_shutdownTrigger;
};

}  // namespace threadpool
