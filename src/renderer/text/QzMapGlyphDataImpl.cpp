/*
 * Carries one glyph from the rasteriser's answer to the upload queue. SetGlyph stores bitmap and
 * metrics in the glyph; SetRequestResult then takes the cell image, computes the halo from it and
 * enqueues the two together.
 */
#include "renderer/text/QzMapGlyphDataImpl.h"

#include <algorithm>

#include "foundation/log/TopicLog.h"
#include "renderer/images/QzHalo.h"
#include "renderer/text/QzMapGlyphBucket.h"

namespace {

const Qz::Foundation::Topic topic("QzMapGlyphDataImpl");

// The radius comes from a style, and the slow halo's cost grows with its square.
constexpr uint32_t largestHaloRadius = 128;

}  // namespace

QzMapGlyphDataImpl::QzMapGlyphDataImpl(QzMapGlyphPtr glyph,
                                       std::shared_ptr<QzMapGlyphBucket> bucket,
                                       uint32_t haloRadius, bool fastHalo)
    : glyph_(std::move(glyph)),
      bucket_(std::move(bucket)),
      haloSize_(2 * std::clamp(haloRadius, 1u, largestHaloRadius) - 1),
      fastHalo_(fastHalo) {}

bool QzMapGlyphDataImpl::SetGlyph(std::shared_ptr<QzMapGlyphInfo> info, const QzBitmap& bitmap) {
  glyph_->SetData(std::move(info), bitmap);
  if (QzComponentCount(bitmap.format) <= 2 && bitmap.width <= GetMaxBitmapWidth() &&
      bitmap.height <= GetMaxBitmapHeight()) {
    return true;
  }
  QZ_LOG(topic, Warning) << "QzMapGlyphDataImpl::SetGlyph: unsupported glyph bitmap size or format";
  return false;
}

void QzMapGlyphDataImpl::SetRequestResult(eQzMapRequestResult result) {
  if (result != eQzMapRequestResult_Complete) return;
  // This moves the image out of the glyph, so a second call would find it empty.
  const QzBitmap cell = glyph_->TakeCellImage();
  const auto [status, halo] =
      fastHalo_ ? QzGenerateHaloBackground(cell, haloSize_)
                : QzConvolve(cell, QzGenerateKernel(haloSize_, haloSize_, cell.format));
  // If the halo fails nothing is queued, and the glyph keeps its metrics but is not marked loaded.
  if (status == eQzImageStatus_Success) bucket_->Enqueue({glyph_, cell, halo});
}
