#pragma once

#include <cstdint>
#include <deque>
#include <utility>

#include "mapdb/attributes/AttrImplBase.h"
#include "mapdb/codecs/FeatureId.h"
#include "mapdb/common/LruCache.h"

namespace Qz::MapDb {

// The decoded value of one feature, or the knowledge that it has none.
class AttrObjectItem {
 public:
  explicit AttrObjectItem(AttrValuePtr value) : value_(std::move(value)) {}

  bool IsValid() const { return valid_; }  // whether it was filled for its feature
  void SetStatus(bool valid) { valid_ = valid; }
  void SetNullAttr(bool isNull) { null_ = isNull; }
  AttrValue* GetAttrValue() const { return null_ ? nullptr : value_.get(); }
  AttrValue* GetObject() const { return value_.get(); }

 private:
  bool valid_ = false;
  bool null_ = false;
  AttrValuePtr value_;
};

// Decoded values of chosen attributes, feature by feature; the least recently used object serves
// the next feature. Empty until a caller asks for an attribute.
class AttrObjectCache {
 public:
  // Keeps up to capacity values of an attribute, which the feature set knows by this number. A
  // second request changes nothing.
  void AddCacheByFeatSetId(uint16_t featSetId, uint32_t number, const AttrImplBase* codec,
                           int32_t capacity);
  // Null when the attribute is not kept. An item that is not valid is the caller's to fill.
  AttrObjectItem* GetAttrObject(OrvikReader* reader, const FeatureId& id, uint32_t number);
  void Clear() { slots_.clear(); }

 private:
  struct Slot {
    uint16_t featSetId = 0;
    uint32_t number = 0;  // of the attribute
    const AttrImplBase* codec = nullptr;
    size_t capacity = 0;
    LruCache<uint32_t, AttrObjectItem> items;  // by feature index
  };

  Slot* Find(uint16_t featSetId, uint32_t number);

  std::deque<Slot> slots_;  // a few
};

}  // namespace Qz::MapDb
