/*
 * Answers every getter with null, the interface's sign for a missing source.
 * QzMapInternalProxyFactory puts an instance in place of a null host factory, so that its getters
 * can forward without a test; callers must still check the proxy they get.
 */
#pragma once

#include "renderer/proxies/IQzMapProxies.h"

// Has no source of any kind; a base for a factory that has only some.
class NullProxyFactory : public IQzMapProxyFactory {
 public:
  std::shared_ptr<IQzMapResourceProxy> GetResourceProxy() override { return nullptr; }
  std::shared_ptr<IQzMapRouteProxy> GetRouteProxy() override { return nullptr; }
  std::shared_ptr<IQzMapTrafficProxy> GetTrafficProxy() override { return nullptr; }
  std::shared_ptr<IQzMapAnnotationProxy> GetAnnotationProxy() override { return nullptr; }
  std::shared_ptr<IQzMapLandmarkProxy> GetLandmarkProxy() override { return nullptr; }
  std::shared_ptr<IQzMapRasterTileProxy> GetRasterTileProxy() override { return nullptr; }
  std::shared_ptr<IQzMapGlyphProxy> GetGlyphProxy() override { return nullptr; }
  std::shared_ptr<IQzMapVectorDataProxy> GetVectorDataProxy() override { return nullptr; }
};
