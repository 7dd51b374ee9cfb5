/*
 * Loads a program at its first StartUsing, then passes uniform values and draws through it.
 * Whether m_params exists decides everything: without it setters and draws return at once. Most
 * values go straight to the parameters, but fog and alpha value are kept here and sent with each
 * ApplyParams, so they may be set before the program is loaded.
 */
#include "renderer/shaders/QzMapShdr.h"

using namespace Qz::Graphics;
using Qz::math::Matrixf;

namespace {

// A broken program would otherwise read and compile its files several times a frame.
constexpr std::chrono::seconds retryDelay(5);

// By QzMapShdr::Uniform.
constexpr const char* uniformNames[] = {
    "proj_unif",
    "modelview_unif",
    "color_unif",
    "tex_unif",
    "tex_scale_unif",
    "tex_offset_unif",
    "edge_width_multiplier",
    "edge_shift_multiplier",
    "fog_color_unif",
    "fog_start_unif",
    "fog_end_unif",
    "alpha_value_unif",
};

}  // namespace

// The family must be initialised before the loader, which takes its file names from it.
QzMapShdr::QzMapShdr(eShdrFamily family, eShdrVariant variant, IQzMapResourceProxyPtr resourceProxy,
                     RenderInterfacePtr renderInterface)
    : m_family(QzMapShdrFamily::Of(family)),
      m_variant(variant),
      m_renderInterface(std::move(renderInterface)),
      m_loader(std::move(resourceProxy), m_family.VertexName(), m_family.FragmentName(variant)) {}

void QzMapShdr::Init() {
  m_gpuProgram = m_loader.Load(*m_renderInterface);
  if (!m_gpuProgram) {
    m_nextAttempt = QzMapClock::now() + retryDelay;
    return;
  }
  m_inputLayout = m_gpuProgram->CreateInputLayout(m_family.inputs.data(), m_family.inputs.size());
  m_params = m_gpuProgram->CreateParams();
  static_assert(std::size(uniformNames) == UniformCount);
  // The names stand in the order of Uniform, because the enum value is the index into both arrays.
  // The assertion catches a missing name but not a swapped one.
  for (int i = 0; i < UniformCount; ++i) m_slots[i] = m_params->FindSlot(uniformNames[i]);
}

void QzMapShdr::StartUsing() {
  // The first attempt is due at once, as m_nextAttempt starts at the earliest time there is.
  if (!IsLoaded() && QzMapClock::now() >= m_nextAttempt) Init();
  m_renderInterface->BindGpuProgram(m_gpuProgram);
  m_renderInterface->BindInputLayout(m_inputLayout);
}

void QzMapShdr::SetFloats(Uniform uniform, const float* element) {
  // A value set before the program is loaded is lost, not stored, so StartUsing has to come first.
  if (m_params) m_params->SetFloat(m_slots[uniform], 1, element);
}

void QzMapShdr::SetColor(Uniform uniform, QzMapColor color) {
  // Bytes become shares of 1: 255 gives 1 and 51 gives 0.2.
  const float channels[] = {color.red / 255.0f, color.green / 255.0f, color.blue / 255.0f,
                            color.alpha / 255.0f};
  SetFloats(uniform, channels);
}

void QzMapShdr::SetMatrix(Uniform uniform, const Matrixf& matrix) {
  if (m_params) m_params->SetMatrix(m_slots[uniform], 1, matrix.data(), false);
}

void QzMapShdr::SetTexture(const QzMapTexturePtr& texture) {
  if (texture) SetTexture(*texture, texture->GetMatrix());
}

void QzMapShdr::SetTexture(const QzMapTexture& texture, const Matrixf& part) {
  if (!m_params) return;
  m_renderInterface->BindTexture(texture.GetGpuTexture(), 0);
  // Elements 0 and 5 scale x and y, 12 and 13 shift them. Nothing else of the matrix is passed on,
  // so a rotation would be lost.
  const float scale[] = {part[0], part[5]}, offset[] = {part[12], part[13]};
  SetFloats(TextureScale, scale);
  SetFloats(TextureOffset, offset);
  // The same 0 that the texture was bound to above; the two must change together.
  m_params->SetInteger(m_slots[Sampler], 0);
}

void QzMapShdr::ApplyParams() {
  if (!m_params) return;
  // The variant is a set of bits, so AlphaTestFog passes both this test and the one for the alpha
  // value.
  if (m_variant & eShdrVariant_Fog) {
    SetColor(FogColor, m_fog.color);
    SetFloats(FogStart, &m_fog.start);
    SetFloats(FogEnd, &m_fog.end);
  }
  if (m_variant & eShdrVariant_AlphaTest) SetFloats(AlphaValue, &m_alphaValue);
  m_params->Apply();
}

void QzMapShdr::DrawArray(ePrimitiveTopology topology, uint32_t first, uint32_t count) {
  // ApplyParams has this test too, but the draw itself must also be left out.
  if (!m_params) return;
  ApplyParams();
  m_renderInterface->DrawArray(topology, first, count);
}

void QzMapShdr::DrawIndexed(ePrimitiveTopology topology, uint32_t count) {
  if (!m_params) return;
  ApplyParams();
  m_renderInterface->DrawIndexed(topology, 0, count);
}
