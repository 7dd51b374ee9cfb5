/*
 * Serves reads from a file that is loaded into memory as a whole when it opens. The base class
 * builds both copying reads on ReadBuf, so a derived stream decides how bytes are found;
 * FullCacheInputStream checks the range against the file size and points into its content.
 */
#include "mapdb/common/CachedInputStream.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "mapdb/common/Bits.h"
#include "mapdb/common/QzFile.h"
#include "mapdb/common/ResultCode.h"

namespace Qz::MapDb {

bool CachedInputStream::Read(void* buffer, size_t length, uint64_t offset, size_t* copied) {
  if (copied) *copied = 0;
  if (length == 0 || offset >= GetFileSize()) return false;
  // 100 bytes asked for at offset 950 of a 1000-byte file become 50.
  length = static_cast<size_t>(std::min<uint64_t>(length, GetFileSize() - offset));
  const uint8_t* const bytes = ReadBuf(offset, length);
  if (!bytes) return false;
  std::memcpy(buffer, bytes, length);
  if (copied) *copied = length;
  return true;
}

bool CachedInputStream::ReadBits(void* buffer, size_t bitCount, uint64_t byteOffset,
                                 size_t bitOffset) {
  if (bitOffset == 0 && bitCount % 8 == 0) return Read(buffer, bitCount / 8, byteOffset);
  // 12 bits at bit offset 13 begin at bit 5 of the next byte and need (12 + 5 + 7) / 8 = 3 bytes.
  const uint8_t* const bytes =
      ReadBuf(byteOffset + bitOffset / 8, (bitCount + bitOffset % 8 + 7) / 8);
  if (!bytes) return false;
  MapDb::ReadBits(buffer, bytes, bitOffset % 8, bitCount);
  return true;
}

uint32_t FullCacheInputStream::OpenStream(const std::string& path) {
  QzFileReader reader;
  if (!reader.Open(path)) return ResultCode::cannotOpen;
  const size_t size = static_cast<size_t>(reader.GetFileSize());
  // Where size_t has 32 bits, the cast cuts the size of a larger file; such a file is refused.
  if (size != reader.GetFileSize()) return ResultCode::unreadable;
  content_.reset(new (std::nothrow) uint8_t[size]);
  if (content_ && reader.ReadAt(content_.get(), size, 0) == size) return ResultCode::success;
  // IsOpen goes by content_, so a partly read file must not stay.
  content_.reset();
  return ResultCode::unreadable;
}

const uint8_t* FullCacheInputStream::ReadBuf(uint64_t offset, size_t length) {
  return content_ && Holds(offset, length) ? content_.get() + offset : nullptr;
}

const char* FullCacheInputStream::ReadString(uint64_t offset) {
  if (!content_ || offset >= GetFileSize()) return nullptr;
  const uint8_t* const text = content_.get() + offset;
  const size_t left = static_cast<size_t>(GetFileSize() - offset);
  return std::memchr(text, 0, left) ? reinterpret_cast<const char*>(text) : nullptr;
}

}  // namespace Qz::MapDb
