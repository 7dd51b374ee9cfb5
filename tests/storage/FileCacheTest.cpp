/*
 * Checks a cache that keeps its entries in an SQLite file, and the policies for conflicts,
 * storage, eviction and access that are given when it opens. The fixture opens caches on one path,
 * so a later cache in a test sees what an earlier one left. Tests also reach into the file with
 * SQL of their own, through execute() and number(), to set times, sizes or checksums that the
 * cache's interface does not offer, or to count rows.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <thread>
#include <vector>

#include "foundation/util/Util.h"
#include "storage/FileCache.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::Common;  // the cache, its policies and the SQL wrapper that looks behind it
using Status = FileCache::Status;

// How long a lookup may wait where the test does not expect it to give up.
constexpr uint32_t patience = 10'000;  // ms

class FileCacheTest : public testing::Test {
 protected:
  std::unique_ptr<FileCache> open(
      QzCacheConflictPolicy conflict = QzCacheConflictPolicy::Replace,
      QzCacheStoragePolicy storage = QzCacheStoragePolicy::Persistent,
      QzCacheEvictionPolicy eviction = QzCacheEvictionPolicy::LeastRecentlyAccessed,
      QzCacheAccessPolicy access = QzCacheAccessPolicy::Fresh) {
    auto cache = std::make_unique<FileCache>(path_);
    EXPECT_TRUE(cache->Open(conflict, storage, eviction, access));
    return cache;
  }

  static void insert(FileCache& cache, const std::string& key, const std::string& data,
                     int32_t expireTime = FileCache::neverExpires) {
    cache.Insert(key, reinterpret_cast<const uint8_t*>(data.data()),
                 static_cast<uint32_t>(data.size()), expireTime);
  }

  static std::string read(FileCache& cache, const std::string& key) {
    const FileCache::FindResult found = cache.Find(key, patience);
    // The size is passed along, so data with zero bytes comes back whole.
    return {reinterpret_cast<const char*>(found.data.get()), found.size};
  }

  static Status status(FileCache& cache, const std::string& key) {
    return cache.Find(key, patience).status;
  }

  // Changes or reads the file beside the cache.
  void execute(const std::string& text) { EXPECT_TRUE(sqlite(path_, 1000).Execute(text)); }
  int64_t number(const std::string& text) {
    sqlite database(path_, 1000);
    sql query(database);
    // Stays -1 if the query fails or has no row, which keeps a failure apart from a count of 0.
    int64_t result = -1;
    if (query.Prepare(text) && query.Step()) query >> result;
    return result;
  }

  support::TemporaryFolder folder_;
  const std::string path_ = folder_.path("cache");
  // Ten seconds ago, so an entry with this expiry is out of date from the start.
  const int32_t past_ = Util::GetTimestamp() - 10;
};

TEST_F(FileCacheTest, KeepsEntriesAcrossRestarts) {
  // The explicit length is needed because the text begins with a zero byte and would otherwise be
  // empty.
  const std::string tile("\0tile", 5);
  // The temporary cache is closed at the end of this statement, so the next one must read from the
  // file. The quote in the key would break any SQL put together from text.
  insert(*open(), "a'; DROP TABLE entries; --", tile);
  const auto cache = open();
  EXPECT_EQ(read(*cache, "a'; DROP TABLE entries; --"), tile);
  EXPECT_EQ(status(*cache, "b"), Status::Missing);
  EXPECT_EQ(number("SELECT expireTime FROM entries"), 2147483647);
  cache->Clear();
  EXPECT_EQ(number("SELECT count(*) FROM entries"), 0);
}

TEST_F(FileCacheTest, TellsWhatItFound) {
  const auto cache = open();
  insert(*cache, "old", "data", past_);
  insert(*cache, "new", "data");
  insert(*cache, "empty", "");
  // Without data the stated size is still recorded, as the last query of this test shows.
  cache->Insert("null", nullptr, 7);
  insert(*cache, "short", "data");
  insert(*cache, "damaged", "data");
  insert(*cache, "unchecked", "data");
  execute("UPDATE entries SET size = 5 WHERE name = 'short'");
  // Four bytes again, so the size still fits and only the checksum can reveal the change.
  execute("UPDATE entries SET data = x'00112233' WHERE name IN ('damaged', 'unchecked')");
  // A checksum of 0 means that there is none to compare, so the changed data passes as fresh.
  execute("UPDATE entries SET crc = 0 WHERE name = 'unchecked'");  // as older versions wrote it

  const std::pair<const char*, Status> cases[] = {
      {"old", Status::Expired},      {"new", Status::Fresh},     {"empty", Status::WithoutData},
      {"null", Status::WithoutData}, {"short", Status::Corrupt}, {"damaged", Status::Corrupt},
      {"unchecked", Status::Fresh},
  };
  for (const auto& [key, expected] : cases) EXPECT_EQ(status(*cache, key), expected) << key;
  // An expired entry still hands out its data; only the status tells of its age.
  EXPECT_EQ(read(*cache, "old"), "data");
  EXPECT_EQ(number("SELECT size FROM entries WHERE name = 'null'"), 7);
}

TEST_F(FileCacheTest, TheConflictPolicyDecidesAboutKnownKeys) {
  const struct {
    QzCacheConflictPolicy policy;
    const char *expired, *fresh;
  } cases[] = {
      {QzCacheConflictPolicy::Keep, "1", "1"},
      {QzCacheConflictPolicy::ReplaceExpired, "2", "1"},
      {QzCacheConflictPolicy::Replace, "2", "2"},
  };
  for (const auto& c : cases) {
    const auto cache = open(c.policy);
    // All three caches use the same file, so each round has to begin without the entries of the
    // last.
    cache->Clear();
    for (const char* data : {"1", "2"}) {
      insert(*cache, "expired", data, past_);
      insert(*cache, "fresh", data);
    }
    // The count rises with a replacement: data "1" means none and gives 0, data "2" means one and
    // gives 1.
    EXPECT_EQ(number("SELECT usecount FROM entries WHERE name = 'fresh'"), *c.fresh - '1');
    EXPECT_EQ(read(*cache, "expired"), c.expired);
    EXPECT_EQ(read(*cache, "fresh"), c.fresh);
  }
}

TEST_F(FileCacheTest, TheAccessPolicyDecidesAboutAsking) {
  const auto old = open();
  insert(*old, "expired", "x", past_);
  insert(*old, "fresh", "x");
  // A recognizable time, so that a 7 in an answer can only be the entry's modification time.
  execute("UPDATE entries SET modifyTime = 7");
  using Answer = std::pair<bool, int32_t>;
  // An answer says whether the cached version may be used without asking and, if not, which
  // modification time to ask with; 0 stands for no time. Policy 1 thus asks with 7 even for a
  // fresh entry, and the number 9 behaves like policy 3.
  const struct {
    int policy;
    Answer fresh, expired;
  } cases[] = {
      {0, {true, 0}, {false, 7}}, {1, {false, 7}, {false, 7}}, {2, {true, 0}, {false, 0}},
      {3, {true, 0}, {true, 0}},  {4, {false, 0}, {false, 0}}, {9, {true, 0}, {true, 0}},
  };
  for (const auto& c : cases) {
    const auto cache =
        open(QzCacheConflictPolicy::Replace, QzCacheStoragePolicy::Persistent,
             QzCacheEvictionPolicy::Never, static_cast<QzCacheAccessPolicy>(c.policy));
    EXPECT_EQ(cache->ShouldUseCachedVersionOf("absent"), Answer(false, 0)) << c.policy;
    EXPECT_EQ(cache->ShouldUseCachedVersionOf("fresh"), c.fresh) << c.policy;
    EXPECT_EQ(cache->ShouldUseCachedVersionOf("expired"), c.expired) << c.policy;
  }
}

TEST_F(FileCacheTest, TheStoragePolicyDecidesWhatStays) {
  insert(*open(), "kept", "x");
  {
    const auto cache = open(QzCacheConflictPolicy::Replace, QzCacheStoragePolicy::Transient);
    insert(*cache, "gone", "x");
    EXPECT_EQ(status(*cache, "gone"), Status::Fresh);
  }
  const auto cache = open(QzCacheConflictPolicy::Replace, QzCacheStoragePolicy::Nothing);
  EXPECT_EQ(status(*cache, "gone"), Status::Missing);
  EXPECT_EQ(status(*cache, "kept"), Status::Fresh);
  cache->SetCapacityBytes(0);
  // The new entry is not stored, yet the insert applies the capacity of 0 and removes "kept" as
  // well.
  insert(*cache, "never", "x");
  EXPECT_EQ(number("SELECT count(*) FROM entries"), 0) << "it evicts all the same";
}

TEST_F(FileCacheTest, RemovesTheLeastRecentlyAccessedEntriesFirst) {
  const auto cache = open();
  const std::string tile(20'000, 't');
  for (int i = 0; i < 10; ++i) insert(*cache, std::to_string(i), tile);
  // SQLite turns the name into a number here, so "0" gets time 100 and "9" gets 91, the oldest.
  execute("UPDATE entries SET accessTime = 100 - name");
  read(*cache, "9");  // the next to go, but for this

  cache->SetCapacityBytes(150'000);
  EXPECT_EQ(number("SELECT count(*) FROM entries"), 10) << "only an insert removes";
  // Eleven tiles of 20,000 bytes exceed the capacity. Since "9" has just been read, the order of
  // leaving is 8, 7, 6 and so on; the test leaves open what becomes of 3, 4 and 5.
  insert(*cache, "next", tile);
  EXPECT_LE(std::filesystem::file_size(path_), 160'000u);
  for (const char* key : {"0", "1", "2", "9", "next"})
    EXPECT_EQ(status(*cache, key), Status::Fresh) << key;
  for (const char* key : {"6", "7", "8"}) EXPECT_EQ(status(*cache, key), Status::Missing) << key;

  cache->SetCapacityBytes(0);
  insert(*cache, "last", tile);
  EXPECT_EQ(number("SELECT count(*) FROM entries"), 0);
}

TEST_F(FileCacheTest, EvictionSortsNothingInFilesOfOlderVersionsEither) {
  open();
  execute("DROP INDEX entriesByAccess");
  // Opening must bring the dropped index back, or the query below would have to sort.
  open();
  sqlite database(path_, 1000);
  sql plan(database);
  ASSERT_TRUE(plan.Prepare("EXPLAIN QUERY PLAN SELECT name,size FROM entries ORDER BY accessTime"));
  while (plan.Step()) {
    int id, parent, unused;
    std::string detail;
    plan >> id >> parent >> unused >> detail;
    // SQLite names a temporary B-tree in its plan when it sorts rows itself instead of following
    // an index.
    EXPECT_EQ(detail.find("TEMP B-TREE"), std::string::npos) << detail;
  }
}

TEST_F(FileCacheTest, AFileThatIsNoDatabaseDoesNotOpen) {
  support::writeFile(path_, std::string(5000, 'x'));
  FileCache cache(path_);
  EXPECT_FALSE(cache.Open({}, {}, {}, {}));
  // A cache that failed to open must bear further calls: the insert is lost and the lookup finds
  // nothing.
  insert(cache, "a", "x");
  EXPECT_EQ(status(cache, "a"), Status::Missing);
}

TEST_F(FileCacheTest, ADamagedFileStartsAnew) {
  {
    const auto cache = open();
    for (int i = 0; i < 50; ++i) insert(*cache, std::to_string(i), std::string(5000, 'x'));
  }
  std::string content = support::readFile(path_);
  // The first 4096 bytes stay intact, so the file still begins like a database and the damage lies
  // behind them.
  content.replace(4096, content.size() / 2, content.size() / 2, 'x');
  support::writeFile(path_, content);

  const auto cache = open();
  cache->SetCapacityBytes(100'000);
  EXPECT_EQ(status(*cache, "0"), Status::Missing);
  for (int i = 0; i < 50; ++i) {
    insert(*cache, std::to_string(i), std::string(5000, 'y'));
    EXPECT_EQ(status(*cache, std::to_string(i)), Status::Fresh) << i;
  }
  // The 50 entries hold 250,000 bytes in all, so the file stays this small only if evicted space
  // is given back.
  EXPECT_LE(std::filesystem::file_size(path_), 110'000u) << "the file still shrinks";
}

TEST_F(FileCacheTest, ThreadsShareIt) {
  const auto cache = open();
  cache->SetCapacityBytes(200'000);
  // Declared after the cache, so the threads are joined before the cache is destroyed.
  std::vector<std::jthread> threads;
  for (int t = 0; t < 4; ++t)
    threads.emplace_back([&, t] {
      for (int i = 0; i < 50; ++i) {
        const std::string key = std::to_string(i % 20);
        if (t == 0) insert(*cache, key, key + std::string(5000, 'x'));
        // Thread 1 does not wait and may come away empty, so only results with data are checked.
        // Data begins with its key, which shows that no thread gets another entry's bytes.
        const FileCache::FindResult found = cache->Find(key, t == 1 ? 0 : patience);
        if (found.size > 0) {
          EXPECT_EQ(found.data[0], key[0]);
        }
      }
    });
}

}  // namespace
