#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "mapdb/common/LittleEndian.h"

namespace Qz::MapDb {

class InputStream;
class OrvikReaderImpl;

// The bytes of an index block: a copy, or a pointer into a stream that keeps its bytes in memory.
class IndexBytes {
 public:
  IndexBytes() = default;
  IndexBytes(const IndexBytes&) = delete;
  IndexBytes& operator=(const IndexBytes&) = delete;

  bool read(InputStream& stream, uint64_t offset, size_t size);
  void borrow(const uint8_t* bytes) { data_ = bytes; }
  const uint8_t* data() const { return data_; }

 private:
  const uint8_t* data_ = nullptr;
  std::vector<uint8_t> owned_;
};

// For one attribute key, the intervals of spatial keys in which features have it.
class AttrIndex2ndLvBlock {
 public:
  struct Item {
    uint32_t minKey, maxKey;  // the lowest and the highest spatial key of the interval's features
    uint32_t offset;          // of the interval's third-level block
  };

  // The block's size in the file, 0 on failure. Once read, a block stays as it is.
  size_t FromInputStream(InputStream& stream, uint32_t offset);
  static size_t ByteSize(InputStream& stream, uint32_t offset);

  uint32_t GetCount() const { return count_; }
  Item GetItem(uint32_t i) const {
    const uint8_t* const item = bytes_.data() + i * itemSize;
    return {LoadLittle<uint32_t>(item), LoadLittle<uint32_t>(item + 4),
            LoadLittle<uint32_t>(item + 8)};
  }
  // The first interval that ends at or behind the key, and the first that begins behind it; the
  // count when there is none.
  uint32_t FirstReaching(uint32_t key) const;
  uint32_t FirstBeyond(uint32_t key) const;

 private:
  static constexpr size_t itemSize = 12;

  IndexBytes bytes_;  // of the items
  uint32_t count_ = 0;
};

// The head of a list of feature indexes that grow almost evenly: each inner one is stored as its
// distance from the straight line between the first and the last.
struct AttrIndex3rdLv {
  static constexpr size_t storedSize = 16;

  uint32_t first = 0;
  uint32_t last = 0;
  uint32_t bias = 0;
  unsigned width = 0;  // bits of a distance; 0 when all are equal
  uint32_t count = 0;

  static AttrIndex3rdLv Load(const uint8_t* bytes);
  void Store(uint8_t* bytes) const;
  // Without bits no size bounds the count, but the indexes are all different.
  bool IsValid() const {
    return count > 0 && width <= 32 &&
           (count <= 2 || width > 0 || (first < last && count - 1 <= last - first));
  }
  size_t TotalSize() const;
  uint32_t GetEst(uint32_t i) const {
    return count <= 1 ? 0 : first + i * ((last - first) / (count - 1));
  }
};

// The features of one attribute key and one interval, in the order of their spatial keys.
class AttrIndex3rdLvBlock {
 public:
  // The block's size in the file, 0 on failure. Once read, a block stays as it is.
  size_t FromInputStream(InputStream& stream, uint32_t offset);
  static size_t ByteSize(InputStream& stream, uint32_t offset);
  bool FromBuffer(const uint8_t* bytes, size_t size);  // the caller's bytes

  uint32_t GetElemNumber() const { return head_.count; }
  uint32_t GetFeatIndex(uint32_t i) const;  // i below the number of elements

  // The first element of [first, last) whose feature has a spatial key at or behind the key, and
  // above it; else last.
  uint32_t lower_bound(uint32_t first, uint32_t last, uint64_t key, OrvikReaderImpl& reader,
                       uint16_t featSetId) const;
  uint32_t upper_bound(uint32_t first, uint32_t last, uint64_t key, OrvikReaderImpl& reader,
                       uint16_t featSetId) const {
    return lower_bound(first, last, key + 1, reader, featSetId);
  }

 private:
  AttrIndex3rdLv head_;
  IndexBytes bytes_;  // of the whole block
};

// Writes such lists.
class FeatIndexCompress {
 public:
  // Chooses how many of the indexes one block of less than maxBytes takes, for the fewest bits per
  // element; 0 when there are none. The residuals are the inner elements as stored.
  static uint32_t FillData(const uint32_t* indexes, uint32_t count, uint32_t maxBytes,
                           AttrIndex3rdLv& head, std::vector<uint32_t>& residuals);
  // All indexes, in as many blocks as needed; the size of the largest one.
  static size_t Compress(const uint32_t* indexes, uint32_t count, uint32_t maxBytes,
                         std::vector<std::vector<uint8_t>>& blocks);
};

}  // namespace Qz::MapDb
