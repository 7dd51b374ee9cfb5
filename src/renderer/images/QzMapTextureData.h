#pragma once

#include <memory>
#include <string>

#include "renderer/images/QzMapTextureLoaderQueue.h"
#include "renderer/proxies/QzMapResourceData.h"
#include "renderer/proxies/QzMapTileDataStates.h"

// A request for an image file. It decodes on the proxy's thread, queues the pixels for the texture,
// and notes the outcome in the tile. A queue or tile that has gone is skipped.
class QzMapTextureData : public QzMapResourceData {
 public:
  QzMapTextureData(std::weak_ptr<QzMapTextureLoaderQueue> queue, QzMapTexturePtr texture,
                   std::string name, QzMapTileDataStatesWeakPtr tile, eTileDataType kind)
      : QzMapResourceData(std::move(name)),
        queue_(std::move(queue)),
        texture_(std::move(texture)),
        tile_(std::move(tile)),
        kind_(kind) {}

  void SetRequestResult(eQzMapRequestResult result) override;

 private:
  bool DecodeAndQueue();

  const std::weak_ptr<QzMapTextureLoaderQueue> queue_;
  const QzMapTexturePtr texture_;
  const QzMapTileDataStatesWeakPtr tile_;
  const eTileDataType kind_;
};
