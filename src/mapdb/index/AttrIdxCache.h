#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <unordered_map>

#include "mapdb/common/LruCache.h"
#include "mapdb/index/AttributeIndex.h"

namespace Qz::MapDb {

// One reader's cache of attribute-index blocks. All blocks of one attribute key stay or leave
// together, those that were not used for the longest time first. Sizes are those in the file.
class AttrIdxCache {
 public:
  explicit AttrIdxCache(size_t capacity) : capacity_(capacity) {}

  void SetCacheSize(size_t capacity);  // 0 empties the cache, and every request then fails
  size_t GetBytesHeld() const { return used_; }

  // Null when a block cannot be read or has no room. Valid until the next request.
  AttrIndex2ndLvBlock* Get2ndLvAttrIndexBlock(InputStream& stream, const AttributeIndex& index,
                                              uint16_t featSetId, uint32_t firstLevelIndex);
  AttrIndex3rdLvBlock* Get3rdLvAttrIndexBlock(InputStream& stream, const AttributeIndex& index,
                                              uint16_t featSetId, uint32_t firstLevelIndex,
                                              uint32_t secondLevelIndex);

 private:
  // Everything of one attribute key.
  struct AttrIdxCacheItem {
    AttrIndex2ndLvBlock second;
    std::unordered_map<uint32_t, AttrIndex3rdLvBlock> third;  // by second-level index
    size_t secondSize = 0;
    size_t size = 0;  // of all blocks
  };

  AttrIdxCacheItem* Find(InputStream& stream, const AttributeIndex& index, uint16_t featSetId,
                         uint32_t firstLevelIndex);
  bool Reclaim(size_t bytes, AttrIdxCacheItem& current);
  void DropOldest();

  size_t capacity_;
  size_t used_ = 0;
  LruCache<uint64_t, std::unique_ptr<AttrIdxCacheItem>> items_;
};

}  // namespace Qz::MapDb
