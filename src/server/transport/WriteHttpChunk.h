#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <vector>

#include "http/QzUrl.h"

namespace Qz::Network {

// The body of an upload that one thread feeds while a worker sends it. A body that is cancelled or
// out of time before it has its last chunk aborts the transfer, so that it never keeps its worker.
class WriteHttpChunk : public WriteHttpChunkListener {
 public:
  // True for the first chunk. Chunks that come after `Close` are dropped.
  bool AddChunkData(const std::vector<char>& chunk);
  void SetLastChunkFlag();
  // Nothing more is waited for; what is there still goes out.
  void Close();

  // For the worker.
  void StartClock(std::chrono::milliseconds limit);
  unsigned WriteData(char* buffer, unsigned size) override;

 private:
  std::chrono::steady_clock::time_point m_deadline;
  std::mutex m_lock;  // guards all that follows
  std::condition_variable m_changed;
  std::deque<char> m_chunkData;
  bool m_started = false;
  bool m_lastChunk = false;
  bool m_closed = false;
};

}  // namespace Qz::Network
