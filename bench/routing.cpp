/*
 * Times ServiceRouting on made towns and, for comparison, a plain Dijkstra search over the same
 * roads. World makes the files of each size of town once, starts the engine on them and keeps the
 * roads as arrays for dijkstra(). World::of() has to come before a benchmark's calculations, since
 * the engine is a singleton shared by all the towns. Both sides label their result with the
 * seconds of driving, so the routes can be compared too.
 */
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <cmath>
#include <map>
#include <memory>
#include <queue>
#include <vector>

#include "engine/ReaderGuard.h"
#include "mapdb/records/RoadKinds.h"
#include "region/Maker.h"
#include "region/Town.h"
#include "routing/service/LegCalculation.h"
#include "routing/service/ServiceRouting.h"
#include "support/TemporaryFolder.h"

// Whole calculations from the map's files, against Dijkstra's algorithm over arrays in memory,
// which knows no turns, has its ends given and stops at the destination.
namespace {

using namespace micro;

// A square grid of n by n crossings has 2n(n - 1) links: 708 gives 1,001,112 and 1000 gives
// 1,998,000.
constexpr uint32_t million = 708, twoMillion = 1000;  // columns of a town of so many roads

struct Trip {
  uint32_t columns;
  uint32_t fromColumn, fromRow, toColumn, toRow;
};
constexpr Trip inTown{million, 101, 101, 126, 126};  // 5 km of streets
constexpr Trip cornerToCorner{million, 1, 1, million - 2, million - 2};
constexpr Trip across{million, 101, 101, 301, 301}, acrossLarger{twoMillion, 101, 101, 301, 301};

class World {
 public:
  // Makes the town at its first use, and starts the engine on it.
  static const World& of(const Trip& trip) {
    static std::map<uint32_t, std::unique_ptr<World>> worlds;
    static const World* running = nullptr;
    auto& world = worlds[trip.columns];
    if (!world) world = std::make_unique<World>(trip.columns);
    const std::string path = world->folder_.path();
    // The first world needs only the call below; a change of world starts the proxy on the new
    // folder before the routing service follows.
    if (running && running != world.get())
      ServiceManager::GetInstance()->GetProxy()->Initialize(path.c_str(), path.c_str());
    ServiceRouting::GetInstance()->Initialize(path.c_str(), path.c_str());
    return *(running = world.get());
  }

  explicit World(uint32_t columns) : town_{columns, columns} {
    const region::MadeRegion made(town_.make(), folder_.path(),
                                  {.index = region::Index::Blocks, .shortcuts = true});
    const region::Region& map = made.region();
    nodes_ = map.nodes;
    std::vector<std::vector<Arc>> leaving(nodes_.size());
    for (const region::Road& road : map.roads) {
      // Hundredths of a second, which the labels divide by 100 again: a length of 200 at a speed
      // of 20 costs 1000, shown as 10 s.
      const uint32_t cost = 100 * map.length(road) / Qz::MapDb::SpeedOfCategory(road.speedCategory);
      if (road.forward) leaving[road.from].push_back({road.to, cost});
      if (road.backward) leaving[road.to].push_back({road.from, cost});
    }
    // Packs the lists into one array: node i owns arcs_ from firstArcs_[i] up to, but not
    // including, firstArcs_[i + 1]. Lists of 2, 0 and 3 arcs give firstArcs_ 0, 2, 2, 5, so the
    // second node's range is empty.
    for (const std::vector<Arc>& arcs : leaving) {
      arcs_.insert(arcs_.end(), arcs.begin(), arcs.end());
      firstArcs_.push_back(static_cast<uint32_t>(arcs_.size()));
    }
  }

  Location at(uint32_t column, uint32_t row) const {
    Location location;
    location.latitude = nodes_[town_.node(column, row)].y / 10;
    // The nodes are in millionths of a degree and a Location in hundred-thousandths; the 40 puts
    // the point some 35 metres east of the crossing.
    location.longitude = nodes_[town_.node(column, row)].x / 10 + 40;
    return location;
  }

  // The costs are all unreached before and after.
  uint32_t dijkstra(const Trip& trip, std::vector<uint32_t>& costs) const {
    using Entry = std::pair<uint32_t, uint32_t>;
    std::priority_queue<Entry, std::vector<Entry>, std::greater<>> open;
    const uint32_t goal = town_.node(trip.toColumn, trip.toRow);
    std::vector<uint32_t> touched{town_.node(trip.fromColumn, trip.fromRow)};
    // Only a call with an empty vector fills it; later calls rely on the reset at the end.
    costs.resize(nodes_.size(), UINT32_MAX);
    open.push({costs[touched[0]] = 0, touched[0]});
    // Once the goal heads the queue, no cheaper way to it is left, so its cost is final. If the
    // queue runs dry instead, the result is UINT32_MAX.
    while (!open.empty() && open.top().second != goal) {
      const auto [cost, node] = open.top();
      open.pop();
      // A node is queued again at each improvement; its older, dearer entries are dropped here.
      if (cost > costs[node]) continue;
      for (uint32_t i = firstArcs_[node]; i < firstArcs_[node + 1]; ++i)
        if (const Arc arc = arcs_[i]; cost + arc.cost < costs[arc.to]) {
          touched.push_back(arc.to);
          open.push({costs[arc.to] = cost + arc.cost, arc.to});
        }
    }
    const uint32_t result = costs[goal];
    // Resetting only the touched nodes keeps a short trip from paying for the whole map;
    // duplicates among them do no harm.
    for (const uint32_t node : touched) costs[node] = UINT32_MAX;
    return result;
  }

 private:
  struct Arc {
    uint32_t to, cost;
  };

  const region::Town town_;
  const support::TemporaryFolder folder_;
  std::vector<region::Point> nodes_;
  std::vector<uint32_t> firstArcs_{0};
  std::vector<Arc> arcs_;
};

// What a calculation holds at its end, when the reader's caches are full already.
double kibibytesOf(const Location& from, const Location& to) {
  // glibc counts large blocks, which come from mmap, apart from the rest, so both figures are
  // added.
  const auto allocated = [] {
    return static_cast<double>(mallinfo2().uordblks + mallinfo2().hblkhd);
  };
  const ReaderGuard reader(ServiceId::routing);
  const RcmItem model;
  const TravelByCar car(model);
  const std::atomic<bool> aborted = false;
  // Taken after the reader and the car's model exist, so they don't count; costs, access,
  // calculation and legs are still alive at the return and do.
  const double before = allocated();
  const FastestCM costs(car);
  RouteAttrsAccess access(reader.get());
  LegCalculation calculation({from, to, std::nullopt, 1, 1, false}, access, costs, aborted);
  std::vector<LegCalculation::Leg> legs;
  calculation.DeriveRoute(legs);
  return (allocated() - before) / 1024;
}

// Two maps are compared both ways: with warm caches the ratio mostly tells on which of them the
// blocks of a repeated route just fit into the reader's cache.
enum Caches { Warm, Cold };

void ours(benchmark::State& state, const Trip& trip, Caches caches = Warm) {
  const World& world = World::of(trip);
  const Location from = world.at(trip.fromColumn, trip.fromRow),
                 to = world.at(trip.toColumn, trip.toRow);
  ServiceRouting& routing = *ServiceRouting::GetInstance();
  for (auto _ : state) {
    if (caches == Cold) {
      state.PauseTiming();
      // Untimed, and before each calculation, as one calculation would warm the readers for the
      // next.
      ServiceManager::GetInstance()->FreeMemory(FREE_ALL_READERS);
      state.ResumeTiming();
    }
    routing.Clear();
    routing.SetOrig(from);
    routing.SetDest(to);
    void* handle = nullptr;
    if (routing.Calc(handle) != RouteResult::found) return state.SkipWithError("no route");
  }
  state.SetLabel(std::to_string(routing.GetRouteCost() / 100) + " s of driving; memory " +
                 std::to_string(std::lround(kibibytesOf(from, to))) + " KiB");
}

void plain(benchmark::State& state, const Trip& trip) {
  const World& world = World::of(trip);
  std::vector<uint32_t> costs;
  state.SetLabel(std::to_string(world.dijkstra(trip, costs) / 100) + " s of driving");
  for (auto _ : state) benchmark::DoNotOptimize(world.dijkstra(trip, costs));
}

BENCHMARK_CAPTURE(ours, , inTown)->Name("5 km in a town/ours");
BENCHMARK_CAPTURE(plain, , inTown)->Name("5 km in a town/reference");
BENCHMARK_CAPTURE(ours, , cornerToCorner)->Name("corner to corner of a million roads/ours");
BENCHMARK_CAPTURE(plain, , cornerToCorner)->Name("corner to corner of a million roads/reference");
BENCHMARK_CAPTURE(ours, , across)->Name("two million roads against one, warm/reference");
BENCHMARK_CAPTURE(ours, , across, Cold)->Name("two million roads against one, cold/reference");
BENCHMARK_CAPTURE(ours, , acrossLarger)->Name("two million roads against one, warm/ours");
BENCHMARK_CAPTURE(ours, , acrossLarger, Cold)->Name("two million roads against one, cold/ours");

}  // namespace
