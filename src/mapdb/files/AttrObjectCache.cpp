#include "mapdb/files/AttrObjectCache.h"

#include <algorithm>

namespace Qz::MapDb {

AttrObjectCache::Slot* AttrObjectCache::Find(uint16_t featSetId, uint32_t number) {
  for (Slot& slot : slots_)
    if (slot.featSetId == featSetId && slot.number == number) return &slot;
  return nullptr;
}

void AttrObjectCache::AddCacheByFeatSetId(uint16_t featSetId, uint32_t number,
                                          const AttrImplBase* codec, int32_t capacity) {
  if (Find(featSetId, number)) return;
  Slot& slot = slots_.emplace_back();
  slot.featSetId = featSetId;
  slot.number = number;
  slot.codec = codec;
  slot.capacity = static_cast<size_t>(std::max(capacity, 0));
}

AttrObjectItem* AttrObjectCache::GetAttrObject(OrvikReader* reader, const FeatureId& id,
                                               uint32_t number) {
  Slot* const found = Find(id.featSet, number);
  if (!found) return nullptr;
  Slot& slot = *found;
  if (AttrObjectItem* const item = slot.items.find(id.index)) return item;
  if (slot.items.size() < slot.capacity)
    return slot.items.insert(id.index, AttrObjectItem(MakeAttrValue(slot.codec, reader)));
  if (slot.items.empty()) return nullptr;
  AttrObjectItem item = slot.items.pop_back();
  item.SetStatus(false);
  item.SetNullAttr(false);
  return slot.items.insert(id.index, std::move(item));
}

}  // namespace Qz::MapDb
