#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "mapview/sources/MapDataProxyFactory.h"

class IQzPreloader;

namespace Qz::Maps {

// The services' side of one engine's sources: their controls, and a cache and a preloader, which
// exist only when they are asked for. Any thread may call it.
class MapClientSupport {
 public:
  explicit MapClientSupport(std::shared_ptr<MapDataProxyFactory> factory)
      : m_proxyFactory(std::move(factory)) {}
  ~MapClientSupport();

  // From now on what comes over HTTP is kept in that file. One that can't be opened is deleted.
  bool CacheCreate(const std::string& path);
  // The file stays.
  void CacheRemove();
  // For its policies and limits; null without one.
  std::shared_ptr<QzCache> Cache() const;

  // It takes the place of the one before, and is not started.
  void PreloaderCreate();
  // Null without one.
  std::shared_ptr<IQzPreloader> Preloader() const;

  // For one feeder at a time.
  IQzMapRouteProxyControl& Routes() const { return m_proxyFactory->GetRouteProxyControl(); }
  IQzMapResourceProxyControl& Resources() const {
    return m_proxyFactory->GetResourceProxyControl();
  }
  IQzMapTrafficDataProxyControl& Traffic() const {
    return m_proxyFactory->GetTrafficDataProxyControl();
  }
  void SetVectorDataBaseURL(const std::string& url) const;
  void SetLandmarkDataBaseURL(const std::string& url) const;

 private:
  const std::shared_ptr<MapDataProxyFactory> m_proxyFactory;
  mutable std::mutex m_mutex;  // guards what follows
  std::shared_ptr<QzCache> m_resourceCache;
  std::shared_ptr<IQzPreloader> m_preloader;
};

}  // namespace Qz::Maps
