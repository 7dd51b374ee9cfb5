#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "gl/GpuProgram.h"
#include "gl/RenderTypes.h"

namespace Qz::Graphics {

// What a device makes. A handle is for the device that made it; its last owner may let go on any
// thread, also after the device has gone.
class Handle {
 public:
  virtual ~Handle() = default;
};
class InputLayout : public Handle {};
class GpuBuffer : public Handle {};
class Texture : public Handle {};
class SamplerState : public Handle {};
class FrameBufferOjbect : public Handle {};
class RenderContext;

using InputLayoutPtr = std::shared_ptr<InputLayout>;
using GpuBufferPtr = std::shared_ptr<GpuBuffer>;
using TexturePtr = std::shared_ptr<Texture>;
using SamplerStatePtr = std::shared_ptr<SamplerState>;
using FrameBufferOjbectPtr = std::shared_ptr<FrameBufferOjbect>;

// The platform's look-up of a graphics function by its name; null for one that it lacks.
using GetProcAddrFunc = void* (*)(const char* name);

// The device that the map is drawn with. Binds and state setters only record; a draw sends what has
// changed. All is for the thread that owns the graphics context, but CreateSamplerState is for any.
class RenderInterface {
 public:
  using LevelPointers = std::vector<const uint8_t*>;
  using LevelBytes = std::vector<std::vector<uint8_t>>;

  virtual ~RenderInterface() = default;

  virtual void Initialise(const std::shared_ptr<RenderContext>&) {}
  // Loads the optional functions behind program binaries. True only the first time in a process.
  virtual bool InitGraphicsLibrary(GetProcAddrFunc) { return false; }
  // Starts a frame: frees what dead handles held, and trusts nothing that was sent before.
  virtual void Begin() = 0;

  // Textures. Levels are the mip levels with tightly packed rows, bottom row first; a missing one
  // is left undefined. Creation gives null for a format that the GPU lacks and for a level too
  // short. Compressed formats need the second form, and that form needs a Begin before it.
  virtual SamplerStatePtr CreateSamplerState(const SamplerStateParam& param) = 0;
  virtual const std::vector<eColorFormat>& GetSupportedCompressedTextureFormat() = 0;
  virtual TexturePtr CreateTexture2D(const Texture2DParam& param, const LevelPointers& levels,
                                     const SamplerStatePtr& sampler) = 0;
  virtual TexturePtr CreateTexture2D(const Texture2DParam& param, const LevelBytes& levels,
                                     const SamplerStatePtr& sampler) = 0;
  // Replaces the rectangle of the parameter's size at (x, y).
  virtual void UpdateTexture2D(const TexturePtr& texture, const Texture2DParam& param,
                               const LevelPointers& levels, uint32_t x, uint32_t y) = 0;
  virtual void UpdateTexture2D(const TexturePtr& texture, const Texture2DParam& param,
                               const LevelBytes& levels, uint32_t x, uint32_t y) = 0;
  // There are 16 units; others are ignored.
  virtual void BindTexture(const TexturePtr& texture, uint32_t unit) = 0;
  virtual void BindTextures(const TexturePtr* textures, uint32_t count) = 0;
  virtual void UnbindTexture(uint32_t unit) = 0;
  virtual void UnbindTextures(uint32_t count) = 0;

  // Vertices and indices; sizes and offsets in bytes. Unbinding what is not bound does nothing.
  virtual GpuBufferPtr CreateGpuBuffer(const GpuBufferParam& param) = 0;
  virtual void UpdateGpuBuffer(const GpuBufferPtr& buffer, const void* data, uint32_t size,
                               uint32_t offset) = 0;
  virtual void BindGpuBuffer(const GpuBufferPtr& buffer) = 0;
  virtual void UnbindGpuBuffer(const GpuBufferPtr& buffer) = 0;
  // A layout without attributes; those to draw with come from a program.
  virtual InputLayoutPtr CreateInputLayout(const InputComponent* components, uint32_t count) = 0;
  virtual void BindInputLayout(const InputLayoutPtr& layout) = 0;
  virtual void UnbindInputLayout(const InputLayoutPtr& layout) = 0;

  // A draw that lacks its program, layout or buffers is logged and skipped.
  virtual void DrawArray(ePrimitiveTopology topology, uint32_t base, uint32_t count) = 0;
  // Indices have 16 bits, and base is an offset in bytes.
  virtual void DrawIndexed(ePrimitiveTopology topology, uint32_t base, uint32_t count) = 0;

  // In order of preference.
  virtual const std::vector<eGpuProgramType>& GetSupportedGpuProgramTypes() = 0;
  // Never null: it has failed when errors is not empty afterwards.
  virtual GpuProgramPtr CreateGpuProgram(const GpuProgramCode& code, std::string& errors) = 0;
  virtual void BindGpuProgram(const GpuProgramPtr& program) = 0;
  virtual void UnbindGpuProgram(const GpuProgramPtr& program) = 0;

  // With a depth buffer; the colour target is a texture of the same size.
  virtual FrameBufferOjbectPtr CreateFrameBufferObject(uint32_t width, uint32_t height) = 0;
  virtual void AttachTextureFBO(const FrameBufferOjbectPtr& fbo, TexturePtr texture) = 0;
  // Null selects the screen, as unbinding does.
  virtual void BindFrameBufferObject(const FrameBufferOjbectPtr& fbo) = 0;
  virtual void UnbindFrameBufferObject(const FrameBufferOjbectPtr& fbo) = 0;

  // These act at once. Pixels count from the lower left corner.
  virtual void ClearFramebuffer(float r, float g, float b, float a, bool clearDepth) = 0;
  virtual void SetViewPort(int32_t x, int32_t y, int32_t dx, int32_t dy) = 0;
  virtual void SetScissorTest(bool enable, int32_t x, int32_t y, int32_t dx, int32_t dy) = 0;
  // Fills width * height * 4 bytes of RGBA, bottom row first.
  virtual void ReadPixels(uint32_t x, uint32_t y, uint32_t width, uint32_t height,
                          const SharedBytes& pixels) = 0;
  virtual Error GetError() const = 0;

  virtual void SetDepthBufferParam(bool test, bool write, eCompareFunction function) = 0;
  virtual void EnableDepthBufferTest(bool test) = 0;
  virtual void EnableDepthBufferWrite(bool write) = 0;
  virtual void SetDepthBufferFunction(eCompareFunction function) = 0;
  virtual void SetBlendParam(bool enable, eBlendFactor source, eBlendFactor destination) = 0;
  virtual void SetPolygonOffsetParam(bool enable, float factor, float units) = 0;
  virtual void SetCullFaceParam(eCullFaceOption option) = 0;

  // The fixed-function pipeline, which a device with shaders ignores.
  virtual void SetColor(float, float, float, float) {}
  virtual void SetAlphaTestParam(bool, float, eCompareFunction) {}
  virtual void EnableAlphaTest(bool) {}
  virtual void SetFogParam(bool, eFogMode, float, float, float, float, const float*) {}
  virtual void EnableFog(bool) {}
  virtual void PushMatrix(eMatrixMode, const float*) {}
  virtual void PopMatrix(eMatrixMode) {}
};

using RenderInterfacePtr = std::shared_ptr<RenderInterface>;
using RenderInterfaceWeakPtr = std::weak_ptr<RenderInterface>;

}  // namespace Qz::Graphics
