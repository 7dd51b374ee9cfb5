#include <gtest/gtest.h>

#include "foundation/util/Util.h"
#include "http/QzUrlPool.h"
#include "support/StandInServer.h"

namespace {

struct Pool : testing::Test {
  Pool() { pool.SetTimeout(100'000); }

  std::shared_ptr<QzUrl> used() {
    auto url = std::make_shared<QzUrl>();
    std::vector<char> body;
    std::vector<std::string> headers;
    url->Get("http://localhost:" + port + "/missing", body, headers);
    return url;
  }
  bool isKept(std::shared_ptr<QzUrl> url) {
    const std::weak_ptr<QzUrl> watched = url;
    pool.Release(url);
    EXPECT_FALSE(url);
    return !watched.expired();
  }

  support::StandInServer server;
  const std::string port = std::to_string(server.port());
  QzUrlPool& pool = *QzUrlPool::GetInstance();
};

TEST_F(Pool, HandsOutTheNewestObjectOfASchemeAndHost) {
  const auto first = used(), second = used();
  isKept(first);
  isKept(second);
  for (const std::string& other :
       {"https://localhost:" + port, "http://localhost:1/" + port, std::string(" "), std::string()})
    EXPECT_EQ(pool.Get(other)->EffectiveURL(), "") << other;
  EXPECT_EQ(pool.Get("HTTP://LocalHost:" + port + "/other?x"), second);
  EXPECT_EQ(pool.Get(" localhost:" + port + "\\other"), first);
  EXPECT_EQ(pool.Get("localhost:" + port)->EffectiveURL(), "");
}

TEST_F(Pool, KeepsNothingUnansweredOrFromBeforeAFlush) {
  auto old = used();
  while (Qz::Common::Util::GetTimeTicket() == old->GetCreatedTimeStamp()) std::this_thread::yield();
  pool.FlushPool();
  EXPECT_FALSE(isKept(std::move(old)));
  EXPECT_TRUE(isKept(used()));
  server.misbehave(support::Fault::Refuse);
  EXPECT_FALSE(isKept(used()));
}

TEST_F(Pool, ClosesIdleConnectionsEachTimeItFills) {
  server.serve("/missing", support::HttpReply{"there"});
  pool.SetTimeout(20);
  for (int i = 0; i < 2; ++i) {
    auto url = used();
    ASSERT_TRUE(server.waitForOpenConnections(1));
    pool.Release(url);
    EXPECT_TRUE(server.waitForOpenConnections(0));
  }
}

}  // namespace
