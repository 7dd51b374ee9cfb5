#pragma once

#include <mutex>

#include "renderer/features/QzMapShapes.h"
#include "renderer/loading/QzMapTileRequest.h"
#include "renderer/tiles/QzMapTileBounds.h"

// Brings a tile one layer of pictures, or its heights. Each picture that arrives makes a package;
// the layer is loaded once all have, and has failed, once, with the first that does not come or
// cannot be decoded. Any thread may call it, but all pictures must be announced before the first
// arrives.
class QzMapRasterTileDataImpl final : public QzMapTileRequest<QzMapRasterTileData> {
 public:
  QzMapRasterTileDataImpl(const QzMapTileServices& services, const QzMapTilePtr& tile,
                          eProviderType provider)
      : QzMapTileRequest(services, tile),
        m_providerType(provider),
        m_dataType(QzMapTile::DataTypeOf(provider)),
        m_zoomLevel(tile->GetZoomLevel()) {}

  eProviderType GetProviderType() const override { return m_providerType; }
  void GetTileBounds(double& north, double& east, double& south, double& west) const override {
    QzMapGetTileBounds(tileId_, north, east, south, west);
  }
  int GetTileZoomLevel() const override { return int(m_zoomLevel); }

  // The north-eastern corner comes first.
  void AddRasterTile(const std::string& url, double lat0, double lon0, double lat1,
                     double lon1) override;
  bool GetTileURL(std::string& url, int index) override;
  void AddTexture(const std::string& url, QzMapBytes bytes, uint32_t size) override;
  void SetRequestResult(eQzMapRequestResult result) override;

 private:
  // Under the lock.
  void Finish(QzMapTile& tile, eQzMapRequestResult result);

  const eProviderType m_providerType;
  const eTileDataType m_dataType;
  const uint32_t m_zoomLevel;

  std::mutex m_mutex;  // guards the pictures, and keeps their packages in order
  QzMapRasterImages m_rasterTiles;
  bool m_hasFailed = false;
};
