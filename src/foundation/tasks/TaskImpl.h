#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <utility>

#include "foundation/tasks/TaskManager.h"
#include "foundation/tasks/WatchDog.h"

namespace Qz::Foundation {

class TaskManagerImpl;

// A posted function with its trace record. The manager that made it runs it on one worker at a time
// and outlives every run.
class TaskImpl : public Task {
 public:
  TaskImpl(TaskManagerImpl& manager, std::function<void()> function, TaskPriority priority,
           std::weak_ptr<WatchDog> watchDog, TrackInfo track);
  // The other task's function once more; active, whatever the other one is.
  TaskImpl(const TaskImpl& other, TrackInfo track);

  // Calls the function unless the task was cancelled, and reports the completion in any case.
  virtual void Run();
  // Any thread may call it; a run that begins at the same moment may come first.
  void Cancel() { m_active = false; }
  bool IsActive() const { return m_active; }
  TaskPriority GetPriority() const { return m_priority; }
  // Stamps the moment at which the manager hands the task to the pool.
  void StartupSchedule();

 protected:
  TaskManagerImpl& m_manager;

 private:
  void CallFunction() const;

  const std::function<void()> m_function;
  const std::weak_ptr<WatchDog> m_watchDog;
  const TaskPriority m_priority;
  TrackInfo m_track;
  std::atomic<bool> m_active = true;
};

// Posts itself again after each run until it is cancelled.
class PeriodicalTask : public TaskImpl, public std::enable_shared_from_this<PeriodicalTask> {
 public:
  PeriodicalTask(TaskManagerImpl& manager, std::function<void()> function, TaskPriority priority,
                 std::weak_ptr<WatchDog> watchDog, TrackInfo track, uint32_t intervalInMs);
  void Run() override;

 private:
  const uint32_t m_interval;
};

// The pool's job.
class TaskWrapper {
 public:
  explicit TaskWrapper(std::shared_ptr<TaskImpl> task) : m_task(std::move(task)) {}
  void operator()() const { m_task->Run(); }

 private:
  std::shared_ptr<TaskImpl> m_task;
};

}  // namespace Qz::Foundation
