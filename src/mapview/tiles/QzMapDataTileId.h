#pragma once

#include "renderer/camera/QzMapTileId.h"

// A tile of the renderer as the tile sources name it: by its zoom and one number, which holds the
// column from bit 24 up and below it the row, counted from the north.
class QzMapDataTileId : public QzMapTileId {
 public:
  using QzMapTileId::QzMapTileId;
  explicit QzMapDataTileId(const QzMapTileId& id) : QzMapTileId(id) {}
  QzMapDataTileId(uint64_t globalId, uint32_t zoom, uint32_t baseTileSize)
      : QzMapTileId((globalId >> rowBits & rowMask) << ShiftOf(zoom, baseTileSize),
                    invert(globalId & rowMask, zoom, baseTileSize) << ShiftOf(zoom, baseTileSize),
                    zoom, baseTileSize) {}

  uint32_t Zoom() const { return GetZoom().value_or(0); }
  uint64_t GlobalID() const {
    const uint32_t shift = ShiftOf(Zoom(), BaseTileSize());
    return uint64_t{GlobalX() >> shift} << rowBits |
           invert(GlobalY() >> shift, Zoom(), BaseTileSize());
  }

 private:
  static constexpr uint32_t rowBits = 24, rowMask = (1 << rowBits) - 1;

  static uint32_t ShiftOf(uint32_t zoom, uint32_t baseTileSize) {
    return zoom + ignoredBits(baseTileSize);
  }
  static uint32_t invert(uint32_t row, uint32_t zoom, uint32_t baseTileSize) {
    return (1U << (GetMaxZoom(baseTileSize) - zoom)) - 1 - row;
  }
};
