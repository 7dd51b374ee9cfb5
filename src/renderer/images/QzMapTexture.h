#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "geometry/Matrix.h"
#include "gl/RenderInterface.h"

// The bytes of a pixel; 0, and a log line, for a format without.
uint32_t QzFromColorFormatToComponentCount(Qz::Graphics::eColorFormat format);

// A texture that exists before its pixels do. Any thread may make and drop it, ask for its state
// and read its pixels back; the rest is for the drawing thread.
class QzMapTexture {
 public:
  // All but the last pad the picture to a square with a power of two as its side.
  enum eMipPolicy : int32_t {
    eMipPolicy_Hardware,
    eMipPolicy_Software,
    eMipPolicy_SoftwareOnUpdate,
    eMipPolicy_Disable,
  };

  // Empty until Load; filtered linearly.
  QzMapTexture(Qz::Graphics::RenderInterfacePtr renderInterface, eMipPolicy mipPolicy,
               Qz::Graphics::eSamplerAddressMode addressMode, bool keepPixels);
  // Shares the pixels until Init uploads them; not filtered.
  QzMapTexture(Qz::Graphics::RenderInterfacePtr renderInterface, Qz::Graphics::SharedBytes pixels,
               uint32_t width, uint32_t height, eMipPolicy mipPolicy,
               Qz::Graphics::eSamplerAddressMode addressMode, Qz::Graphics::eColorFormat format,
               bool keepPixels);
  ~QzMapTexture();

  void Load(const uint8_t* pixels, uint32_t width, uint32_t height,
            Qz::Graphics::eColorFormat format);
  void Init();
  void StartUsing() { Init(); }
  void StopUsing() {}
  // Rewrites a rectangle of a loaded texture, with pixels in its own format.
  void Update(const uint8_t* pixels, uint32_t width, uint32_t height, uint32_t x, uint32_t y,
              Qz::Graphics::eColorFormat format);

  bool IsLoaded() const { return m_sizeInBytes != 0; }
  uint64_t SizeInBytes() const { return m_sizeInBytes; }
  // Its pixels will never come.
  bool Failed() const { return m_failed; }
  void SetFailed() { m_failed = true; }

  // These need a loaded texture.
  const Qz::Graphics::TexturePtr& GetGpuTexture() const { return m_texture; }
  // Its size and format on the GPU, and the size of the picture in it.
  const Qz::Graphics::Texture2DParam& GetParams() const { return m_params; }
  uint32_t GetImageWidth() const { return m_imageWidth; }
  uint32_t GetImageHeight() const { return m_imageHeight; }
  // From the unit square to the picture, or to a part of it, in the texture's coordinates.
  const Qz::math::Matrixf& GetMatrix() const { return m_subTextureMatrix; }
  Qz::math::Matrixf GetSubTextureMatrix(float s0, float s1, float t0, float t1) const;

  // The kept pixels as numbers from 0 to 1, the first byte of each the highest. Before the upload,
  // and when none are kept, the answers are 0 and false.
  float GetNormalizedPixelValue(float s, float t) const;
  bool GetNormalizedPixelVector(std::vector<float>& values) const;
  float Access(uint32_t x, uint32_t y, uint32_t bytesPerPixel, float divisor) const;
  static float Normalizer(uint32_t bytesPerPixel);

  static uint64_t SizeOf(uint32_t width, uint32_t height, Qz::Graphics::eColorFormat format,
                         bool mipmapped);
  // Magnifies texture coordinates by 2^level about their centre.
  static Qz::math::Matrixf BuildScaleMatrix(uint32_t level);

 private:
  QzMapTexture(Qz::Graphics::RenderInterfacePtr renderInterface, eMipPolicy mipPolicy,
               const Qz::Graphics::SamplerStateParam& sampler, bool keepPixels);
  void ChooseSize(uint32_t width, uint32_t height);
  bool HoldsPixels() const { return IsLoaded() && m_pixels; }

  const Qz::Graphics::RenderInterfacePtr m_renderInterface;
  const Qz::Graphics::SamplerStatePtr m_samplerState;
  const eMipPolicy m_mipPolicy;
  const bool m_keepPixels;
  std::atomic<bool> m_failed = false;
  std::atomic<uint64_t> m_sizeInBytes = 0;  // set last, it shows what follows to other threads

  bool m_pendingUpload = false;
  Qz::Graphics::Texture2DParam m_params;
  Qz::Graphics::TexturePtr m_texture;
  Qz::Graphics::SharedBytes m_pixels;
  uint32_t m_imageWidth = 0, m_imageHeight = 0;
  Qz::math::Matrixf m_subTextureMatrix;
};

using QzMapTexturePtr = std::shared_ptr<QzMapTexture>;
