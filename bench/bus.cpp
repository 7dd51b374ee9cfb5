/*
 * Compares the event bus with a bare Boost.Asio loop at delivering bursts to one or twenty
 * subscribers. In both, a second thread runs the loop while the benchmark's thread queues a burst
 * and then a marker that releases a latch. The marker ends the iteration correctly only if the
 * queue delivers in order.
 */
#include <benchmark/benchmark.h>

#include <boost/asio/executor_work_guard.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/post.hpp>
#include <latch>
#include <thread>

#include "bus/EventHandler.h"

// Events are handed over in bursts to the thread that delivers them; the time is that of one event
// from its queueing to its delivery.
namespace {

using namespace Qz::EventManager;

constexpr int burst = 1000;

struct Event {
  // Copies of an event share this number, so queueing one costs a reference count and no new
  // allocation.
  std::shared_ptr<const int> message = std::make_shared<const int>(1);
};
struct End {
  // Points into the iteration's stack frame, which stays alive because the iteration waits for
  // this latch.
  std::latch* done;
};

class Counter : EventHandler<Event> {
 public:
  int count = 0;

 private:
  void handle(const Event& event) override { count += *event.message; }
};

class Finisher : EventHandler<End> {
  void handle(const End& end) override { end.done->count_down(); }
};

// The handlers are made before the thread starts and outlive its join, so no event meets a
// half-built or destroyed one.
void broadcastOurs(benchmark::State& state, int subscribers) {
  std::vector<std::unique_ptr<Counter>> counters;
  for (int i = 0; i < subscribers; ++i) counters.push_back(std::make_unique<Counter>());
  const Finisher finisher;
  EventBus& bus = *EventBus::getMain();
  std::thread thread([&] { bus.commandLoop.run(0); });
  const Event event;
  for (auto _ : state) {
    std::latch done(1);
    for (int i = 0; i < burst; ++i) bus.broadcast(event);
    bus.broadcast(End{&done});
    done.wait();
  }
  bus.commandLoop.stop();
  thread.join();
  // Read after the join, so the delivering thread can no longer be writing it.
  benchmark::DoNotOptimize(counters.front()->count);
}

void broadcastReference(benchmark::State& state, int subscribers) {
  int count = 0;
  // All copies add to the same count; with 20 handlers one event raises it by 20. Only the loop's
  // thread writes it.
  const std::vector<std::function<void(const Event&)>> handlers(
      subscribers, [&](const Event& event) { count += *event.message; });
  boost::asio::io_context loop(1);
  // Without this guard run() would return whenever the queue is empty, even before the first post.
  const auto work = boost::asio::make_work_guard(loop);
  std::thread thread([&] { loop.run(); });
  const Event event;
  for (auto _ : state) {
    std::latch done(1);
    for (int i = 0; i < burst; ++i)
      boost::asio::post(loop, [&handlers, event] {
        for (const auto& handler : handlers) handler(event);
      });
    boost::asio::post(loop, [&] { done.count_down(); });
    done.wait();
  }
  loop.stop();
  thread.join();
  benchmark::DoNotOptimize(count);
}

BENCHMARK_CAPTURE(broadcastOurs, , 1)->Name("1000 events to 1 subscriber/ours")->UseRealTime();
BENCHMARK_CAPTURE(broadcastReference, , 1)
    ->Name("1000 events to 1 subscriber/reference")
    ->UseRealTime();
BENCHMARK_CAPTURE(broadcastOurs, , 20)->Name("1000 events to 20 subscribers/ours")->UseRealTime();
BENCHMARK_CAPTURE(broadcastReference, , 20)
    ->Name("1000 events to 20 subscribers/reference")
    ->UseRealTime();

}  // namespace
