/*
 * Holds index blocks within a budget of bytes, one item per attribute key. Both getters go through
 * Find, which returns the key's item or reads its second-level block; third-level lists are then
 * added to that item. A block is sized, given room, read and only then counted in used_, which
 * therefore stays within capacity_.
 */
#include "mapdb/index/AttrIdxCache.h"

namespace Qz::MapDb {

void AttrIdxCache::SetCacheSize(size_t capacity) {
  capacity_ = capacity;
  while (used_ > capacity_) DropOldest();
}

void AttrIdxCache::DropOldest() { used_ -= items_.pop_back()->size; }

// The item in use comes last: it may lose its lists, never itself.
bool AttrIdxCache::Reclaim(size_t bytes, AttrIdxCacheItem& current) {
  // Tested first, so that a block larger than the whole cache drives nothing out.
  if (bytes > capacity_) return false;
  while (capacity_ - used_ < bytes && items_.size() > 1) DropOldest();
  if (capacity_ - used_ < bytes) {
    // With capacity 100 and a single item of 60, of which its second-level block takes 20, a
    // request for 50 lowers used_ to 20 and succeeds.
    used_ -= current.size - current.secondSize;
    current.size = current.secondSize;
    current.third.clear();
  }
  return capacity_ - used_ >= bytes;
}

AttrIdxCache::AttrIdxCacheItem* AttrIdxCache::Find(InputStream& stream, const AttributeIndex& index,
                                                   uint16_t featSetId, uint32_t firstLevelIndex) {
  // Attribute numbers must stay below 256, or they would run into the set's bits: set 2 and
  // attribute 3 make 0x203 in the upper half.
  const uint64_t key = (uint64_t{featSetId} << 8 | index.GetAttrNumber()) << 32 | firstLevelIndex;
  if (const auto* const found = items_.find(key)) return found->get();
  if (firstLevelIndex >= index.GetCount()) return nullptr;
  const size_t size = AttrIndex2ndLvBlock::ByteSize(stream, index.GetOffset(firstLevelIndex));
  if (size == 0 || size > capacity_) return nullptr;
  while (capacity_ - used_ < size) DropOldest();
  auto item = std::make_unique<AttrIdxCacheItem>();
  if (!index.Get2ndLvBlock(stream, firstLevelIndex, item->second)) return nullptr;
  item->size = item->secondSize = size;
  used_ += size;
  return items_.insert(key, std::move(item))->get();
}

AttrIndex2ndLvBlock* AttrIdxCache::Get2ndLvAttrIndexBlock(InputStream& stream,
                                                          const AttributeIndex& index,
                                                          uint16_t featSetId,
                                                          uint32_t firstLevelIndex) {
  AttrIdxCacheItem* const item = Find(stream, index, featSetId, firstLevelIndex);
  return item ? &item->second : nullptr;
}

AttrIndex3rdLvBlock* AttrIdxCache::Get3rdLvAttrIndexBlock(InputStream& stream,
                                                          const AttributeIndex& index,
                                                          uint16_t featSetId,
                                                          uint32_t firstLevelIndex,
                                                          uint32_t secondLevelIndex) {
  AttrIdxCacheItem* const item = Find(stream, index, featSetId, firstLevelIndex);
  if (!item || secondLevelIndex >= item->second.GetCount()) return nullptr;
  const auto found = item->third.find(secondLevelIndex);
  if (found != item->third.end()) return &found->second;

  const uint32_t offset = item->second.GetItem(secondLevelIndex).offset;
  const size_t size = AttrIndex3rdLvBlock::ByteSize(stream, offset);
  // Room comes before the slot, since Reclaim may clear the very map that the slot goes into.
  if (size == 0 || !Reclaim(size, *item)) return nullptr;
  AttrIndex3rdLvBlock& block = item->third[secondLevelIndex];
  if (block.FromInputStream(stream, offset) == 0) {
    // A slot left behind would pass for a cached block on the next request.
    item->third.erase(secondLevelIndex);
    return nullptr;
  }
  item->size += size;
  used_ += size;
  return &block;
}

}  // namespace Qz::MapDb
