#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "gl/RenderTypes.h"

namespace Qz::Graphics {

class InputLayout;

// A set of values for the uniforms of one program. A uniform is named by its text or, cheaper, by a
// slot that was looked up once. An unknown uniform or too many elements are logged and ignored.
class GpuProgramParam {
 public:
  enum class Slot : int32_t { Unknown = -1 };

  virtual ~GpuProgramParam() = default;

  // An array is known as "name[0]".
  virtual Slot FindSlot(std::string_view name) const = 0;

  virtual void SetInteger(Slot slot, int32_t value) = 0;
  virtual void SetFloat(Slot slot, float value) = 0;
  // The count is of elements: one vec4 is 1.
  virtual void SetInteger(Slot slot, uint32_t count, const int32_t* values) = 0;
  virtual void SetFloat(Slot slot, uint32_t count, const float* values) = 0;
  // Column by column, or row by row with transpose.
  virtual void SetMatrix(Slot slot, uint32_t count, const float* values, bool transpose) = 0;

  template <class... Values>
  void SetInteger(std::string_view name, Values... values) {
    SetInteger(FindSlot(name), values...);
  }
  template <class... Values>
  void SetFloat(std::string_view name, Values... values) {
    SetFloat(FindSlot(name), values...);
  }
  void SetMatrix(std::string_view name, uint32_t count, const float* values, bool transpose) {
    SetMatrix(FindSlot(name), count, values, transpose);
  }

  // Makes the program current and sends the values that it does not have yet.
  virtual void Apply() = 0;
};
using GpuProgramParamPtr = std::shared_ptr<GpuProgramParam>;

class GpuProgram {
 public:
  virtual ~GpuProgram() = default;

  // All values start at 0.
  virtual GpuProgramParamPtr CreateParams() = 0;
  virtual std::shared_ptr<InputLayout> CreateInputLayout(const InputComponent* components,
                                                         uint32_t count) = 0;
  // The program as a binary; null, or of size 0, when the device has none to give.
  virtual std::shared_ptr<GpuProgramCode> GetProgramCodeCompiled() = 0;
};
using GpuProgramPtr = std::shared_ptr<GpuProgram>;

}  // namespace Qz::Graphics
