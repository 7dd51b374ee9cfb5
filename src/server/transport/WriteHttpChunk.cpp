#include "server/transport/WriteHttpChunk.h"

#include <algorithm>
#include <utility>

namespace Qz::Network {

bool WriteHttpChunk::AddChunkData(const std::vector<char>& chunk) {
  const std::lock_guard guard(lock_);
  if (closed_) return false;
  m_chunkData.insert(m_chunkData.end(), chunk.begin(), chunk.end());
  changed_.notify_one();
  return !std::exchange(started_, true);
}

void WriteHttpChunk::SetLastChunkFlag() {
  const std::lock_guard guard(lock_);
  m_lastChunk = started_;
  changed_.notify_one();
}

void WriteHttpChunk::close() {
  const std::lock_guard guard(lock_);
  closed_ = true;
  changed_.notify_one();
}

void WriteHttpChunk::startClock(std::chrono::milliseconds limit) {
  deadline_ = std::chrono::steady_clock::now() + limit;
}

unsigned WriteHttpChunk::WriteData(char* buffer, unsigned size) {
  std::unique_lock guard(lock_);
  changed_.wait_until(guard, deadline_,
                      [this] { return !m_chunkData.empty() || m_lastChunk || closed_; });
  if (m_chunkData.empty()) return m_lastChunk ? 0 : abortUpload;
  const size_t count = std::min<size_t>(size, m_chunkData.size());
  const auto end = m_chunkData.begin() + static_cast<std::ptrdiff_t>(count);
  std::copy(m_chunkData.begin(), end, buffer);
  m_chunkData.erase(m_chunkData.begin(), end);
  return static_cast<unsigned>(count);
}

}  // namespace Qz::Network
