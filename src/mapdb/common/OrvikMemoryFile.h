#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "mapdb/common/ByteMemoryBlock.h"
#include "mapdb/common/OutputStream.h"

namespace Qz::MapDb {

// A file that is built in memory, by a cursor that counts bytes and bits, and stored at the end.
// Bytes always begin at a whole byte: writing them completes a partly written one first. Tests and
// small files pass a small grow step.
class OrvikMemoryFile : public ByteMemoryBlock, public OutputStream {
 public:
  explicit OrvikMemoryFile(uint32_t growStep = DEFAULT_MEM_INCREMENT) : ByteMemoryBlock(growStep) {}

  // Allocates ahead, at least 100 MiB.
  bool Init(uint32_t size);

  uint32_t GetCursorPos() const { return at_.byte; }
  uint32_t GetCursorBitPos() const { return at_.bit; }
  uint32_t GetPrevCursorPos() const { return previous_.byte; }
  uint32_t GetPrevCursorBitPos() const { return previous_.bit; }
  uint32_t GetEOF() const { return endMark_; }  // one more than the content's length
  uint8_t* GetCursorPtr();

  bool MoveCursor(uint32_t count, int direction);  // 1 forward, -1 back, within the bytes in use
  void ResetCursor();
  bool SetCursor(uint32_t position, uint32_t bitPosition);
  bool SetCursor(const uint8_t* pointer);

  // The unit of Align: 1, 2, 4 or 8. Returns the previous one.
  uint32_t SetAlignMode(uint32_t mode);
  bool Align();

  uint32_t ByteAlign() override;
  bool WriteBytes(const void* bytes, size_t length) override;
  int32_t WriteString(const char* text) override;
  bool WriteBits(const void* bytes, size_t bitCount) override;
  void Clear() override {}
  void Close() override {}
  bool IsOpen() const override { return true; }

  bool WriteData(uint32_t value);
  // Writing at a position moves the cursor only when it lies before the end of what was written.
  bool WriteData(uint32_t position, uint32_t value);
  bool WriteData(uint32_t position, const void* bytes, size_t length);
  bool WriteData(uint32_t position, const char* text);
  bool WriteBitsData(uint32_t position, uint32_t bitPosition, const void* bytes, size_t bitCount);
  bool WriteBitsData(uint32_t value, uint32_t bitCount);

  // Stores the whole bytes through path + ".tmp".
  bool WriteToFile(const std::string& path) const;

 private:
  struct Cursor {
    uint32_t byte = 0;
    uint32_t bit = 0;
  };

  void MoveTo(Cursor cursor);
  bool Use(uint64_t end);  // hands out the bytes before end and one more

  Cursor at_, previous_;
  uint32_t alignMode_ = 1;
  uint32_t endMark_ = 0;
};

}  // namespace Qz::MapDb
