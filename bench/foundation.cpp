/*
 * Compares the task manager with a Boost thread pool, and the MD5 class with OpenSSL. Both task
 * benchmarks go through postFromManyThreads and differ only in the callable that posts; both
 * digests read the same text.
 */
#include <benchmark/benchmark.h>
#include <openssl/evp.h>

#include <atomic>
#include <boost/asio/post.hpp>
#include <boost/asio/thread_pool.hpp>
#include <string>
#include <thread>
#include <vector>

#include "foundation/log/LoggerImpl.h"
#include "foundation/tasks/TaskManagerImpl.h"
#include "foundation/util/MD5.h"

namespace {

constexpr int workers = 12;
constexpr int posterCount = 8;
constexpr int tasksEach = 5000;

// Eight threads post tasks that do nothing; the time is that until the last one has run.
template <class Post>
void postFromManyThreads(benchmark::State& state, Post post) {
  for (auto _ : state) {
    // Starts at 8 * 5000 = 40,000. Every task holds a reference to it, so the iteration must not
    // end before it reaches zero.
    std::atomic<int> left = posterCount * tasksEach;
    const auto task = [&left] {
      // Only the task that brings the count to zero wakes the waiter; waking it earlier would be
      // wasted work.
      if (--left == 0) left.notify_one();
    };
    {
      // The threads join at the end of this scope, so everything has been posted before the wait
      // begins.
      std::vector<std::jthread> posters;
      for (int poster = 0; poster < posterCount; ++poster)
        posters.emplace_back([&] {
          for (int i = 0; i < tasksEach; ++i) post(task);
        });
    }
    // If 12 tasks are left, wait(12) sleeps until it is woken and sees another number. If the
    // count has changed since it was loaded, wait returns at once, so no wake is missed.
    for (int now = left; now != 0; now = left) left.wait(now);
  }
  state.SetItemsProcessed(state.iterations() * posterCount * tasksEach);
}

void tasksOurs(benchmark::State& state) {
  using namespace Qz::Foundation;
  const auto logger = std::make_shared<LoggerImpl>();
  logger->SetFilterLevel(Logger_FilterLevel::Nothing);
  TaskManagerImpl manager(workers);
  manager.SetLogger(logger);
  postFromManyThreads(state, [&](const auto& task) {
    manager.RunTask(__FILE__, __LINE__, task, 0, TaskPriority::High, false);
  });
}
BENCHMARK(tasksOurs)->Name("tasks from 8 threads/ours")->UseRealTime();

void tasksReference(benchmark::State& state) {
  boost::asio::thread_pool pool(workers);
  postFromManyThreads(state, [&](const auto& task) { boost::asio::post(pool, task); });
  // Waits for the pool's threads to end.
  pool.join();
}
BENCHMARK(tasksReference)->Name("tasks from 8 threads/reference")->UseRealTime();

// One text of 64 << 20 = 67,108,864 bytes, made at the first call and kept.
const std::string& message() {
  static const std::string text(64 << 20, 'x');
  return text;
}

void md5Ours(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(*MD5(message()).digest());
}
BENCHMARK(md5Ours)->Name("MD5 of 64 MiB/ours")->Unit(benchmark::kMillisecond);

void md5Reference(benchmark::State& state) {
  // Has room for the longest digest OpenSSL makes; MD5 fills 16 bytes of it.
  unsigned char digest[EVP_MAX_MD_SIZE];
  for (auto _ : state) {
    EVP_Digest(message().data(), message().size(), digest, nullptr, EVP_md5(), nullptr);
    benchmark::DoNotOptimize(digest);
  }
}
BENCHMARK(md5Reference)->Name("MD5 of 64 MiB/reference")->Unit(benchmark::kMillisecond);

}  // namespace
