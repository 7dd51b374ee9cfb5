#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "foundation/log/Logger.h"

namespace Qz::Foundation {

enum class TaskPriority : uint32_t { High = 0, Medium = 1, Low = 2, Transfer = 3 };
inline constexpr uint32_t TaskPriorityCount = 3;  // of those that share the workers

// The handle of posted work, for Remove and for posting the same function again.
class Task {
 public:
  virtual ~Task() = default;
};

// Runs the process's background work. Any thread may call it, tasks included; FoundationFactory
// gives the one instance. High tasks may use all workers, medium ones 0.8 of them and low ones
// half; what is above its limit waits, first in first out. Downloads are transfers, which have
// twelve workers of their own: a server that hangs holds up none of the rest. A task's function
// should not throw: what it throws is logged and dropped.
class TaskManager {
 public:
  virtual ~TaskManager() = default;

  // Runs the function once after `delay` ms, or, if periodic, again and again: first after `delay`
  // ms, then `delay` ms after each run's end. File and line are the caller's, for the trace.
  virtual std::shared_ptr<Task> RunTask(std::string callerFile, uint32_t callerLine,
                                        std::function<void()> function, uint32_t delay,
                                        TaskPriority priority, bool periodic) = 0;
  // Posts the function of an earlier task once more and returns the new task's handle.
  virtual std::shared_ptr<Task> RunTask(std::string callerFile, uint32_t callerLine,
                                        const std::shared_ptr<Task>& task, uint32_t delay) = 0;
  // Cancels a task. A run that has begun goes on to its end; Remove does not wait for it.
  virtual void Remove(const std::shared_ptr<Task>& task) = 0;

  virtual void Resize(uint32_t workers) = 0;
  // Where the traces go; an empty pointer ends them.
  virtual void SetLogger(std::shared_ptr<Logger> logger) = 0;
  // Waits for the tasks that have been admitted; no task starts after it. Not to be called by a
  // task.
  virtual void ShutDown() = 0;
};

}  // namespace Qz::Foundation
