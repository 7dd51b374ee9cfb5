#pragma once

#include "renderer/images/QzBitmap.h"
#include "renderer/proxies/QzMapResource.h"

// Image files in memory. They may come from anywhere; any thread may call these.

// BMP, PNG or JPEG.
QzImageResult QzDecodeImage(const QzMapBytes& bytes, uint32_t size, bool forceGrayscaleToRGB);

// Only those of 32 bits a pixel, bottom row first.
QzImageResult QzDecodeBMP(const QzMapBytes& bytes, uint32_t size);
// Colour becomes RGBA. Plain grey has one channel, or two for its 16 bits, high byte first; all
// other samples are cut to 8 bits.
QzImageResult QzDecodePNG(const QzMapBytes& bytes, uint32_t size, bool forceGrayscaleToRGB);
// A file that ends early counts as whole.
QzImageResult QzDecodeJPG(const QzMapBytes& bytes, uint32_t size);

// RGB and RGBA only.
std::pair<eQzImageStatus, QzMapResource> QzEncodeBMP(const QzBitmap& bitmap);
