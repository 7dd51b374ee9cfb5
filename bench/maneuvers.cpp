/*
 * Times guidance over a long route through a generated town, against reading the attributes of the
 * same edges and against a shorter route. World builds the map for one market, starts the engine
 * on it and lays out a way of 10,000 edges, of which route() gives the beginning. guide runs the
 * guidance service on that route, and readOnly calls the map helpers edge by edge.
 */
#include <benchmark/benchmark.h>

#include <memory>
#include <string>

#include "engine/ReaderGuard.h"
#include "maneuvers/ServiceGuidance.h"
#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/helpers/RouteAttrAccess.h"
#include "region/Maker.h"
#include "region/Town.h"
#include "support/TemporaryFolder.h"

// The maneuvers of a long way through a town, against reading what the map says of its own roads.
// Every 100 metres it meets two more, which guidance must read too.
namespace {

using namespace micro;
using namespace Qz::MapDb;

class World {
 public:
  // One at a time; the engine runs on it.
  static const World& of(const std::string& market) {
    static std::unique_ptr<World> running;
    // Another market replaces the world, so a reference from an earlier call is then dead. The new
    // world is complete, engine included, before the old one and its folder are destroyed.
    if (!running || running->market_ != market) running = std::make_unique<World>(market);
    return *running;
  }

  explicit World(const std::string& market) : market_(market) {
    region::Region town = region::Town{110, 110}.make();
    town.market = market;
    const region::MadeRegion made(town, folder_.path(), {.index = region::Index::Blocks});
    const std::string path = folder_.path();
    ServiceManager::GetInstance()->GetProxy()->Initialize(path.c_str(), path.c_str());
    wander(made);
  }

  // One leg with the first edges of the way, so a short route is the start of a longer one. edges
  // must not exceed the 10,000 that wander lays down.
  BaseRouteInfo route(std::size_t edges) const {
    BaseRouteInfo info;
    info.legs.emplace_back().edges.assign(way_.begin(), way_.begin() + edges);
    return info;
  }

 private:
  // By the two-way roads that were driven least, mostly straight on.
  void wander(const region::MadeRegion& made) {
    const region::Region& town = made.region();
    // For each node, the roads that can be taken from it. One-way roads are left out, so each road
    // is listed at both ends and can be driven either way.
    std::vector<std::vector<uint32_t>> leaving(town.nodes.size());
    for (uint32_t i = 0; i < town.roads.size(); ++i) {
      if (!town.roads[i].forward || !town.roads[i].backward) continue;
      leaving[town.roads[i].from].push_back(i);
      leaving[town.roads[i].to].push_back(i);
    }
    std::vector<int> driven(town.roads.size());
    for (uint32_t node = 0, last = 0; way_.size() < 10000;) {
      const auto cost = [&](uint32_t road) {
        const bool straight = town.roads[road].names == town.roads[last].names;
        // A road driven once more costs 2 more, which outweighs the 1 for direction. A straight
        // road driven once costs 2 and loses to a new side road at 1. At every tenth edge the
        // comparison flips and going straight costs the extra 1, so the way turns now and then.
        return 2 * driven[road] + (straight == (way_.size() % 10 == 0));
      };
      // Needs at least one road at the node. That holds after the first step, since the road just
      // driven is listed there too.
      last = std::ranges::min(leaving[node], {}, cost);
      ++driven[last];
      // A road entered at its "to" end is driven backwards, and the walk goes on from the opposite
      // end.
      const bool forward = town.roads[last].from == node;
      const region::Feature feature = made.feature("RF", last);
      way_.push_back({{feature.set, feature.index}, forward});
      node = forward ? town.roads[last].to : town.roads[last].from;
    }
  }

  const std::string market_;
  support::TemporaryFolder folder_;
  DirectedEdges way_;
};

void guide(benchmark::State& state, const char* market, std::size_t edges) {
  // The world is made here if need be, before the timed loop. The route is a copy, so it doesn't
  // depend on that world staying.
  const BaseRouteInfo info = World::of(market).route(edges);
  ServiceGuidance& guidance = *ServiceGuidance::GetInstance();
  for (auto _ : state) {
    INavRoute* made = nullptr;
    bool more = false;
    // The service is a single instance and is reset so that each iteration starts alike.
    guidance.Reset();
    const int result = guidance.GeneratePartialGuidance(info, {}, -1, &made, more);
    // Takes ownership before the result is checked, so a route is freed on the error path too.
    const std::unique_ptr<INavRoute> route(made);
    if (result != 0) return state.SkipWithError("no guidance");
    state.counters["maneuvers"] = route->GetSegmentCount();
  }
}

// Reads one edge's length, shape, names, limits, lanes, signs and the like, and drops them. The
// vectors are new for each edge, so their allocation is part of the time.
void readRoad(const DirectedEdgeId& edge, OrvikReader* reader) {
  using namespace OrvikHelperEx;
  const FeatType type = reader->GetFeatType(edge.id);
  std::vector<BinPoint> points;
  std::vector<NAV_StreetName> names;
  std::vector<LaneInformation> lanes;
  std::vector<LCInfo> connections;
  std::vector<JunctionViewInfo> views;
  std::vector<BFInfo> forks;
  std::vector<TBInfo> booths;
  std::vector<SpeedCamera> cameras;
  const SRInfo* signs = nullptr;
  benchmark::DoNotOptimize(RouteAttrAccess::GetLength(edge.id, reader));
  GetDirectedEdgeShapePoints(edge, points, type, reader);
  GetStreetNameEx(edge.id, type, names, reader);
  GetRoadSpeedLimit(edge, reader);
  GetLaneNumber(edge.id, type, reader);
  GetLaneInfo(edge.id, type, reader, lanes);
  GetLaneConnectivity(edge.id, type, reader, connections);
  GetJunctionView(edge.id, type, reader, views);
  GetBF(edge.id, type, reader, forks);
  GetTollBooth(edge.id, reader, booths);
  GetSpeedCamera(edge.id, type, reader, cameras);
  GetSignPostRelationShip(edge.id, type, &signs, reader);
}

void readOnly(benchmark::State& state, const char* market, std::size_t edges) {
  const BaseRouteInfo info = World::of(market).route(edges);
  // Taken after World::of has started the engine, and held for the whole loop, as every read goes
  // through it.
  const ReaderGuard reader(ServiceId::guidance);
  for (auto _ : state) {
    for (const DirectedEdgeId& edge : info.legs[0].edges) readRoad(edge, reader.get());
  }
}

// Runs during static initialization, so the benchmarks are registered before main starts.
const bool registered = [] {
  // Ten times the edges: a ratio near 10 means that the time grows in proportion to the length.
  benchmark::RegisterBenchmark("10000 edges against 1000/ours", guide, "NA", 10000);
  benchmark::RegisterBenchmark("10000 edges against 1000/reference", guide, "NA", 1000);
  // Both benchmarks of a market are registered together, and NA comes first as above, so in this
  // order a world is built only when the market changes.
  for (const char* market : {"NA", "EU", "SA", "GCC", "CN"}) {
    const std::string name = std::string("maneuvers of 100 km in ") + market;
    benchmark::RegisterBenchmark((name + "/ours").c_str(), guide, market, 1000);
    benchmark::RegisterBenchmark((name + "/reference").c_str(), readOnly, market, 1000);
  }
  return true;
}();

}  // namespace
