#pragma once

#include <vector>

#include "gl/GLESShared.h"
#include "gl/RenderInterface.h"

// The handles of the OpenGL ES device. Making one calls GL and disturbs its bindings.
namespace Qz::Graphics {

struct GLESGpuBuffer : GpuBuffer {
  GLESGpuBuffer(const GLESSharedPtr& shared, const GpuBufferParam& params);

  const GLenum m_target;
  GLESName m_buffer;
};

struct GLESTexture : Texture {
  explicit GLESTexture(const GLESSharedPtr& shared);

  GLESName m_texture;
};

struct GLESSamplerState : SamplerState {
  explicit GLESSamplerState(const SamplerStateParam& param);
  GLfloat MinFilter(bool mipmapped) const;

  const GLfloat m_magFilter, m_wrapS, m_wrapT;
};

struct GLESFrameBufferOjbect : FrameBufferOjbect {
  GLESFrameBufferOjbect(const GLESSharedPtr& shared, uint32_t width, uint32_t height);

  GLESName m_depth;
  GLESName m_target;
};

class GLESInputLayout : public InputLayout {
 public:
  // Leaves out the attributes that the program does not use; without a program, all.
  GLESInputLayout(GLuint program, const InputComponent* components, uint32_t count);

  // Points the attributes into the bound array buffer. Returns their locations as bits.
  uint32_t Bind() const;

 private:
  struct Attribute {
    GLuint location;
    GLint size;
    GLenum type;
    GLboolean normalize;
    const void* offset;
  };

  std::vector<Attribute> m_attributes;
  GLsizei m_stride = 0;
};

}  // namespace Qz::Graphics
