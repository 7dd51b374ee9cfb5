/*
 * Tries BMP, PNG and JPEG in turn; only an unknown format moves on, so a damaged PNG keeps its own
 * error.
 */
#include "renderer/images/QzImageCodecs.h"

QzImageResult QzDecodeImage(const QzMapBytes& bytes, uint32_t size, bool forceGrayscaleToRGB) {
  QzImageResult result = QzDecodeBMP(bytes, size);
  if (result.first == eQzImageStatus_UnknownFormat) {
    result = QzDecodePNG(bytes, size, forceGrayscaleToRGB);
  }
  return result.first == eQzImageStatus_UnknownFormat ? QzDecodeJPG(bytes, size) : result;
}
