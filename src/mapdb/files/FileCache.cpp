/*
 * Serves byte ranges of data files from a cache of whole pages. GetRawData answers with a pointer
 * into a cached page when the range lies inside one; otherwise Assemble puts it together in a
 * single buffer, which the next such read overwrites or replaces. Pages of different files share
 * one byte limit. Dropped buffers go through retired_, since a caller may still hold a pointer
 * into them.
 */
#include "mapdb/files/FileCache.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "mapdb/common/InputStream.h"

namespace Qz::MapDb {

FileCache::FileCache(RetiredBuffers& retired, size_t pageSize)
    : retired_(retired), pageSize_(pageSize) {}

FileCache::~FileCache() = default;

void FileCache::SetCacheSize(size_t bytes) {
  // Rounds down to whole pages: with pages of 4096 bytes, 10000 becomes 8192 and 4095 becomes 0.
  capacity_ = bytes & ~(pageSize_ - 1);
  while (GetBytesHeld() > capacity_) retired_.retire(pages_.pop_back());
}

const uint8_t* FileCache::GetRawData(InputStream& stream, uint16_t fileId, uint64_t offset,
                                     size_t length) {
  const uint64_t fileSize = stream.GetFileSize();
  // A few bytes behind the end are a decoder's window, more of them are a mistake.
  if (offset >= fileSize || length == 0 || length > fileSize + pageSize_) return nullptr;
  const size_t inPage = static_cast<size_t>(offset & (pageSize_ - 1));
  // A range that crosses the file's end is assembled even when it fits the page, because its tail
  // must be zeros. With pages of 4096 bytes, offset 5000 is byte 904 of page 1, so up to 3192
  // bytes can be served in place.
  if (capacity_ == 0 || length > pageSize_ - inPage || length > fileSize - offset)
    return Assemble(stream, fileId, offset, length);
  const uint8_t* const page = LoadPage(stream, fileId, offset / pageSize_);
  return page ? page + inPage : nullptr;
}

const uint8_t* FileCache::LoadPage(InputStream& stream, uint16_t fileId, uint64_t page) {
  // The file id takes the top 16 bits, so page 3 of file 2 has the key 0x0002000000000003.
  const uint64_t key = uint64_t{fileId} << 48 | page;
  if (const Bytes* const found = pages_.find(key)) return found->get();
  Bytes bytes;
  if (GetBytesHeld() >= capacity_) bytes = retired_.retire(pages_.pop_back());
  if (!bytes) bytes.reset(new (std::nothrow) uint8_t[pageSize_]);
  if (!bytes || !stream.Read(bytes.get(), pageSize_, page * pageSize_)) return nullptr;
  return pages_.insert(key, std::move(bytes))->get();
}

const uint8_t* FileCache::Assemble(InputStream& stream, uint16_t fileId, uint64_t offset,
                                   size_t length) {
  Assembled& result = assembled_;
  if (result.length == length && result.offset == offset && result.fileId == fileId)
    return result.bytes.get();
  // Length 0 marks the buffer as holding no result, so a failure below cannot leave a false match
  // for the next call. GetRawData refuses length 0, so it matches no request.
  result.length = 0;
  result.bytes = retired_.retire(std::move(result.bytes));
  if (!result.bytes || result.capacity < length) {
    result.capacity = std::max(length, pageSize_);
    result.bytes.reset(new (std::nothrow) uint8_t[result.capacity]);
    if (!result.bytes) return nullptr;
  }
  const size_t there =
      static_cast<size_t>(std::min<uint64_t>(length, stream.GetFileSize() - offset));
  std::memset(result.bytes.get() + there, 0, length - there);
  if (!Fill(stream, fileId, offset, there)) return nullptr;
  result.fileId = fileId;
  result.offset = offset;
  result.length = length;
  return result.bytes.get();
}

bool FileCache::Fill(InputStream& stream, uint16_t fileId, uint64_t offset, size_t length) {
  uint8_t* to = assembled_.bytes.get();
  // What is longer than the cache would only push everything else out of it.
  if (length > capacity_) return stream.Read(to, length, offset);
  while (length > 0) {
    const size_t inPage = static_cast<size_t>(offset & (pageSize_ - 1));
    const size_t part = std::min(length, pageSize_ - inPage);
    // The part is copied before the next LoadPage, which may push this page out. With pages of
    // 4096 bytes, 200 bytes at offset 4000 are copied as 96 and then 104.
    const uint8_t* const page = LoadPage(stream, fileId, offset / pageSize_);
    if (!page) return false;
    std::memcpy(to, page + inPage, part);
    to += part;
    offset += part;
    length -= part;
  }
  return true;
}

}  // namespace Qz::MapDb
