#pragma once

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <system_error>
#include <thread>
#include <utility>
#include <vector>

namespace threadpool::detail {

// One worker's thread. Whoever drops a worker without joining it leaves its thread to end by
// itself.
class worker_thread {
 public:
  ~worker_thread() {
    if (m_thread.joinable()) m_thread.detach();
  }

  void join() { m_thread.join(); }

  // Starts a worker on the core's loop; false if the system gives no thread. The core holds its
  // monitor meanwhile, so that the loop can't end before the worker has its thread.
  template <class Core>
  static bool create_and_attach(std::shared_ptr<Core> core) {
    const auto worker = std::make_shared<worker_thread>();
    try {
      worker->m_thread = std::thread([core = std::move(core), worker] { core->work(worker); });
    } catch (const std::system_error&) {
      return false;
    }
    return true;
  }

 private:
  std::thread m_thread;
};

// What the pool and its workers share. Jobs run, and are destroyed, outside the monitor.
template <class Job, template <class> class SchedulingPolicy, class SizePolicy,
          class ShutdownPolicy>
class pool_core : public std::enable_shared_from_this<
                      pool_core<Job, SchedulingPolicy, SizePolicy, ShutdownPolicy>> {
 public:
  bool schedule(Job job) {
    {
      const std::lock_guard lock(m_monitor);
      m_jobs.push(std::move(job));
    }
    m_workAvailable.notify_one();
    return true;
  }

  // Drops the jobs that wait.
  void clear() {
    SchedulingPolicy<Job> dropped;
    const std::lock_guard lock(m_monitor);
    std::swap(dropped, m_jobs);
    m_workerIdle.notify_all();
  }

  // False once the pool shuts down, and when the system gives no more threads.
  bool resize(unsigned size) {
    const std::lock_guard lock(m_monitor);
    return resize_locked(size);
  }

  // Both may be read without the monitor.
  unsigned size() const { return m_workerCount; }
  unsigned active() const { return m_activeWorkerCount; }

  void shutdown() { ShutdownPolicy::shutdown(*this); }

  // The steps of which a shut-down policy is made.

  // Waits until no job is queued or running.
  void wait_until_idle() {
    std::unique_lock lock(m_monitor);
    m_workerIdle.wait(lock, [this] { return m_activeWorkerCount == 0 && m_jobs.empty(); });
  }

  // Ends every worker after the job that it runs.
  void terminate() {
    const std::lock_guard lock(m_monitor);
    m_terminating = true;
    m_targetWorkerCount = 0;
    m_workAvailable.notify_all();
  }

  // Waits for the threads of all workers after terminate().
  void join() {
    std::vector<std::shared_ptr<worker_thread>> workers;
    {
      std::unique_lock lock(m_monitor);
      m_workerIdle.wait(lock, [this] { return m_workerCount == 0; });
      workers.swap(m_terminatedWorkers);
    }
    for (const auto& worker : workers) worker->join();
  }

  // A worker's whole life.
  void work(const std::shared_ptr<worker_thread>& worker) {
    std::unique_lock lock(m_monitor);
    bool alive = true;
    while (alive && m_workerCount <= m_targetWorkerCount) {
      if (m_jobs.empty()) {
        wait_for_work(lock);
        continue;
      }
      Job job = m_jobs.pop();
      lock.unlock();
      alive = run(std::move(job));
      lock.lock();
    }
    --m_workerCount;
    --m_activeWorkerCount;
    m_workerIdle.notify_all();
    if (m_terminating && ShutdownPolicy::joins_workers)
      m_terminatedWorkers.push_back(worker);
    else if (!alive)
      resize_locked(SizePolicy::size_after_death(m_workerCount, m_targetWorkerCount));
  }

 private:
  // False if the job threw, which costs its worker.
  static bool run(Job job) {
    if constexpr (requires { job == nullptr; }) {
      if (job == nullptr) return true;
    }
    try {
      job();
      return true;
    } catch (...) {
      return false;
    }
  }

  void wait_for_work(std::unique_lock<std::mutex>& lock) {
    --m_activeWorkerCount;
    m_workerIdle.notify_all();
    m_workAvailable.wait(lock);
    ++m_activeWorkerCount;
  }

  bool resize_locked(unsigned size) {
    if (m_terminating) return false;
    m_targetWorkerCount = size;
    while (m_workerCount < size) {
      if (!worker_thread::create_and_attach(this->shared_from_this())) return false;
      ++m_workerCount;
      ++m_activeWorkerCount;
    }
    if (m_workerCount > size) m_workAvailable.notify_all();
    return true;
  }

  std::mutex m_monitor;  // guards all that follows
  std::atomic<unsigned> m_workerCount = 0;
  std::atomic<unsigned> m_activeWorkerCount = 0;  // workers that do not wait for a job
  unsigned m_targetWorkerCount = 0;
  bool m_terminating = false;
  SchedulingPolicy<Job> m_jobs;
  std::vector<std::shared_ptr<worker_thread>> m_terminatedWorkers;  // to be joined
  std::condition_variable m_workerIdle;
  std::condition_variable m_workAvailable;
};

}  // namespace threadpool::detail
