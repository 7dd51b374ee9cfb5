#pragma once

#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>
#include <thread>

namespace CPNL {

// A thread that can fail to start. The owner destroys it, which waits for its end, too.
class NeThread {
 public:
  explicit NeThread(std::function<void()> body);
  ~NeThread() { TerminatedWait(); }

  bool IsStarted() const { return m_bStarted; }
  // Waits until the thread has ended. False for a thread that never ran, and from the second call
  // on.
  bool TerminatedWait();

 private:
  std::thread m_Thread;
  bool m_bStarted = false;
};

// Paces a thread and stops it. Any thread may call it.
class NeCondition {
 public:
  // Other values may be used, too.
  enum CONDITION_TYPE : int32_t {
    CONDITION_STOP = 0,  // for good
    CONDITION_RUN = 1,
    CONDITION_START = 2,
  };
  static constexpr int timeout = -1;

  // Wakes the waiting thread, or the next one that waits.
  void SetCondition(CONDITION_TYPE condition);
  // Waits for that, or until the time is over. Returns the condition after the one and `timeout`
  // after the other, but always CONDITION_STOP once it was set.
  int ConditionTimedwait(unsigned milliseconds);

 private:
  std::mutex m_Mutex;
  std::condition_variable m_Changed;
  // Both under the mutex.
  CONDITION_TYPE m_Condition = CONDITION_START;
  bool m_bSignalled = false;
};

}  // namespace CPNL
