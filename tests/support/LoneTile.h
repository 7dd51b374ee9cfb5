#pragma once

#include "renderer/config/QzMapConf.h"
#include "renderer/loading/QzMapVectorDataImpl.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"

namespace support {

// A tile of the renderer without an engine: its requests build packages, which nobody draws.
struct LoneTile {
  explicit LoneTile(const QzMapTileId& id)
      : tile(std::make_shared<QzMapTile>(id, services.renderInterface, conf,
                                         std::make_shared<QzMapStyleParamsFactory>(conf),
                                         nullptr)) {}

  std::shared_ptr<QzMapVectorData> request() const {
    return std::make_shared<QzMapVectorDataImpl>(services, tile, eShow_Roads | eShow_Regions);
  }

  const QzMapConfPtr conf = QzMapConf::DefaultView();
  const QzMapTileServices services{{}, std::make_shared<QzMapRenderPackageQueue>(), {}, {}, {}};
  QzMapTilePtr tile;
};

}  // namespace support
