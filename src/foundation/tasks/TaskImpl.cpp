/*
 * Runs a posted function between the watch dog's marks and then tells the manager, which can admit
 * the next waiting task. A PeriodicalTask posts itself again after that, unless it was cancelled
 * in the meantime.
 */
#include "foundation/tasks/TaskImpl.h"

#include <exception>
#include <string>

#include "foundation/tasks/TaskManagerImpl.h"
#include "platform/Log.h"

namespace Qz::Foundation {

TaskImpl::TaskImpl(TaskManagerImpl& manager, std::function<void()> function, TaskPriority priority,
                   std::weak_ptr<WatchDog> watchDog, TrackInfo track)
    : m_manager(manager),
      m_function(std::move(function)),
      m_watchDog(std::move(watchDog)),
      m_priority(priority),
      m_track(std::move(track)) {}

TaskImpl::TaskImpl(const TaskImpl& other, TrackInfo track)
    : TaskImpl(other.m_manager, other.m_function, other.m_priority, other.m_watchDog,
               std::move(track)) {}

void TaskImpl::StartupSchedule() {
  if (const auto watchDog = m_watchDog.lock()) watchDog->MonitorSchedule(m_track);
}

void TaskImpl::Run() {
  // Held for the whole run, so begin and end go to the same watch dog.
  const auto watchDog = m_watchDog.lock();
  if (watchDog) watchDog->MonitorBegin(m_track);
  // A cancelled task still reports below, as the manager counted it when it went to the pool.
  if (m_active) CallFunction();
  if (watchDog) watchDog->MonitorEnd(m_track);
  // Transfers are not counted: PushTransfer leaves m_activeCount alone.
  if (m_priority != TaskPriority::Transfer) m_manager.TaskCompleted();
}

// An exception that got through would cost the manager one of its running places for good.
void TaskImpl::CallFunction() const {
  std::string reason;
  try {
    m_function();
    return;
  } catch (const std::exception& error) {
    reason = error.what();
  } catch (...) {
    reason = "unknown exception";
  }
  Platform::log(Platform::LogPriority::Error, "FoundationLog",
                "task of " + m_track.callerFile + " line: " + std::to_string(m_track.callerLine) +
                    " failed: " + reason);
}

PeriodicalTask::PeriodicalTask(TaskManagerImpl& manager, std::function<void()> function,
                               TaskPriority priority, std::weak_ptr<WatchDog> watchDog,
                               TrackInfo track, uint32_t intervalInMs)
    : TaskImpl(manager, std::move(function), priority, std::move(watchDog), std::move(track)),
      m_interval(intervalInMs) {}

void PeriodicalTask::Run() {
  TaskImpl::Run();
  // With an interval of 1000 ms and a run of 300 ms, starts are at least 1300 ms apart. A cancel
  // that comes just after this test still holds, for the next run finds the task inactive and ends
  // the series.
  if (IsActive()) m_manager.RunTask(m_interval, shared_from_this());
}

}  // namespace Qz::Foundation
