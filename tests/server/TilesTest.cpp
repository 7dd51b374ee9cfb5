#include "foundation/Factory.h"
#include "messages/map/map.vector.pb.h"
#include "server/Support.h"
#include "server/tiles/BigTile.h"
#include "server/tiles/BigTileCache.h"
#include "server/tiles/HttpResourceLoader.h"
#include "support/Bytes.h"

namespace server_tests {
namespace {

using namespace Qz::Common;
using Qz::Foundation::FoundationFactory;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::UnorderedElementsAre;

// Of two tiles a side: one road, missing, empty, and bytes that are no tile.
const std::string bigTile = bytes("01 11000000 ffffffff 13000000 13000000  0a00  ff");

std::string configuration(const std::string& levels) {
  return encode("ProtoBigTileConfigResp", levels);
}

TEST(BigTile, GivesOnlyWhatLiesBehindItsTable) {
  // The first byte, 1, gives two tiles a side, so the data start at 1 + 4 * 4 = 17 = 0x11. Tile
  // x,y has entry (y % 2) * 2 + x % 2: 4,8 runs from 17 to 19, 5,8 is missing, 4,9 is empty, and
  // 5,9 takes the rest.
  EXPECT_EQ(cutTile(bigTile, 4, 8), bytes("0a00"));
  EXPECT_EQ(cutTile(bigTile, 5, 8), std::nullopt);
  EXPECT_EQ(cutTile(bigTile, 4, 9), "");
  EXPECT_EQ(cutTile(bigTile, 5, 9), "\xff");
  // With a first byte of 0 the table ends at 5, so offset 4 points into it and 7 lies behind the 6
  // bytes there are.
  for (const char* bad : {"", "00 050000", "09 05000000", "ff 05000000", "00 04000000 00",
                          "00 07000000 00", "00 feffffff"})
    EXPECT_EQ(cutTile(bytes(bad), 0, 0), std::nullopt) << bad;
  feedDamaged(bigTile, [](const std::string& damaged) {
    for (uint32_t i = 0; i < 4; ++i) std::string(cutTile(damaged, i % 2, i / 2).value_or(""));
  });
}

TEST(BigTileCache, DropsTheLeastRecentlyUsed) {
  BigTileCache cache;
  // 50 tiles fill the cache. Reading 1 and replacing 2 both count as use, which leaves 3 to go
  // when 51 comes.
  for (int id = 1; id <= 50; ++id) cache.SetBigTile(id, std::make_shared<std::string>());
  cache.GetBigTile(1);
  cache.SetBigTile(2, std::make_shared<std::string>("new"));
  cache.SetBigTile(51, std::make_shared<std::string>());
  EXPECT_TRUE(cache.GetBigTile(1) && cache.GetBigTile(4));
  EXPECT_EQ(*cache.GetBigTile(2), "new");
  EXPECT_FALSE(cache.GetBigTile(3));
}

TEST_F(WithServer, OnlyAUsableConfigurationReplacesTheStoredOne) {
  BigTileCache cache;
  EXPECT_FALSE(cache.IsConfigAvailable());
  // Of the two powers for layer 1 the first counts. The 31 leaves layer 0 without a power, yet the
  // configuration as a whole is accepted.
  ASSERT_TRUE(cache.UpdateBigTileConfig(
      configuration("Zoomlevel {Level: 0 Power: 31} Zoomlevel {Level: 1 Power: 2}"
                    " Zoomlevel {Level: 1 Power: 5}")));
  std::string tooMany;
  for (int level = 0; level < 257; ++level)
    tooMany += "Zoomlevel {Level: " + std::to_string(level) + "}";
  for (const std::string& bad : {std::string("<html>"), std::string(), configuration(tooMany)})
    EXPECT_FALSE(cache.UpdateBigTileConfig(bad));

  // A second cache starts from what the first one stored, which shows that the refused updates did
  // not overwrite it.
  BigTileCache afterRestart;
  ASSERT_TRUE(afterRestart.IsConfigAvailable());
  EXPECT_EQ(afterRestart.GetLayerByZoom(0), 1);
  EXPECT_EQ(afterRestart.GetPowerByZoom(0), 2);
  for (const int zoom : {1, 2, -1}) EXPECT_EQ(afterRestart.GetPowerByZoom(zoom), -1);
}

struct Loader : WithServer {
  struct Fetch : HttpResourceRequest, Collector<std::string> {
    using HttpResourceRequest::HttpResourceRequest;
    void OnCompleted(bool success, const std::string& data) override {
      add(success ? data : "failed");
    }
  };

  Loader() { server.serve("/file", HttpReply{"data"}); }

  std::future<Texts> fetch(const std::string& path) {
    // This pointer keeps the request alive until its future is taken, even if the loader is done
    // sooner. Later the test holds it only weakly, as an owner here would keep the future from
    // becoming ready.
    const auto request = std::make_shared<Fetch>(server.url(path));
    pushed.push_back(request);
    loader->Push(request);
    return request->promise.get_future();
  }

  const std::shared_ptr<HttpResourceLoader> loader =
      HttpResourceLoader::MakeShared(FoundationFactory::GetTaskManagerObj());
  std::vector<std::weak_ptr<Fetch>> pushed;
};

TEST_F(Loader, TriesThreeTimes) {
  server.misbehave(Fault::Cut, "", 2);
  EXPECT_THAT(fetch("/file").get(), ElementsAre("data"));
  // There is no cached copy that a 304 could confirm, so it counts as a failure and is tried three
  // times too: 3 + 3 = 6 requests.
  server.serve("/file", HttpReply{.status = 304});
  EXPECT_THAT(fetch("/file").get(), ElementsAre("failed"));
  EXPECT_THAT(server.requests(), SizeIs(6));
}

TEST_F(Loader, RunsFourAtATimeAndForgetsWhatIsCancelled) {
  server.misbehave(Fault::Hang);
  std::vector<std::future<Texts>> results;
  for (int i = 0; i < 7; ++i) results.push_back(fetch("/file?" + std::to_string(i)));
  server.waitForRequests(4);
  for (const int twice : {1, 6}) loader->Push(pushed[twice].lock());
  // Requests 0 to 3 are running and 4 is next in line. It must be cancelled before 0 gives up its
  // place, so that 5 is the fifth to arrive.
  loader->Cancel(pushed[4].lock());
  loader->Cancel(pushed[0].lock());
  EXPECT_THAT(results[0].get(), IsEmpty());
  EXPECT_THAT(results[4].get(), IsEmpty());
  const auto running = server.waitForRequests(5);
  ASSERT_THAT(running, SizeIs(5));
  EXPECT_EQ(running[4].query, "5");
  server.behave();
  for (const int i : {1, 2, 3, 5, 6}) EXPECT_THAT(results[i].get(), ElementsAre("data"));
}

TEST_F(Loader, KeepsWhatTheServerAllowsAndAsksWhetherAnExpiredCopyChanged) {
  const auto cache = std::make_shared<FileCache>(folder.path("cache"));
  cache->Open(QzCacheConflictPolicy::Replace, QzCacheStoragePolicy::Persistent,
              QzCacheEvictionPolicy::LeastRecentlyAccessed, QzCacheAccessPolicy::FreshElseNewer);
  loader->SetCache(cache);
  // The value is also the path, so the cases share no cache entry. The long number overflows 64
  // bits and must still let the copy be kept.
  const std::pair<std::string, bool> cases[] = {{"max-age=600", true},
                                                {"max-age=99999999999999999999", true},
                                                {"public", true},
                                                {"no-cache", false}};
  for (const auto& [control, isKept] : cases) {
    server.serve("/" + control, HttpReply{"old", 200, {{"Cache-Control", control}}});
    fetch("/" + control).get();
    server.serve("/" + control, HttpReply{"new"});
    EXPECT_THAT(fetch("/" + control).get(), ElementsAre(isKept ? "old" : "new")) << control;
  }
  // An expired copy is not handed out unasked, but the 304 that fails without a copy now yields
  // the stored bytes.
  cache->Insert(server.url("/file"), reinterpret_cast<const uint8_t*>("old"), 3, 1);
  server.serve("/file", HttpReply{.status = 304});
  EXPECT_THAT(fetch("/file").get(), ElementsAre("old"));
  EXPECT_NE(server.requests().back().header("if-modified-since"), "");
}

// Zoom level 0 is layer 1 and zoom level 1 is layer 0, both with two tiles a side.
struct Tiles : WithServer {
  Tiles() {
    reformatter.Init(FoundationFactory::GetTaskManagerObj());
    server.serve("/vectorMap/BigTileConfig",
                 HttpReply{configuration("Zoomlevel {Level: 0 Power: 1}"
                                         " Zoomlevel {Level: 1 Power: 1}")});
    // The path is layer, y, x of the big tile: tile 4,8 lies in column 4 / 2 = 2 and row 8 / 2 =
    // 4.
    server.serve("/vectorMap/1/4/2", HttpReply{bigTile});
  }

  void locate() { reformatter.SetServiceMapping(locator({"vectorMap"})); }
  // The low 24 bits hold y: 4,8 is 4 * 16777216 + 8 = 67108872.
  static long long id(long long x, long long y) { return x << 24 | y; }
  static std::string name(long long tile, int zoom) {
    return std::to_string(zoom) + "/" + std::to_string(tile >> 24) + "," +
           std::to_string(tile & 0xffffff);
  }
  std::future<Texts> want(std::vector<long long> ids, int zoom = 0, bool isForDrive = false) {
    // Both callbacks share the collector, so the future is ready once the last of them is
    // released, be the tiles answered, failed or cancelled.
    const auto answers = std::make_shared<Collector<std::string>>();
    reformatter.HandleDataServiceAdapterReq(
        Internal::GetMapTile{std::move(ids), zoom, isForDrive},
        [=](auto& result) {
          for (const auto& tile : result->tiles)
            answers->add(name(tile.tileId, result->zoom) + " roads " +
                         std::to_string(tile.tile->rf_size()));
        },
        [=](auto& error, auto& request) {
          EXPECT_EQ(error->request.tileIds, request->tileIds);
          for (const auto tile : request->tileIds)
            answers->add(name(tile, request->zoom) + " failed");
        });
    return answers->promise.get_future();
  }
  // Leaves out the request for the configuration, so it is right only where that was made once.
  size_t downloads() const { return server.requests().size() - 1; }
};

TEST_F(Tiles, WaitForTheConfigurationAndShareOneDownload) {
  server.misbehave(Fault::Hang, "BigTileConfig");
  server.misbehave(Fault::Slow);
  locate();
  // While the configuration hangs, the tiles have no layer yet and must wait. They lie in the same
  // big tile, so one download answers them, even the one whose bytes do not parse.
  auto tiles = want({id(4, 8), id(4, 9), id(5, 9)});
  server.behave();
  EXPECT_THAT(tiles.get(), UnorderedElementsAre("0/4,8 roads 1", "0/4,9 roads 0", "0/5,9 failed"));
  EXPECT_THAT(want({id(4, 8)}).get(), ElementsAre("0/4,8 roads 1"));
  EXPECT_EQ(downloads(), 1u);
  reformatter.FreeMemory();
  want({id(4, 8)}).get();
  EXPECT_EQ(downloads(), 2u);
}

TEST_F(Tiles, EveryTileIsAnswered) {
  EXPECT_THAT(want({id(4, 8)}).get(), ElementsAre("0/4,8 failed"));
  locate();
  server.serve("/vectorMap/0/0/0", HttpReply{bigTile});
  EXPECT_THAT(want({id(0, 0)}, 1).get(), ElementsAre("1/0,0 roads 1"));
  EXPECT_THAT(want({id(1, 0)}, 1).get(), ElementsAre("1/1,0 failed"));
  // Only zoom levels 0 and 1 are configured. Cut to one byte, 256 would become 0, where this tile
  // exists.
  for (const int zoom : {2, 256, -1})
    EXPECT_THAT(want({id(4, 8)}, zoom).get(), ElementsAre(name(id(4, 8), zoom) + " failed"));
  // A failure must not be remembered. The success comes last, since from then on the big tile
  // would come from memory.
  for (const Fault fault : {Fault::Empty, Fault::NotFound, Fault::LoginPage}) {
    server.misbehave(fault);
    EXPECT_THAT(want({id(4, 8)}).get(), ElementsAre("0/4,8 failed"));
    server.behave();
  }
  EXPECT_THAT(want({id(4, 8)}).get(), ElementsAre("0/4,8 roads 1"));
}

TEST_F(Tiles, AConfigurationThatWasALogInPageIsAskedForAgain) {
  server.misbehave(Fault::LoginPage);
  locate();
  EXPECT_THAT(want({id(4, 8)}).get(), ElementsAre("0/4,8 failed"));
  server.behave();
  Texts answers;
  for (int i = 0; i < 3; ++i) answers = want({id(4, 8)}).get();
  EXPECT_THAT(answers, ElementsAre("0/4,8 roads 1"));
}

TEST_F(Tiles, AnotherServerHelpsAtOnceWhileTheFormerHangs) {
  locate();
  // There is no zoom level 9, so this fails, but not before the configuration has arrived, which
  // is what it waits for.
  want({0}, 9).get();
  server.misbehave(Fault::Hang, "/vectorMap/");
  auto early = want({id(4, 8)});
  // Each x lies in a big tile of its own. Four downloads fill the loader's places, which with the
  // configuration makes 5 requests.
  for (long long x = 6; x < 16; x += 2) want({id(x, 8)});
  server.waitForRequests(5);
  StandInServer other;
  other.serve("/BigTileConfig", HttpReply{configuration("Zoomlevel {Level: 0 Power: 1}"
                                                        " Zoomlevel {Level: 1 Power: 1}")});
  other.serve("/1/4/2", HttpReply{bigTile});
  Public::ServiceLocatorUpdateRequest change;
  change.addServices().setName("vectorMap").setUrl(other.url());
  reformatter.SetServiceMapping(change);
  EXPECT_THAT(early.get(), ElementsAre("0/4,8 roads 1"));
}

TEST_F(Tiles, ADownloadEndsWithItsLastWaitingTile) {
  locate();
  want({0}, 9).get();
  server.misbehave(Fault::Hang);
  auto cancelled = want({id(4, 8), id(6, 8)}), kept = want({id(4, 9)}),
       driven = want({id(4, 8)}, 0, true);
  server.waitForRequests(3);
  // The big tile 1/4/3 loses its one waiting tile, 6,8. The other, 1/4/2, goes on for 4,9 and for
  // the 4,8 that was asked for with isForDrive, which this cancel does not touch.
  reformatter.HandleDataServiceAdapterReq(Internal::CancelMapTile{{id(4, 8), id(6, 8)}, 0});
  EXPECT_THAT(cancelled.get(), IsEmpty());
  server.behave();
  EXPECT_THAT(kept.get(), ElementsAre("0/4,9 roads 0"));
  EXPECT_THAT(driven.get(), ElementsAre("0/4,8 roads 1"));
  FoundationFactory::GetTaskManagerObj()->ShutDown();
  EXPECT_EQ(downloads(), 2u);
}

}  // namespace
}  // namespace server_tests
