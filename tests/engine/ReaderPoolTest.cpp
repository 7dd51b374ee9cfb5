#include <gtest/gtest.h>

#include <atomic>
#include <future>
#include <set>
#include <thread>

#include "engine/ReaderGuard.h"
#include "mapdb/query/OrvikReader.h"
#include "support/StartedEngine.h"

namespace {

using namespace micro;

class ReaderPoolTest : public testing::Test {
 protected:
  void configure(const std::string& elements) {
    support::writeFile(engine_.folder.path("micro_service.xml"),
                       "<MicroService>" + elements + "</MicroService>");
    ASSERT_EQ(engine_.restart(), 0);
  }
  std::future<OrvikReader*> borrowElsewhere(int id) {
    return std::async(std::launch::async, [this, id] { return pool_.GetOrvikReader(id); });
  }
  // Can only fail when the other thread has wrongly gone on.
  template <typename Result>
  static bool waits(const std::future<Result>& other) {
    return other.wait_for(std::chrono::milliseconds(30)) == std::future_status::timeout;
  }

  StartedEngine engine_{"A---B"};
  ServiceManagerProxy& pool_ = StartedEngine::proxy();
};

TEST_F(ReaderPoolTest, BorrowersWaitForTheirServiceAndForTheSharedReaders) {
  const ReaderGuard reserved(ServiceId::vectorMap), second(ServiceId::vectorMap);
  const ReaderGuard places(ServiceId::poiQuery);
  OrvikReader* const last = pool_.GetOrvikReader(ServiceId::routing);
  EXPECT_EQ((std::set{reserved.get(), second.get(), places.get(), last}).size(), 4u);

  int holder = ServiceId::routing;
  for (const int next : {ServiceId::routing, ServiceId::guidance}) {
    std::future<OrvikReader*> waiting = borrowElsewhere(next);
    EXPECT_TRUE(waits(waiting));
    pool_.ReleaseOrvikReader(std::exchange(holder, next), last);
    EXPECT_EQ(waiting.get(), last);
  }
  pool_.ReleaseOrvikReader(holder, last);
}

TEST_F(ReaderPoolTest, NobodyWaitsForWhatCannotCome) {
  for (const int id : {3, ServiceId::traffic, 256}) EXPECT_FALSE(ReaderGuard(id)) << id;
  configure(R"(<MaxTotalResourceCount maxRes="1"/>)");
  EXPECT_FALSE(ReaderGuard(ServiceId::routing));
  EXPECT_TRUE(ReaderGuard(ServiceId::vectorMap));
  pool_.Clear();
  EXPECT_FALSE(ReaderGuard(ServiceId::vectorMap));
}

TEST_F(ReaderPoolTest, AnUpdateWaitsForBorrowersAndLetsThemFinish) {
  std::future<int> update;
  {
    const ReaderGuard guidance(ServiceId::guidance);
    update = std::async(std::launch::async, [this] { return pool_.BeginUpdate(0); });
    EXPECT_TRUE(waits(update));
    EXPECT_TRUE(ReaderGuard(ServiceId::routing));
  }
  ASSERT_EQ(update.get(), 1);
  std::future<OrvikReader*> late = borrowElsewhere(ServiceId::routing);
  pool_.DestroyDataSet();
  EXPECT_TRUE(waits(late));
  EXPECT_EQ(pool_.Reload(), 1);
  pool_.EndUpdate();
  OrvikReader* const reader = late.get();
  EXPECT_TRUE(reader);
  pool_.ReleaseOrvikReader(ServiceId::routing, reader);
}

TEST_F(ReaderPoolTest, ReadersStayUsableWhileTheMapIsFreedAndReopened) {
  std::atomic<int> running = 0, failures = 0;
  std::vector<std::jthread> borrowers;
  for (const int id : {1, 1, 4, 4, 4, 16, 64, 128}) {
    ++running;
    borrowers.emplace_back([&, id] {
      for (int i = 0; i < 200; ++i) {
        const ReaderGuard reader(id);
        Qz::MapDb::ResultSet roads;
        if (!reader || reader->Query(roads, "RF", true) != 0 || !roads.Next(true)) ++failures;
      }
      --running;
    });
  }
  for (int round = 0; running > 0 && round < 100; ++round) {
    const uint32_t generation = pool_.ReaderGeneration();
    pool_.FreeMemory(round % 2 ? FREE_ALL_READERS : FREE_IDLE_READERS);
    EXPECT_NE(pool_.ReaderGeneration(), generation);
    EXPECT_EQ(engine_.restart(), 0);
  }
  borrowers.clear();
  EXPECT_EQ(failures, 0);
}

}  // namespace
