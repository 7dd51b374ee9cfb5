// The sources by themselves; tests/mapview draws what they bring.
#include <gtest/gtest.h>

#include <thread>

#include "foundation/util/CoordinateOffset.h"
#include "foundation/util/Util.h"
#include "providers/QzGenericRouteProxy.h"
#include "providers/QzGenericTrafficHttpProxy.h"
#include "providers/china/QzCNResourceProxy.h"
#include "providers/raster/ImageryGrid.h"
#include "providers/raster/QzBingTileProvider.h"
#include "providers/resources/QzCache.h"
#include "providers/resources/QzGenericResourceProxy.h"
#include "providers/resources/QzPriorityQueue.h"
#include "renderer/camera/QzMapTileId.h"
#include "renderer/images/QzImageCodecs.h"
#include "support/RouteText.h"
#include "support/StandInServer.h"
#include "support/TemporaryFolder.h"

namespace {

using support::Fault;
using support::HttpReply;
constexpr auto complete = eQzMapRequestResult_Complete;
constexpr auto fail = eQzMapRequestResult_Fail;
constexpr auto notFound = eQzMapRequestResult_NotFound;
constexpr long patienceMs = 30'000;

TEST(PriorityQueue, ServesTheHighestFirstAndOnlyRaises) {
  QzPriorityQueue<char> queue;
  for (const auto& [item, priority, isChange] : {std::tuple{'a', 5, true},
                                                 {'b', 7, true},
                                                 {'c', 5, true},
                                                 {'d', 1, true},
                                                 {'e', 9, true},
                                                 {'a', 5, false},
                                                 {'b', 1, false},
                                                 {'d', 7, true}})
    EXPECT_EQ(queue.Push(item, priority), isChange) << item;
  EXPECT_EQ(queue.Remove('e'), 9);
  std::string order;
  while (const auto item = queue.Pop()) order += *item;
  EXPECT_EQ(order, "bdac");
}

TEST(Cache, EvictsByItsPolicy) {
  const support::TemporaryFolder folder;
  const int32_t now = Qz::Common::Util::GetTimestamp();
  const struct {
    QzCacheEvictionPolicy policy;
    uint32_t objects;
    uint64_t bytes;
    const char* left;
  } cases[] = {{EvictNone, 0, 0, "abc"},
               {EvictExpired, 0, 0, "a"},
               {EvictExpired, 2, 99, "ab"},
               {EvictLeastRecentlyUsed, 9, 20, "bc"},
               {EvictExpiredThenLeastRecentlyUsed, 1, 99, "a"},
               {EvictExpiredThenLeastRecentlyUsed, 9, 9, ""}};
  for (const auto& test : cases) {
    QzCache cache(folder.path("cache"));
    ASSERT_TRUE(cache.Open());
    cache.Clear();
    const uint8_t bytes[10] = {};
    for (const auto& [name, expiry] : {std::pair{"a", now + 999}, {"b", now - 5}, {"c", now - 9}})
      cache.Insert(name, bytes, sizeof bytes, expiry);
    cache.SetEvictionPolicy(test.policy);
    cache.SetCapacityObjects(test.objects);
    cache.SetCapacityBytes(test.bytes);
    std::string left;
    for (const char* name : {"a", "b", "c"})
      if (cache.Find(name).status != QzCache::Status::Missing) left += name;
    EXPECT_EQ(left, test.left) << &test - cases;
  }
}

TEST(Cache, StoresAndAdvisesByThePoliciesOfTheMoment) {
  const support::TemporaryFolder folder;
  QzCache cache(folder.path("cache"));
  ASSERT_TRUE(cache.Open());
  const int32_t now = Qz::Common::Util::GetTimestamp();
  const uint8_t bytes[2] = {};
  const struct {
    QzCacheStoragePolicy storage;
    QzCacheConflictPolicy conflict;
    QzCacheAccessPolicy access;
    bool isFresh, isReplaced, isUsed;
  } cases[] = {{StoreNothing, ReplaceAlways, UseAnyCached, false, false, true},
               {StorePersistent, KeepExisting, UseFreshOnly, false, false, false},
               {StorePersistent, ReplaceStale, UseFreshRevalidateStale, true, false, true},
               {StoreTransient, ReplaceStale, RevalidateAlways, false, true, false},
               {StorePersistent, ReplaceAlways, BypassCache, true, true, false}};
  for (const auto& test : cases) {
    const std::string name = std::to_string(&test - cases);
    cache.SetStoragePolicy(StorePersistent);
    cache.Insert(name, bytes, 1, now + (test.isFresh ? 999 : -9));
    cache.SetStoragePolicy(test.storage);
    cache.SetConflictPolicy(test.conflict);
    cache.SetAccessPolicy(test.access);
    cache.Insert(name, bytes, 2, now + 999);
    EXPECT_EQ(cache.Find(name).size, test.isReplaced ? 2u : 1u) << name;
    EXPECT_EQ(cache.ShouldUseCachedVersionOf(name).first, test.isUsed) << name;
  }
}

class Resources : public testing::Test {
 protected:
  ~Resources() override { server.behave(); }

  std::shared_ptr<QzMapResourceData> ask(const std::string& name) {
    auto request = std::make_shared<QzMapResourceData>(name);
    proxy->RequestResource(request, 0);
    return request;
  }

  const support::TemporaryFolder folder;
  support::StandInServer server;
  std::shared_ptr<QzGenericResourceProxy> proxy = std::make_shared<QzGenericResourceProxy>(nullptr);
};

TEST_F(Resources, ComeFromFilesAndServersOrEndWithTheirReason) {
  support::writeFile(folder.path("file"), "bytes");
  support::writeFile(folder.path("empty"), "");
  server.serve("/file", HttpReply{"bytes"});
  for (const int status : {408, 410, 429, 503})
    server.serve("/" + std::to_string(status), HttpReply{.status = status});
  server.serve("/moved", HttpReply{.status = 302});
  server.serve("/same", HttpReply{.status = 304});
  server.misbehave(Fault::Drop, "/dropped");
  const std::tuple<std::string, eQzMapRequestResult, const char*> cases[] = {
      {folder.path("file"), complete, "bytes"}, {folder.path("empty"), complete, ""},
      {folder.path("none"), notFound, ""},      {folder.path(), notFound, ""},
      {server.url("/file"), complete, "bytes"}, {server.url("/none"), notFound, ""},
      {server.url("/moved"), fail, ""},         {server.url("/same"), fail, ""},
      {server.url("/408"), fail, ""},           {server.url("/410"), notFound, ""},
      {server.url("/429"), fail, ""},           {server.url("/503"), fail, ""},
      {server.url("/dropped"), fail, ""},       {"file://" + folder.path("file"), fail, ""}};
  for (const auto& [name, result, bytes] : cases) {
    const auto request = ask(name);
    EXPECT_EQ(request->Wait(patienceMs), result) << name;
    EXPECT_EQ(request->GetResource().View(), bytes) << name;
  }
}

TEST_F(Resources, AreKeptAsLongAsTheServerAllows) {
  const auto cache = std::make_shared<QzCache>(folder.path("cache"));
  ASSERT_TRUE(cache->Open());
  proxy->SetResourceCache(cache);
  const std::pair<std::string, const char*> secondTime[] = {
      {"max-age=60", "none"},
      {"public", "none"},
      {"max-age=99999999999999999999", "none"},
      {"max-age=0", "if changed"},
      {"no-cache", "whole"}};
  for (int number = 0; const auto& [rule, expected] : secondTime) {
    const std::string path = "/" + std::to_string(number++);
    server.serve(path, [rule = rule](const support::HttpRequest& request) {
      if (!request.header("if-modified-since").empty()) return HttpReply{.status = 304};
      return HttpReply{"bytes", 200, {{"Cache-Control", rule}}};
    });
    ASSERT_EQ(ask(server.url(path))->Wait(patienceMs), complete);
    const size_t before = server.requests().size();
    const auto again = ask(server.url(path));
    ASSERT_EQ(again->Wait(patienceMs), complete);
    EXPECT_EQ(again->GetResource().View(), "bytes");
    EXPECT_STREQ(server.requests().size() == before                             ? "none"
                 : server.requests().back().header("if-modified-since").empty() ? "whole"
                                                                                : "if changed",
                 expected)
        << rule;
  }
}

TEST_F(Resources, GoThroughAnHttpProxyWhileOneIsSet) {
  support::StandInServer between;
  server.serve("/file", HttpReply{"bytes"});
  proxy->EnableHttpProxy("127.0.0.1", between.port(), "", "");
  ask(server.url("/file"))->Wait(patienceMs);
  proxy->DisableHttpProxy();
  EXPECT_EQ(ask(server.url("/file"))->Wait(patienceMs), complete);
  EXPECT_EQ(between.requests().size(), 1u);
  EXPECT_EQ(server.requests().size(), 1u);
}

TEST_F(Resources, AreAllServedAfterABusyTimeAndNeverHoldUpTheEnd) {
  server.serve("/file", HttpReply{"bytes"});
  server.misbehave(Fault::Hang);
  std::vector<std::shared_ptr<QzMapResourceData>> requests;
  while (requests.size() < 80) requests.push_back(ask(server.url("/file")));
  proxy->CancelRequest(requests.back());
  requests.pop_back();
  server.behave();
  for (const auto& request : requests) ASSERT_EQ(request->Wait(patienceMs), complete);
  EXPECT_EQ(server.requests().size(), 79u);

  server.misbehave(Fault::Hang);
  const std::weak_ptr<QzMapResourceData> hanging = ask(server.url("/file"));
  server.waitForRequests(80);
  proxy.reset();
  EXPECT_TRUE(hanging.expired());
}

// Of zoom 7, in column 10 and row 20; its bounds are those of one image of level 10.
class RasterTile : public QzMapRasterTileData {
 public:
  QzMapTileId GetTileId() const override { return {10 << 15, (1023 - 20) << 15, 7, 256}; }
  eProviderType GetProviderType() const override { return eAerial; }
  int GetTileZoomLevel() const override { return 7; }
  void GetTileBounds(double& north, double& east, double& south, double& west) const override {
    north = 0.3515603, south = 0, west = 0, east = 0.3515625;
  }
  void AddRasterTile(const std::string& url, double, double, double, double) override {
    urls.push_back(url);
  }
  bool GetTileURL(std::string&, int) override { return false; }
  void AddTexture(const std::string&, QzMapBytes, uint32_t) override {}
  void SetRequestResult(eQzMapRequestResult given) override { result = given; }

  std::vector<std::string> urls;
  std::optional<eQzMapRequestResult> result;
};

TEST(Rasters, AreNamedAsTheirServersWant) {
  const auto urlOf = [](QzTileProvider&& provider) {
    RasterTile tile;
    provider.GetTilesFor(tile, 0);
    return tile.urls.empty() ? "" : tile.urls[0];
  };
  QzHeightmapTileProvider heights("S");
  EXPECT_FALSE(heights.SetHeightmapResolution(2));
  EXPECT_TRUE(heights.SetHeightmapResolution(3));
  EXPECT_EQ(urlOf(std::move(heights)), "S/terrain_stitched_256/10/20/10.png");
  EXPECT_EQ(urlOf(QzTerrainTextureTileProviderEx("S")), "S?x=10&y=20&z=7");
  EXPECT_EQ(urlOf(QzTerrainTextureTileProviderEx("")), "");
  EXPECT_EQ(ImageryGrid{3}.TileXYToQuadkey({3, 5}), "213");
  EXPECT_EQ(
      QzGenericTrafficHttpProxy::BuildUrl("B?dataset=old&", RasterTile().GetTileId(), "spring"),
      "B?dataset=spring&x=10&y=20&z=10");
}

TEST(Imagery, FollowsTheMetadataWhereThatMakesSense) {
  const HttpReply metadata{R"({"resourceSets": [{"resources": [{
      "imageUrl": "http://{subdomain}/{quadkey}?{token}{culture}", "imageWidth": 0,
      "imageHeight": 1e12, "zoomMax": 11, "imageUrlSubdomains": []}]}]})"};
  std::atomic<int> requests = 0;
  support::StandInServer server;
  server.serve("/REST/v1/Imagery/Metadata/Aerial", [&](const auto&) {
    return requests++ == 0 ? HttpReply{.status = 503} : metadata;  // it is asked again
  });
  QzBingTileProvider provider(QzMapRasterTileData::eAerial, server.url(), "K");
  for (int tries = 0; tries < patienceMs; ++tries) {
    RasterTile tile;
    provider.GetTilesFor(tile, 0);
    if (tile.result == notFound) break;  // level 12
    ASSERT_EQ(tile.result, fail);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  EXPECT_EQ(server.requests().at(0).query, "key=K");

  // The tile lies north-east of where the equator meets the prime meridian.
  RasterTile one, four;
  provider.GetTilesFor(one, -5);
  provider.GetTilesFor(four, -1);
  EXPECT_EQ(one.urls, std::vector<std::string>{"http://t2/1222222222?en-us"});
  ASSERT_EQ(four.urls.size(), 4u);
  EXPECT_EQ(four.urls[1], "http://t1/12222222221?en-us");
}

// Each photo shows where its pixels lie: red and green count them eastwards and southwards.
TEST_F(Resources, ForChinaShowEachPlaceWhereTheShiftPutsIt) {
  const ImageryGrid grid{15};
  const auto pixelOf = [&](ImageryGrid::Place place) { return grid.LatLonToPixelXY(place); };
  const ImageryGrid::Place square{39.9055, 116.3976};
  ImageryGrid::Place onTheMap = square;
  ASSERT_EQ(Qz::Navigation::s_ShiftLatLon(onTheMap.latitude, onTheMap.longitude), 0);
  const auto nameOf = [&](ImageryGrid::Xy tile) {
    return "/tiles/a" + grid.TileXYToQuadkey(tile) + ".jpeg";
  };

  QzBitmap photo(nullptr, 256, 256, Qz::Graphics::eColorFormat_RGBA);
  for (uint32_t pixel = 0; pixel < 256 * 256; ++pixel) {
    photo.pixels[4 * pixel] = pixel % 256;
    photo.pixels[4 * pixel + 1] = 255 - pixel / 256;
  }
  const ImageryGrid::Xy tile = grid.PixelXYToTileXY(pixelOf(onTheMap));
  for (const int dx : {-1, 0, 1})
    for (const int dy : {-1, 0, 1})
      server.serve(nameOf({tile.x + dx, tile.y + dy}),
                   HttpReply{std::string(QzEncodeBMP(photo).second.View())});

  QzCNResourceProxy china(proxy, proxy);
  const auto request = std::make_shared<QzMapResourceData>(server.url(nameOf(tile)));
  china.RequestResource(request, 0);
  ASSERT_EQ(request->Wait(patienceMs), complete);
  const QzBitmap image =
      QzDecodeImage(request->GetResource().data, request->GetResource().size, false).second;
  const auto [x, y] = pixelOf(onTheMap);
  const uint8_t* shown = &image.pixels[QzBitmapIndex(image, 255 - y % 256, x % 256, 0)];
  EXPECT_GT(std::abs(x - pixelOf(square).x), 100);
  EXPECT_NEAR(shown[0], pixelOf(square).x % 256, 3);
  EXPECT_NEAR(shown[1], pixelOf(square).y % 256, 3);
  for (uint32_t pixel = 0; pixel < 256 * 256; ++pixel)
    ASSERT_EQ(image.pixels[4 * pixel + 3], 255) << pixel;

  const auto missing =
      std::make_shared<QzMapResourceData>(server.url(nameOf({tile.x + 9, tile.y})));
  china.RequestResource(missing, 0);
  EXPECT_EQ(missing->Wait(patienceMs), notFound);
}

TEST(Routes, ShowBatchByBatch) {
  QzGenericRouteProxy proxy;
  const auto shown = [&](const char* name = nullptr) {
    const auto request = std::make_shared<support::RouteText>();
    name ? proxy.RequestRoute(name, request) : proxy.RequestRoute(request);
    return request->text;
  };
  proxy.AddPoint(1, 2, 3);
  for (const char* name : {"A", "C"}) proxy.NewRoute(name, "old", "");
  proxy.SetRequestResult(complete);
  proxy.NewRoute("X", "lost", "");
  proxy.SetRequestResult(fail);
  proxy.NewRoute("A", "new", "");
  proxy.NewSegment();
  proxy.NewSegment();
  proxy.NewEdge();
  proxy.NewEdge();
  proxy.AddPoint(1, 2, 3);
  EXPECT_EQ(shown(), " Aold Cold0");
  proxy.SetRequestResult(complete);
  EXPECT_EQ(shown(), " Cold Anew|-.0");
  EXPECT_EQ(shown("C"), " Cold0");
  proxy.Clear();
  proxy.NewRoute("D", "new", "");
  EXPECT_EQ(shown(), " Cold Anew|-.0");
  proxy.SetRequestResult(complete);
  EXPECT_EQ(shown(), " Dnew0");
}

}  // namespace
