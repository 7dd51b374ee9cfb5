/*
 * Reads a file on demand through two memory blocks. Lookups try the block kept by Cache first,
 * then the one that ReadBuf filled last. On a miss ReadBuf reloads its own block, which ends the
 * pointers it gave out before, while Read goes straight to the caller's memory and leaves both
 * blocks as they are.
 */
#include "mapdb/common/FileInputStream.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "mapdb/common/Bits.h"
#include "mapdb/common/ResultCode.h"

namespace Qz::MapDb {

uint32_t FileInputStream::OpenStream(const std::string& path) {
  return reader_.Open(path) ? ResultCode::success : ResultCode::cannotOpen;
}

void FileInputStream::CloseStream() {
  reader_.Close();
  // Without this, bytes of the old file would be found after another one is opened.
  buffer_ = {};
  cached_ = {};
}

const uint8_t* FileInputStream::Block::find(uint64_t offset, size_t size) const {
  // Subtracting start instead of adding lengths keeps the comparison from wrapping.
  if (!bytes || offset < start || offset - start > length) return nullptr;
  const size_t at = static_cast<size_t>(offset - start);
  return size <= length - at ? bytes.get() + at : nullptr;
}

bool FileInputStream::Load(Block& block, uint64_t offset, size_t length, size_t capacity) {
  // The block counts as empty until the read has succeeded; otherwise a failure could leave the
  // old range over bytes already overwritten.
  block.length = 0;
  if (!Holds(offset, length)) return false;
  if (block.capacity < length) {
    block.bytes.reset(new (std::nothrow) uint8_t[capacity]);
    // A failed allocation has dropped the old bytes too, so the capacity falls to 0 with them.
    block.capacity = block.bytes ? capacity : 0;
    if (!block.bytes) return false;
  }
  if (reader_.ReadAt(block.bytes.get(), length, offset) != length) return false;
  block.start = offset;
  block.length = length;
  return true;
}

const uint8_t* FileInputStream::ReadBuf(uint64_t offset, size_t length) {
  if (const uint8_t* const found = cached_.find(offset, length)) return found;
  if (const uint8_t* const found = buffer_.find(offset, length)) return found;
  // Half as much again, so that slowly growing requests do not allocate each time.
  if (!Load(buffer_, offset, length, length + length / 2 + 1)) return nullptr;
  return buffer_.bytes.get();
}

bool FileInputStream::Read(void* buffer, size_t length, uint64_t offset, size_t* copied) {
  if (copied) *copied = 0;
  if (!IsOpen() || length == 0 || offset >= GetFileSize()) return false;
  length = static_cast<size_t>(std::min<uint64_t>(length, GetFileSize() - offset));
  const uint8_t* held = cached_.find(offset, length);
  if (!held) held = buffer_.find(offset, length);
  if (held)
    std::memcpy(buffer, held, length);
  else if (reader_.ReadAt(buffer, length, offset) != length)
    return false;
  if (copied) *copied = length;
  return true;
}

bool FileInputStream::ReadBits(void* buffer, size_t bitCount, uint64_t byteOffset,
                               size_t bitOffset) {
  if (bitOffset == 0 && bitCount % 8 == 0) return Read(buffer, bitCount / 8, byteOffset);
  // Bit offset 20 becomes 2 bytes and 4 bits, so only bytes that the run touches are loaded.
  byteOffset += bitOffset / 8;
  bitOffset %= 8;
  const uint8_t* const bytes = ReadBuf(byteOffset, (bitCount + bitOffset + 7) / 8);
  if (!bytes) return false;
  MapDb::ReadBits(buffer, bytes, bitOffset, bitCount);
  return true;
}

bool FileInputStream::Cache(uint64_t offset, size_t size) {
  // Released first, so the old and the new block never take memory together. After a failure
  // nothing is kept.
  cached_ = {};
  return Load(cached_, offset, size, size);
}

const char* FileInputStream::ReadString(uint64_t offset) {
  if (!IsOpen() || offset >= GetFileSize()) return nullptr;
  const uint64_t left = GetFileSize() - offset;
  // Tries 256, 1024, 4096 bytes and so on, each time from the same offset, so that the text found
  // lies in one piece.
  for (uint64_t length = 256;; length *= 4) {
    length = std::min(length, left);
    const uint8_t* const text = ReadBuf(offset, static_cast<size_t>(length));
    if (!text) return nullptr;
    if (std::memchr(text, 0, static_cast<size_t>(length)))
      return reinterpret_cast<const char*>(text);
    if (length == left) return nullptr;
  }
}

}  // namespace Qz::MapDb
