#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "http/QzUrl.h"

// Keeps the objects of finished transfers for a few seconds, so that the next transfer to the same
// scheme and host finds the connection open: Get one, make the transfer, Release it. Any thread may
// call.
class QzUrlPool {
 public:
  // Made at the first call and never destroyed.
  static QzUrlPool* GetInstance();

  // The object that was released last for this scheme and host, or a new one.
  std::shared_ptr<QzUrl> Get(const std::string& url);
  // Empties the pointer. An object whose last transfer got no answer is not kept.
  void Release(std::shared_ptr<QzUrl>& url);

  // Drops what has been idle for the time-out; the task manager calls it while anything is kept.
  void OnTimeout();
  // Drops all, and keeps no object that was made before now.
  void FlushPool();
  void SetTimeout(int milliseconds);

 private:
  using Clock = std::chrono::steady_clock;

  struct tagConnectionNode {
    Clock::time_point releaseTime;
    std::string key;
    std::shared_ptr<QzUrl> url;
  };

  QzUrlPool() = default;
  void PostSweep();

  std::mutex m_mutex;  // guards all that follows; taken before the task manager's lock
  std::vector<tagConnectionNode> m_connections;  // the newest first
  std::chrono::milliseconds m_timeout{5000};
  std::optional<int32_t> m_lastFlushTime;  // a time ticket
  bool m_sweepPosted = false;
};
