#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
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

// A job for prio_scheduler.
struct prio_task_func {
  uint32_t m_priority = 0;  // a larger one runs earlier
  std::function<void()> m_function;

  void operator()() const {
    if (m_function) m_function();
  }
};

// Scheduling policy: the job of the highest priority runs first, equal ones in their order.
template <class Job>
class prio_scheduler {
 public:
  bool empty() const { return m_jobs.empty(); }
  void push(Job job) {
    const uint32_t priority = job.m_priority;
    m_jobs.emplace(priority, std::move(job));
  }
  Job pop() { return std::move(m_jobs.extract(m_jobs.begin()).mapped()); }

 private:
  std::multimap<uint32_t, Job, std::greater<>> m_jobs;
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
  static constexpr bool joins_workers = true;

  template <class Core>
  static void shutdown(Core& core) {
    core.wait_until_idle();
    core.terminate();
    core.join();
  }
};

// Shut-down policy: what waits is dropped, and nobody waits for what runs.
struct immediately {
  static constexpr bool joins_workers = false;

  template <class Core>
  static void shutdown(Core& core) {
    core.terminate();
    core.clear();
  }
};

}  // namespace threadpool
