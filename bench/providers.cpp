// The tile cache against the bare statements that keep and find 500 tiles of 20 kB.
#include <benchmark/benchmark.h>

#include <filesystem>

#include "BareStatements.h"
#include "providers/resources/QzCache.h"
#include "support/TemporaryFolder.h"

namespace {

using bench::BareStatements;
using bench::tile;

constexpr int tileCount = 500;

class Cache {
 public:
  // Runs while the timer is paused, so opening the cache is not timed.
  explicit Cache(const std::string& path) : cache_(path) { cache_.Open(); }
  void insert(const std::string& key) {
    cache_.Insert(key, tile.data(), static_cast<uint32_t>(tile.size()));
  }
  // An entry with another status than Fresh counts as missing.
  bool find(const std::string& key) { return cache_.Find(key).status == QzCache::Status::Fresh; }

 private:
  QzCache cache_;
};

template <typename Store>
void insertAndFind(benchmark::State& state) {
  const support::TemporaryFolder folder;
  for (auto _ : state) {
    state.PauseTiming();
    // The store of the last iteration is destroyed by now, as it went out of scope. If there is
    // nothing to remove, that is no error.
    std::filesystem::remove(folder.path("cache"));
    Store store(folder.path("cache"));
    state.ResumeTiming();
    for (int i = 0; i < tileCount; ++i) store.insert(std::to_string(i));
    // 7 and 500 share no factor, so each key is asked for once, but out of the order of insertion:
    // 0, 7, and so on to 497, then 4, 11.
    for (int i = 0; i < tileCount; ++i)
      if (!store.find(std::to_string(i * 7 % tileCount))) state.SkipWithError("a tile is missing");
  }
}

BENCHMARK(insertAndFind<Cache>)->Name("insert and find 500 tiles/ours");
BENCHMARK(insertAndFind<BareStatements>)->Name("insert and find 500 tiles/reference");

}  // namespace
