/*
 * Checks the transport from the parsing of replies up to queued, streamed, cancelled and uploaded
 * requests. A handler writes each callback down as a word, and its future is ready once the
 * transport has released it, so the tests compare the whole list of calls and must not keep a
 * handler themselves. Where order matters, the workers are first held by hanging requests, so that
 * later ones have to queue.
 */
#include <unistd.h>

#include "foundation/util/Settings.h"
#include "messages/server/ProtoDSRReq.pb.h"
#include "messages/server/ProtoGpsList.pb.h"
#include "messages/server/ProtoUserProfile.pb.h"
#include "server/Support.h"
#include "server/transport/HttpChunkResponse.h"
#include "server/transport/NetworkManager.h"
#include "support/Bytes.h"

namespace server_tests {
namespace {

using namespace Qz::Network;
using namespace Qz::Proxies;
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// Writes down its calls, and tells them when the transport lets go of it.
struct Handler : CommonResponse, Collector<std::string> {
  void GetResponse(const CServerRequest&, std::string_view name, std::string_view data) override {
    add(std::string(name) + "=" + std::string(data));
  }
  void NetworkError(QzUrl::ErrorCode code, const CServerRequest&) override {
    add(Qz::Common::Util::ConvertToString(code));
  }
  void HttpChunkEnd() override { add("end word"); }
  void ReplyEnded(const CServerRequest&) override { add("ended"); }
};

struct Transport : WithServer {
  std::pair<HandlerPtr, std::future<Texts>> newHandler() {
    auto handler = std::make_shared<Handler>();
    return {handler, handler->promise.get_future()};
  }
  std::future<Texts> post(const ServerAction& action) {
    auto [handler, calls] = newHandler();
    proxy.Send(action, server.url("/"), Qz::protocol::ProtoGpsFix(), handler);
    // A future cannot be copied, and a structured binding is not moved on return unless told to.
    return std::move(calls);
  }
  // Leaves one worker, which is held until the server behaves.
  void holdWorkers() {
    // The two requests to the other server go on hanging when this one behaves again. They and the
    // third occupy all workers, so what is sent next queues and then passes through a single
    // worker, one after the other.
    elsewhere.misbehave(Fault::Hang);
    for (int i = 0; i < 2; ++i)
      proxy.Send({.name = "held", .repeats = 0}, elsewhere.url(), Qz::protocol::ProtoGpsFix(), {});
    elsewhere.waitForRequests(2);
    server.misbehave(Fault::Hang);
    post({.name = "held", .repeats = 0});
    server.waitForRequests(1);
  }

  NetworkProxy proxy;
  NetworkManager& manager = *NetworkManager::GetInstance();
  StandInServer elsewhere;
};

TEST(Packages, AreReadOnlyWhenAllAreWhole) {
  const std::string longest(100, 'n');
  const std::string good = frame({{longest, ""}, {"b", "data"}});
  const auto packages = ParseResponse(good);
  ASSERT_TRUE(packages && packages->size() == 2);
  EXPECT_EQ((*packages)[1].data, "data");
  // A package is a length and a name, then a length and the data. Refused are a name of 101
  // characters, an empty name, a byte left over, and data lengths beyond the one byte that
  // follows.
  for (const std::string& bad :
       {frame({{longest + "n", ""}}), frame({{"", "x"}}), good + "x",
        bytes("01000000 61 ffffffff 62"), bytes("01000000 61 02000000 62")})
    EXPECT_FALSE(ParseResponse(bad));
  feedDamaged(good, ParseResponse);
}

TEST(HttpChunkResponse, HandsOnEachUnitAsSoonAsItIsWholeAndRefusesImpossibleOnes) {
  std::string log;
  const auto feed = [&](std::string stream, size_t step) {
    log.clear();
    size_t at = 0;
    HttpChunkResponse reply(
        [&](std::string_view unit) {
          log += std::string(unit) + "@" + std::to_string(at) + " ";
          return true;
        },
        [&] { log += "end@" + std::to_string(at); });
    // The header is spelled in mixed case because its case must not matter.
    reply.m_headers = {"transfer-ENCODING: Chunked\r\n"};
    for (; at < stream.size(); at += step) {
      const auto size = static_cast<unsigned>(std::min(step, stream.size() - at));
      if (reply.ReadData(&stream[at], size) != size) return log + "refused";
    }
    return log;
  };
  // A length counts the four bytes behind it and the unit: 5 is 4 + 1 for "a", whose last byte is
  // at 8. The next unit ends at 9 + 10 - 1 = 18 and the zero length at 22. The byte after that is
  // taken without a call.
  const std::string good = bytes("05000000 ffffffff 61  06000000 00000000 6263  00000000 77");
  EXPECT_EQ(feed(good, 1), "a@8 bc@18 end@22");
  EXPECT_EQ(feed(good, 100), "a@0 bc@0 end@0");
  // Lengths 1 and 3 do not even cover the four bytes, and the other two are far too large. They
  // must be refused before a unit is handed on.
  for (const char* length : {"01000000", "03000000", "fdffffff", "00000010"})
    EXPECT_EQ(feed(bytes(length) + good, 1), "refused") << length;
  feedDamaged(good, [&](const std::string& damaged) { feed(damaged, 3); });
}

TEST_F(Transport, ARequestIsRepeatedWithTheSameBodyAsOftenAsItsActionSays) {
  server.serve("a", HttpReply::plain({{"x", "1"}, {"y", ""}}));
  auto profile = std::make_shared<Qz::protocol::ProtoUserProfile>();
  profile->set_min("m");
  proxy.SetUserProfile(profile);
  proxy.SetGpsList(std::make_shared<Qz::protocol::ProtoGpsList>());
  // Three replies are cut and the fourth attempt gets through, so the body is compared over four
  // requests.
  server.misbehave(Fault::Cut, "", 3);
  EXPECT_THAT(post({"a"}).get(), ElementsAre("x=1", "y=", "ended"));
  const std::string body = bytes(
      "01000000 61 00000000  07000000 70726f66696c65 03000000 0a016d  03000000 677073 00000000");
  EXPECT_THAT(server.requests(), testing::Each(testing::Field(&HttpRequest::body, body)));

  const struct {
    Fault fault;
    int repeats;
    size_t attempts;
  } cases[] = {{Fault::NotFound, 3, 4}, {Fault::NotFound, 0, 1}, {Fault::LoginPage, 3, 1}};
  // Repeats come on top of the first attempt, hence 3 give 4. A login page is not worth a repeat.
  for (const auto& [fault, repeats, attempts] : cases) {
    const size_t before = server.requests().size();
    server.misbehave(fault);
    EXPECT_THAT(post({.name = "a", .repeats = repeats}).get(), ElementsAre("HTTP Error"));
    EXPECT_EQ(server.requests().size() - before, attempts);
    server.behave();
  }
}

TEST_F(Transport, ARequestsOwnProfileAndFixCountWhileTheyLive) {
  auto shared = std::make_shared<Qz::protocol::ProtoUserProfile>();
  shared->set_min("s");
  ResourceProxy::GetInstance()->SetUserProfile(shared);
  const auto fix = std::make_shared<Qz::protocol::ProtoGpsFix>();
  fix->set_speed(1);
  holdWorkers();
  // The profile is a temporary that dies with this statement, while the request still waits for a
  // worker. By the time it is sent, the shared profile "s" has to stand in, whereas the fix is
  // still held by the test and goes along.
  ResourceProxy::GetCacheCities(server.url(), "1", "2", nullptr,
                                std::make_shared<Qz::protocol::ProtoUserProfile>(), fix);
  server.behave();
  EXPECT_THAT(server.waitForRequests(2)[1].packages(),
              ElementsAre(Package{"CacheCities", bytes("0a0131 120132")},
                          Package{"profile", bytes("0a0173")}, Package{"gps", bytes("2001")}));
}

TEST_F(Transport, ATrafficTileNeedsItsAddressAndCanBeCancelled) {
  const Qz::protocol::ProtoGpsFix message;
  EXPECT_FALSE(reformatter.SendTrafficTileRequest(message, nullptr));
  reformatter.SetServiceMapping(locator({"TrafficMap"}));
  server.serve("TrafficMap", HttpReply::plain({{"tile", "1"}}));
  auto [first, cancelled] = newHandler();
  auto [second, answered] = newHandler();
  holdWorkers();
  // The workers are held, so this cancels a request that has not been sent. The handlers are moved
  // in, as a copy kept here would block the futures below.
  reformatter.CancelTrafficTileRequest(
      reformatter.SendTrafficTileRequest(message, std::move(first)));
  reformatter.SendTrafficTileRequest(message, std::move(second));
  server.behave();
  EXPECT_THAT(cancelled.get(), IsEmpty());
  EXPECT_THAT(answered.get(), ElementsAre("tile=1", "ended"));
  EXPECT_EQ(server.requests().back().path, "/TrafficMap");
}

TEST_F(Transport, TheHighestPriorityGoesFirst) {
  holdWorkers();
  // Asked for first but sent last, so its priority lies below the default. Requests of equal
  // priority keep the order in which they were sent.
  NavServiceProxy::GetTrafficTile(server.url(), Qz::protocol::ProtoGpsFix(), nullptr);
  post({.name = "first 9", .repeats = 0});
  post({.name = "second 9", .repeats = 0});
  post({.name = "12", .priority = 12, .repeats = 0});
  server.behave();
  Texts order;
  for (const auto& request : server.waitForRequests(5)) order.push_back(request.packages()[0].name);
  EXPECT_THAT(order, ElementsAre("held", "12", "first 9", "second 9", "TrafficMap"));
}

TEST_F(Transport, ACancelledRequestSaysNothingAndGivesUpItsWorker) {
  server.serve("a", HttpReply::plain({{"x", "1"}}));
  server.misbehave(Fault::Hang, "", 3);
  auto [handler, calls] = newHandler();
  std::vector<RequestPtr> requests;
  for (const bool isStreamed : {false, true, false})
    requests.push_back(proxy.Send({.name = "held", .streamedReply = isStreamed}, server.url("/"),
                                  Qz::protocol::ProtoGpsFix(), handler));
  // From here on only the transport holds the handler. The exchange below empties the vector too,
  // so that no request outlives the loop.
  handler.reset();
  server.waitForRequests(3);
  for (const RequestPtr& request : std::exchange(requests, {})) manager.Cancel(request);
  // Three hanging requests occupy the workers, so this one is answered only if a cancelled one
  // gave up its place.
  EXPECT_THAT(post({"a"}).get(), ElementsAre("x=1", "ended"));
  EXPECT_THAT(calls.get(), IsEmpty());
}

TEST_F(Transport, CancelDropsWhatWaits) {
  holdWorkers();
  auto dropped = post({"a"});
  manager.Cancel();
  EXPECT_THAT(dropped.get(), IsEmpty());
}

TEST_F(Transport, ShutdownDropsWhatWaitsAndEndsEachWorkerAfterItsTransfer) {
  struct WorkerNoter : Handler {
    // Runs on the worker's thread. Linux lists a thread under this path for as long as it lives.
    void NetworkError(QzUrl::ErrorCode, const CServerRequest&) override {
      add("/proc/self/task/" + std::to_string(gettid()));
    }
  };
  auto noter = std::make_shared<WorkerNoter>();
  auto noted = noter->promise.get_future();
  server.misbehave(Fault::Hang);
  for (int i = 0; i < 3; ++i)
    proxy.Send({.name = "held", .repeats = 0}, server.url(), Qz::protocol::ProtoGpsFix(), noter);
  noter.reset();
  server.waitForRequests(3);
  auto dropped = post({"a"});
  manager.Shutdown();
  // The transfers still hang at this point, so the shutdown drops the queue without waiting for
  // them.
  EXPECT_THAT(dropped.get(), IsEmpty());

  server.behave();
  const Texts workers = noted.get();
  EXPECT_THAT(workers, SizeIs(3));
  // Spins until each thread is gone; a worker that did not end would hang the test here.
  for (const std::string& worker : workers)
    while (std::filesystem::exists(worker)) std::this_thread::yield();
}

TEST_F(Transport, AStreamEndsInOneWayAndNoPackageComesTwice) {
  const std::string large(40'000, 'l');
  const HttpReply three = HttpReply::units({{"x", "1"}, {"y", "2"}, {"z", "3"}});
  // The first unit is 4 bytes of length, 4 more, and a package of 4 + 1 + 4 + 1 = 10 bytes, 18 in
  // all.
  const std::string first = three.body.substr(0, 18);
  const struct {
    HttpReply reply;
    int cuts;
    Texts calls;
  } cases[] = {
      {three, 0, {"x=1", "y=2", "z=3", "end word", "ended"}},
      {three, 2, {"x=1", "y=2", "z=3", "end word", "ended"}},
      {three, 4, {"x=1", "PARTIAL_FILE"}},
      {HttpReply::units({}), 0, {"end word", "Failed"}},
      {{.body = first + "\x09", .chunked = true}, 0, {"x=1", "ended"}},
      {{.body = first + bytes("05000000 00000000 00"), .chunked = true}, 0, {"x=1", "HTTP Error"}},
      {{.body = bytes("02000000 0000"), .chunked = true}, 0, {"Unspecified"}},
      {{"<html>", 200, {{"Content-Type", "TEXT/html"}}, true}, 0, {"HTTP Error"}},
      {HttpReply::plain({{"x", large}}), 0, {"x=" + large, "end word", "ended"}},
  };
  // Two cuts are made good by repeats that do not hand "x" on again, while four use up all
  // attempts. A stream that breaks off inside a length after a package ends without the end word,
  // and a unit that is no package is an error even after a good one.
  for (const auto& [reply, cuts, calls] : cases) {
    server.serve("a", reply);
    server.misbehave(Fault::Cut, "", cuts);
    EXPECT_EQ(post({.name = "a", .streamedReply = true}).get(), calls);
  }
}

TEST_F(Transport, AnUploadIsOneBodyOfChunksAndIsNeverRepeated) {
  server.serve("/", HttpReply::plain({{"x", "1"}}));
  const auto upload = [&] {
    auto [handler, calls] = newHandler();
    const auto request = DsrProxy::CreateChunkDsrRequest(server.url("/"), std::move(handler));
    // In an upload a chunk's length counts itself, unlike in a reply: 4 + 4 + 1 + 4 = 13 = 0x0d
    // for "S", and 100013 = 0x186ad for the data. The empty piece adds nothing and does not close
    // the upload, although its flag is set.
    DsrProxy::GetInstance()->SendChunkDsrRequest("S", request, {}, false);
    DsrProxy::SendChunkDataRequest("A", request, "", true);
    DsrProxy::SendChunkDataRequest("A", request, std::string(100'000, 'a'), true);
    return std::move(calls);
  };
  auto calls = upload();
  EXPECT_THAT(calls.get(), ElementsAre("x=1", "ended"));
  EXPECT_EQ(server.requests()[0].body,
            bytes("0d000000 01000000 53 00000000  ad860100 01000000 41 a0860100") +
                std::string(100'000, 'a'));
  server.misbehave(Fault::NotFound);
  calls = upload();
  EXPECT_THAT(calls.get(), ElementsAre("HTTP Error"));
  EXPECT_THAT(server.requests(), SizeIs(2));
}

TEST_F(Transport, AnUploadThatIsNeverClosedGivesUpItsWorker) {
  manager.SetUploadLimit(50ms);
  auto [handler, calls] = newHandler();
  // The false flag leaves the upload open, so the limit of 50 ms has to end it. The server never
  // sees a whole request.
  DsrProxy::SendChunkDataRequest(
      "A", DsrProxy::CreateChunkDsrRequest(server.url("/"), std::move(handler)), "a", false);
  EXPECT_THAT(calls.get(), ElementsAre("Canceled"));
  ASSERT_TRUE(server.waitForOpenConnections(0));
  EXPECT_THAT(server.requests(), IsEmpty());
}

TEST_F(Transport, TheProbesFetchWhatTheSettingsName) {
  // No address is set yet, so the probe fails.
  EXPECT_FALSE(manager.TestNetwork());
  const auto settings = Qz::Common::SecretSettingFileHelper::GetInstance();
  settings->SetValue(NetworkManager::reachabilityProbeSetting, server.url("/heartbeat.png"));
  settings->SetValue(NetworkManager::speedProbeSetting, server.url("/speed.png"));
  EXPECT_TRUE(manager.TestNetwork());
  server.misbehave(Fault::Slow);
  EXPECT_THAT(manager.TestNetworkSpeed(), testing::AllOf(testing::Gt(1000), testing::Le(400'000)));
  server.misbehave(Fault::Empty);
  EXPECT_FALSE(manager.TestNetwork());
  EXPECT_EQ(manager.TestNetworkSpeed(), -1);
}

}  // namespace
}  // namespace server_tests
