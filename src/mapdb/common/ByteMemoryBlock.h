#pragma once

#include <cstdint>
#include <memory>

namespace Qz::MapDb {

// A byte buffer that grows in large steps and hands its bytes out from the front. New bytes are
// zero; an operation that fails changes nothing. It never exceeds what 32 bits count.
class ByteMemoryBlock {
 public:
  static constexpr uint32_t DEFAULT_MEM_INCREMENT = 50 * 1024 * 1024;

  explicit ByteMemoryBlock(uint32_t growStep = DEFAULT_MEM_INCREMENT) : growStep_(growStep) {}
  virtual ~ByteMemoryBlock() = default;

  void ReleaseBuffer();
  uint32_t Resize(uint32_t size);  // the new capacity, 0 on failure
  // Grows by the next multiple of the step above n.
  bool BufferGrow(uint32_t n);
  // Makes room for n bytes from the position on.
  bool Reserve(uint32_t n, uint32_t position);
  // Hands out the next max(n, 1) bytes; offset receives where they begin.
  bool Allocate(uint32_t n, uint32_t& offset);

  const uint8_t* GetBuffer() const { return buffer_.get(); }
  uint32_t GetUsedSize() const { return used_; }
  uint32_t GetCapacity() const { return capacity_; }

 protected:
  uint8_t* Bytes() { return buffer_.get(); }

 private:
  std::unique_ptr<uint8_t[]> buffer_;
  uint32_t used_ = 0;
  uint32_t capacity_ = 0;
  uint32_t growStep_;
};

}  // namespace Qz::MapDb
