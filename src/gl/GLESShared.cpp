/*
 * Collects the names of dead GL objects from any thread and deletes them later on the context's
 * thread, and skips glUseProgram for a program that is already current.
 */
#include "gl/GLESShared.h"

namespace Qz::Graphics {

void GLESShared::DeleteLater(Kind kind, GLuint name) {
  const std::lock_guard lock(mutex_);
  deadNames_.emplace_back(kind, name);
}

void GLESShared::DeleteDeadNames() {
  decltype(deadNames_) dead;
  {
    // The lock covers only the swap, so other threads can queue names while the GL calls below
    // run.
    const std::lock_guard lock(mutex_);
    dead.swap(deadNames_);
  }
  for (const auto& [kind, name] : dead) {
    // The log shows each name as its handle calls it.
    const GLuint m_buffer = name, m_texture = name, m_target = name, m_depth = name,
                 m_program = name;
    switch (kind) {
      case Kind::Buffer:
        QZ_GL(glDeleteBuffers(1, &m_buffer));
        break;
      case Kind::Texture:
        QZ_GL(glDeleteTextures(1, &m_texture));
        break;
      case Kind::FrameBuffer:
        QZ_GL(glDeleteFramebuffers(1, &m_target));
        break;
      case Kind::RenderBuffer:
        QZ_GL(glDeleteRenderbuffers(1, &m_depth));
        break;
      case Kind::Program:
        QZ_GL(glDeleteProgram(m_program));
        break;
    }
  }
}

void GLESShared::ApplyProgram(GLuint program) {
  // The exchange records the new program and yields the old one: applying 5 twice sends one call.
  if (std::exchange(currentProgram_, program) != program) QZ_GL(glUseProgram(program));
}

}  // namespace Qz::Graphics
