/*
 * Admits background tasks to a shared thread pool by priority. RunTask wraps the function in a
 * task and passes it, at once or through the timer, to ExecuteTask, which starts it if the count
 * of admitted tasks is below the limit of its priority and otherwise queues it. A finished task
 * calls TaskCompleted, which frees its place and admits at most one waiting task. Transfers go to
 * a pool of their own and are not counted. m_stateLock guards the pools, the limits, the count and
 * the queues.
 */
#include "foundation/tasks/TaskManagerImpl.h"

#include <algorithm>
#include <chrono>
#include <iostream>
#include <thread>
#include <utility>

namespace Qz::Foundation {
namespace {

constexpr uint32_t instanceWorkers = 12;
constexpr uint32_t transferWorkers = 12;
constexpr int resizeAttempts = 5;
constexpr std::chrono::milliseconds ResizePause(50);

}  // namespace

std::shared_ptr<TaskManagerImpl> TaskManagerImpl::GetInstance() {
  // The pointer itself is never deleted, so the instance's destructor does not run when the
  // process ends.
  static const auto* const instance =
      new std::shared_ptr<TaskManagerImpl>(std::make_shared<TaskManagerImpl>(instanceWorkers));
  return *instance;
}

TaskManagerImpl::TaskManagerImpl(uint32_t workers)
    : m_watchDog(std::make_shared<WatchDog>()), m_pool(std::make_unique<Pool>(workers)) {
  SetLimits(workers);
  std::cout << "TaskManagerImpl(" << workers << ")threadpool size=" << m_pool->size()
            << ", Active=" << m_pool->active() << "High Limit=" << m_limits[0]
            << "Medium Limit=" << m_limits[1] << "Low Limit=" << m_limits[2] << std::endl;
}

TaskManagerImpl::~TaskManagerImpl() {
  std::cout << "TaskManagerImpl::~TaskManagerImpl" << std::endl;
  decltype(m_waiting) dropped;  // destroyed outside the lock: a task may hold anything
  {
    const std::lock_guard lock(m_stateLock);
    // Taken out first, so that tasks which finish during the shutdown find none of these to admit.
    dropped.swap(m_waiting);
  }
  m_timer.Stop();
  ShutDown();
}

void TaskManagerImpl::SetLimits(uint32_t workers) {
  // Rounds down: 12 workers give limits of 12, 9 and 6.
  m_limits = {workers, static_cast<uint32_t>(workers * 0.8), static_cast<uint32_t>(workers * 0.5)};
}

std::shared_ptr<Task> TaskManagerImpl::RunTask(std::string callerFile, uint32_t callerLine,
                                               std::function<void()> function, uint32_t delay,
                                               TaskPriority priority, bool periodic) {
  m_watchDog->Trace("[ TaskManager ] RunTask at <", callerFile, "> line: ", callerLine,
                    " prio: ", static_cast<uint32_t>(priority), " IsPeriodical: ", periodic,
                    " delay = ", delay);
  TrackInfo track{std::move(callerFile), callerLine};
  if (periodic)
    return RunTask(delay, std::make_shared<PeriodicalTask>(*this, std::move(function), priority,
                                                           m_watchDog, std::move(track), delay));
  return RunTask(delay, std::make_shared<TaskImpl>(*this, std::move(function), priority, m_watchDog,
                                                   std::move(track)));
}

std::shared_ptr<Task> TaskManagerImpl::RunTask(std::string callerFile, uint32_t callerLine,
                                               const std::shared_ptr<Task>& task, uint32_t delay) {
  m_watchDog->Trace("[ TaskManager ] RunTask at <", callerFile, "> line: ", callerLine,
                    " delay: ", delay);
  const auto original = std::dynamic_pointer_cast<TaskImpl>(task);
  // A null handle, or one of another class, only leaves a trace and gives null.
  if (!original) {
    ExecuteTask(nullptr);
    return nullptr;
  }
  // A plain TaskImpl in any case: the function of a periodic task runs once more, not as a new
  // series.
  return RunTask(
      delay, std::make_shared<TaskImpl>(*original, TrackInfo{std::move(callerFile), callerLine}));
}

std::shared_ptr<Task> TaskManagerImpl::RunTask(uint32_t delay, std::shared_ptr<TaskImpl> task) {
  m_watchDog->Trace("[ TaskManager ] RunTask delay", delay);
  // The timer gets the task twice: to run it, and as the handle by which Remove cancels it.
  if (delay > 0)
    m_timer.Schedule([this, task] { ExecuteTask(task); }, delay, task);
  else
    ExecuteTask(task);
  return task;
}

void TaskManagerImpl::ExecuteTask(const std::shared_ptr<TaskImpl>& task) {
  if (!task) {
    m_watchDog->Trace("[ TaskManager ] task is error!!! task refcount = ", task.use_count());
    return;
  }
  const auto priority = static_cast<uint32_t>(task->GetPriority());
  // Transfer (3) and undefined values have no limit and no queue, so they must not index the
  // arrays.
  const bool known = priority < TaskPriorityCount;
  const std::lock_guard lock(m_stateLock);
  m_watchDog->Trace("[ TaskManager ] ExecuteTask taskPrio=", priority,
                    ", TaskPriorityCount=", TaskPriorityCount, ", m_activeCount=", m_activeCount,
                    ", limit=", known ? m_limits[priority] : 0);
  if (task->GetPriority() == TaskPriority::Transfer) PushTransfer(task);
  if (!known) return;
  // The count is shared by the three priorities. With 12 workers and 9 admitted tasks a medium one
  // waits, while a high one still starts.
  if (m_activeCount < m_limits[priority]) {
    const bool pushed = PushToPool(task);
    m_watchDog->Trace("[ TaskManager ] push task into thread pool ", pushed ? "success" : "fail");
  } else {
    m_waiting[priority].push_back(task);
    m_watchDog->Trace("[ TaskManager ] push task into wait queue");
  }
}

bool TaskManagerImpl::PushToPool(const std::shared_ptr<TaskImpl>& task) {
  ++m_activeCount;
  // Before the handover, as a worker may run the task at once and use the same record.
  task->StartupSchedule();
  return m_pool && m_pool->schedule(TaskWrapper(task));
}

void TaskManagerImpl::PushTransfer(const std::shared_ptr<TaskImpl>& task) {
  if (!m_pool) return;
  // Made with the first transfer, so a process without any has no such workers.
  if (!m_transferPool) m_transferPool = std::make_unique<Pool>(transferWorkers);
  task->StartupSchedule();
  m_transferPool->schedule(TaskWrapper(task));
}

void TaskManagerImpl::TaskCompleted() {
  std::shared_ptr<TaskImpl> admitted;  // let go after the lock: without a pool that is its end
  const std::lock_guard lock(m_stateLock);
  --m_activeCount;
  admitted = CheckQueueState();
}

std::shared_ptr<TaskImpl> TaskManagerImpl::CheckQueueState() {
  std::shared_ptr<TaskImpl> task;
  // High before medium before low. If the count falls from 9 to 8 of 12 workers and no high task
  // waits, the first medium one starts; low ones wait until the count is below 6.
  for (uint32_t priority = 0; priority < TaskPriorityCount && !task; ++priority) {
    Queue& queue = m_waiting[priority];
    if (queue.empty() || m_activeCount >= m_limits[priority]) continue;
    task = std::move(queue.front());
    queue.pop_front();
    PushToPool(task);
    m_watchDog->Trace("[ TaskManager ] push task into thread pool from wait queue");
  }
  m_watchDog->Trace("[ TaskManager ] CheckQueueState completed");
  return task;
}

void TaskManagerImpl::Remove(const std::shared_ptr<Task>& handle) {
  const auto task = std::dynamic_pointer_cast<TaskImpl>(handle);
  bool removed = false;
  if (task) {
    // Before the searches: a task on its way from the timer or a queue to the pool escapes them,
    // but its run then finds it inactive.
    task->Cancel();
    removed = m_timer.Cancel(task);
    for (uint32_t priority = 0; priority < TaskPriorityCount && !removed; ++priority)
      removed = RemoveTaskInList(priority, task);
  }
  m_watchDog->Trace("[ TaskManager ] Remove task ", removed ? "success" : "fail");
}

bool TaskManagerImpl::RemoveTaskInList(uint32_t priority, const std::shared_ptr<TaskImpl>& task) {
  const std::lock_guard lock(m_stateLock);
  Queue& queue = m_waiting[priority];
  const auto place = std::find(queue.begin(), queue.end(), task);
  if (place == queue.end()) return false;
  // Remove still holds the task, so erasing it destroys nothing under the lock.
  queue.erase(place);
  return true;
}

void TaskManagerImpl::Resize(uint32_t workers) {
  const std::lock_guard lock(m_stateLock);
  if (!m_pool || workers == m_pool->size()) return;
  SetLimits(workers);
  bool resized = false;
  // Asks up to five times with a pause of 50 ms after each refusal, 250 ms of pauses at most. The
  // lock is held meanwhile, so posts and completions wait. The transfer pool keeps its size.
  for (int attempt = 0; attempt < resizeAttempts && !resized; ++attempt) {
    resized = m_pool->size_controller().resize(workers);
    if (!resized) std::this_thread::sleep_for(ResizePause);
  }
  m_watchDog->Trace("[ TaskManager ] Resize ", resized ? "success" : "fail",
                    " new size = ", workers, " and thread pool size = ", m_pool->size(),
                    ", actives = ", m_pool->active());
}

void TaskManagerImpl::SetLogger(std::shared_ptr<Logger> logger) {
  m_watchDog->SetLogger(std::move(logger));
}

void TaskManagerImpl::ShutDown() {
  m_watchDog->Trace("TaskManagerImpl::ShutDown");
  std::unique_ptr<Pool> pool, transferPool;  // they shut down outside the lock, which tasks need
  const std::lock_guard lock(m_stateLock);
  // From here on PushToPool and PushTransfer find no pool and start nothing. A later call, such as
  // the destructor's after an explicit one, swaps out empty pointers and has nothing to wait for.
  pool.swap(m_pool);
  transferPool.swap(m_transferPool);
}

}  // namespace Qz::Foundation
