#pragma once

#include <memory>

#include "mapview/tiles/QzMapDataTileId.h"
#include "messages/MapTiles.h"
#include "renderer/features/QzMapVectorData.h"

namespace Qz::Maps {

// The renderer's request for a vector tile, and the reading of the tile that answers it.
class VectorMapTileRequest {
 public:
  explicit VectorMapTileRequest(std::shared_ptr<QzMapVectorData> data)
      : m_MapData(std::move(data)) {}

  QzMapDataTileId GetTileId() const { return QzMapDataTileId(m_MapData->GetTileId()); }
  void SetRequestResult(eQzMapRequestResult result) const { m_MapData->SetRequestResult(result); }
  // Plays roads, areas, lines and points into the request, and completes it. What lacks its type or
  // its points is passed over.
  void Decode(const Events::Internal::TileData& tile) const;

  bool operator==(const VectorMapTileRequest&) const = default;

 private:
  std::shared_ptr<QzMapVectorData> m_MapData;
};

}  // namespace Qz::Maps
