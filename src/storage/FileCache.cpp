/*
 * Stores named blobs in an SQLite table together with their times, size and checksum. Insert,
 * Find, ShouldUseCachedVersionOf and Clear take the lock, give up if the cache is not open, and do
 * their work inside a Transaction. Store decides by policy whether an entry is written, and Evict
 * then removes the entries that were accessed longest ago. Find sets the access time that this
 * order rests on. The prepared statements are shared members, which is one reason for the lock.
 */
#include "storage/FileCache.h"

#include <zlib.h>

#include <chrono>
#include <mutex>
#include <vector>

#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"

namespace Qz::Common {
namespace {

// Gives 0 when there is no row. Evict then sees no bytes in use and removes nothing.
uint64_t readNumber(sql& statement) {
  uint64_t number = 0;
  while (statement.Step()) statement >> number;
  return number;
}

}  // namespace

// Commits on every way out of the block that holds it. Declare it after the lock guard: it is then
// destroyed first, and the commit and any repair still happen under the lock.
class FileCache::Transaction {
 public:
  explicit Transaction(FileCache& cache) : cache_(cache) { cache_.database_.Begin(); }
  ~Transaction() {
    cache_.database_.Commit();
    // Without a journal, a process or a device that ends during a write leaves a broken file.
    if (cache_.database_.IsDamaged()) cache_.open_ = cache_.database_.Reset() && cache_.SetUp();
  }
  Transaction(const Transaction&) = delete;
  Transaction& operator=(const Transaction&) = delete;

 private:
  FileCache& cache_;
};

FileCache::FileCache(const std::string& path) : database_(path, 0) {}

FileCache::~FileCache() {
  // Entries stored without persist last only as long as this object. No lock is taken, so no other
  // call may still be running. An unopened cache may lack the prepared statement.
  if (open_) deleteTransient_ << sql::end();
}

bool FileCache::Open(QzCacheConflictPolicy conflict, QzCacheStoragePolicy storage,
                     QzCacheEvictionPolicy eviction, QzCacheAccessPolicy access) {
  const std::lock_guard guard(lock_);
  if (!database_.Handle()) return false;
  conflict_ = conflict;
  storage_ = storage;
  eviction_ = eviction;
  access_ = access;

  // The table must exist before the statements below can be prepared.
  if (!SetUp()) return false;
  const std::pair<sql&, const char*> statements[] = {
      {pageCount_, "PRAGMA page_count"},
      {pageSize_, "PRAGMA page_size"},
      {probe_, "SELECT expireTime,modifyTime FROM entries WHERE name = ?"},
      {read_, "SELECT expireTime,crc,size,data FROM entries WHERE name = ?"},
      {byAccess_, "SELECT name,size FROM entries ORDER BY accessTime"},
      {insert_,
       "INSERT INTO entries (name,modifyTime,accessTime,expireTime,usecount,crc,size,persist,data) "
       "VALUES (?,?,?,?,0,?,?,?,?)"},
      {replace_,
       "UPDATE entries SET modifyTime = ?, accessTime = ?, expireTime = ?, usecount = usecount + "
       "1, crc = ?, size = ?, persist = ?, data = ? WHERE name = ?"},
      {touch_, "UPDATE entries SET accessTime = ?, usecount = usecount + 1 WHERE name = ?"},
      {deleteAll_, "DELETE FROM entries"},
      {deleteOne_, "DELETE FROM entries WHERE name = ?"},
      {deleteTransient_, "DELETE FROM entries WHERE persist = 0"},
  };
  for (const auto& [statement, text] : statements)
    if (!statement.Prepare(text)) return false;
  // Set last, so during a first Open a failure above leaves the cache closed to the other calls.
  open_ = true;
  return true;
}

// Also runs after a repair, so each statement has to bear repetition. AUTO_VACUUM stands before
// the table, because a new database accepts it only while it has no tables.
bool FileCache::SetUp() {
  // No journal and no waiting for the disk: what a crash breaks is only a cache. The file shrinks
  // with its entries, so that its pages tell how much they take.
  for (const char* text :
       {"PRAGMA SYNCHRONOUS=OFF", "PRAGMA JOURNAL_MODE=OFF", "PRAGMA TEMP_STORE=2",
        "PRAGMA AUTO_VACUUM=FULL",
        "CREATE TABLE IF NOT EXISTS entries (name TEXT PRIMARY KEY NOT NULL, modifyTime INTEGER "
        "NOT NULL, accessTime INTEGER NOT NULL, expireTime INTEGER NOT NULL, usecount INTEGER NOT "
        "NULL, crc INTEGER NOT NULL, size INTEGER NOT NULL, persist INTEGER NOT NULL, data BLOB)",
        // Without it each eviction would sort the whole table.
        "CREATE INDEX IF NOT EXISTS entriesByAccess ON entries (accessTime)"})
    if (!database_.Execute(text)) return false;
  return true;
}

// Only notes the limit. Entries go at the next Insert, or at a Reconfigure that evicts.
void FileCache::SetCapacityBytes(uint64_t bytes) {
  const std::lock_guard guard(lock_);
  capacity_ = bytes;
}

void FileCache::Reconfigure(const std::function<void()>& change, bool evicts) {
  const std::lock_guard guard(lock_);
  // Runs under the lock, so settings do not change in the middle of another locked call. It runs
  // even when the cache is not open; only the eviction is then skipped.
  change();
  if (!open_ || !evicts) return;
  const Transaction transaction(*this);
  Evict();
}

FileCache::Change FileCache::Insert(const std::string& key, const uint8_t* data, uint32_t size,
                                    int32_t expireTime) {
  const std::lock_guard guard(lock_);
  if (!open_) return Change::None;
  const Transaction transaction(*this);
  const Change change = Store(key, data, size, expireTime);
  // Runs even if nothing was stored. A new entry has the latest access time and so is among the
  // last to go, but one larger than the whole capacity is removed again at once under the evicting
  // policy.
  Evict();
  return change;
}

// For callers that hold the lock. modifyTime is written only if the entry exists. An entry whose
// expireTime equals now has already expired.
FileCache::State FileCache::Probe(const std::string& key, int32_t now, int32_t& modifyTime) {
  int32_t expireTime = 0;
  if (!(probe_ << key).Step()) return State::Absent;
  probe_ >> expireTime >> modifyTime;
  // The name is the primary key, so there is no second row to step to, and the statement is freed
  // for its next use.
  probe_.Reset();
  return expireTime > now ? State::Fresh : State::Expired;
}

// A new name is inserted. An existing one is overwritten under Replace, or under ReplaceExpired
// once it has expired; otherwise the old entry stays and the result is None. The caller holds the
// lock and the transaction.
FileCache::Change FileCache::Store(const std::string& key, const uint8_t* data, uint32_t size,
                                   int32_t expireTime) {
  if (storage_ == QzCacheStoragePolicy::Nothing) return Change::None;
  const int32_t now = Util::GetTimestamp();
  const bool persist = storage_ == QzCacheStoragePolicy::Persistent;
  const sql::Bytes bytes(data, size);
  int32_t modifyTime;
  const State state = Probe(key, now, modifyTime);
  if (state == State::Absent) {
    // The values are bound in the order of the question marks. now appears twice, as modify time
    // and as access time; usecount is a fixed 0 in the statement.
    insert_ << key << now << now << expireTime << Crc(data, size) << size << persist << bytes
            << sql::end();
    return Change::Inserted;
  }
  if (conflict_ == QzCacheConflictPolicy::Replace ||
      (conflict_ == QzCacheConflictPolicy::ReplaceExpired && state == State::Expired)) {
    // Here the key comes last, because the name stands in the WHERE clause at the end.
    replace_ << now << now << expireTime << Crc(data, size) << size << persist << bytes << key
             << sql::end();
    return Change::Replaced;
  }
  return Change::None;
}

void FileCache::Evict() {
  // The size of the file in whole pages, not the sum of the entries.
  const uint64_t used = readNumber(pageCount_) * readNumber(pageSize_);
  if (used <= capacity_ || eviction_ != QzCacheEvictionPolicy::LeastRecentlyAccessed) return;
  std::vector<std::string> names;
  // With 300 pages of 4096 bytes, 1,228,800 are in use. At a capacity of 1,000,000, 228,800 must
  // go, so three entries of 100,000 are chosen, oldest access first. The return above keeps the
  // subtraction from wrapping. Only data sizes are added up, so the space won is an estimate.
  for (uint64_t freed = 0; freed < used - capacity_ && byAccess_.Step();) {
    uint32_t size = 0;
    byAccess_ >> names.emplace_back() >> size;
    freed += size;
  }
  byAccess_.Reset();
  // Names are collected first and removed after the reset, so no row is deleted while the query is
  // still walking the table.
  for (const std::string& name : names) Remove(name);
}

FileCache::FindResult FileCache::Find(const std::string& key, uint32_t timeoutInMs) {
  FindResult result;
  // Waits only for the given time, unlike the other calls. A timeout, a closed cache and an absent
  // key all return the same untouched result.
  const std::unique_lock guard(lock_, std::chrono::milliseconds(timeoutInMs));
  if (!guard) {
    TaggedLog{"CacheDBG"}("Find() Lock timeout. Thresh=", timeoutInMs);
    return result;
  }
  if (!open_) return result;

  const Transaction transaction(*this);
  if (!(read_ << key).Step()) return result;
  int32_t expireTime = 0;
  uint32_t crc = 0, size = 0;
  sql::SharedBytes bytes;
  read_ >> expireTime >> crc >> size >> bytes;
  read_.Reset();

  result.data = std::move(bytes.first);
  result.size = bytes.second;
  const auto isIntact = [&] {
    // Earlier versions stored no checksum.
    return result.size == size && (crc == 0 || crc == Crc(result.data.get(), size));
  };
  // Missing data is told apart first, as the checksum needs bytes to read. A corrupt entry still
  // hands its bytes to the caller, with the status as the warning.
  if (!result.data) {
    result.status = Status::WithoutData;
  } else if (!isIntact()) {
    result.status = Status::Corrupt;
  } else {
    const int32_t now = Util::GetTimestamp();
    result.status = expireTime > now ? Status::Fresh : Status::Expired;
    // An expired entry is touched as well, but a corrupt or empty one is not, so it keeps its old
    // place in the order of eviction.
    touch_ << now << key << sql::end();
  }
  return result;
}

// The first value tells whether the stored copy will do. The second is its modify time where the
// policy wants a newer version, else 0. Under FreshElseNewer an expired entry modified at 500
// gives false and 500, a fresh one true and 0. The access time is left alone.
std::pair<bool, int32_t> FileCache::ShouldUseCachedVersionOf(const std::string& key) {
  const std::lock_guard guard(lock_);
  if (!open_) return {false, 0};
  const Transaction transaction(*this);
  int32_t modifyTime = 0;
  const State state = Probe(key, Util::GetTimestamp(), modifyTime);
  if (state == State::Absent) return {false, 0};
  const bool fresh = state == State::Fresh;
  switch (access_) {
    case QzCacheAccessPolicy::FreshElseNewer:
      return {fresh, fresh ? 0 : modifyTime};
    case QzCacheAccessPolicy::Newer:
      return {false, modifyTime};
    case QzCacheAccessPolicy::Fresh:
      return {fresh, 0};
    case QzCacheAccessPolicy::Nothing:
      return {false, 0};
    default:
      // Under the remaining policies an entry is used even when it has expired.
      return {true, 0};
  }
}

uint32_t FileCache::Crc(const uint8_t* data, uint32_t size) {
  return static_cast<uint32_t>(crc32(0, data, size));
}

void FileCache::Clear() {
  const std::lock_guard guard(lock_);
  if (!open_) return;
  const Transaction transaction(*this);
  // Takes the persistent entries too, unlike the destructor.
  deleteAll_ << sql::end();
}

}  // namespace Qz::Common
