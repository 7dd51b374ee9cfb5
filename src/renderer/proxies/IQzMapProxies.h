#pragma once

#include <memory>
#include <string>

#include "renderer/config/QzMapEnums.h"

class QzMapAnnotationData;
class QzMapGlyphData;
class QzMapLandmarkData;
class QzMapRasterTileData;
class QzMapResourceData;
class QzMapRouteData;
class QzMapTileRouteData;
class QzMapTrafficData;
class QzMapVectorData;

// The sources of everything that the renderer shows. Any thread may call them. A request call
// returns at once; the proxy holds the request while it works, fills it and sets its result. After
// a cancellation it may still do so.

template <class Data>
class IQzMapTileProxy {
 public:
  virtual ~IQzMapTileProxy() = default;
  virtual void RequestTile(const std::shared_ptr<Data>& request) = 0;
  virtual void CancelRequest(const std::shared_ptr<Data>& request) = 0;
};

class IQzMapVectorDataProxy : public IQzMapTileProxy<QzMapVectorData> {};
class IQzMapTrafficProxy : public IQzMapTileProxy<QzMapTrafficData> {};
class IQzMapTileRouteProxy : public IQzMapTileProxy<QzMapTileRouteData> {};
class IQzMapAnnotationProxy : public IQzMapTileProxy<QzMapAnnotationData> {};
// Sets a result for each set of buildings that it delivers.
class IQzMapLandmarkProxy : public IQzMapTileProxy<QzMapLandmarkData> {};

class IQzMapRasterTileProxy {
 public:
  virtual ~IQzMapRasterTileProxy() = default;
  // The offset leads from the tile's level to that of the imagery; negative is coarser.
  virtual void RequestTile(const std::shared_ptr<QzMapRasterTileData>& request,
                           int levelOffset) = 0;
  virtual void CancelRequest(const std::shared_ptr<QzMapRasterTileData>& request) = 0;
  // True when that is a change, after which heights must be loaded anew.
  virtual bool SetTerrainGridResolution(eTerrainGridResolution resolution) = 0;
};

class IQzMapResourceProxy {
 public:
  virtual ~IQzMapResourceProxy() = default;
  // True when the request is complete. Otherwise it has failed, or has no result at all.
  virtual bool RequestResourceSynchronously(const std::shared_ptr<QzMapResourceData>& request) = 0;
  virtual void RequestResource(const std::shared_ptr<QzMapResourceData>& request, int priority) = 0;
  virtual void CancelRequest(const std::shared_ptr<QzMapResourceData>& request) = 0;
};

class IQzMapRouteProxy {
 public:
  virtual ~IQzMapRouteProxy() = default;
  virtual void RequestRoute(const std::shared_ptr<QzMapRouteData>& request) = 0;
  virtual void RequestRoute(const std::string& routeName,
                            const std::shared_ptr<QzMapRouteData>& request) = 0;
};

class IQzMapGlyphProxy {
 public:
  virtual ~IQzMapGlyphProxy() = default;
  virtual void RequestGlyph(const std::shared_ptr<QzMapGlyphData>& request) = 0;
  virtual void CancelRequest(const std::shared_ptr<QzMapGlyphData>& request) = 0;
};

// Asked anew for every request. Null means that there is no source of that kind.
class IQzMapProxyFactory {
 public:
  virtual ~IQzMapProxyFactory() = default;
  virtual std::shared_ptr<IQzMapResourceProxy> GetResourceProxy() = 0;
  virtual std::shared_ptr<IQzMapRouteProxy> GetRouteProxy() = 0;
  virtual std::shared_ptr<IQzMapTrafficProxy> GetTrafficProxy() = 0;
  virtual std::shared_ptr<IQzMapAnnotationProxy> GetAnnotationProxy() = 0;
  virtual std::shared_ptr<IQzMapLandmarkProxy> GetLandmarkProxy() = 0;
  virtual std::shared_ptr<IQzMapRasterTileProxy> GetRasterTileProxy() = 0;
  virtual std::shared_ptr<IQzMapGlyphProxy> GetGlyphProxy() = 0;
  virtual std::shared_ptr<IQzMapVectorDataProxy> GetVectorDataProxy() = 0;
};

using IQzMapResourceProxyPtr = std::shared_ptr<IQzMapResourceProxy>;
using IQzMapProxyFactoryPtr = std::shared_ptr<IQzMapProxyFactory>;
