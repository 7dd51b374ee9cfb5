#pragma once

#include <memory>
#include <string>
#include <vector>

#include "gl/GLESShared.h"
#include "gl/GpuProgram.h"

namespace Qz::Graphics {

// One uniform, and its place among the 32-bit words of a parameter set.
struct GpuParam {
  std::string name;
  GLint location;
  GLenum type;
  uint32_t components;  // words of one element
  uint32_t array_size;
  uint32_t dataOffset;
};

// A linked program. Its parameter sets keep it alive.
class GLESGpuProgram : public GpuProgram, public std::enable_shared_from_this<GLESGpuProgram> {
 public:
  // Tells in errors what went wrong.
  GLESGpuProgram(const GLESSharedPtr& shared, const GpuProgramCode& code, std::string& errors);

  GpuProgramParamPtr CreateParams() override;
  InputLayoutPtr CreateInputLayout(const InputComponent* components, uint32_t count) override;
  std::shared_ptr<GpuProgramCode> GetProgramCodeCompiled() override;

  void Use() const { m_shared->ApplyProgram(m_program); }
  const std::vector<GpuParam>& Uniforms() const { return m_uniforms; }
  // Notes whose values the program holds from now on; true when they were this set's before.
  bool TakeValuesOf(uint32_t set) { return std::exchange(m_appliedSet, set) == set; }
  void ForgetValues() { m_appliedSet = 0; }

 private:
  bool BuildFromSource(const GpuProgramCode& code, std::string& errors);
  bool BuildFromBinary(const GpuProgramCode& code, std::string& errors);
  bool CheckLink(const char* failure, std::string& errors) const;
  void ListUniforms();

  GLESSharedPtr m_shared;
  GLESName m_program;
  std::vector<GpuParam> m_uniforms;
  uint32_t m_wordCount = 0;
  uint32_t m_setCount = 0;  // sets are numbered from 1
  uint32_t m_appliedSet = 0;
};

}  // namespace Qz::Graphics
