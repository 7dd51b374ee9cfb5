/*
 * Keeps callbacks sorted by due time and runs them one after another on a single thread. Schedule,
 * Cancel and Stop change the entries under the lock; the thread takes out the earliest due entry
 * and calls it unlocked, so a callback may itself schedule or cancel.
 */
#include "foundation/tasks/Timer.h"

#include <algorithm>
#include <iostream>
#include <utility>

namespace Qz::Foundation {

Timer::Timer() : m_thread([this] { TimerProc(); }) {}

Timer::~Timer() { Stop(); }

void Timer::Schedule(std::function<void()> callback, uint32_t delayInMs,
                     std::shared_ptr<Task> task) {
  const auto due = Clock::now() + std::chrono::milliseconds(delayInMs);
  const std::lock_guard lock(m_lock);
  if (m_stopped) return;
  m_entries.emplace(due, TimeTask{std::move(callback), std::move(task)});
  m_changed.notify_one();
}

bool Timer::Cancel(const std::shared_ptr<Task>& task) {
  if (!task) return false;
  decltype(m_entries)::node_type dropped;  // destroyed after the lock: the task may hold anything
  const std::lock_guard lock(m_lock);
  const auto entry = std::find_if(m_entries.begin(), m_entries.end(),
                                  [&](const auto& item) { return item.second.task == task; });
  if (entry == m_entries.end()) return false;
  dropped = m_entries.extract(entry);
  return true;
}

void Timer::Stop() {
  decltype(m_entries) dropped;
  {
    const std::lock_guard lock(m_lock);
    m_stopped = true;
    dropped.swap(m_entries);
    m_changed.notify_one();
  }
  // Joined without the lock, which the thread needs to see m_stopped. A callback already taken
  // finishes first.
  if (m_thread.joinable()) m_thread.join();
}

std::optional<Timer::TimeTask> Timer::GetExpiredTask() {
  std::unique_lock lock(m_lock);
  while (!m_stopped) {
    if (m_entries.empty()) {
      m_changed.wait(lock);
      continue;
    }
    // A copy, since Cancel may remove the entry during the wait. Each wake-up looks again: if the
    // first entry is due in 500 ms, a new one for 100 ms shortens the wait.
    const auto due = m_entries.begin()->first;
    if (due <= Clock::now()) return std::move(m_entries.extract(m_entries.begin()).mapped());
    m_changed.wait_until(lock, due);
  }
  return {};
}

void Timer::TimerProc() {
  std::cout << "Start Timer Proc for TaskManager" << std::endl;
  while (const auto entry = GetExpiredTask()) entry->callback();
  std::cout << "Finished Timer Proc for TaskManager" << std::endl;
}

}  // namespace Qz::Foundation
