/*
 * Turns a queued request into a result, from a cache or over HTTP. The constructor hands the base
 * class a handler, which brings the worker's connection up to date under the settings' lock and
 * then runs a Load without it, so a slow transfer holds up no setter. With a cache, a Load looks
 * there first and goes to the server when that has no usable copy; a 304 reply sends it back to
 * the cache. A cancelled load sets no result.
 */
#include "providers/resources/QzThreadedUrlResourceLoader.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/util/Util.h"
#include "providers/resources/QzCache.h"

namespace {

constexpr size_t largestResource = 64 << 20;
constexpr int64_t usualLifeSeconds = 1800;
constexpr long notModified = 304, requestTimeout = 408, tooManyRequests = 429;

// Whether the server may well have the resource, and can't give it just now.
bool isPassingTrouble(long status) {
  // These end as Fail, while another HTTP error such as 404 ends as NotFound.
  return status >= 500 || status == requestTimeout || status == tooManyRequests;
}

// Nothing when the reply is not to be kept.
std::optional<int64_t> lifeSecondsOf(const std::vector<std::string>& headers) {
  std::optional<int64_t> life;
  for (const std::string& line : headers) {
    if (line.find("Cache-Control") == line.npos) continue;
    // This is looked at before "public", so "public, max-age=60" gives 60 seconds and not 1800. A
    // value that is no number gives 0.
    if (const size_t maxAge = line.find("max-age"); maxAge != line.npos) {
      life = usualLifeSeconds;
      if (const size_t equals = line.find('=', maxAge); equals != line.npos)
        return std::clamp<int64_t>(std::strtoll(&line[equals + 1], nullptr, 10), 0, INT32_MAX);
    }
    if (line.find("public") != line.npos) return usualLifeSeconds;
  }
  return life;
}

// One request in a worker's hand. Each step gives the result, or nothing when it was cancelled.
struct Load {
  using Result = std::optional<eQzMapRequestResult>;

  Result HandleRequest() const {
    if (!cache) return GetFromServer(QzUrl::unconditionally);
    const auto [usesCached, modifyTime] = cache->ShouldUseCachedVersionOf(Name());
    if (usesCached) return GetFromCache();
    return GetFromServer(modifyTime != 0 ? modifyTime : QzUrl::unconditionally);
  }

  Result GetFromCache() const {
    const QzCache::FindResult found = cache->Find(Name());
    // An expired copy is good enough, since a 304 leads here too. If the copy has gone meanwhile,
    // the new request has no condition, so it can't come back here and go round in circles.
    if (found.status != QzCache::Status::Fresh && found.status != QzCache::Status::Expired)
      return GetFromServer(QzUrl::unconditionally);
    request.SetResource({found.data, found.size});
    return eQzMapRequestResult_Complete;
  }

  Result GetFromServer(long ifModifiedSince) const {
    if (worker.isCancelled) return std::nullopt;
    std::vector<char> body;
    std::vector<std::string> headers;
    const auto code = worker.url.Get(Name(), body, headers, ifModifiedSince, {}, largestResource);
    if (code == QzUrl::CANCELED) return std::nullopt;
    long status = 0;
    // Without a reply the status stays 0 and fails the test for 2xx below: 0 / 100 is 0, 204 / 100
    // is 2.
    if (code == QzUrl::OK || code == QzUrl::HTTP_ERROR) worker.url.ResponseCode(status);
    if (code == QzUrl::HTTP_ERROR && !isPassingTrouble(status)) return eQzMapRequestResult_NotFound;
    if (status == notModified && ifModifiedSince != QzUrl::unconditionally) return GetFromCache();
    if (status / 100 != 2) return eQzMapRequestResult_Fail;

    const auto resource = QzMapResource::CopyOf({body.data(), body.size()});
    if (const auto life = lifeSecondsOf(headers); life && cache) {
      // The sum is made in 64 bits and capped, as the cache gets 32: 1700000000 + 2147483647 would
      // not fit, and becomes 2147483647.
      const int64_t expiry = std::min<int64_t>(Qz::Common::Util::GetTimestamp() + *life, INT32_MAX);
      cache->Insert(Name(), resource.data.get(), resource.size, static_cast<int32_t>(expiry));
    }
    request.SetResource(resource);
    return eQzMapRequestResult_Complete;
  }

  const std::string& Name() const { return request.GetResourceName(); }

  QzMapResourceData& request;
  QzThreadedResourceLoader::Worker& worker;
  const std::shared_ptr<QzCache> cache;
};

}  // namespace

struct QzThreadedUrlResourceLoader::Settings {
  struct Proxy {
    std::string host;
    int port;
    std::string user, password;
  };

  // Brings the worker's connection up to date, and gives the cache.
  std::shared_ptr<QzCache> applyTo(Worker& worker) {
    const std::lock_guard lock(mutex);
    // The exchange stores the new number and returns the worker's old one. Both start at 0, so a
    // worker leaves its connection alone until a first change; two changes between its requests
    // cost it one update, to the latest.
    if (std::exchange(worker.proxyGeneration, proxyGeneration) == proxyGeneration) return cache;
    if (proxy)
      worker.url.SetProxyConfiguration(proxy->host, proxy->port, proxy->user, proxy->password);
    else
      worker.url.ClearProxyConfiguration();
    return cache;
  }

  void setProxy(std::optional<Proxy> newProxy) {
    const std::lock_guard lock(mutex);
    proxy = std::move(newProxy);
    ++proxyGeneration;
  }

  std::mutex mutex;  // guards what follows
  std::shared_ptr<QzCache> cache;
  std::optional<Proxy> proxy;
  uint32_t proxyGeneration = 0;
};

QzThreadedUrlResourceLoader::QzThreadedUrlResourceLoader(unsigned workerCount)
    : QzThreadedUrlResourceLoader(std::make_shared<Settings>(), workerCount) {}

// The base is built before settings_, so the settings come in as an argument that both can use.
// The handler captures them and not this, which may be gone while it runs.
QzThreadedUrlResourceLoader::QzThreadedUrlResourceLoader(const std::shared_ptr<Settings>& settings,
                                                         unsigned workerCount)
    : QzThreadedResourceLoader(workerCount,
                               [settings](const Request& request, Worker& worker) {
                                 const Load load{*request, worker, settings->applyTo(worker)};
                                 if (const auto result = load.HandleRequest())
                                   request->SetRequestResult(*result);
                               }),
      settings_(settings) {}

void QzThreadedUrlResourceLoader::SetCache(std::shared_ptr<QzCache> cache) {
  const std::lock_guard lock(settings_->mutex);
  // The swap leaves the old cache in the parameter, which is destroyed after the lock is released.
  // A load under way keeps its own reference.
  settings_->cache.swap(cache);
}

void QzThreadedUrlResourceLoader::EnableHttpProxy(const std::string& host, int port,
                                                  const std::string& user,
                                                  const std::string& password) {
  settings_->setProxy(Settings::Proxy{host, port, user, password});
}

void QzThreadedUrlResourceLoader::DisableHttpProxy() { settings_->setProxy(std::nullopt); }
