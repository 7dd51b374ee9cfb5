#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "bus/EventBus.h"
#include "bus/EventHandler.h"

namespace {

using namespace Qz::EventManager;

struct Internal {
  int value = 0;
};

// Shares its text among copies and protects it, as the public events do.
class Public {
 public:
  explicit Public(const std::string& text) : text_(std::make_shared<std::string>(text)) {}
  void protect() const { isProtected_ = true; }
  void set(const std::string& text) {
    if (isProtected_) text_ = std::make_shared<std::string>();
    isProtected_ = false;
    *text_ = text;
  }
  const std::string& get() const { return *text_; }

 private:
  mutable bool isProtected_ = false;
  std::shared_ptr<std::string> text_;
};

void deliverAll(EventBus& bus) {
  while (bus.commandLoop.runNextCommand()) {
  }
}

TEST(EventBus, DeliversToTheSubscribersOfTheTypeInTheirOrder) {
  EventBus bus(1);
  std::string seen;
  const int a = 0, b = 0;
  bus.subscribe<Internal>([&](const Internal& event) { seen += "a" + std::to_string(event.value); },
                          &a);
  bus.subscribe<Public>([&](const Public& event) { seen += event.get(); }, &a);
  bus.subscribe<Internal>([&](const Internal&) { seen += "b"; }, &b);
  bus.subscribe<Internal>([&](const Internal&) { seen += "a"; }, &a);
  bus.broadcast(Internal{1});
  bus.broadcast(Internal{2});
  EXPECT_EQ(seen, "");
  deliverAll(bus);
  EXPECT_EQ(seen, "a1baa2ba");

  seen.clear();
  bus.unsubscribe(&a);
  bus.dispatchSync(Internal{3}, {});
  bus.dispatchSync(Public("text"), {});
  EXPECT_EQ(seen, "b");
}

TEST(EventBus, AddsItsBitToTheSeenByBitsOfEventsWithMetadataOnly) {
  EventBus bus(4);
  std::vector<std::uint32_t> seen;
  bus.subscribeToEventWithMetadata<Internal>(
      [&](const Internal&, const EventMetadata& metadata) { seen.push_back(metadata.seenByBits); },
      &bus);
  EventMetadata metadata{2};
  bus.broadcast(Internal());
  bus.broadcast(Internal(), metadata);
  deliverAll(bus);
  EXPECT_EQ(seen, (std::vector<std::uint32_t>{0, 6}));
  EXPECT_EQ(metadata.seenByBits, 6u);
}

TEST(EventBus, NoOneSeesWhatAnotherChangesInAPublicEvent) {
  EventBus bus(1);
  std::string seen;
  const auto change = [&](const Public& event) {
    Public copy = event;
    seen += copy.get();
    copy.set("handler");
  };
  bus.subscribe<Public>(change, &bus);
  bus.subscribe<Public>(change, &bus);
  Public event("first ");
  bus.broadcast(event);
  event.set("publisher");
  deliverAll(bus);
  EXPECT_EQ(seen, "first first ");
  EXPECT_EQ(event.get(), "publisher");
}

class Service : EventHandlers<Internal, Public>, EventSources<Public> {
 public:
  explicit Service(std::string& seen) : seen_(seen) {}

 private:
  void handle(const Internal& event) override { broadcast(Public(std::to_string(event.value))); }
  void handle(const Public& event) override { seen_ += event.get(); }

  std::string& seen_;
};

TEST(EventHandlers, EachObjectHandlesItsEventsForAsLongAsItLives) {
  std::string seen;
  EventBus& bus = *EventBus::getMain();
  Service first(seen);
  {
    Service second(seen);
    bus.broadcast(Internal{7});
    deliverAll(bus);
    EXPECT_EQ(seen, "7777");
  }
  bus.broadcast(Internal{8});
  deliverAll(bus);
  EXPECT_EQ(seen, "77778");
}

// Made and destroyed while the bus thread delivers: its text must be there in every call.
class Visitor : EventHandlers<Internal, Public> {
 public:
  explicit Visitor(std::atomic<int>& calls) : EventHandlers(subscribeLater), calls_(calls) {
    text_ = "complete";
    joinBus();
  }
  ~Visitor() override {
    leaveBus();
    text_.clear();
  }

 private:
  void handle(const Internal&) override { count(); }
  void handle(const Public&) override { count(); }
  void count() { calls_ += text_ == "complete" ? 1 : -1'000'000; }

  std::atomic<int>& calls_;
  std::string text_;
};

TEST(EventHandlers, ComeAndGoWhileTheBusRuns) {
  EventBus& bus = *EventBus::getMain();
  std::thread busThread([&] { bus.commandLoop.run(0); });
  std::atomic<bool> done = false;
  std::thread publisher([&] {
    while (!done) {
      bus.broadcast(Internal());
      bus.broadcast(Public("text"));
      std::this_thread::yield();
    }
  });
  std::atomic<int> calls = 0;
  for (int i = 0; i < 200; ++i) {
    const int before = calls;
    const Visitor visitor(calls);
    while (calls == before) std::this_thread::yield();
  }
  done = true;
  publisher.join();
  bus.commandLoop.stop();
  busThread.join();
  EXPECT_GE(calls, 200);
}

}  // namespace
