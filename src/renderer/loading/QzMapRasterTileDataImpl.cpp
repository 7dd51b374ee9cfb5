#include "renderer/loading/QzMapRasterTileDataImpl.h"

#include <algorithm>

#include "geometry/GlobalCoordinates.h"
#include "renderer/builders/QzMapRasterTileBuilder.h"
#include "renderer/images/QzImageCodecs.h"
#include "renderer/images/QzMapTextureLoader.h"

using namespace Qz::math;

void QzMapRasterTileDataImpl::AddRasterTile(const std::string& url, double lat0, double lon0,
                                            double lat1, double lon1) {
  // Not wrapped: the eastern border of the world's last column lies at 180 degrees.
  const auto corner = [this](double latitude, double longitude) {
    return latLonToGlobalNoWrap(latitude, longitude, 0) - toVec(origin_);
  };
  const std::lock_guard lock(m_mutex);
  m_rasterTiles.push_back({nullptr, url, corner(lat0, lon0), corner(lat1, lon1)});
}

bool QzMapRasterTileDataImpl::GetTileURL(std::string& url, int index) {
  const std::lock_guard lock(m_mutex);
  if (index < 0 || size_t(index) >= m_rasterTiles.size()) return false;
  url = m_rasterTiles[index].url;
  return true;
}

void QzMapRasterTileDataImpl::AddTexture(const std::string& url, QzMapBytes bytes, uint32_t size) {
  const QzMapTilePtr tile = tile_.lock();
  const auto loader = services_.textureLoader.lock();
  if (!tile || !loader) return;
  auto [status, bitmap] = QzDecodeImage(bytes, size, ForceGrayscaleToRGB(m_dataType));
  if (m_providerType == eHeightmap && status == eQzImageStatus_Success)
    bitmap = QzWidenHeightmap(bitmap);

  const std::lock_guard lock(m_mutex);
  const auto image = std::ranges::find(m_rasterTiles, url, &QzMapRasterImage::url);
  if (image == m_rasterTiles.end()) return;
  // Once the tile has asked again, what is left of this set must not take the next one's place.
  if (m_hasFailed && tile->GetTileDataState(m_dataType) != QzMapTile::eFailed) return;
  if (status != eQzImageStatus_Success) return Finish(*tile, eQzMapRequestResult_Fail);

  image->texture = loader->AsyncLoad(bitmap.pixels, bitmap.width, bitmap.height, bitmap.format,
                                     /*mipmaps=*/true, Qz::Graphics::eSamplerAddressMode_Clamp,
                                     /*tileOwned=*/true, PersistRawData(m_dataType));
  image->textureSize = uint32_t(bitmap.Size());
  Queue<QzMapRasterTileBuilder>(tile, m_providerType, m_rasterTiles);
  image->texture.reset();
}

void QzMapRasterTileDataImpl::SetRequestResult(eQzMapRequestResult result) {
  const QzMapTilePtr tile = tile_.lock();
  if (!tile) return;
  const std::lock_guard lock(m_mutex);
  const bool allArrived =
      !m_rasterTiles.empty() &&
      std::ranges::count(m_rasterTiles, 0u, &QzMapRasterImage::textureSize) == 0;
  if (result != eQzMapRequestResult_Complete || allArrived) Finish(*tile, result);
}

// The tile asks for all its pictures again after a failure, and waits longer after each. What the
// others come to changes nothing then.
void QzMapRasterTileDataImpl::Finish(QzMapTile& tile, eQzMapRequestResult result) {
  if (m_hasFailed) return;
  m_hasFailed = result == eQzMapRequestResult_Fail;
  tile.SetTileDataResult(m_dataType, result);
}
