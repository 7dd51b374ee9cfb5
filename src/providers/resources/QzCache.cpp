#include "providers/resources/QzCache.h"

#include "foundation/log/TopicLog.h"
#include "foundation/util/Util.h"
#include "http/HttpHeaders.h"

namespace {

using Qz::Url::urlForLog;
namespace Common = Qz::Common;

const Qz::Foundation::Topic topic("QzCache");

}  // namespace

bool QzCache::Open() {
  const bool isOpen =
      FileCache::Open(conflict_, storage_, eviction_, access_) &&
      totals_.Prepare("SELECT COUNT(size),SUM(size) FROM entries") &&
      expired_.Prepare("SELECT name,size FROM entries WHERE expireTime <= ? ORDER BY expireTime") &&
      unexpired_.Prepare("SELECT name,size FROM entries WHERE expireTime > ? ORDER BY accessTime");
  QZ_LOG(topic, Verbose) << "QzCache::Open: " << (isOpen ? "Success\n" : "Failure\n");
  return isOpen;
}

// These three kinds of policy have the file cache's numbers.
void QzCache::SetAccessPolicy(QzCacheAccessPolicy policy) {
  Reconfigure([&] { access_ = Common::QzCacheAccessPolicy{policy}; }, false);
}

void QzCache::SetStoragePolicy(QzCacheStoragePolicy policy) {
  Reconfigure([&] { storage_ = Common::QzCacheStoragePolicy{policy}; }, false);
}

void QzCache::SetConflictPolicy(QzCacheConflictPolicy policy) {
  Reconfigure([&] { conflict_ = Common::QzCacheConflictPolicy{policy}; }, false);
}

void QzCache::SetEvictionPolicy(QzCacheEvictionPolicy policy) {
  Reconfigure([&] { evictionPolicy_ = policy; }, true);
}

void QzCache::SetCapacityObjects(uint32_t count) {
  Reconfigure([&] { capacityObjects_ = count; }, true);
}

void QzCache::SetCapacityBytes(uint64_t bytes) {
  Reconfigure([&] { capacityBytes_ = bytes; }, true);
}

void QzCache::Insert(const std::string& name, const uint8_t* data, uint32_t size,
                     int32_t expireTime) {
  const Change change = FileCache::Insert(name, data, size, expireTime);
  if (change == Change::None) return;
  QZ_LOG(topic, Verbose) << "QzCache::Insert: "
                         << (change == Change::Inserted ? "Inserted " : "Updated ")
                         << urlForLog(name) << ", with size: " << size << "\n";
}

std::pair<bool, int32_t> QzCache::ShouldUseCachedVersionOf(const std::string& name) {
  const auto advice = FileCache::ShouldUseCachedVersionOf(name);
  QZ_LOG(topic, Verbose) << "QzCache::ShouldUseCachedVersionOf: "
                         << (advice.first         ? "Use cached version: "
                             : advice.second != 0 ? "Fetch from server, if stale: "
                                                  : "Fetch from server: ")
                         << urlForLog(name) << "\n";
  return advice;
}

void QzCache::Clear() {
  FileCache::Clear();
  QZ_LOG(topic, Verbose) << "QzCache::Clear: Cleared the cache.\n";
}

void QzCache::Evict() {
  if (capacityObjects_ == UINT32_MAX && capacityBytes_ == UINT64_MAX) return;
  uint64_t count = 0, bytes = 0;
  while (totals_.Step()) totals_ >> count >> bytes;

  std::vector<std::string> names;
  const auto takeFrom = [&](Common::sql& candidates, int64_t time) {
    candidates << time;
    while ((count > capacityObjects_ || bytes > capacityBytes_) && candidates.Step()) {
      uint32_t size = 0;
      candidates >> names.emplace_back() >> size;
      --count;
      bytes -= size;
    }
    candidates.Reset();
  };
  const int64_t now = Common::Util::GetTimestamp();
  const bool takesBoth = evictionPolicy_ == EvictExpiredThenLeastRecentlyUsed;
  if (takesBoth || evictionPolicy_ == EvictExpired) takeFrom(expired_, now);
  if (takesBoth) takeFrom(unexpired_, now);
  if (evictionPolicy_ == EvictLeastRecentlyUsed) takeFrom(unexpired_, INT64_MIN);

  for (const std::string& name : names) {
    QZ_LOG(topic, Verbose) << "QzCache::Evict: Evicted " << urlForLog(name) << "\n";
    Remove(name);
  }
}
