#pragma once

#include <memory>
#include <vector>

#include "gl/GLESGpuProgram.h"

namespace Qz::Graphics {

// A value that is set to what it was costs no GL call.
class GLESGpuProgramParam : public GpuProgramParam {
 public:
  GLESGpuProgramParam(std::shared_ptr<GLESGpuProgram> program, uint32_t number, uint32_t wordCount);

  Slot FindSlot(std::string_view name) const override;
  void SetInteger(Slot slot, int32_t value) override;
  void SetFloat(Slot slot, float value) override;
  void SetInteger(Slot slot, uint32_t count, const int32_t* values) override;
  void SetFloat(Slot slot, uint32_t count, const float* values) override;
  void SetMatrix(Slot slot, uint32_t count, const float* values, bool transpose) override;
  void Apply() override;

 private:
  // Null, and a log line, unless the slot takes so many elements.
  const GpuParam* Check(Slot slot, uint32_t count, const char* setter) const;
  void Store(Slot slot, const void* words, uint32_t count);
  void Upload(const GpuParam& p) const;

  const std::shared_ptr<GLESGpuProgram> m_program;
  const uint32_t m_number;
  std::vector<uint32_t> m_words;
  std::vector<uint8_t> m_changed;  // by slot
};

}  // namespace Qz::Graphics
