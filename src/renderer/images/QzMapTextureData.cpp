/*
 * Passes the outcome of an image request on to its texture and tile. A complete result has its
 * file decoded and the pixels queued for the texture; if decoding fails, the state becomes failed.
 * Any state but loaded marks the texture as failed. The base class is told last.
 */
#include "renderer/images/QzMapTextureData.h"

#include "foundation/log/TopicLog.h"
#include "renderer/images/QzImageCodecs.h"

namespace {
const Qz::Foundation::Topic topic("QzMapTextureData");
}

void QzMapTextureData::SetRequestResult(eQzMapRequestResult result) {
  if (!texture_) {
    QZ_LOG(topic, Error)
        << "QzMapTextureData::SetRequestResult: Logic error! Invalid texture object.\n";
    return;
  }
  if (result == eQzMapRequestResult_NotFound) {
    QZ_LOG(topic, Error) << "OpenGL Map Engine: " << LoggedName()
                         << ": Decode failed, result code: Not Found";
  }
  // Decoding runs only for a complete result, and the pixels are queued before the tile hears that
  // it is loaded.
  const bool isBroken = result == eQzMapRequestResult_Complete && !DecodeAndQueue();
  const auto state =
      isBroken ? QzMapTileDataStates::eFailed : QzMapTileDataStates::StateAfter(result);
  if (state != QzMapTileDataStates::eLoaded) texture_->SetFailed();
  if (const auto tile = tile_.lock()) tile->SetTileDataState(kind_, state);
  // Gets the result as it came, even when decoding failed.
  QzMapResourceData::SetRequestResult(result);
}

bool QzMapTextureData::DecodeAndQueue() {
  const QzMapResource file = GetResource();
  auto [status, bitmap] = QzDecodeImage(file.data, file.size, ForceGrayscaleToRGB(kind_));
  if (status != eQzImageStatus_Success) {
    QZ_LOG(topic, Error) << "OpenGL Map Engine: " << LoggedName()
                         << ": Decode failed, result code: " << int32_t(status);
    return false;
  }
  // Done before queueing, so the size and format passed on are those of the new bitmap.
  if (kind_ == eTileDataType_Terrain) bitmap = QzWidenHeightmap(bitmap);
  if (const auto queue = queue_.lock()) {
    queue->EnqueueLoad(texture_, bitmap.pixels, bitmap.width, bitmap.height, bitmap.format, false);
  }
  return true;
}
