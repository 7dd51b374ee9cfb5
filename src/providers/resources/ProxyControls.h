#pragma once

#include <memory>
#include <string>

#include "renderer/proxies/QzMapDataRequest.h"

class QzCache;

// The side of the proxies from which the map view service sets and feeds them, while the renderer
// uses the other. Any thread may call.

class IQzMapResourceProxyControl {
 public:
  virtual ~IQzMapResourceProxyControl() = default;
  virtual void SetResourcePath(const std::string& path) = 0;
  // For URLs; null for none.
  virtual void SetResourceCache(const std::shared_ptr<QzCache>& cache) = 0;
  // Both hold for the loads that start afterwards.
  virtual void EnableHttpProxy(const std::string& host, int port, const std::string& user,
                               const std::string& password) = 0;
  virtual void DisableHttpProxy() = 0;
};

// One feeder at a time builds a batch of routes: each call extends what the last call above it in
// this list began. The batch shows with the result "complete" and is dropped with any other.
class IQzMapRouteProxyControl {
 public:
  virtual ~IQzMapRouteProxyControl() = default;
  virtual void NewRoute(const std::string& name, const std::string& style,
                        const std::string& arrowStyle) = 0;
  virtual void NewSegment() = 0;
  virtual void NewEdge() = 0;
  virtual void NewEdge(const std::string& style) = 0;
  virtual void AddPoint(double latitude, double longitude, double height) = 0;
  virtual void SetRequestResult(eQzMapRequestResult result) = 0;
  // The routes that show go when the batch comes.
  virtual void Clear() = 0;
};

class IQzMapTrafficDataProxyControl {
 public:
  virtual ~IQzMapTrafficDataProxyControl() = default;
  // It ends in "?" or "&".
  virtual void SetTrafficDataBaseURL(const std::string& url) = 0;
};

class IQzMapLandmarkProxyControl {
 public:
  virtual ~IQzMapLandmarkProxyControl() = default;
  virtual void SetLandmarkBaseURL(const std::string& url) = 0;
};

class IQzMapVectorDataProxyControl {
 public:
  virtual ~IQzMapVectorDataProxyControl() = default;
  virtual void SetVectorMapBaseURL(const std::string& url) = 0;
};
