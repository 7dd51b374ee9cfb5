#pragma once

#include <cstddef>
#include <cstdint>

namespace Qz::MapDb {

// What attribute values are written into: packed bytes or text.
class OutputStream {
 public:
  virtual ~OutputStream() = default;

  // Completes a partly written byte; the number of bits that it took.
  virtual uint32_t ByteAlign() = 0;
  virtual bool WriteBytes(const void* bytes, size_t length) = 0;
  // Writes the text and its ending zero; the number of bytes written, -1 on failure.
  virtual int32_t WriteString(const char* text) = 0;
  // Writes the first bitCount bits, counted from the least significant one of each byte.
  virtual bool WriteBits(const void* bytes, size_t bitCount) = 0;
  virtual void Clear() = 0;
  virtual void Close() = 0;
  virtual bool IsOpen() const = 0;
};

}  // namespace Qz::MapDb
