#include "server/tiles/HttpResourceLoader.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/tasks/OwnableTask.h"
#include "foundation/util/Util.h"
#include "http/HttpHeaders.h"
#include "http/QzUrlPool.h"

namespace Qz::Offboard {
namespace {

using Common::FileCache;
using Common::Util;
using Url::urlForLog;

constexpr size_t maxRunning = 4;
constexpr int attempts = 3;
constexpr uint32_t cacheWaitInMs = 300;
constexpr int64_t usualMaxAge = 1800;
constexpr long notModified = 304;

std::string timeCostSince(int ticket) {
  return " timecost:" + std::to_string(int64_t{Util::GetTimeTicket()} - ticket);
}

// For how many seconds a reply may be kept, if at all.
std::optional<int64_t> maxAgeOf(const std::vector<std::string>& headers) {
  std::optional<int64_t> maxAge;
  for (const std::string& line : headers) {
    if (line.find("Cache-Control") == line.npos) continue;
    if (const size_t word = line.find("max-age"); word != line.npos) {
      if (const size_t sign = line.find('=', word); sign != line.npos)
        return std::clamp<int64_t>(std::strtoll(&line[sign + 1], nullptr, 10), 0, INT32_MAX);
      maxAge = usualMaxAge;
    }
    if (line.find("public") != line.npos) return usualMaxAge;
  }
  return maxAge;
}

void store(FileCache& cache, const std::string& url, const std::vector<char>& body,
           const std::vector<std::string>& headers) {
  const auto maxAge = maxAgeOf(headers);
  if (!maxAge) return HttpResourceLoader::log("Insert() false. ", urlForLog(url));
  const int start = Util::GetTimeTicket();
  const int64_t expiry = std::min<int64_t>(Util::GetTimestamp() + *maxAge, FileCache::neverExpires);
  cache.Insert(url, reinterpret_cast<const uint8_t*>(body.data()),
               static_cast<uint32_t>(body.size()), static_cast<int32_t>(expiry));
  HttpResourceLoader::log("Insert(). MaxAge:", *maxAge, " ", urlForLog(url), timeCostSince(start));
}

}  // namespace

std::shared_ptr<HttpResourceLoader> HttpResourceLoader::MakeShared(
    std::shared_ptr<Foundation::TaskManager> taskManager) {
  return std::shared_ptr<HttpResourceLoader>(new HttpResourceLoader(std::move(taskManager)));
}

void HttpResourceLoader::SetCache(std::shared_ptr<FileCache> cache) {
  const std::lock_guard guard(m_mutex);
  m_fileCache.swap(cache);
}

void HttpResourceLoader::Push(const RequestPtr& request) {
  const std::lock_guard guard(m_mutex);
  if (!request || m_running.contains(request) || std::ranges::count(m_buffered, request)) return;
  m_buffered.push_back(request);
  CheckAndSendBufferedRequests();
}

void HttpResourceLoader::Cancel(const RequestPtr& request) {
  const std::lock_guard guard(m_mutex);
  if (const auto running = m_running.extract(request); running && running.mapped())
    running.mapped()->Cancel();
  std::erase(m_buffered, request);
  CheckAndSendBufferedRequests();
}

void HttpResourceLoader::CancelAll() {
  const std::lock_guard guard(m_mutex);
  for (const auto& [request, transfer] : m_running)
    if (transfer) transfer->Cancel();
  m_running.clear();
  m_buffered.clear();
}

void HttpResourceLoader::CheckAndSendBufferedRequests() {
  for (; m_running.size() < maxRunning && !m_buffered.empty(); m_buffered.pop_front()) {
    const RequestPtr request = m_buffered.front();
    m_running.emplace(request, nullptr);
    const Common::OwnableTask task([this, request] { HandleRequest(request); }, weak_from_this());
    m_taskManager->RunTask(__FILE__, __LINE__, task, 0, Foundation::TaskPriority::Medium, false);
  }
}

void HttpResourceLoader::HandleRequest(const RequestPtr& request) {
  std::unique_lock guard(m_mutex);
  const Cache cache = m_fileCache;
  guard.unlock();

  const auto [isFresh, modifiedAt] =
      cache ? cache->ShouldUseCachedVersionOf(request->m_url) : std::pair(false, 0);
  const Body body = isFresh ? GetFromCache(request, cache)
                            : GetFromServer(request, cache,
                                            modifiedAt != 0 ? modifiedAt : QzUrl::unconditionally);

  guard.lock();
  const bool isWanted = m_running.erase(request) > 0;
  CheckAndSendBufferedRequests();
  guard.unlock();
  if (isWanted) request->OnCompleted(body.has_value(), body ? *body : std::string());

  const char* decision = modifiedAt != 0 ? "GetFromServer if modified. " : "GetFromServer. ";
  if (isFresh) decision = "GetFromCache. ";
  if (!cache) decision = "GetFromServer because no cache config. ";
  log("HandleRequest(). " + urlForLog(request->m_url) + " " + decision +
      " responsed:" + std::to_string(isWanted) + " success:" + std::to_string(body.has_value()));
}

HttpResourceLoader::Body HttpResourceLoader::GetFromCache(const RequestPtr& request,
                                                          const Cache& cache) {
  const int start = Util::GetTimeTicket();
  const FileCache::FindResult found = cache->Find(request->m_url, cacheWaitInMs);
  log("Find(). " + urlForLog(request->m_url) + timeCostSince(start));
  if (found.status != FileCache::Status::Fresh && found.status != FileCache::Status::Expired)
    return GetFromServer(request, cache, QzUrl::unconditionally);
  return std::string(reinterpret_cast<const char*>(found.data.get()), found.size);
}

bool HttpResourceLoader::SetTransfer(const RequestPtr& request, std::shared_ptr<QzUrl> transfer) {
  const std::lock_guard guard(m_mutex);
  const auto running = m_running.find(request);
  if (running == m_running.end()) return false;
  running->second = std::move(transfer);
  return true;
}

HttpResourceLoader::Body HttpResourceLoader::GetFromServer(const RequestPtr& request,
                                                           const Cache& cache,
                                                           long ifModifiedSince) {
  for (int attempt = 0; attempt < attempts; ++attempt) {
    std::vector<char> body;
    std::vector<std::string> headers;
    long status = 0;
    auto transfer = QzUrlPool::GetInstance()->Get(request->m_url);
    if (SetTransfer(request, transfer) &&
        transfer->Get(request->m_url, body, headers, ifModifiedSince) == QzUrl::OK)
      transfer->ResponseCode(status);
    const bool isWanted = SetTransfer(request, nullptr);  // before another can take it
    QzUrlPool::GetInstance()->Release(transfer);

    if (status >= 200 && status < 300) {
      if (cache) store(*cache, request->m_url, body, headers);
      return std::string(body.data(), body.size());
    }
    if (!isWanted) break;
    if (status == notModified && ifModifiedSince >= 0) return GetFromCache(request, cache);
  }
  return std::nullopt;
}

}  // namespace Qz::Offboard
