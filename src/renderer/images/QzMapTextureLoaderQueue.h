#pragma once

#include <cstdint>

#include "renderer/calls/QzThreadSafeQueue.h"
#include "renderer/images/QzMapTexture.h"

// Pixels that wait for their upload. Pump is for the drawing thread, the rest for any.
class QzMapTextureLoaderQueue {
 public:
  explicit QzMapTextureLoaderQueue(uint32_t loadsPerPump) : loadsPerPump_(loadsPerPump) {}

  void EnqueueLoad(QzMapTexturePtr texture, Qz::Graphics::SharedBytes pixels, uint32_t width,
                   uint32_t height, Qz::Graphics::eColorFormat format, bool tileOwned);
  // Takes back the texture's waiting upload, or else holds the texture until the next pump.
  void EnqueueUnload(const QzMapTexturePtr& texture);
  // Uploads the oldest, within the budget.
  void Pump();
  // Drops the uploads of tiles, unless somebody still holds their texture: other views go on.
  void Clear();

 private:
  struct Entry {
    QzMapTexturePtr texture;
    Qz::Graphics::SharedBytes pixels;
    uint32_t width, height;
    Qz::Graphics::eColorFormat format;
    bool tileOwned;
  };

  const uint32_t loadsPerPump_;
  QzThreadSafeQueue<Entry> loads_;
  QzThreadSafeQueue<QzMapTexturePtr> unloads_;
};
