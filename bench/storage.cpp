/*
 * Times look-ups by one thread while a second inserts into the same store. The template find()
 * works on any Store that has a constructor from a path, insert() and find(); it fills the store
 * with tileCount tiles first and then expects every look-up to hit.
 */
#include <benchmark/benchmark.h>
#include <stdlib.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <string>
#include <thread>

#include "BareStatements.h"
#include "storage/FileCache.h"

// A look-up of a tile while another thread inserts: the file cache against the bare statements that
// the same work takes, behind a plain lock.
namespace {

using namespace Qz::Common;
using bench::BareStatements;
using bench::tile;

constexpr int tileCount = 500;

class Cache {
 public:
  explicit Cache(const std::string& path) : cache_(path) {
    cache_.Open(QzCacheConflictPolicy::Replace, QzCacheStoragePolicy::Persistent,
                QzCacheEvictionPolicy::LeastRecentlyAccessed, QzCacheAccessPolicy::Fresh);
  }
  void insert(const std::string& key) {
    cache_.Insert(key, tile.data(), static_cast<uint32_t>(tile.size()));
  }
  bool find(const std::string& key) {
    return cache_.Find(key, 1000).status == FileCache::Status::Fresh;
  }

 private:
  FileCache cache_;
};

template <typename Store>
void find(benchmark::State& state) {
  std::string folder = (std::filesystem::temp_directory_path() / "bench-XXXXXX").string();
  mkdtemp(folder.data());
  {
    // The store ends with this block, so it is gone before its folder is removed.
    Store store(folder + "/cache");
    for (int i = 0; i < tileCount; ++i) store.insert(std::to_string(i));
    std::atomic<bool> done = false;
    std::thread inserter([&] {
      // Goes round the keys that are there already, so it adds no new ones.
      for (int i = 0; !done; i = (i + 1) % tileCount) {
        store.insert(std::to_string(i));
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
      }
    });
    int i = 0;
    for (auto _ : state) {
      if (!store.find(std::to_string(i))) state.SkipWithError("a tile is missing");
      // 7 shares no factor with 500, so all the tiles are looked up once before one comes round
      // again.
      i = (i + 7) % tileCount;
    }
    // The inserter uses both the store and done, so it must end before either goes.
    done = true;
    inserter.join();
  }
  std::filesystem::remove_all(folder);
}

BENCHMARK(find<Cache>)->Name("find_tile_while_inserting/ours")->UseRealTime();
BENCHMARK(find<BareStatements>)->Name("find_tile_while_inserting/reference")->UseRealTime();

}  // namespace
