#include <gtest/gtest.h>

#include <chrono>
#include <functional>
#include <thread>

#include "bus/CommandLoop.h"

namespace {

using namespace std::chrono_literals;
using Qz::EventManager::Command;
using Qz::EventManager::CommandLoop;

class Call : public Command {
 public:
  explicit Call(std::function<void()> call) : call_(std::move(call)) {}
  void run() override { call_(); }
  std::string debug_str() const override { return "Call"; }

 private:
  std::function<void()> call_;
};

void schedule(CommandLoop& loop, std::function<void()> call) {
  loop.schedule(std::make_shared<Call>(std::move(call)));
}

TEST(CommandLoop, RunsInOrderAndNeverOneCommandInsideAnother) {
  CommandLoop loop;
  std::string seen;
  schedule(loop, [&] {
    schedule(loop, [&] { seen += 'c'; });
    seen += 'a';
  });
  schedule(loop, [&] { seen += 'b'; });
  while (loop.runNextCommand()) {
  }
  EXPECT_EQ(seen, "abc");
}

TEST(CommandLoop, EachStopEndsOneRunAndLeavesTheQueue) {
  CommandLoop loop;
  int runs = 0;
  loop.stop();  // before any run: the next one returns at once
  schedule(loop, [&] { ++runs; });
  loop.run(0);
  EXPECT_EQ(runs, 0);

  std::thread thread([&] { loop.run(0); });
  schedule(loop, [&] {
    ++runs;
    loop.stop();
    schedule(loop, [&] { ++runs; });
  });
  thread.join();
  EXPECT_EQ(runs, 2);
  EXPECT_TRUE(loop.runNextCommand());
  EXPECT_EQ(runs, 3);
}

TEST(CommandLoop, ABudgetBoundsBothWaitAndWork) {
  CommandLoop loop;
  const auto start = std::chrono::steady_clock::now();
  loop.run(30);
  EXPECT_GE(std::chrono::steady_clock::now() - start, 30ms);

  std::function<void()> again = [&] { schedule(loop, again); };
  again();
  loop.run(10);  // ends although there is always work
  EXPECT_TRUE(loop.runNextCommand());
}

TEST(CommandLoop, PrintsOnlyCommandsAboveTheThreshold) {
  CommandLoop loop;
  schedule(loop, [] { std::this_thread::sleep_for(12ms); });
  schedule(loop, [] {});
  loop.logSlowCommands(0.010);
  testing::internal::CaptureStdout();
  while (loop.runNextCommand()) {
  }
  const std::string printed = testing::internal::GetCapturedStdout();
  EXPECT_EQ(printed.find("Call took 0.0"), 0u) << printed;
  EXPECT_EQ(std::count(printed.begin(), printed.end(), '\n'), 1);
}

}  // namespace
