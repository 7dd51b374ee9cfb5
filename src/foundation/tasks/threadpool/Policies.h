#pragma once

#include <deque>
#include <memory>
#include <utility>

namespace threadpool {

// Scheduling policy: jobs run in the order in which they came.
template <class Job>
class fifo_scheduler {
 public:
  bool empty() const { return m_jobs.empty(); }
  void push(Job job) { m_jobs.push_back(std::move(job)); }
  Job pop() {
    Job job = std::move(m_jobs.front());
    m_jobs.pop_front();
    return job;
  }

 private:
  std::deque<Job> m_jobs;
};

// Sets a pool's size. It keeps the pool's core alive, but not the pool from shutting down.
template <class Core>
class resize_controller {
 public:
  explicit resize_controller(std::shared_ptr<Core> core) : m_core(std::move(core)) {}
  bool resize(unsigned size) { return m_core->resize(size); }

 private:
  std::shared_ptr<Core> m_core;
};

// Size policy: the size changes only when asked, so a worker that died is replaced.
struct static_size {
  static unsigned size_after_death(unsigned /*workers*/, unsigned target) { return target; }
};

// Shut-down policy: every job that was scheduled runs to its end, then all workers are joined.
struct wait_for_all_tasks {
  template <class Core>
  static void shutdown(Core& core) {
    core.wait_until_idle();
    core.terminate();
    core.join();
  }
};

}  // namespace threadpool
