#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "foundation/tasks/TaskImpl.h"
#include "foundation/tasks/TaskManager.h"
#include "foundation/tasks/Timer.h"
#include "foundation/tasks/threadpool/ThreadPool.h"

namespace Qz::Foundation {

// Admits tasks to a worker pool by priority. Delayed tasks wait in the timer, tasks above their
// priority's limit in its queue; each completion admits at most one of those.
class TaskManagerImpl : public TaskManager {
 public:
  explicit TaskManagerImpl(uint32_t workers);
  // Drops what waits, lets what runs end.
  ~TaskManagerImpl() override;

  // The process's manager: 12 workers, made by the first call and never destroyed.
  static std::shared_ptr<TaskManagerImpl> GetInstance();

  std::shared_ptr<Task> RunTask(std::string callerFile, uint32_t callerLine,
                                std::function<void()> function, uint32_t delay,
                                TaskPriority priority, bool periodic) override;
  std::shared_ptr<Task> RunTask(std::string callerFile, uint32_t callerLine,
                                const std::shared_ptr<Task>& task, uint32_t delay) override;
  void Remove(const std::shared_ptr<Task>& task) override;
  void Resize(uint32_t workers) override;
  void SetLogger(std::shared_ptr<Logger> logger) override;
  void ShutDown() override;

  // For the tasks themselves: a periodic one posts itself again, and each but a transfer reports
  // its run's end.
  std::shared_ptr<Task> RunTask(uint32_t delay, std::shared_ptr<TaskImpl> task);
  void TaskCompleted();

 private:
  using Pool = threadpool::thread_pool<TaskWrapper>;
  using Queue = std::deque<std::shared_ptr<TaskImpl>>;

  void ExecuteTask(const std::shared_ptr<TaskImpl>& task);
  bool RemoveTaskInList(uint32_t priority, const std::shared_ptr<TaskImpl>& task);

  // These need m_stateLock.
  void SetLimits(uint32_t workers);
  bool PushToPool(const std::shared_ptr<TaskImpl>& task);
  void PushTransfer(const std::shared_ptr<TaskImpl>& task);
  // Admits at most one waiting task and returns it.
  std::shared_ptr<TaskImpl> CheckQueueState();

  const std::shared_ptr<WatchDog> m_watchDog;

  std::mutex m_stateLock;  // guards what follows, up to the timer; taken before the pool's monitor
  std::array<Queue, TaskPriorityCount> m_waiting;
  std::array<uint32_t, TaskPriorityCount> m_limits;
  uint32_t m_activeCount = 0;    // tasks handed to the pool whose completion is not yet reported
  std::unique_ptr<Pool> m_pool;  // empty after ShutDown
  std::unique_ptr<Pool> m_transferPool;  // made for the first transfer

  Timer m_timer;
};

}  // namespace Qz::Foundation
