#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "routing/network/RouteAttrsItem.h"

namespace micro {

// Records by feature; when it is full, the least recently used one makes room. A search fills it
// with thousands, so they lie in blocks and are linked by their numbers: with a list and a map of
// the library, a quarter of the search's time went to the allocator.
class RouteAttrsCache {
 public:
  static constexpr uint16_t capacity = 4096;

  void clear();
  RouteAttrsItem* find(const FeatureId& id);  // null when it is not there
  // The item to fill for a feature that is not there yet.
  RouteAttrsItem& insert(const FeatureId& id);

 private:
  static constexpr uint16_t none = capacity, blockSize = 128;

  struct Entry {
    FeatureId id;
    uint16_t nextInBucket = none;
    uint16_t newer = 0, older = 0;  // in a ring: the oldest is newer than the newest
  };

  RouteAttrsItem& item(uint16_t number) {
    return (*blocks_[number / blockSize])[number % blockSize];
  }
  uint16_t& bucketOf(const FeatureId& id) {
    return buckets_[(id.index + 1021u * id.featSet) % capacity];
  }
  void linkAsNewest(uint16_t number);

  std::vector<Entry> entries_;
  std::vector<std::unique_ptr<std::array<RouteAttrsItem, blockSize>>> blocks_;
  std::vector<uint16_t> buckets_;  // none of them while there is no entry
  uint16_t newest_ = 0;
};

}  // namespace micro
