#include "mapdb/common/OrvikMemoryFile.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "mapdb/common/Bits.h"
#include "mapdb/common/LittleEndian.h"
#include "mapdb/common/QzFile.h"

namespace Qz::MapDb {

namespace {
constexpr uint32_t smallestInit = 100 * 1024 * 1024;
}

bool OrvikMemoryFile::Init(uint32_t size) {
  size = size <= smallestInit ? smallestInit : (size + 7) & ~7u;
  uint32_t offset;
  return size != 0 && Resize(size) != 0 &&
         (GetUsedSize() == size || Allocate(size - GetUsedSize(), offset));
}

uint8_t* OrvikMemoryFile::GetCursorPtr() {
  return at_.byte < GetUsedSize() ? Bytes() + at_.byte : nullptr;
}

void OrvikMemoryFile::MoveTo(Cursor cursor) {
  previous_ = at_;
  at_ = cursor;
  endMark_ = std::max(endMark_, at_.byte + 1);
}

bool OrvikMemoryFile::Use(uint64_t end) {
  uint32_t offset;
  return end < GetUsedSize() ||
         (end < UINT32_MAX && Allocate(static_cast<uint32_t>(end - GetUsedSize()) + 1, offset));
}

bool OrvikMemoryFile::MoveCursor(uint32_t count, int direction) {
  ByteAlign();
  if (direction == -1 && count <= at_.byte)
    MoveTo({at_.byte - count, 0});
  else if (direction == 1 && at_.byte < GetUsedSize() && count < GetUsedSize() - at_.byte)
    MoveTo({at_.byte + count, 0});
  else
    return false;
  return true;
}

void OrvikMemoryFile::ResetCursor() {
  previous_ = at_;
  at_ = {};
}

bool OrvikMemoryFile::SetCursor(uint32_t position, uint32_t bitPosition) {
  if (position >= GetUsedSize() || bitPosition > 7) return false;
  MoveTo({position, bitPosition});
  return true;
}

bool OrvikMemoryFile::SetCursor(const uint8_t* pointer) {
  if (!pointer || pointer < GetBuffer() || pointer >= GetBuffer() + GetUsedSize()) return false;
  return SetCursor(static_cast<uint32_t>(pointer - GetBuffer()), 0);
}

uint32_t OrvikMemoryFile::SetAlignMode(uint32_t mode) {
  const uint32_t previous = alignMode_;
  alignMode_ = mode > 7 ? 8 : mode > 3 ? 4 : mode > 1 ? 2 : 1;
  return previous;
}

bool OrvikMemoryFile::Align() {
  ByteAlign();
  const uint32_t padding = (alignMode_ - at_.byte % alignMode_) % alignMode_;
  if (padding == 0) return true;
  static constexpr uint8_t zeros[8] = {};
  return WriteBytes(zeros, padding);
}

uint32_t OrvikMemoryFile::ByteAlign() {
  if (at_.bit == 0) return 0;
  const uint32_t written = at_.bit;
  Bytes()[at_.byte] &= static_cast<uint8_t>((1u << written) - 1);
  Use(uint64_t{at_.byte} + 1);
  MoveTo({at_.byte + 1, 0});
  return 8 - written;
}

bool OrvikMemoryFile::WriteBytes(const void* bytes, size_t length) {
  ByteAlign();
  return WriteData(at_.byte, bytes, length);
}

int32_t OrvikMemoryFile::WriteString(const char* text) {
  if (!text) return -1;
  const size_t size = std::strlen(text) + 1;
  return WriteBytes(text, size) ? static_cast<int32_t>(size) : -1;
}

bool OrvikMemoryFile::WriteBits(const void* bytes, size_t bitCount) {
  return WriteBitsData(at_.byte, at_.bit, bytes, bitCount);
}

bool OrvikMemoryFile::WriteData(uint32_t value) {
  ByteAlign();
  return WriteData(at_.byte, value);
}

bool OrvikMemoryFile::WriteData(uint32_t position, uint32_t value) {
  uint8_t stored[sizeof value];
  StoreLittle(stored, value);
  return WriteData(position, stored, sizeof stored);
}

bool OrvikMemoryFile::WriteData(uint32_t position, const void* source, size_t length) {
  if (!source || length == 0) return false;
  ByteAlign();
  const uint64_t end = position + uint64_t{length};
  if (!Use(end)) return false;
  std::memcpy(Bytes() + position, source, length);
  endMark_ = std::max(endMark_, static_cast<uint32_t>(end) + 1);
  if (at_.byte < end) MoveTo({static_cast<uint32_t>(end), 0});
  return true;
}

bool OrvikMemoryFile::WriteData(uint32_t position, const char* text) {
  return text && WriteData(position, text, std::strlen(text) + 1);
}

bool OrvikMemoryFile::WriteBitsData(uint32_t position, uint32_t bitPosition, const void* source,
                                    size_t bitCount) {
  if (bitCount == 0) return true;
  if (!source || bitPosition > 7) return false;
  const uint64_t end = uint64_t{position} * 8 + bitPosition + bitCount;
  if (!Use((end + 7) / 8)) return false;
  MapDb::WriteBits(Bytes() + position, bitPosition, source, bitCount);
  const Cursor reached{static_cast<uint32_t>(end / 8), static_cast<uint32_t>(end % 8)};
  if (reached.byte > at_.byte)
    MoveTo(reached);
  else if (reached.byte == at_.byte && reached.bit > at_.bit)
    at_ = reached;
  endMark_ = std::max(endMark_, at_.byte + 1);
  return true;
}

bool OrvikMemoryFile::WriteBitsData(uint32_t value, uint32_t bitCount) {
  uint8_t stored[sizeof value];
  StoreLittle(stored, value);
  return bitCount <= 32 && WriteBits(stored, bitCount);
}

bool OrvikMemoryFile::WriteToFile(const std::string& path) const {
  if (path.empty()) return false;
  const std::string temporary = path + ".tmp";
  const size_t length = endMark_ == 0 ? 0 : endMark_ - 1;
  QzFileWriter writer;
  if (!writer.Open(temporary, true, false)) return false;
  const bool written = writer.Write(GetBuffer(), length) == length && writer.Flush();
  if (!writer.Close() || !written) return false;
  return std::rename(temporary.c_str(), path.c_str()) == 0;
}

}  // namespace Qz::MapDb
