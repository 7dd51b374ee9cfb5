#include "http/QzUrlPool.h"

#include <algorithm>
#include <iterator>

#include "foundation/Factory.h"
#include "foundation/tasks/TaskManager.h"
#include "foundation/util/Util.h"

namespace {

using Qz::Common::Util;

// Scheme, user, host and port in lower case; empty for a URL of blanks.
std::string keyOf(const std::string& url) {
  const size_t first = url.find_first_not_of(' ');
  if (first == url.npos) return {};
  std::string key = Util::ToLower(url.substr(first));
  std::ranges::replace(key, '\\', '/');
  if (key.find("http://") == key.npos && key.find("https://") == key.npos) key = "http://" + key;
  key.resize(std::min(key.find('/', key.find("//") + 2), key.size()));
  return key;
}

bool isBefore(int32_t ticket, int32_t other) {  // tickets wrap
  return static_cast<int32_t>(static_cast<uint32_t>(ticket) - static_cast<uint32_t>(other)) < 0;
}

}  // namespace

QzUrlPool* QzUrlPool::GetInstance() {
  static auto* const instance = new QzUrlPool;
  return instance;
}

std::shared_ptr<QzUrl> QzUrlPool::Get(const std::string& url) {
  if (const std::string key = keyOf(url); !key.empty()) {
    const std::lock_guard guard(m_mutex);
    const auto found = std::ranges::find(m_connections, key, &tagConnectionNode::key);
    if (found != m_connections.end()) {
      auto kept = std::move(found->url);
      m_connections.erase(found);
      return kept;
    }
  }
  return std::make_shared<QzUrl>();
}

void QzUrlPool::Release(std::shared_ptr<QzUrl>& url) {
  auto released = std::move(url);
  long status = 0;
  if (!released || released->ResponseCode(status) != QzUrl::OK || status == 0) return;
  std::string key = keyOf(released->EffectiveURL());

  const std::lock_guard guard(m_mutex);
  if (m_lastFlushTime && isBefore(released->GetCreatedTimeStamp(), *m_lastFlushTime)) return;
  m_connections.insert(m_connections.begin(), {Clock::now(), std::move(key), std::move(released)});
  if (!m_sweepPosted) PostSweep();
}

void QzUrlPool::PostSweep() {
  m_sweepPosted = true;
  Qz::Foundation::FoundationFactory::GetTaskManagerObj()->RunTask(
      __FILE__, __LINE__,
      [this] {
        OnTimeout();
        const std::lock_guard guard(m_mutex);
        m_sweepPosted = false;
        if (!m_connections.empty()) PostSweep();
      },
      static_cast<uint32_t>(m_timeout.count()), Qz::Foundation::TaskPriority::Medium, false);
}

void QzUrlPool::OnTimeout() {
  std::vector<tagConnectionNode> idle;  // closed after the lock is given up
  const std::lock_guard guard(m_mutex);
  const auto firstIdle = std::ranges::find_if(
      m_connections,
      [limit = Clock::now() - m_timeout](const auto& node) { return node.releaseTime <= limit; });
  std::move(firstIdle, m_connections.end(), std::back_inserter(idle));
  m_connections.erase(firstIdle, m_connections.end());
}

void QzUrlPool::FlushPool() {
  std::vector<tagConnectionNode> dropped;
  const std::lock_guard guard(m_mutex);
  m_lastFlushTime = Util::GetTimeTicket();
  dropped.swap(m_connections);
}

void QzUrlPool::SetTimeout(int milliseconds) {
  const std::lock_guard guard(m_mutex);
  m_timeout = std::chrono::milliseconds(std::max(milliseconds, 0));
}
