#pragma once

#include <cstddef>
#include <cstdint>

#include "mapdb/common/LruCache.h"
#include "mapdb/common/RetiredBuffers.h"

namespace Qz::MapDb {

class InputStream;

// The raw pages of the data files that one reader touched last. A read inside one page is a pointer
// into it; only reads across pages are put together in a buffer.
class FileCache {
 public:
  // The page size is a power of two.
  FileCache(RetiredBuffers& retired, size_t pageSize);
  ~FileCache();

  // The bytes [offset, offset + length) of a file, zeros behind its end; null when it ends before
  // the offset or cannot be read. Valid until the next call, or as long as a hold lasts.
  const uint8_t* GetRawData(InputStream& stream, uint16_t fileId, uint64_t offset, size_t length);

  // Whole pages only; below one page the cache is off and every read goes to the file.
  void SetCacheSize(size_t bytes);
  size_t GetCacheSize() const { return capacity_; }
  size_t GetBytesHeld() const { return pages_.size() * pageSize_; }

 private:
  const uint8_t* LoadPage(InputStream& stream, uint16_t fileId, uint64_t page);
  const uint8_t* Assemble(InputStream& stream, uint16_t fileId, uint64_t offset, size_t length);
  bool Fill(InputStream& stream, uint16_t fileId, uint64_t offset, size_t length);

  // What GetRawData put together last. Attributes of one long feature are read one after the other.
  struct Assembled {
    Bytes bytes;
    size_t capacity = 0;
    uint16_t fileId = 0;
    uint64_t offset = 0;
    size_t length = 0;
  };

  RetiredBuffers& retired_;
  const size_t pageSize_;
  size_t capacity_ = 0;
  LruCache<uint64_t, Bytes> pages_;  // by file id and page number
  Assembled assembled_;
};

}  // namespace Qz::MapDb
