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
  // True for the first chunk. Chunks that come after `close` are dropped.
  bool AddChunkData(const std::vector<char>& chunk);
  void SetLastChunkFlag();
  // Nothing more is waited for; what is there still goes out.
  void close();

  // For the worker.
  void startClock(std::chrono::milliseconds limit);
  unsigned WriteData(char* buffer, unsigned size) override;

 private:
  std::chrono::steady_clock::time_point deadline_;
  std::mutex lock_;  // guards all that follows
  std::condition_variable changed_;
  std::deque<char> m_chunkData;
  bool started_ = false;
  bool m_lastChunk = false;
  bool closed_ = false;
};

}  // namespace Qz::Network
