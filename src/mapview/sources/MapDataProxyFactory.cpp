/*
 * Builds the whole set of proxies in the constructor and afterwards only hands them out, which is
 * why the getters need no lock. The resource proxy comes first because others are built on it. The
 * renderer's getters and the control getters lead to the same objects, so what is set through a
 * control acts on the proxy that serves the requests.
 */
#include "mapview/sources/MapDataProxyFactory.h"

#include "foundation/util/FileSystem.h"
#include "foundation/util/TaggedLog.h"
#include "mapview/sources/DerUvoFreeTypeGlyphProxy.h"
#include "mapview/sources/SharedVectorDataProxy.h"
#include "providers/QzGenericAnnotationHttpProxy.h"
#include "providers/QzGenericLandmarkProxy.h"
#include "providers/QzGenericRouteProxy.h"
#include "providers/QzGenericTrafficHttpProxy.h"
#include "providers/china/QzCNResourceProxy.h"
#include "providers/raster/QzGenericRasterTileProxy.h"
#include "providers/resources/QzGenericResourceProxy.h"
#include "providers/resources/ServerSettings.h"

namespace Qz::Maps {
namespace {

// Handed to the resource proxy as a function. The setting is read at each call; when it is empty,
// the name is looked up among the app's own resources.
std::string ConfigFilePlace(const std::string& name) {
  using Foundation::SimpleFileSystem;
  const std::string folder = ServerSettings::read("MapEngineResourcePath");
  if (folder.empty()) return SimpleFileSystem::GetResourceFileName(name);
  std::string path = SimpleFileSystem::ConcatenatePath(folder, name);
  Common::TaggedLog{"MapDataProxyFactory"}("Using secret setting for MapEngine resource path: ",
                                           path);
  return path;
}

}  // namespace

MapDataProxyFactory::MapDataProxyFactory(std::shared_ptr<SharedThreadMapAdapter> tiles) {
  const auto generic = std::make_shared<QzGenericResourceProxy>(ConfigFilePlace);
  // Both pointers must refer to one object, or the controls would steer a proxy that the renderer
  // doesn't ask.
  const auto useForResources = [this](const auto& proxy) {
    m_resourceProxy = proxy;
    m_resourceControl = proxy;
  };
  if (ServerSettings::read("EncryptForCNMap") == "1")
    useForResources(std::make_shared<QzCNResourceProxy>(generic, generic));
  else
    useForResources(generic);

  m_routeProxy = std::make_shared<QzGenericRouteProxy>();
  // Traffic is always given the generic proxy, while landmarks and raster tiles below get
  // whichever was chosen above.
  m_trafficProxy = std::make_shared<QzGenericTrafficHttpProxy>(generic);
  m_landmarkProxy = std::make_shared<QzGenericLandmarkProxy>(m_resourceProxy);
  // Its constructor starts the adapter's workers through shared_from_this, so tiles must not be
  // null and must already be owned by a shared_ptr.
  m_vectorDataProxy = std::make_shared<SharedVectorDataProxy>(std::move(tiles));
  m_annotationProxy = std::make_shared<QzGenericAnnotationHttpProxy>();
  m_rasterTileProxy = std::make_shared<QzGenericRasterTileProxy>(m_resourceProxy);
  m_glyphProxy = std::make_shared<DerUvoFreeTypeGlyphProxy>();
}

// These getters are defined here because the header only declares the proxy classes, and turning
// them into their interfaces needs the full types.
std::shared_ptr<IQzMapRouteProxy> MapDataProxyFactory::GetRouteProxy() { return m_routeProxy; }
std::shared_ptr<IQzMapTrafficProxy> MapDataProxyFactory::GetTrafficProxy() {
  return m_trafficProxy;
}
std::shared_ptr<IQzMapLandmarkProxy> MapDataProxyFactory::GetLandmarkProxy() {
  return m_landmarkProxy;
}
std::shared_ptr<IQzMapVectorDataProxy> MapDataProxyFactory::GetVectorDataProxy() {
  return m_vectorDataProxy;
}

IQzMapRouteProxyControl& MapDataProxyFactory::GetRouteProxyControl() const { return *m_routeProxy; }
IQzMapTrafficDataProxyControl& MapDataProxyFactory::GetTrafficDataProxyControl() const {
  return *m_trafficProxy;
}
IQzMapLandmarkProxyControl& MapDataProxyFactory::GetLandmarkProxyControl() const {
  return *m_landmarkProxy;
}
IQzMapVectorDataProxyControl& MapDataProxyFactory::GetVectorDataProxyControl() const {
  return *m_vectorDataProxy;
}

}  // namespace Qz::Maps
