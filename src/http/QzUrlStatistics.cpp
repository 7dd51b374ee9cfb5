#include "http/QzUrlStatistics.h"

#include <algorithm>
#include <cassert>
#include <mutex>

#include "foundation/util/Util.h"

std::shared_ptr<QzUrlStatistics> QzUrlStatistics::GetInstance() {
  static const auto* const instance = new auto(std::make_shared<QzUrlStatistics>());
  return *instance;
}

void QzUrlStatistics::Begin(void* handle, const std::string& url) {
  const std::lock_guard guard(m_mutex);
  [[maybe_unused]] const bool isNew = m_requestsInProgress.emplace(handle, url).second;
  assert(isNew);
}

void QzUrlStatistics::End(void* handle, const std::string& url, QzUrl::ErrorCode code,
                          long responseCode, const Figures& figures) {
  const std::lock_guard guard(m_mutex);
  [[maybe_unused]] const size_t ended = m_requestsInProgress.erase(handle);
  assert(ended == 1);
  m_bytesTransferred += static_cast<uint64_t>(figures.sizeDownload + figures.sizeUpload);
  m_requestBuffer.push_back(
      {figures, m_nextRecordId++, url, code, responseCode, Qz::Common::Util::GetTimestamp()});
  if (m_requestBuffer.size() > m_capacity) m_requestBuffer.pop_front();
}

std::vector<QzUrlStatistics::TxRecord> QzUrlStatistics::RequestBuffer() const {
  const std::shared_lock guard(m_mutex);
  return {m_requestBuffer.begin(), m_requestBuffer.end()};
}

size_t QzUrlStatistics::Requests() const {
  const std::shared_lock guard(m_mutex);
  return m_requestsInProgress.size();
}

uint64_t QzUrlStatistics::BytesTransferred() const {
  const std::shared_lock guard(m_mutex);
  return m_bytesTransferred;
}

bool QzUrlStatistics::NetworkReachable() const {
  const std::shared_lock guard(m_mutex);
  return m_nextRecordId > 1 && std::ranges::all_of(m_requestBuffer, TxRecord::isErrorRecord);
}

void QzUrlStatistics::SetRequestBufferSize(unsigned size) {
  const std::lock_guard guard(m_mutex);
  m_capacity = size;
  if (m_requestBuffer.size() > m_capacity) m_requestBuffer.resize(m_capacity);
}
