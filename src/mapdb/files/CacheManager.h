#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "mapdb/common/LruCache.h"
#include "mapdb/common/RetiredBuffers.h"

namespace Qz::MapDb {

class InputStream;
class SecondLevelBlock;
class SpatialIndexTwoLevel;

// Where the packed attributes of a feature lie. The bytes stay valid until the reader reads other
// data, and during a decode until that is over.
struct EncodedFeature {
  const uint8_t* data = nullptr;  // the record, which begins with its mask number; null: none
  uint64_t position = 0;          // of the record in its file
  size_t length = 0;
};

// The feature cache of one reader: blocks of two-level spatial indexes and the packed features that
// they locate, which are read 128 at a time. Within its budget of bytes it lets go of whole blocks,
// the least recently used first.
class CacheManager {
 public:
  explicit CacheManager(RetiredBuffers& retired);
  ~CacheManager();

  // 0 empties the cache and turns it off. A budget below one index block and one run of features
  // makes every request fail.
  void SetCacheSize(size_t bytes);
  bool IsOn() const { return capacity_ > 0; }
  size_t GetBytesHeld() const { return used_; }

  // Through the reader's stream of the set's file; false when the feature or block cannot be had.
  bool GetEncodedFeature(InputStream& stream, uint16_t featSetId, const SpatialIndexTwoLevel& index,
                         uint32_t featureIndex, EncodedFeature& feature) {
    if (featSetId != latest_.featSetId || featureIndex - latest_.first >= latest_.count)
      latest_ = FindRun(stream, featSetId, index, featureIndex);
    if (latest_.count == 0) return false;
    const uint32_t* const place = latest_.places + (featureIndex - latest_.first);
    if (place[1] <= place[0] || place[1] > latest_.size) return false;
    feature = {latest_.bytes + place[0], latest_.start + place[0], place[1] - place[0]};
    return true;
  }
  // Sets the block over the cached bytes, which the next request may let go of.
  bool Get2ndLvSpatialIndexBlock(InputStream& stream, uint16_t featSetId,
                                 const SpatialIndexTwoLevel& index, uint32_t blockNumber,
                                 SecondLevelBlock& block);

  void PrintList() const;  // to the standard output, for diagnosis

 private:
  struct FeatSubBlock;
  struct CacheItem;

  // Features that were read together, as they lie in memory.
  struct Run {
    uint16_t featSetId = 0;
    uint32_t first = 0;                // the feature index
    uint32_t count = 0;                // 0: no features
    const uint32_t* places = nullptr;  // where each begins, and where the last one ends
    const uint8_t* bytes = nullptr;
    size_t size = 0;
    uint64_t start = 0;  // in the file
  };

  Run FindRun(InputStream& stream, uint16_t featSetId, const SpatialIndexTwoLevel& index,
              uint32_t featureIndex);
  CacheItem* LoadItem(InputStream& stream, uint16_t featSetId, const SpatialIndexTwoLevel& index,
                      uint32_t blockNumber);
  bool LoadSubBlock(InputStream& stream, CacheItem& item, uint32_t number);
  bool MakeRoom(size_t bytes);
  void Shed(CacheItem& item);  // lets go of its features
  void DropOldest();
  static void PrintItem(const CacheItem* item);

  RetiredBuffers& retired_;
  size_t capacity_ = 0;
  size_t used_ = 0;
  Run latest_;  // most features are read after a neighbour
  LruCache<uint64_t, std::unique_ptr<CacheItem>> items_;  // by feature set and block number
};

}  // namespace Qz::MapDb
