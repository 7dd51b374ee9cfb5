#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <utility>

#include "foundation/util/Sql.h"
#include "storage/TimedMutex.h"

namespace Qz::Common {

// What an insert does with a key that is there.
enum class QzCacheConflictPolicy : int32_t { Keep = 0, ReplaceExpired = 1, Replace = 2 };

// What happens to inserted entries. Transient ones go when the cache object is destroyed.
enum class QzCacheStoragePolicy : int32_t { Nothing = 0, Transient = 1, Persistent = 2 };

enum class QzCacheEvictionPolicy : int32_t { Never = 0, LeastRecentlyAccessed = 1 };

// When FileCache::ShouldUseCachedVersionOf lets a caller use the entry, and when it gives the
// entry's time, so that the caller may ask the server for a newer version only.
enum class QzCacheAccessPolicy : int32_t {
  FreshElseNewer = 0,
  Newer = 1,
  Fresh = 2,
  Any = 3,
  Nothing = 4,
};

// Blobs by key in one SQLite file, each with a time of expiry. When the file has grown past its
// capacity, the next insert removes the least recently accessed entries. Any thread may call; one
// operation runs at a time. A cache that isn't open stores and finds nothing; one whose file turns
// out to be damaged goes on with an empty file.
class FileCache {
 public:
  // Times are seconds since 1970.
  static constexpr int32_t neverExpires = 0x7fffffff;

  enum class Status : int32_t {
    Missing = 0,  // also when another operation took too long
    Expired = 1,
    Fresh = 2,
    Corrupt = 3,
    WithoutData = 4,
  };

  struct FindResult {
    Status status = Status::Missing;
    std::shared_ptr<uint8_t[]> data;
    uint32_t size = 0;
  };

  enum class Change { None, Inserted, Replaced };

  explicit FileCache(const std::string& path);
  virtual ~FileCache();
  FileCache(const FileCache&) = delete;
  FileCache& operator=(const FileCache&) = delete;

  // Once, before any other thread knows the cache. False when the file is no usable database.
  bool Open(QzCacheConflictPolicy conflict, QzCacheStoragePolicy storage,
            QzCacheEvictionPolicy eviction, QzCacheAccessPolicy access);
  void SetCapacityBytes(uint64_t bytes);

  // The data may be null.
  Change Insert(const std::string& key, const uint8_t* data, uint32_t size,
                int32_t expireTime = neverExpires);
  // Waits for other operations no longer than the time-out. Expired entries are found too.
  FindResult Find(const std::string& key, uint32_t timeoutInMs);
  // Whether to use the entry and, if not, since when the server's version must have changed to be
  // worth fetching (0: fetch it anyway).
  std::pair<bool, int32_t> ShouldUseCachedVersionOf(const std::string& key);
  void Clear();

  // The checksum that is stored with the data.
  static uint32_t Crc(const uint8_t* data, uint32_t size);

 protected:
  // Changes what follows under the lock; with `evicts`, what no longer fits then goes at once.
  void Reconfigure(const std::function<void()>& change, bool evicts);
  // Called under the lock, in the transaction of an insert.
  virtual void Evict();
  void Remove(const std::string& key) { deleteOne_ << key << sql::end(); }
  sqlite& Database() { return database_; }

  QzCacheConflictPolicy conflict_ = QzCacheConflictPolicy::Replace;
  QzCacheStoragePolicy storage_ = QzCacheStoragePolicy::Persistent;
  QzCacheEvictionPolicy eviction_ = QzCacheEvictionPolicy::LeastRecentlyAccessed;
  QzCacheAccessPolicy access_ = QzCacheAccessPolicy::FreshElseNewer;

 private:
  enum class State { Absent, Expired, Fresh };
  class Transaction;

  // Makes the file ready for use and its table if it is missing.
  bool SetUp();
  State Probe(const std::string& key, int32_t now, int32_t& modifyTime);
  Change Store(const std::string& key, const uint8_t* data, uint32_t size, int32_t expireTime);

  TimedMutex lock_;  // guards the policies and all below
  uint64_t capacity_ = UINT64_MAX;
  bool open_ = false;
  sqlite database_;
  sql pageCount_{database_};
  sql pageSize_{database_};
  sql probe_{database_};
  sql read_{database_};
  sql byAccess_{database_};
  sql insert_{database_};
  sql replace_{database_};
  sql touch_{database_};
  sql deleteAll_{database_};
  sql deleteOne_{database_};
  sql deleteTransient_{database_};
};

}  // namespace Qz::Common
