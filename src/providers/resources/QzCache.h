#pragma once

#include "storage/FileCache.h"

enum QzCacheAccessPolicy : int32_t {
  UseFreshRevalidateStale = 0,
  RevalidateAlways = 1,
  UseFreshOnly = 2,
  UseAnyCached = 3,
  BypassCache = 4,
};
enum QzCacheStoragePolicy : int32_t { StoreNothing = 0, StoreTransient = 1, StorePersistent = 2 };
enum QzCacheConflictPolicy : int32_t { KeepExisting = 0, ReplaceStale = 1, ReplaceAlways = 2 };
enum QzCacheEvictionPolicy : int32_t {
  EvictNone = 0,
  EvictExpired = 1,
  EvictLeastRecentlyUsed = 2,
  EvictExpiredThenLeastRecentlyUsed = 3,
};

// What the map has fetched, by its URL. It is the file cache with policies that may change at any
// time, and with limits to the number of entries and to the sum of their sizes; at first it has no
// limits. Any thread may call it.
class QzCache : Qz::Common::FileCache {
 public:
  using FileCache::Crc;
  using FileCache::FileCache;
  using FileCache::FindResult;
  using FileCache::neverExpires;
  using FileCache::Status;

  // Once, before all else.
  bool Open();

  void SetAccessPolicy(QzCacheAccessPolicy policy);
  void SetStoragePolicy(QzCacheStoragePolicy policy);
  void SetConflictPolicy(QzCacheConflictPolicy policy);
  // These three evict at once.
  void SetEvictionPolicy(QzCacheEvictionPolicy policy);
  void SetCapacityObjects(uint32_t count);
  void SetCapacityBytes(uint64_t bytes);

  void Insert(const std::string& name, const uint8_t* data, uint32_t size,
              int32_t expireTime = neverExpires);
  FindResult Find(const std::string& name) { return FileCache::Find(name, UINT32_MAX); }
  std::pair<bool, int32_t> ShouldUseCachedVersionOf(const std::string& name);
  void Clear();

 private:
  void Evict() override;

  QzCacheEvictionPolicy evictionPolicy_ = EvictLeastRecentlyUsed;
  uint64_t capacityBytes_ = UINT64_MAX;
  uint32_t capacityObjects_ = UINT32_MAX;
  Qz::Common::sql totals_{Database()};
  Qz::Common::sql expired_{Database()};
  Qz::Common::sql unexpired_{Database()};
};
