/*
 * Times Initialize of the engine on a generated town, whose map is made once for each size and
 * outside the timed loop.
 */
#include <benchmark/benchmark.h>

#include <map>

#include "engine/ServiceManager.h"
#include "region/Maker.h"
#include "region/Town.h"
#include "support/TemporaryFolder.h"

// Opening a map of a million roads, against one of a thousand.
namespace {

void start(benchmark::State& state, uint32_t blocks) {
  static std::map<uint32_t, support::TemporaryFolder> folders;
  // The library may call this function several times for one size. Only the first call inserts a
  // folder and makes the map; later ones find it.
  const auto [folder, isNew] = folders.try_emplace(blocks);
  const std::string path = folder->second.path();
  if (isNew) {
    const region::MadeRegion made(region::Town{blocks, blocks}.make(), path,
                                  {region::Index::Blocks, true});
    if (!made.error().empty()) return state.SkipWithError(made.error().c_str());
  }
  for (auto _ : state)
    if (micro::ServiceManagerProxy().Initialize(path.c_str(), path.c_str()) != 0)
      return state.SkipWithError("the engine did not start");
}
// 707 squared is 499,849 and 23 squared is 529, so about two roads to a block give the million and
// the thousand.
BENCHMARK_CAPTURE(start, , 707)->Name("start_of_the_engine/ours");
BENCHMARK_CAPTURE(start, , 23)->Name("start_of_the_engine/reference");

}  // namespace
