/*
 * Writes one town twice, with plain and with packed shapes, and times reading the line of each
 * road from either. Regions makes both databases on first use and removes their folder at exit.
 * every_shape() gets its database through a pointer to member and asks for the whole area that the
 * roads cover.
 */
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <memory>
#include <string>

#include "mapdb/files/OrvikEnv.h"
#include "mapdb/plugins/Registry.h"
#include "mapdb/query/OrvikDataset.h"
#include "mapdb/query/OrvikReader.h"
#include "region/Maker.h"
#include "region/PackedShapes.h"
#include "region/Town.h"

// The shapes of all roads of a town of 200,000, packed against plain.
namespace {

using namespace Qz::MapDb;

constexpr region::Town madeTown{317, 317};

class Database {
 public:
  explicit Database(const std::string& group) {
    dataset_.fileCacheBytes = dataset_.featureCacheBytes = 64 << 20;
    if (dataset_.OpenGrpFile(group, ORVIK_OPEN_MODE::File) != 0) std::abort();
    reader_ = dataset_.GetOrvikReader();
  }
  OrvikReader& reader() { return *reader_; }

 private:
  OrvikDataset dataset_{CreateEnvWithStaticPlugins()};
  OrvikReader* reader_;
};

struct Regions {
  Regions() {
    std::string folder = std::filesystem::temp_directory_path() / "shapes-XXXXXX";
    // mkdtemp() replaces the X's in the string itself, so folder holds the real path from here on.
    if (!mkdtemp(folder.data())) std::abort();
    region::Region town = madeTown.make();
    // Comes before anything is written, so that both databases start from the same rounded points.
    region::roundPoints(town);
    const region::MadeRegion made(std::move(town), folder, {region::Index::Blocks});
    roads = made.count("RF");
    plain = std::make_unique<Database>(made.groupPath());
    // Needs the plain database to be open already, as writePacked() is given its reader.
    packed = std::make_unique<Database>(
        region::writePacked(made.region(), region::Index::Blocks, folder, plain->reader()));
    folder_ = folder;
  }
  ~Regions() { std::filesystem::remove_all(folder_); }
  static Regions& get() {
    static Regions regions;
    return regions;
  }

  uint32_t roads = 0;
  std::unique_ptr<Database> plain, packed;

 private:
  std::string folder_;
};

void every_shape(benchmark::State& state, std::unique_ptr<Database> Regions::*form) {
  OrvikReader& reader = (Regions::get().*form)->reader();
  BinRectangle everything;
  reader.GetCoverage("RF", everything, nullptr);
  for (auto _ : state) {
    ResultSet roads;
    if (reader.Query(roads, "RF", everything) != 0) return state.SkipWithError("no query");
    uint32_t count = 0;
    // A road without a shape leaves the loop before it is counted: if the 400th has none, count
    // stays at 399 and the comparison below fails.
    for (; roads.Next(true); ++count) {
      const BinPolyline* shape = nullptr;
      if (roads.GetGeometry(shape, false) == 0) break;
      benchmark::DoNotOptimize(shape->points);
    }
    if (count != Regions::get().roads) return state.SkipWithError("a road without a shape");
  }
}
BENCHMARK_CAPTURE(every_shape, ours, &Regions::packed)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(every_shape, reference, &Regions::plain)->Unit(benchmark::kMillisecond);

}  // namespace
