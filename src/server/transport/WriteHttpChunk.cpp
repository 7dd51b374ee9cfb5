/*
 * Queues the bytes of a feeding thread for a sending worker, with one lock around the queue and
 * its flags and a wake-up after each change.
 */
#include "server/transport/WriteHttpChunk.h"

#include <algorithm>
#include <utility>

namespace Qz::Network {

bool WriteHttpChunk::AddChunkData(const std::vector<char>& chunk) {
  const std::lock_guard guard(m_lock);
  if (m_closed) return false;
  m_chunkData.insert(m_chunkData.end(), chunk.begin(), chunk.end());
  m_changed.notify_one();
  // The former flag is false only for the first chunk, even an empty one, so true is returned
  // once.
  return !std::exchange(m_started, true);
}

void WriteHttpChunk::SetLastChunkFlag() {
  const std::lock_guard guard(m_lock);
  // Has no effect before the first chunk.
  m_lastChunk = m_started;
  m_changed.notify_one();
}

void WriteHttpChunk::Close() {
  const std::lock_guard guard(m_lock);
  m_closed = true;
  m_changed.notify_one();
}

void WriteHttpChunk::StartClock(std::chrono::milliseconds limit) {
  // One deadline for the whole body; chunks do not extend it.
  m_deadline = std::chrono::steady_clock::now() + limit;
}

unsigned WriteHttpChunk::WriteData(char* buffer, unsigned size) {
  std::unique_lock guard(m_lock);
  m_changed.wait_until(guard, m_deadline,
                       [this] { return !m_chunkData.empty() || m_lastChunk || m_closed; });
  // Queued bytes go out before the end or an abort counts, even past the deadline. Ten bytes with
  // a size of 4 leave as 4, 4 and 2.
  if (m_chunkData.empty()) return m_lastChunk ? 0 : abortUpload;
  const size_t count = std::min<size_t>(size, m_chunkData.size());
  const auto end = m_chunkData.begin() + static_cast<std::ptrdiff_t>(count);
  std::copy(m_chunkData.begin(), end, buffer);
  m_chunkData.erase(m_chunkData.begin(), end);
  return static_cast<unsigned>(count);
}

}  // namespace Qz::Network
