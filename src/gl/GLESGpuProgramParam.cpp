/*
 * Holds one set of uniform values for a program in memory and sends them to GL on Apply. The
 * setters check slot and count, then Store copies the words to the uniform's offset and marks the
 * slot if the bits differ. Apply makes the program current and uploads the marked slots, or every
 * slot when the program last took its values from another set. Several sets can therefore share
 * one program.
 */
#include "gl/GLESGpuProgramParam.h"

#include <algorithm>
#include <cstring>

#include "foundation/log/TopicLog.h"

namespace Qz::Graphics {
namespace {

const Foundation::Topic constantTopic("QzRenderInterfaceAssert");

// 0 for what is no matrix.
uint32_t sideOf(GLenum type) {
  // The three matrix constants follow one another in GL, so GL_FLOAT_MAT3 gives 1 + 2 = 3.
  return type >= GL_FLOAT_MAT2 && type <= GL_FLOAT_MAT4 ? type - GL_FLOAT_MAT2 + 2 : 0;
}

}  // namespace

// The members are set in the order of their declaration: m_changed reads m_program, since the
// parameter has been moved from by then. All words start at zero and no slot is marked.
GLESGpuProgramParam::GLESGpuProgramParam(std::shared_ptr<GLESGpuProgram> program, uint32_t number,
                                         uint32_t wordCount)
    : m_program(std::move(program)),
      m_number(number),
      m_words(wordCount),
      m_changed(m_program->Uniforms().size()) {}

// Compares whole names one by one, so callers do well to keep the slot. It stays valid, as the
// program fills its list in its constructor alone.
GpuProgramParam::Slot GLESGpuProgramParam::FindSlot(std::string_view name) const {
  const auto& uniforms = m_program->Uniforms();
  const auto found = std::ranges::find(uniforms, name, &GpuParam::name);
  return found == uniforms.end() ? Slot::Unknown : Slot(found - uniforms.begin());
}

// Compares the number of elements, not the type: the setter has to match the uniform, because
// Upload reads the words by the declared type. A count of 0 passes and Store ignores it.
const GpuParam* GLESGpuProgramParam::Check(Slot slot, uint32_t count, const char* setter) const {
  if (size_t(slot) >= m_changed.size()) {
    QZ_LOG(constantTopic, Error) << "Invalid constant (" << setter << ")!";
    return nullptr;
  }
  const GpuParam& p = m_program->Uniforms()[size_t(slot)];
  if (count > p.array_size) {
    QZ_LOG(constantTopic, Error) << "Invalid constant count (" << setter << ")!";
    return nullptr;
  }
  return &p;
}

void GLESGpuProgramParam::Store(Slot slot, const void* words, uint32_t count) {
  uint32_t* stored = &m_words[m_program->Uniforms()[size_t(slot)].dataOffset];
  // Compares bits, not numbers, so one test serves floats and integers; 0.0 and -0.0 count as
  // different.
  if (count == 0 || std::memcmp(stored, words, count * sizeof(uint32_t)) == 0) return;
  std::memcpy(stored, words, count * sizeof(uint32_t));
  m_changed[size_t(slot)] = true;
}

void GLESGpuProgramParam::SetInteger(Slot slot, int32_t value) {
  if (Check(slot, 1, "SetInteger")) Store(slot, &value, 1);
}

void GLESGpuProgramParam::SetFloat(Slot slot, float value) {
  if (Check(slot, 1, "SetFloat")) Store(slot, &value, 1);
}

void GLESGpuProgramParam::SetInteger(Slot slot, uint32_t count, const int32_t* values) {
  if (auto* p = Check(slot, count, "SetInteger array")) Store(slot, values, count * p->components);
}

void GLESGpuProgramParam::SetFloat(Slot slot, uint32_t count, const float* values) {
  if (auto* p = Check(slot, count, "SetFloat array")) Store(slot, values, count * p->components);
}

// OpenGL ES 2 refuses to transpose.
void GLESGpuProgramParam::SetMatrix(Slot slot, uint32_t count, const float* values,
                                    bool transpose) {
  const GpuParam* p = Check(slot, count, "SetMatrix");
  if (!p) return;
  if (!transpose) return Store(slot, values, count * p->components);
  // For a slot that is no matrix the side is 0, so the copy is empty, the loop with its division
  // does not run and nothing is stored.
  const uint32_t n = sideOf(p->type);
  std::vector<float> turned(count * n * n);
  for (uint32_t k = 0; k < turned.size(); ++k) {
    const uint32_t inMatrix = k % (n * n);
    // Swaps row and column within each matrix. With n = 3 and k = 10, inMatrix is 1 and the source
    // is 9 + 3 + 0 = 12.
    turned[k] = values[k - inMatrix + inMatrix % n * n + inMatrix / n];
  }
  Store(slot, turned.data(), turned.size());
}

void GLESGpuProgramParam::Apply() {
  // Must come first, as glUniform calls write to the current program.
  m_program->Use();
  const bool holdsOurs = m_program->TakeValuesOf(m_number);
  for (size_t slot = 0; slot < m_changed.size(); ++slot) {
    // The exchange stands on the left so that the mark is cleared even when everything is sent;
    // the other way round, old marks would cause uploads again at the next Apply.
    if (std::exchange(m_changed[slot], false) || !holdsOurs) Upload(m_program->Uniforms()[slot]);
  }
}

void GLESGpuProgramParam::Upload(const GpuParam& p) const {
  // Offsets count words, and GLfloat and GLint are both one word, so the offset can be added after
  // the cast. An array goes up whole, even if one element changed.
  const uint32_t* m_data = m_words.data();
  // clang-format off
  switch (p.type) {
    case GL_FLOAT:
      return QZ_GL(glUniform1fv(p.location, p.array_size, (const GLfloat*)m_data+p.dataOffset));
    case GL_FLOAT_VEC2:
      return QZ_GL(glUniform2fv(p.location, p.array_size, (const GLfloat*)m_data+p.dataOffset));
    case GL_FLOAT_VEC3:
      return QZ_GL(glUniform3fv(p.location, p.array_size, (const GLfloat*)m_data+p.dataOffset));
    case GL_FLOAT_VEC4:
      return QZ_GL(glUniform4fv(p.location, p.array_size, (const GLfloat*)m_data+p.dataOffset));
    case GL_FLOAT_MAT2:
      return QZ_GL(glUniformMatrix2fv(p.location, p.array_size, false, (const GLfloat*)m_data+p.dataOffset));
    case GL_FLOAT_MAT3:
      return QZ_GL(glUniformMatrix3fv(p.location, p.array_size, false, (const GLfloat*)m_data+p.dataOffset));
    case GL_FLOAT_MAT4:
      return QZ_GL(glUniformMatrix4fv(p.location, p.array_size, false, (const GLfloat*)m_data+p.dataOffset));
  }
  // Matrices must have returned above: a mat2 has 4 components and would be taken for an ivec4
  // here.
  switch (p.components) {  // integers, booleans and samplers
    case 1:
      return QZ_GL(glUniform1iv(p.location, p.array_size, (const GLint*)m_data+p.dataOffset));
    case 2:
      return QZ_GL(glUniform2iv(p.location, p.array_size, (const GLint*)m_data+p.dataOffset));
    case 3:
      return QZ_GL(glUniform3iv(p.location, p.array_size, (const GLint*)m_data+p.dataOffset));
    case 4:
      return QZ_GL(glUniform4iv(p.location, p.array_size, (const GLint*)m_data+p.dataOffset));
  }
  // clang-format on
}

}  // namespace Qz::Graphics
