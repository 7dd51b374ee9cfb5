#pragma once

#include <memory>

#include "providers/resources/ProxyControls.h"
#include "renderer/proxies/IQzMapProxies.h"

class QzGenericLandmarkProxy;
class QzGenericRouteProxy;
class QzGenericTrafficHttpProxy;

namespace Qz::Maps {

class SharedThreadMapAdapter;
class SharedVectorDataProxy;

// The sources of one engine: one proxy of each kind, made with it and never null. The setting
// "EncryptForCNMap" = "1" shifts its imagery into the frame of Chinese maps, and
// "MapEngineResourcePath" names another folder for its files. Any thread may call it.
class MapDataProxyFactory : public IQzMapProxyFactory {
 public:
  explicit MapDataProxyFactory(std::shared_ptr<SharedThreadMapAdapter> tiles);

  std::shared_ptr<IQzMapResourceProxy> GetResourceProxy() override { return m_resourceProxy; }
  std::shared_ptr<IQzMapRouteProxy> GetRouteProxy() override;
  std::shared_ptr<IQzMapTrafficProxy> GetTrafficProxy() override;
  std::shared_ptr<IQzMapAnnotationProxy> GetAnnotationProxy() override { return m_annotationProxy; }
  std::shared_ptr<IQzMapLandmarkProxy> GetLandmarkProxy() override;
  std::shared_ptr<IQzMapRasterTileProxy> GetRasterTileProxy() override { return m_rasterTileProxy; }
  std::shared_ptr<IQzMapGlyphProxy> GetGlyphProxy() override { return m_glyphProxy; }
  std::shared_ptr<IQzMapVectorDataProxy> GetVectorDataProxy() override;

  IQzMapResourceProxyControl& GetResourceProxyControl() const { return *m_resourceControl; }
  IQzMapRouteProxyControl& GetRouteProxyControl() const;
  IQzMapTrafficDataProxyControl& GetTrafficDataProxyControl() const;
  IQzMapLandmarkProxyControl& GetLandmarkProxyControl() const;
  IQzMapVectorDataProxyControl& GetVectorDataProxyControl() const;

 private:
  std::shared_ptr<IQzMapResourceProxy> m_resourceProxy;
  std::shared_ptr<IQzMapResourceProxyControl> m_resourceControl;
  std::shared_ptr<QzGenericRouteProxy> m_routeProxy;
  std::shared_ptr<QzGenericTrafficHttpProxy> m_trafficProxy;
  std::shared_ptr<QzGenericLandmarkProxy> m_landmarkProxy;
  std::shared_ptr<SharedVectorDataProxy> m_vectorDataProxy;
  std::shared_ptr<IQzMapAnnotationProxy> m_annotationProxy;
  std::shared_ptr<IQzMapRasterTileProxy> m_rasterTileProxy;
  std::shared_ptr<IQzMapGlyphProxy> m_glyphProxy;
};

}  // namespace Qz::Maps
