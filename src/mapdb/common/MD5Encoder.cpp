/*
 * Computes MD5 digests over a buffer, a series of pieces or the front of a stream.
 */
#include "mapdb/common/MD5Encoder.h"

#include <algorithm>
#include <cstring>

#include "mapdb/common/InputStream.h"

namespace Qz::MapDb {

namespace {
constexpr size_t pageBytes = 4096;
}

void MD5Encoder::CalcEnd(Md5Result& result) {
  std::memcpy(result.data(), md5_.digest(), result.size());
  // The next digest can start without CalcBegin.
  md5_.reset();
}

bool MD5Encoder::Calculate(const void* bytes, size_t length, Md5Result& result) {
  if (!bytes || length == 0) return false;
  std::memcpy(result.data(), MD5(bytes, length).digest(), result.size());
  return true;
}

bool MD5Encoder::Calculate(InputStream& stream, uint64_t length, Md5Result& result) {
  MD5 md5;
  // 10000 bytes are read as 4096, 4096 and 1808. A length of 0 reads nothing and still succeeds,
  // unlike the overload for buffers.
  for (uint64_t at = 0; at < length; at += pageBytes) {
    const size_t size = static_cast<size_t>(std::min<uint64_t>(pageBytes, length - at));
    const uint8_t* const page = stream.ReadBuf(at, size);
    if (!page) return false;
    md5.update(page, size);
  }
  std::memcpy(result.data(), md5.digest(), result.size());
  return true;
}

}  // namespace Qz::MapDb
