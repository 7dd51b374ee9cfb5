/*
 * Lets threads pace and end another one: SetCondition leaves a value and a flag under the mutex,
 * ConditionTimedwait uses the flag up, and TerminatedWait joins the thread once its body has
 * returned.
 */
#include "positioning/engine/Threads.h"

#include <chrono>
#include <system_error>
#include <utility>

namespace CPNL {

NeThread::NeThread(std::function<void()> body) {
  try {
    m_Thread = std::thread(std::move(body));
    m_bStarted = true;
  } catch (const std::system_error&) {
    // The system has no more threads, which IsStarted tells.
  }
}

bool NeThread::TerminatedWait() {
  if (!m_Thread.joinable()) return false;
  m_Thread.join();
  return true;
}

void NeCondition::SetCondition(CONDITION_TYPE condition) {
  {
    const std::lock_guard lock(m_Mutex);
    if (m_Condition != CONDITION_STOP) m_Condition = condition;
    m_bSignalled = true;
  }
  m_Changed.notify_one();
}

int NeCondition::ConditionTimedwait(unsigned milliseconds) {
  std::unique_lock lock(m_Mutex);
  // The flag also catches a signal that came before the wait began.
  const bool signalled = m_Changed.wait_for(lock, std::chrono::milliseconds(milliseconds), [this] {
    return m_bSignalled || m_Condition == CONDITION_STOP;
  });
  // Several signals before a wait count as one, with the last value.
  m_bSignalled = false;
  return signalled ? m_Condition : timeout;
}

}  // namespace CPNL
