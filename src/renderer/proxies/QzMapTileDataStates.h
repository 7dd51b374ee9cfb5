#pragma once

#include <cstdint>
#include <memory>

#include "renderer/config/QzMapEnums.h"
#include "renderer/proxies/QzMapDataRequest.h"

// What a request needs of its tile: a place for its outcome. Any thread may call it.
class QzMapTileDataStates {
 public:
  enum eState : int32_t { eNeedsLoad, eRequested, eLoaded, eNoData, eFailed, eReload };

  static constexpr eState StateAfter(eQzMapRequestResult result) {
    if (result == eQzMapRequestResult_Complete) return eLoaded;
    return result == eQzMapRequestResult_NotFound ? eNoData : eFailed;
  }

  virtual ~QzMapTileDataStates() = default;
  virtual void SetTileDataState(eTileDataType kind, eState state) = 0;
};

using QzMapTileDataStatesWeakPtr = std::weak_ptr<QzMapTileDataStates>;

// Whether grey images of this kind are widened to RGB: none is.
constexpr bool ForceGrayscaleToRGB(eTileDataType) { return false; }
// Whether textures of this kind keep their pixels to be read back.
constexpr bool PersistRawData(eTileDataType kind) { return kind == eTileDataType_Terrain; }
