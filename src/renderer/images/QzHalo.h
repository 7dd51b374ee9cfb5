#pragma once

#include "renderer/images/QzBitmap.h"

// The soft outline behind text. Sums are not normalised but saturate, so shapes spread. Any thread
// may call these.

// A cone in every channel: 255 at the centre, 0 from the middle of each side on.
QzBitmap QzGenerateKernel(uint32_t width, uint32_t height, Qz::Graphics::eColorFormat format);
// The kernel has odd sides and the source's format.
QzImageResult QzConvolve(const QzBitmap& source, const QzBitmap& kernel);
// Much the same in two passes of one dimension, over a square of this side, made odd.
QzImageResult QzGenerateHaloBackground(const QzBitmap& source, uint32_t size);
