#pragma once

#include <atomic>
#include <memory>
#include <string>

#include "renderer/proxies/QzMapRasterTileData.h"

// Says which images cover a tile, and loads none. Any thread may call it.
class QzTileProvider {
 public:
  virtual ~QzTileProvider() = default;
  // Adds their URLs and bounds to the request, or gives it the result that there are none. The bias
  // makes imagery finer or coarser by so many levels.
  virtual void GetTilesFor(QzMapRasterTileData& tile, int bias) = 0;
};

class NullTileProvider : public QzTileProvider {
 public:
  void GetTilesFor(QzMapRasterTileData& tile, int) override {
    tile.SetRequestResult(eQzMapRequestResult_NotFound);
  }
};

// One image for a tile, at <base>/<level>/<row>/<column>.png.
class QzTerrainTextureTileProvider : public QzTileProvider {
 public:
  explicit QzTerrainTextureTileProvider(std::string baseUrl) : baseUrl_(std::move(baseUrl)) {}
  void GetTilesFor(QzMapRasterTileData& tile, int bias) override;

 protected:
  const std::string& BaseURL() const { return baseUrl_; }
  static std::string PathOf(const QzMapRasterTileData& tile);
  virtual std::string GetTileURL(const QzMapRasterTileData& tile) const {
    return BaseURL() + PathOf(tile);
  }

 private:
  const std::string baseUrl_;
};

// The same, asked for by a query.
class QzTerrainTextureTileProviderEx : public QzTerrainTextureTileProvider {
 public:
  using QzTerrainTextureTileProvider::QzTerrainTextureTileProvider;

 private:
  std::string GetTileURL(const QzMapRasterTileData& tile) const override;
};

// The same, in a folder for each size of grid.
class QzHeightmapTileProvider : public QzTerrainTextureTileProvider {
 public:
  using QzTerrainTextureTileProvider::QzTerrainTextureTileProvider;
  // 1 to 3 for 64 to 256 samples a side, else 32. Whether that is a change.
  bool SetHeightmapResolution(int resolution);

 private:
  std::string GetTileURL(const QzMapRasterTileData& tile) const override;

  std::atomic<int> gridSize_ = 128;
};
