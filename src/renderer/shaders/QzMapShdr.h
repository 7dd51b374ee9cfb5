#pragma once

#include <array>
#include <memory>

#include "geometry/Matrix.h"
#include "gl/RenderInterface.h"
#include "renderer/config/QzMapClock.h"
#include "renderer/config/QzMapColor.h"
#include "renderer/images/QzMapTexture.h"
#include "renderer/shaders/QzMapShdrFamily.h"
#include "renderer/shaders/QzMapShdrLoader.h"
#include "renderer/shaders/QzMapUse.h"

// One variant of one family of programs, loaded at its first use. To draw: StartUsing, the setters
// that its family has, a buffer, a draw. Values stay until they are set again. While it cannot be
// loaded, all of that does nothing. Made on any thread, it is then the drawing thread's.
class QzMapShdr {
 public:
  // What a fog variant fades to, between two distances along the line of sight.
  struct Fog {
    QzMapColor color;
    float start = 0, end = 0;
  };

  QzMapShdr(eShdrFamily family, eShdrVariant variant, IQzMapResourceProxyPtr resourceProxy,
            Qz::Graphics::RenderInterfacePtr renderInterface);

  void StartUsing();
  void StopUsing() {}
  bool IsLoaded() const { return m_params != nullptr; }
  eShdrVariant Variant() const { return m_variant; }

  // These two need no StartUsing, and are ignored by variants without.
  void SetFog(const Fog& fog) { m_fog = fog; }
  // Texels whose alpha is not above it are left out.
  void SetAlphaValue(float value) { m_alphaValue = value; }

  void SetProjection(const Qz::math::Matrixf& matrix) { SetMatrix(Projection, matrix); }
  void SetModelView(const Qz::math::Matrixf& matrix) { SetMatrix(ModelView, matrix); }
  void SetColor(QzMapColor color) { SetColor(Color, color); }
  void SetEdgeWidthMultiplier(float value) { SetFloats(EdgeWidth, &value); }
  void SetEdgeShiftMultiplier(float value) { SetFloats(EdgeShift, &value); }
  // The whole picture; null changes nothing.
  void SetTexture(const QzMapTexturePtr& texture);
  // The part that GetSubTextureMatrix gives.
  void SetTexture(const QzMapTexture& texture, const Qz::math::Matrixf& part);

  void SetBufferObject(const Qz::Graphics::GpuBufferPtr& buffer) {
    m_renderInterface->BindGpuBuffer(buffer);
  }
  // Bakes and binds a vertex or index buffer. False for an empty one: don't draw then.
  template <class Buffer>
  bool SetBuffer(Buffer& buffer) {
    buffer.Bake();
    SetBufferObject(buffer.GetGpuBuffer());
    return buffer.GetGpuBuffer() != nullptr;
  }

  // Sends the values, as the two draws do themselves.
  void ApplyParams();
  void DrawArray(Qz::Graphics::ePrimitiveTopology topology, uint32_t first, uint32_t count);
  // From the first index on.
  void DrawIndexed(Qz::Graphics::ePrimitiveTopology topology, uint32_t count);

 private:
  enum Uniform {
    Projection,
    ModelView,
    Color,
    Sampler,
    TextureScale,
    TextureOffset,
    EdgeWidth,
    EdgeShift,
    FogColor,
    FogStart,
    FogEnd,
    AlphaValue,
    UniformCount,
  };

  void Init();
  void SetFloats(Uniform uniform, const float* element);
  void SetColor(Uniform uniform, QzMapColor color);
  void SetMatrix(Uniform uniform, const Qz::math::Matrixf& matrix);

  const QzMapShdrFamily& m_family;
  const eShdrVariant m_variant;
  const Qz::Graphics::RenderInterfacePtr m_renderInterface;
  const QzMapShdrLoader m_loader;
  QzMapClock::time_point m_nextAttempt = QzMapClock::time_point::min();

  Qz::Graphics::GpuProgramPtr m_gpuProgram;
  Qz::Graphics::InputLayoutPtr m_inputLayout;
  Qz::Graphics::GpuProgramParamPtr m_params;
  std::array<Qz::Graphics::GpuProgramParam::Slot, UniformCount> m_slots{};
  Fog m_fog;
  float m_alphaValue = 0;
};

using QzMapShdrPtr = std::shared_ptr<QzMapShdr>;
