#pragma once

#include <cstdint>
#include <iterator>
#include <string>

#include "renderer/proxies/QzMapDataRequest.h"
#include "renderer/proxies/QzMapResource.h"

// A request for the imagery or the heights of a tile, which may come in several pieces.
class QzMapRasterTileData : public QzMapTileDataRequest {
 public:
  enum eProviderType : int32_t {
    eAerial,
    eAerialWithLabels,
    eRasterRoad,
    eHeightmap,
    eQzRasterRoad,
    eProviderTypeCount,
  };

  static const char* toString(eProviderType type) {
    constexpr const char* names[] = {"Aerial Photos", "Aerial Photos W/Labels", "Raster Road",
                                     "Heightmap",     "QuilFex Raster Road",    "Count/End"};
    return uint32_t(type) < std::size(names) ? names[type] : "Invalid eProviderType enum";
  }

  virtual eProviderType GetProviderType() const = 0;
  // Two opposite corners, in degrees.
  virtual void GetTileBounds(double& lat0, double& lon0, double& lat1, double& lon1) const = 0;
  virtual int GetTileZoomLevel() const = 0;

  // Announces a piece and the part of the tile that it covers.
  virtual void AddRasterTile(const std::string& url, double lat0, double lon0, double lat1,
                             double lon1) = 0;
  // False for an index that names no piece.
  virtual bool GetTileURL(std::string& url, int index) = 0;
  // Hands over the image file of a piece.
  virtual void AddTexture(const std::string& url, QzMapBytes bytes, uint32_t size) = 0;
};
