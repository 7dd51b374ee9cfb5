/*
 * Turns creation parameters into GL objects and GL constants. A constructor that makes a GL object
 * keeps its name in a GLESName, which queues the deletion when the handle dies. Samplers hold only
 * translated values for a texture upload to apply, and a layout looks its attributes up once so
 * that Bind just replays them.
 */
#include "gl/GLESResources.h"

#include <algorithm>

namespace Qz::Graphics {
namespace {

using Kind = GLESShared::Kind;

GLfloat wrapOf(eSamplerAddressMode mode) {
  return mode == eSamplerAddressMode_Clamp ? GL_CLAMP_TO_EDGE : GL_REPEAT;
}

GLenum typeOf(eComponentType code) {
  constexpr GLenum types[] = {GL_BYTE,           GL_UNSIGNED_BYTE, GL_SHORT, GL_FLOAT,
                              GL_UNSIGNED_SHORT, GL_FLOAT,         GL_FLOAT};
  // The cast makes a negative code large, so it falls back to GL_BYTE like one past the table.
  return uint32_t(code) < std::size(types) ? types[code] : GL_BYTE;
}

}  // namespace

GLESGpuBuffer::GLESGpuBuffer(const GLESSharedPtr& shared, const GpuBufferParam& params)
    : m_target(params.type == eGpuBufferType_Index ? GL_ELEMENT_ARRAY_BUFFER : GL_ARRAY_BUFFER),
      m_buffer(shared, Kind::Buffer) {
  const GLenum m_usage = params.usage < eGpuBufferUsage_Dynamic ? GL_STATIC_DRAW : GL_DYNAMIC_DRAW;
  QZ_GL(glGenBuffers(1, &m_buffer));
  QZ_GL(glBindBuffer(m_target, m_buffer));
  QZ_GL(glBufferData(m_target, params.size, params.data, m_usage));
  QZ_GL(glBindBuffer(m_target, 0));
}

GLESTexture::GLESTexture(const GLESSharedPtr& shared) : m_texture(shared, Kind::Texture) {
  QZ_GL(glGenTextures(1, &m_texture));
}

GLESSamplerState::GLESSamplerState(const SamplerStateParam& param)
    : m_magFilter(param.filter == eSamplerFilter_Linear ? GL_LINEAR : GL_NEAREST),
      m_wrapS(wrapOf(param.addressU)),
      m_wrapT(wrapOf(param.addressV)) {}

GLfloat GLESSamplerState::MinFilter(bool mipmapped) const {
  // With level 0 alone, a texture is incomplete under a mipmap filter and cannot be sampled
  // properly, so it gets the plain one.
  if (!mipmapped) return m_magFilter;
  return m_magFilter == GL_LINEAR ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST_MIPMAP_NEAREST;
}

GLESFrameBufferOjbect::GLESFrameBufferOjbect(const GLESSharedPtr& shared, uint32_t width,
                                             uint32_t height)
    : m_depth(shared, Kind::RenderBuffer), m_target(shared, Kind::FrameBuffer) {
  // Both bindings are put back at the end, so the render target in use stays selected.
  GLint currentFrameBuffer = 0, currentRenderBuffer = 0;
  QZ_GL(glGetIntegerv(GL_FRAMEBUFFER_BINDING, &currentFrameBuffer));
  QZ_GL(glGetIntegerv(GL_RENDERBUFFER_BINDING, &currentRenderBuffer));

  QZ_GL(glGenRenderbuffers(1, &m_depth));
  QZ_GL(glBindRenderbuffer(GL_RENDERBUFFER, m_depth));
  QZ_GL(glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT16, width, height));
  QZ_GL(glGenFramebuffers(1, &m_target));
  QZ_GL(glBindFramebuffer(GL_FRAMEBUFFER, m_target));
  QZ_GL(glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, m_depth));

  QZ_GL(glBindRenderbuffer(GL_RENDERBUFFER, currentRenderBuffer));
  QZ_GL(glBindFramebuffer(GL_FRAMEBUFFER, currentFrameBuffer));
}

GLESInputLayout::GLESInputLayout(GLuint program, const InputComponent* components, uint32_t count) {
  for (uint32_t i = 0; i < count; ++i) {
    const InputComponent& c = components[i];
    // This comes before the skip below because unused attributes still take room in each vertex:
    // 12 bytes at offset 0 and 4 at offset 12 give a stride of 16, even if the program lacks the
    // second.
    m_stride = std::max(m_stride, c.offset + c.byteSize);
    const GLint location = program ? QZ_GL_RESULT(glGetAttribLocation(program, c.name)) : -1;
    // Bind returns locations as bits of a 32-bit mask, where 31 is the highest that fits.
    if (location < 0 || location >= 32) continue;
    const GLenum type = typeOf(c.type);
    m_attributes.push_back({GLuint(location), c.size, type, c.normalize && type != GL_FLOAT,
                            reinterpret_cast<const void*>(intptr_t(c.offset))});
  }
}

uint32_t GLESInputLayout::Bind() const {
  uint32_t locations = 0;
  for (const Attribute& a : m_attributes) {
    QZ_GL(glVertexAttribPointer(a.location, a.size, a.type, a.normalize, m_stride, a.offset));
    QZ_GL(glEnableVertexAttribArray(a.location));
    locations |= 1u << a.location;
  }
  return locations;
}

}  // namespace Qz::Graphics
