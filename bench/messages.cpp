/*
 * Times three parts of the messaging code, each against a cheaper reference. The bus pair sends
 * bursts from the benchmark's thread to a second thread that runs the command loop, and closes
 * each burst with an event that releases a latch. The other two pairs read data that is built on
 * first use and then shared, so that both sides of a pair go over the same points or bytes.
 */
#include <benchmark/benchmark.h>

#include <latch>
#include <random>
#include <string>
#include <thread>

#include "bus/EventHandler.h"
#include "messages/conversions/RouteShapes.h"
#include "messages/internal/Navigation.h"
#include "messages/internal/Navigation.pb.h"
#include "messages/public/NavigationSDKBase/NavigationEvents.h"

namespace {

using namespace Qz::EventManager;
namespace Internal = Qz::Events::Internal;
using Qz::DerUvo::Events::RoutePlanResponse;

// Copying and queueing an event of some size, against the same with a shared pointer to it.

RoutePlanResponse plan() {
  RoutePlanResponse response;
  for (int route = 0; route < 3; ++route) {
    auto summary = response.mutablePlan().addRoutes();
    for (int turn = 0; turn < 100; ++turn) {
      summary.addTurn().setDisplayStreetName("Long Street Name Avenue").mutableTurnLocation();
    }
  }
  return response;
}

struct Pointer {
  std::shared_ptr<const RoutePlanResponse> event;
};
// The latch lives in the loop body of broadcast(), which waits on it before leaving, so a plain
// pointer is enough.
struct End {
  std::latch* done;
};

class Finisher : EventHandler<End> {
  void handle(const End& end) override { end.done->count_down(); }
};

template <class Event>
void broadcast(benchmark::State& state, const Event& event) {
  constexpr int burst = 1000;
  const Finisher finisher;
  EventBus& bus = *EventBus::getMain();
  std::thread thread([&] { bus.commandLoop.run(0); });
  for (auto _ : state) {
    std::latch done(1);
    for (int i = 0; i < burst; ++i) {
      // For broadcastOurs this copies a whole response; for broadcastReference it only raises a
      // reference count.
      const Event copy = event;
      bus.broadcast(copy);
    }
    // This goes behind the burst, so its arrival shows that the 1000 events before it were
    // handled, as long as the bus keeps their order.
    bus.broadcast(End{&done});
    done.wait();
  }
  // join() waits for run() to return, so stop() must come first.
  bus.commandLoop.stop();
  thread.join();
}

void broadcastOurs(benchmark::State& state) { broadcast(state, plan()); }
void broadcastReference(benchmark::State& state) {
  broadcast(state, Pointer{std::make_shared<const RoutePlanResponse>(plan())});
}
// Real time, because handling happens on the other thread and would be missing from this thread's
// CPU time.
BENCHMARK(broadcastOurs)->Name("1000 route plans to the bus/ours")->UseRealTime();
BENCHMARK(broadcastReference)->Name("1000 route plans to the bus/reference")->UseRealTime();

// Reading every point of two routes of 5,000 edges through the value classes, against the messages.

const Internal::NavigationResponse& routes() {
  static const Internal::NavigationResponse& response = *[] {
    auto* made = new Internal::NavigationResponse;
    // Counts segments across both routes: i / 100 is the route, so segment 137 goes to route 1,
    // and a route is added at 0 and 100. In all, 200 segments * 50 edges * 10 points give 100000
    // points.
    for (int i = 0; i < 2 * 100; ++i) {
      if (i % 100 == 0) made->addRoutes();
      auto segment = made->mutableRoutes(i / 100).addSegments();
      for (int j = 0; j < 50; ++j) {
        auto edge = segment.addEdges();
        for (int k = 0; k < 10; ++k) edge.addPoints().setLatitude(j).setLongitude(k);
      }
    }
    return made;
  }();
  return response;
}

void walkOurs(benchmark::State& state) {
  for (auto _ : state) {
    double sum = 0;
    for (const auto& route : routes().allRoutes())
      for (const auto& segment : route.allSegments())
        for (const auto& edge : segment.allEdges())
          for (const auto& point : edge.allPoints())
            sum += point.getLatitude() * point.getLongitude();
    benchmark::DoNotOptimize(sum);
  }
}

void walkReference(benchmark::State& state) {
  for (auto _ : state) {
    double sum = 0;
    for (const auto& route : routes().getHandle()->routes())
      for (const auto& segment : route.segments())
        for (const auto& edge : segment.edges())
          for (const auto& point : edge.points()) sum += point.latitude() * point.longitude();
    benchmark::DoNotOptimize(sum);
  }
}
BENCHMARK(walkOurs)->Name("reading 100000 points of a route answer/ours");
BENCHMARK(walkReference)->Name("reading 100000 points of a route answer/reference");

// Decoding the edge records of a route of 500 km, against reading each of their bytes once.

const std::string& edgeRecords() {
  static const std::string& records = *[] {
    auto* made = new std::string;
    std::mt19937 random(1);
    // Low byte first: add(4800000, 4), which is 0x493E00, appends 00 3E 49 00.
    const auto add = [&](std::uint32_t value, int width) {
      for (int i = 0; i < width; ++i) *made += static_cast<char>(value >> (8 * i));
    };
    for (int edge = 0; edge < 20000; ++edge) {
      const std::uint32_t steps = random() % 8;
      add(0xd0, 1);  // an edge id of 4 bytes, a street of 2, an unused id and a count of 1
      add(random(), 4);
      add(random(), 2);
      add(0, 1 + 1);
      add(50, 4);
      add(0, 4 + 1);
      add(steps, 1);
      add(4800000, 4);
      add(900000, 4);
      // Two numbers a step. The lowest bit tells the length: about one in eight has it set and
      // takes two bytes, the others have it clear and take one. With 7 steps that is 14 to 28
      // bytes.
      for (std::uint32_t i = 0; i < 2 * steps; ++i) {
        if (random() % 8 == 0)
          add(random() << 2 | 1, 2);
        else
          add(random() << 1, 1);
      }
    }
    return made;
  }();
  return records;
}

void decodeOurs(benchmark::State& state) {
  for (auto _ : state) {
    Qz::Messages::EdgeRecordReader reader(edgeRecords());
    Qz::Messages::EdgeRecord record;
    int edges = 0;
    for (; reader.next(record); ++edges) benchmark::DoNotOptimize(record.points.data());
    // Another count than was written would mean that the reader and these records disagree about
    // the layout.
    if (edges != 20000) state.SkipWithError("not all records were decoded");
  }
}

void decodeReference(benchmark::State& state) {
  for (auto _ : state) {
    unsigned int sum = 0;
    for (const unsigned char byte : edgeRecords()) sum += byte;
    benchmark::DoNotOptimize(sum);
  }
}
BENCHMARK(decodeOurs)->Name("decoding 20000 edge records/ours");
BENCHMARK(decodeReference)->Name("decoding 20000 edge records/reference");

}  // namespace
