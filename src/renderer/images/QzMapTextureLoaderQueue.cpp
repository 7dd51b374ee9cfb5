#include "renderer/images/QzMapTextureLoaderQueue.h"

void QzMapTextureLoaderQueue::EnqueueLoad(QzMapTexturePtr texture, Qz::Graphics::SharedBytes pixels,
                                          uint32_t width, uint32_t height,
                                          Qz::Graphics::eColorFormat format, bool tileOwned) {
  loads_.push({std::move(texture), std::move(pixels), width, height, format, tileOwned});
}

void QzMapTextureLoaderQueue::EnqueueUnload(const QzMapTexturePtr& texture) {
  bool wasWaiting = false;
  loads_.removeIf([&](const Entry& entry) {
    return entry.texture == texture && !std::exchange(wasWaiting, true);
  });
  if (!wasWaiting) unloads_.push(texture);
}

void QzMapTextureLoaderQueue::Pump() {
  while (unloads_.pop()) {
  }
  for (uint32_t i = 0; i < loadsPerPump_; ++i) {
    const auto entry = loads_.pop();
    if (!entry) return;
    entry->texture->Load(entry->pixels.get(), entry->width, entry->height, entry->format);
  }
}

void QzMapTextureLoaderQueue::Clear() {
  loads_.removeIf(
      [](const Entry& entry) { return entry.tileOwned && entry.texture.use_count() == 1; });
}
