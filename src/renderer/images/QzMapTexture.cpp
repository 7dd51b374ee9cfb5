/*
 * Turns pixels in memory into a GPU texture, padded and with mip levels where the policy asks for
 * them, and can keep the pixels for reading back. A texture made with pixels only records them;
 * Init, also reached through StartUsing and Update, passes them to Load once. Load chooses the
 * size, builds the levels, creates the texture and finally stores its size in bytes. IsLoaded
 * tests that size, so other threads must ask it before they use the rest.
 */
#include "renderer/images/QzMapTexture.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "foundation/log/TopicLog.h"
#include "geometry/Array2.h"
#include "renderer/images/QzBitmap.h"
#include "renderer/proxies/QzMapStatistics.h"

using namespace Qz::Graphics;
using namespace Qz::math;

namespace {

const Qz::Foundation::Topic topic("QzMapTexture");

// Padding up to this side wastes too little to speak of.
constexpr uint32_t largestSilentPadding = 64;

// The pixels of each level for an upload, and whatever had to be made for them.
struct Levels {
  RenderInterface::LevelPointers pointers;
  // Owns what the pointers refer to, so a Levels must outlive the upload call. It is empty when
  // the caller's own pixels are used directly; those must then last as long.
  std::vector<std::shared_ptr<const void>> images;
};

template <int N>
std::shared_ptr<Array2<ColorBytes<N>>> QzBuildImage(uint32_t width, uint32_t height,
                                                    const uint8_t* source) {
  auto image = std::make_shared<Array2<ColorBytes<N>>>(width, height);
  std::memcpy(image->data.data(), source, image->data.size() * N);
  return image;
}

template <int N>
Levels buildLevels(const uint8_t* pixels, uint32_t width, uint32_t height,
                   const Texture2DParam& target, bool withMips) {
  const bool isPadded = width != target.width || height != target.height;
  if (!isPadded && !withMips) return {{pixels}, {}};
  auto image = QzBuildImage<N>(width, height, pixels);
  // Asking for a larger area than the image has is what pads it, as from 100 by 60 to 128 by 128.
  if (isPadded) image = image->sub({}, 0, 0, target.width, target.height);
  for (Levels levels;; image = mip(image)) {
    levels.pointers.push_back(reinterpret_cast<const uint8_t*>(image->data.data()));
    levels.images.push_back(image);
    // Tested after the push, so there is at least one level and the last one, of a single pixel,
    // is included.
    if (!withMips || image->data.size() == 1) return levels;
  }
}

// By colour format.
constexpr decltype(&buildLevels<1>) levelBuilders[] = {buildLevels<1>, buildLevels<2>,
                                                       buildLevels<3>, buildLevels<4>};

// Must hold before levelBuilders is indexed by the format, as that lookup has no check of its own.
// It also keeps sides of 0 away from the divisions in ChooseSize.
bool isUploadable(const uint8_t* pixels, uint32_t width, uint32_t height, eColorFormat format) {
  return QzFromColorFormatToComponentCount(format) != 0 && pixels && std::min(width, height) > 0 &&
         std::max(width, height) <= QzBitmap::largestSide;
}

// Padded to a square, a long strip from a file of a few bytes would take up to a gigabyte.
bool isTooThinToPad(uint32_t width, uint32_t height) {
  const auto [shorter, longer] = std::minmax(width, height);
  // 4096 by 256 is exactly 16 to 1 and passes; 4096 by 255 does not. Up to 2048 no shape is
  // refused.
  return longer > 2048 && longer > 16 * shorter;
}

// The two neighbouring samples of a coordinate along a side, and the weight of the second.
struct Neighbours {
  Neighbours(float coordinate, uint32_t count) {
    // The range 0 to 1 spans the first sample to the last. With 5 samples, 0.3 gives place 1.2:
    // samples 1 and 2, weight 0.2. At 1 and above both are sample 4 with weight 0. The coordinate
    // must not be negative nor the count 0.
    const float place = std::min(coordinate, 1.0f) * (count - 1);
    first = uint32_t(place);
    second = std::min(first + 1, count - 1);
    weight = place - first;
  }
  uint32_t first, second;
  double weight;
};

}  // namespace

uint32_t QzFromColorFormatToComponentCount(eColorFormat format) {
  if (componentCount(format) == 0) {
    QZ_LOG(topic, Error) << "QzFromGLFormatToComponentCount: unsupported format: "
                         << int32_t(format);
  }
  return componentCount(format);
}

// The sampler is made from the member because the parameter has been moved from by then. This
// needs m_renderInterface to be declared before m_samplerState.
QzMapTexture::QzMapTexture(RenderInterfacePtr renderInterface, eMipPolicy mipPolicy,
                           const SamplerStateParam& sampler, bool keepPixels)
    : m_renderInterface(std::move(renderInterface)),
      m_samplerState(m_renderInterface ? m_renderInterface->CreateSamplerState(sampler) : nullptr),
      m_mipPolicy(mipPolicy),
      m_keepPixels(keepPixels) {
  // Hardware asks the GPU side for levels on load and on update, SoftwareOnUpdate on load only.
  // Software asks for neither, since both Load and Update build its levels here.
  m_params.updateMipmaps = mipPolicy == eMipPolicy_Hardware;
  m_params.generateMipmaps = m_params.updateMipmaps || mipPolicy == eMipPolicy_SoftwareOnUpdate;
}

QzMapTexture::QzMapTexture(RenderInterfacePtr renderInterface, eMipPolicy mipPolicy,
                           eSamplerAddressMode addressMode, bool keepPixels)
    : QzMapTexture(std::move(renderInterface), mipPolicy,
                   {eSamplerFilter_Linear, addressMode, addressMode}, keepPixels) {}

QzMapTexture::QzMapTexture(RenderInterfacePtr renderInterface, SharedBytes pixels, uint32_t width,
                           uint32_t height, eMipPolicy mipPolicy, eSamplerAddressMode addressMode,
                           eColorFormat format, bool keepPixels)
    : QzMapTexture(std::move(renderInterface), mipPolicy,
                   {eSamplerFilter_Nearest, addressMode, addressMode}, keepPixels) {
  m_pendingUpload = true;
  m_pixels = std::move(pixels);
  m_params.width = width;
  m_params.height = height;
  m_params.format = format;
}

// Takes back from the statistics what Load added, which is 0 for a texture that was not loaded.
QzMapTexture::~QzMapTexture() { QzMapStatistics::Instance()->LogTexture(-int64_t(m_sizeInBytes)); }

void QzMapTexture::Init() {
  // The flag is cleared before the load, so further calls do nothing even if the load did not
  // succeed.
  if (!std::exchange(m_pendingUpload, false)) return;
  // Without keepPixels the member gives up its share, and this one ends when Init returns.
  const SharedBytes pixels = m_keepPixels ? m_pixels : std::move(m_pixels);
  Load(pixels.get(), m_params.width, m_params.height, m_params.format);
}

void QzMapTexture::ChooseSize(uint32_t width, uint32_t height) {
  const bool isSquare = m_mipPolicy != eMipPolicy_Disable;
  // For 100 by 60 the side is 128, the next power of two from the longer side.
  const uint32_t side = std::bit_ceil(std::max(width, height));
  m_imageWidth = width;
  m_imageHeight = height;
  m_params.width = isSquare ? side : width;
  m_params.height = isSquare ? side : height;
  if (m_params.width == width && m_params.height == height) return;
  if (side > largestSilentPadding) {
    QZ_LOG(topic, Warning)
        << "QzMapTexture::Load: Non-power-of-two graphic over 64x64. Please don't do this.\nH:"
        << height << " W:" << width;
  }
  // Reached only with padding. A picture of 100 by 60 in 128 by 128 covers 0.78125 by 0.46875 of
  // the texture.
  m_subTextureMatrix = Matrixf(Scale<float>(float(width) / side, float(height) / side, 1));
}

void QzMapTexture::Load(const uint8_t* pixels, uint32_t width, uint32_t height,
                        eColorFormat format) {
  if (!isUploadable(pixels, width, height, format) || !m_renderInterface) return;
  if (m_mipPolicy != eMipPolicy_Disable && isTooThinToPad(width, height)) {
    QZ_LOG(topic, Error) << "QzMapTexture::Load: too thin for mip levels. H:" << height
                         << " W:" << width;
    return SetFailed();
  }
  // The levels are padded to the size in m_params, so it must be chosen before they are built.
  ChooseSize(width, height);
  m_params.format = format;
  const Levels levels =
      levelBuilders[format](pixels, width, height, m_params, m_mipPolicy == eMipPolicy_Software);
  m_texture = m_renderInterface->CreateTexture2D(m_params, levels.pointers, m_samplerState);
  // Pixels that Init passes from m_pixels need no second copy. What is kept has the size of the
  // picture without padding, which is how Access counts its rows.
  if (m_keepPixels && pixels != m_pixels.get()) {
    m_pixels = QzBitmap(pixels, width, height, format).pixels;
  }
  // A texture that could not be created counts 0 bytes, so IsLoaded stays false.
  const int64_t size =
      m_texture ? SizeOf(m_params.width, m_params.height, format, m_mipPolicy != eMipPolicy_Disable)
                : 0;
  // Reports the difference from the previous load: 4000 bytes after 1000 add 3000.
  QzMapStatistics::Instance()->LogTexture(size - int64_t(m_sizeInBytes.exchange(size)));
}

void QzMapTexture::Update(const uint8_t* pixels, uint32_t width, uint32_t height, uint32_t x,
                          uint32_t y, eColorFormat format) {
  // Pending pixels go up first; a later Init would otherwise replace the texture and lose this
  // rectangle.
  Init();
  if (!IsLoaded() || !isUploadable(pixels, width, height, format) || format != m_params.format)
    return;
  Texture2DParam rectangle = m_params;
  // With the rectangle's own size as the target, buildLevels adds no padding.
  rectangle.width = width;
  rectangle.height = height;
  const bool withMips =
      m_mipPolicy == eMipPolicy_Software || m_mipPolicy == eMipPolicy_SoftwareOnUpdate;
  const Levels levels = levelBuilders[format](pixels, width, height, rectangle, withMips);
  m_renderInterface->UpdateTexture2D(m_texture, rectangle, levels.pointers, x, y);
}

Matrixf QzMapTexture::GetSubTextureMatrix(float s0, float s1, float t0, float t1) const {
  // Works from right to left: shrink the unit square to the part, move it to its corner, then
  // scale it into the picture's share of the texture.
  return m_subTextureMatrix * buildTranslate(Vec3f(s0, t0, 0)) *
         Matrixf(Scale<float>(s1 - s0, t1 - t0, 1));
}

Matrixf QzMapTexture::BuildScaleMatrix(uint32_t level) {
  // Shifting 32 bits by 32 or more is undefined, so such levels get factor 0, which puts every
  // coordinate at the centre.
  const float factor = level < 32 ? float(1u << level) : 0;
  // Keeps 0.5 in place: at level 1 the factor is 2 and the shift -0.5, and 0.5 * 2 - 0.5 = 0.5.
  const float shift = 0.5f - factor / 2;
  return buildTranslate(Vec3f(shift, shift, 0)) * Matrixf(Scale<float>(factor, factor, 1));
}

uint64_t QzMapTexture::SizeOf(uint32_t width, uint32_t height, eColorFormat format,
                              bool mipmapped) {
  const uint32_t pixelSize = componentCount(format) != 0 ? componentCount(format) : 4;
  const uint64_t baseLevel = uint64_t(width) * height * pixelSize;
  // Each level has a quarter of the pixels of the one before, which adds up to about 4/3. For 128
  // by 128 with one byte a pixel, 16384 becomes 21845.
  return mipmapped ? baseLevel * 4 / 3 : baseLevel;
}

float QzMapTexture::Normalizer(uint32_t bytesPerPixel) {
  assert(bytesPerPixel <= 4);
  // Needs 64 bits, as 4 bytes give 2^32. One byte divides by 256, so 255 reads as 0.99609375.
  return float(uint64_t(1) << 8 * bytesPerPixel);
}

float QzMapTexture::Access(uint32_t x, uint32_t y, uint32_t bytesPerPixel, float divisor) const {
  if (!HoldsPixels()) return 0;
  const uint64_t offset = bytesPerPixel * (x + uint64_t(y) * m_imageWidth);
  const uint64_t size = SizeOf(m_imageWidth, m_imageHeight, m_params.format, false);
  if (offset + bytesPerPixel > size) {
    QZ_LOG(topic, Error) << "Out of bounds attempt at access GetNormalizedPixelValue()\nx:" << x
                         << " y:" << y << " ptrAdvance:" << offset << " size:" << size
                         << "\nWidth:" << m_imageWidth << " Height:" << m_imageHeight;
    return 0;
  }
  uint32_t value = 0;
  // The bytes 0x01 0x80 give 384, which over 65536 is 0.005859375.
  for (uint32_t i = 0; i < bytesPerPixel; ++i) value = value << 8 | m_pixels[offset + i];
  return float(value) <= divisor ? float(value) / divisor : 0;
}

float QzMapTexture::GetNormalizedPixelValue(float s, float t) const {
  // Written as a negation so that NaN is caught too. Values above 1 pass and are clamped in
  // Neighbours.
  if (!(s >= 0 && t >= 0)) {
    QZ_LOG(topic, Warning) << "Invalid texture coordinates in GetNormalizedPixelValue() s:" << s
                           << " t:" << t;
    return 0;
  }
  // Also ensures that the sides are not 0, or count - 1 in Neighbours would wrap.
  if (!HoldsPixels()) return 0;
  const uint32_t bytes = componentCount(m_params.format);
  const Neighbours x(s, m_imageWidth), y(t, m_imageHeight);
  const auto inRow = [&](uint32_t row) {
    return Access(x.first, row, bytes, Normalizer(bytes)) * (1 - x.weight) +
           Access(x.second, row, bytes, Normalizer(bytes)) * x.weight;
  };
  // Blends along x within each of the two rows, then between the rows along y.
  return float(inRow(y.first) * (1 - y.weight) + inRow(y.second) * y.weight);
}

bool QzMapTexture::GetNormalizedPixelVector(std::vector<float>& values) const {
  if (!HoldsPixels()) return false;
  const uint32_t bytes = componentCount(m_params.format);
  // Appends row by row to whatever the vector already holds.
  for (uint32_t y = 0; y < m_imageHeight; ++y) {
    for (uint32_t x = 0; x < m_imageWidth; ++x)
      values.push_back(Access(x, y, bytes, Normalizer(bytes)));
  }
  return true;
}
