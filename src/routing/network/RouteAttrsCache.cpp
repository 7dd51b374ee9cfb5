/*
 * Finds records through hash buckets and keeps the entries in a ring by last use, so that a hit,
 * an insertion and an eviction each touch a few links only. An entry and its item share one
 * number, and items never move within their blocks. When full, the cache gives the oldest entry's
 * item to the new feature, still with its old content.
 */
#include "routing/network/RouteAttrsCache.h"

namespace micro {

void RouteAttrsCache::clear() {
  entries_.clear();
  buckets_.clear();
  newest_ = 0;
}

void RouteAttrsCache::linkAsNewest(uint16_t number) {
  const uint16_t oldest = entries_[newest_].newer;
  entries_[number].older = newest_;
  entries_[number].newer = oldest;
  entries_[oldest].older = entries_[newest_].newer = number;
  newest_ = number;
}

RouteAttrsItem* RouteAttrsCache::find(const FeatureId& id) {
  uint16_t number = buckets_.empty() ? none : bucketOf(id);
  while (number != none && entries_[number].id != id) number = entries_[number].nextInBucket;
  if (number == none) return nullptr;
  if (number != newest_) {
    const Entry& entry = entries_[number];
    // Unlinking comes first: if this was the oldest entry, linkAsNewest must find the next oldest
    // behind newest_.
    entries_[entry.older].newer = entry.newer;
    entries_[entry.newer].older = entry.older;
    linkAsNewest(number);
  }
  return &item(number);
}

RouteAttrsItem& RouteAttrsCache::insert(const FeatureId& id) {
  buckets_.resize(capacity, none);
  if (entries_.size() < capacity) {
    // Blocks outlive clear, so after it the 129th entry needs a new block only if there is just
    // one.
    if (entries_.size() == blocks_.size() * blockSize)
      blocks_.push_back(std::make_unique<std::array<RouteAttrsItem, blockSize>>());
    entries_.emplace_back();
    linkAsNewest(static_cast<uint16_t>(entries_.size() - 1));
  } else {
    newest_ = entries_[newest_].newer;  // the ring turns, and the oldest leaves its bucket
    uint16_t* link = &bucketOf(entries_[newest_].id);
    while (*link != newest_) link = &entries_[*link].nextInBucket;
    *link = entries_[newest_].nextInBucket;
  }
  entries_[newest_].id = id;
  entries_[newest_].nextInBucket = bucketOf(id);
  bucketOf(id) = newest_;
  return item(newest_);
}

}  // namespace micro
