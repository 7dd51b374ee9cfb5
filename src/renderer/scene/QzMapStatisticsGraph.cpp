/*
 * Keeps the samples in a ring of pixel rows and copies it to the texture, unrolled, after each
 * sample. AddSampleComponent fills the current row from the left, and FinishSample closes it and
 * moves on.
 */
#include "renderer/scene/QzMapStatisticsGraph.h"

#include <algorithm>

using namespace Qz::Graphics;

namespace {

const uint8_t* bytesFrom(const QzMapColor& pixel) {
  static_assert(sizeof(QzMapColor) == componentCount(eColorFormat_RGBA));
  return reinterpret_cast<const uint8_t*>(&pixel);
}

}  // namespace

QzMapStatisticsGraph::QzMapStatisticsGraph(const QzMapTextureLoaderPtr& textureLoader,
                                           uint32_t size)
    : size_(std::max(size, 1u)),
      pixels_(size_t(size_) * size_, QzMapColor(0, 0, 0, 0)),
      texture_(textureLoader->AsyncLoad(bytesFrom(pixels_.front()), size_, size_, eColorFormat_RGBA,
                                        false, eSamplerAddressMode_Clamp, false)) {}

void QzMapStatisticsGraph::AddSampleComponent(uint32_t units, const QzMapColor& color) {
  units = std::min(units, size_ - filled_);
  std::fill_n(pixels_.begin() + row_ * size_ + filled_, units, color);
  filled_ += units;
}

void QzMapStatisticsGraph::FinishSample(const QzMapColor& rest) {
  // Asking for a whole row fills just what is left of it.
  AddSampleComponent(size_, rest);
  filled_ = 0;
  row_ = (row_ + 1) % size_;
  // The sample stays in the ring and shows with a later upload.
  if (!texture_->IsLoaded()) return;
  // row_ is now the oldest row. With 4 rows and row_ at 2, rows 2 and 3 go to the top and rows 0
  // and 1 below them, so the newest, 1, is last.
  const uint32_t olderRows = size_ - row_;
  texture_->Update(bytesFrom(pixels_[row_ * size_]), size_, olderRows, 0, 0, eColorFormat_RGBA);
  if (row_ == 0) return;
  texture_->Update(bytesFrom(pixels_.front()), size_, row_, 0, olderRows, eColorFormat_RGBA);
}
