/*
 * Keeps the optional cache and preloader of one engine and passes base URLs on to the proxies'
 * controls. The mutex covers replacing and reading both pointers; callers get shared copies, which
 * stay valid after a replacement.
 */
#include "mapview/sources/MapClientSupport.h"

#include <cstdio>

#include "providers/resources/QzCache.h"
#include "renderer/preload/IQzPreloader.h"

namespace Qz::Maps {

MapClientSupport::~MapClientSupport() {
  if (m_preloader) m_preloader->Stop();
}

bool MapClientSupport::CacheCreate(const std::string& path) {
  const std::lock_guard lock(m_mutex);
  auto cache = std::make_shared<QzCache>(path);
  // A failed open leaves the former cache in use; the new object is let go before its file is
  // deleted.
  if (!cache->Open()) {
    cache.reset();
    std::remove(path.c_str());
    return false;
  }
  m_resourceCache = cache;
  Resources().SetResourceCache(cache);
  return true;
}

void MapClientSupport::CacheRemove() {
  const std::lock_guard lock(m_mutex);
  // The resource control is told only if there was a cache, so a second call does nothing.
  if (std::exchange(m_resourceCache, nullptr)) Resources().SetResourceCache(nullptr);
}

std::shared_ptr<QzCache> MapClientSupport::Cache() const {
  const std::lock_guard lock(m_mutex);
  return m_resourceCache;
}

void MapClientSupport::PreloaderCreate() {
  const std::lock_guard lock(m_mutex);
  if (m_preloader) m_preloader->Stop();
  m_preloader = IQzPreloader::CreatePreloader(m_proxyFactory);
}

std::shared_ptr<IQzPreloader> MapClientSupport::Preloader() const {
  const std::lock_guard lock(m_mutex);
  return m_preloader;
}

void MapClientSupport::SetVectorDataBaseURL(const std::string& url) const {
  m_proxyFactory->GetVectorDataProxyControl().SetVectorMapBaseURL(url);
}

void MapClientSupport::SetLandmarkDataBaseURL(const std::string& url) const {
  m_proxyFactory->GetLandmarkProxyControl().SetLandmarkBaseURL(url);
}

}  // namespace Qz::Maps
