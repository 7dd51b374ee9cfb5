#pragma once

#include <memory>

#include "gl/RenderInterface.h"
#include "renderer/packages/QzMapRenderData.h"
#include "renderer/packages/QzMapRenderPackage.h"

class QzMapTile;

// A package for a tile. It keeps neither the tile nor the device alive, and ends with either.
class QzMapTilePackage : public QzMapRenderPackage {
 public:
  using Device = Qz::Graphics::RenderInterfacePtr;
  using WeakDevice = Device::weak_type;
  using TilePtr = std::shared_ptr<QzMapTile>;

  bool Deliver() final {
    const TilePtr tile = m_tile.lock();
    const Device device = m_renderInterface.lock();
    return !tile || !device || DeliverTo(*tile, device);
  }

 protected:
  QzMapTilePackage(WeakDevice renderInterface, const TilePtr& tile)
      : m_renderInterface(std::move(renderInterface)), m_tile(tile) {}

  // Null once it is gone.
  Device LockDevice() const { return m_renderInterface.lock(); }

 private:
  virtual bool DeliverTo(QzMapTile& tile, const Device& device) = 0;

  const WeakDevice m_renderInterface;
  const std::weak_ptr<QzMapTile> m_tile;
};
