#pragma once

#include <mutex>
#include <utility>

#include "renderer/proxies/NullProxyFactory.h"

// The engine's one factory: it answers as the host's does, which may be replaced or taken away at
// any time and from any thread.
class QzMapInternalProxyFactory : public IQzMapProxyFactory {
 public:
  explicit QzMapInternalProxyFactory(IQzMapProxyFactoryPtr outer = nullptr) {
    Set(std::move(outer));
  }

  void Set(IQzMapProxyFactoryPtr outer) {
    if (!outer) outer = std::make_shared<NullProxyFactory>();
    const std::lock_guard lock(mutex_);
    current_.swap(outer);  // the old one ends outside the lock
  }

  std::shared_ptr<IQzMapResourceProxy> GetResourceProxy() override {
    return Current()->GetResourceProxy();
  }
  std::shared_ptr<IQzMapRouteProxy> GetRouteProxy() override { return Current()->GetRouteProxy(); }
  std::shared_ptr<IQzMapTrafficProxy> GetTrafficProxy() override {
    return Current()->GetTrafficProxy();
  }
  std::shared_ptr<IQzMapAnnotationProxy> GetAnnotationProxy() override {
    return Current()->GetAnnotationProxy();
  }
  std::shared_ptr<IQzMapLandmarkProxy> GetLandmarkProxy() override {
    return Current()->GetLandmarkProxy();
  }
  std::shared_ptr<IQzMapRasterTileProxy> GetRasterTileProxy() override {
    return Current()->GetRasterTileProxy();
  }
  std::shared_ptr<IQzMapGlyphProxy> GetGlyphProxy() override { return Current()->GetGlyphProxy(); }
  std::shared_ptr<IQzMapVectorDataProxy> GetVectorDataProxy() override {
    return Current()->GetVectorDataProxy();
  }

 private:
  IQzMapProxyFactoryPtr Current() {
    const std::lock_guard lock(mutex_);
    return current_;
  }

  std::mutex mutex_;
  IQzMapProxyFactoryPtr current_;
};
