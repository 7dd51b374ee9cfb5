/*
 * Declares a rendering device that puts off state changes until a draw. Each setter passes through
 * Record, which stores a new value and marks its group in m_changed; ApplyState later takes the
 * marks and makes the GL calls. Begin has to open each frame, as it marks the state for sending
 * again. The fields hold what callers want, which can differ from what GL has while a mark is set.
 */
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <vector>

#include "gl/RenderInterface.h"

namespace Qz::Graphics {

// Declared without their headers, which suffices for the pointers held and passed here.
class GLESShared;
struct GLESTexture;

// The device on OpenGL ES 2. Make it where the context is current; its end calls no GL.
class GLESRenderInterface : public RenderInterface {
 public:
  GLESRenderInterface();

  // Returns whether loading worked; the list of program types is renewed either way.
  bool InitGraphicsLibrary(GetProcAddrFunc lookup) override;
  void Begin() override;
  // After the last frame, where the context is current: lets go of what is bound, and deletes all
  // that has no owner.
  void Finish();

  SamplerStatePtr CreateSamplerState(const SamplerStateParam& param) override;
  const std::vector<eColorFormat>& GetSupportedCompressedTextureFormat() override {
    return m_compressedFormats;
  }
  TexturePtr CreateTexture2D(const Texture2DParam& param, const LevelPointers& levels,
                             const SamplerStatePtr& sampler) override;
  TexturePtr CreateTexture2D(const Texture2DParam& param, const LevelBytes& levels,
                             const SamplerStatePtr& sampler) override;
  void UpdateTexture2D(const TexturePtr& texture, const Texture2DParam& param,
                       const LevelPointers& levels, uint32_t x, uint32_t y) override;
  void UpdateTexture2D(const TexturePtr& texture, const Texture2DParam& param,
                       const LevelBytes& levels, uint32_t x, uint32_t y) override;
  void BindTexture(const TexturePtr& texture, uint32_t unit) override;
  void BindTextures(const TexturePtr* textures, uint32_t count) override;
  // Units past the limit are ignored, as in BindTexture.
  void UnbindTexture(uint32_t unit) override { BindTexture(nullptr, unit); }
  void UnbindTextures(uint32_t count) override;

  GpuBufferPtr CreateGpuBuffer(const GpuBufferParam& param) override;
  void UpdateGpuBuffer(const GpuBufferPtr& buffer, const void* data, uint32_t size,
                       uint32_t offset) override;
  void BindGpuBuffer(const GpuBufferPtr& buffer) override;
  void UnbindGpuBuffer(const GpuBufferPtr& buffer) override;
  InputLayoutPtr CreateInputLayout(const InputComponent* components, uint32_t count) override;
  void BindInputLayout(const InputLayoutPtr& layout) override;
  void UnbindInputLayout(const InputLayoutPtr& layout) override;

  // Here base counts vertices.
  void DrawArray(ePrimitiveTopology topology, uint32_t base, uint32_t count) override;
  // Here base counts bytes in the index buffer, two for each index.
  void DrawIndexed(ePrimitiveTopology topology, uint32_t base, uint32_t count) override;

  const std::vector<eGpuProgramType>& GetSupportedGpuProgramTypes() override {
    return m_programTypes;
  }
  // The result is not null even when the build fails, so look at errors.
  GpuProgramPtr CreateGpuProgram(const GpuProgramCode& code, std::string& errors) override;
  void BindGpuProgram(const GpuProgramPtr& program) override;
  void UnbindGpuProgram(const GpuProgramPtr& program) override;

  FrameBufferOjbectPtr CreateFrameBufferObject(uint32_t width, uint32_t height) override;
  void AttachTextureFBO(const FrameBufferOjbectPtr& fbo, TexturePtr texture) override;
  void BindFrameBufferObject(const FrameBufferOjbectPtr& fbo) override;
  void UnbindFrameBufferObject(const FrameBufferOjbectPtr& fbo) override;

  void ClearFramebuffer(float r, float g, float b, float a, bool clearDepth) override;
  void SetViewPort(int32_t x, int32_t y, int32_t dx, int32_t dy) override;
  void SetScissorTest(bool enable, int32_t x, int32_t y, int32_t dx, int32_t dy) override;
  void ReadPixels(uint32_t x, uint32_t y, uint32_t width, uint32_t height,
                  const SharedBytes& pixels) override;
  Error GetError() const override;

  void SetDepthBufferParam(bool test, bool write, eCompareFunction function) override;
  // Takes effect with the next draw, like the other setters below.
  void EnableDepthBufferTest(bool test) override { Record(m_depthTest, test, Depth); }
  void EnableDepthBufferWrite(bool write) override { Record(m_depthWrite, write, Depth); }
  void SetDepthBufferFunction(eCompareFunction f) override { Record(m_depthFunc, f, Depth); }
  void SetBlendParam(bool enable, eBlendFactor source, eBlendFactor destination) override;
  void SetPolygonOffsetParam(bool enable, float factor, float units) override;
  void SetCullFaceParam(eCullFaceOption option) override { Record(m_cull, option, Cull); }

  // The GL values of ours.
  static uint32_t GetPrimitiveMode(ePrimitiveTopology topology);
  static uint32_t GetCompareFunction(eCompareFunction function);
  static uint32_t GetBlendFactor(eBlendFactor factor);

 private:
  // Cannot grow as things stand: the units fill bits 16 to 31 of m_changed.
  static constexpr uint32_t unitCount = 16;

  // The groups of state that are sent as a whole, as bits.
  enum Group : uint32_t {
    // Left out of EachFrame, because SetScissorTest takes this mark itself and ApplyState does not
    // look at it.
    Scissor = 1 << 0,
    Depth = 1 << 1,
    Blend = 1 << 2,
    PolygonOffset = 1 << 3,
    Cull = 1 << 4,
    VertexInput = 1 << 5,
    Index = 1 << 6,
    // Unit 3 has 1 << 19. New groups must stay below this bit, as ApplyTextures takes everything
    // from here up for units.
    FirstUnit = 1 << 16,  // and one for each further texture unit
    EachFrame = Depth | Blend | PolygonOffset | Cull | VertexInput | Index,
  };
  using Levels = std::vector<std::span<const uint8_t>>;

  // T comes from the field alone, so nullptr can be passed for a handle. Handles compare by
  // address. Going from A to B and back to A before a draw leaves the mark set, which costs a
  // resend but does no harm.
  template <class T>
  void Record(T& field, const std::type_identity_t<T>& value, uint32_t group) {
    if (field == value) return;
    field = value;
    m_changed |= group;
  }
  // Tells whether the group was marked and clears the mark, so the caller must then send the whole
  // group.
  bool TakeChange(uint32_t group);
  // False when something is missing for a draw.
  bool ApplyState(bool indexed);
  void ApplyRasterState();
  void ApplyVertexInput();
  void ApplyTextures();

  void ListProgramTypes();
  void ListFormats();
  void BindForUpload(const GLESTexture* texture);
  TexturePtr CreateLevels(const Texture2DParam& param, uint32_t format, const Levels& data,
                          const SamplerStatePtr& samplerState);
  void UpdateLevels(const TexturePtr& texture, const Texture2DParam& param, uint32_t format,
                    const Levels& data, uint32_t xoffset, uint32_t yoffset);

  // Handed to the buffers, programs and framebuffers made here, so it can outlive the device.
  const std::shared_ptr<GLESShared> m_shared;
  std::vector<eGpuProgramType> m_programTypes;
  std::vector<eColorFormat> m_compressedFormats;
  std::map<eColorFormat, uint32_t> m_formats;  // their GL values, from the first frame on

  // Starts with the groups marked, so the first draw sends the defaults below even where GL's own
  // differ, such as the depth test, which GL starts with off.
  uint32_t m_changed = EachFrame;
  // Has to match GL's initial state, scissor test off, because the group does not start marked.
  bool m_scissorTest = false;
  int32_t m_scissorX = 0, m_scissorY = 0, m_scissorDX = 0, m_scissorDY = 0;
  bool m_depthTest = true, m_depthWrite = true;
  eCompareFunction m_depthFunc = eCompareFunction_Less;
  bool m_blend = false;
  eBlendFactor m_blendSrc = eBlendFactor_One, m_blendDst = eBlendFactor_Zero;
  bool m_polyOffset = false;
  float m_polyOffsetFactor = 0, m_polyOffsetUnit = 0;
  eCullFaceOption m_cull = eCullFaceOption_Back;
  // These references keep bound objects alive until they are replaced or Finish lets go of them.
  GpuProgramPtr m_program;
  GpuBufferPtr m_vertexBuffer, m_indexBuffer;
  InputLayoutPtr m_layout;
  // What ApplyVertexInput last enabled; it starts at 0, as a new context has all arrays off.
  uint32_t m_enabledAttributes = 0;  // a bit for each location
  // By unit; null where nothing is bound.
  std::array<TexturePtr, unitCount> m_textures;
};

}  // namespace Qz::Graphics
