/*
 * Drives whole trips with the guidance coming from the device's own map, from a region downloaded
 * first, or from a server, and checks what was spoken and what the server was asked. A test starts
 * the services, sets up network and features, then lets travel() plan, drive and stop. The
 * callback given to travel() runs once a second and changes the server or the network in
 * mid-drive. The shared isServerAsked has to follow such changes, since it decides whether answers
 * are awaited in real time or expected within a second of the quick clock.
 */
#include "download/Offer.h"
#include "host/whole/RouteServer.h"
#include "host/whole/WholeSystem.h"
#include "messages/public/NavigationSDKBase/MapDownloadEvents.h"
#include "messages/public/NavigationSDKBase/MapEvents.h"
#include "messages/public/NavigationSDKBase/PointOfInterestEvents.h"

namespace whole_system {
namespace {

class Trip : public WholeSystem {
 protected:
  // start() must come first, because wayOver() reads places from the device that it creates. The
  // flag is set last, so that later calls of ask() wait for the server.
  void startWithServer(const char* drawing = country, const Journey& journey = acrossCountry) {
    start(drawing);
    routes.emplace(server, wayOver(journey.planned));
    switchFeaturesOn();
    ServiceLocatorUpdateRequest locator;
    for (const char* name : {"Decimated_MultiRouteWithSegment", "Chunk_Selection_Route",
                             "Chunk_CheckSelected_Deviation", "Get_Extra_Edge", "SearchPoi"})
      locator.addServices().setName(name).setUrl(server.url("/") + name);
    publish(locator);
    publish(UserProfileUpdateRequest().setUserId("driver"));
    isServerAsked = true;
  }

  // Compares the whole path, so it relies on startWithServer() having registered each service
  // under a URL that ends in its own name.
  auto askedFor(const std::string& action) const {
    return std::ranges::count(server.requests(), '/' + action, &support::HttpRequest::path);
  }

  std::string findCafe() {
    auto request =
        PoiSearchRequest().setRequestId(3).setSearchType(SearchType_Poi).setQueryString("cafe");
    request.mutableNearPoi().setLocation(device->at("A"));
    return ask<PoiSearchResponse>(request).getResults(0).getPoi().getName();
  }

  // Empty until startWithServer(), as the planned way cannot be computed before there is a device.
  std::optional<RouteServer> routes;
};

TEST_F(Trip, FromTheDeviceOverARouteOfSeveralChunks) {
  start(country);
  setNetwork(NetworkStatus_Disconnected);
  switchFeaturesOn();
  Recorder<Qz::Events::Internal::NavigationResponse> chunks;
  Recorder<DataConnectionStatusUpdate> updates;
  EXPECT_THAT(travel(acrossCountry),
              ContainsRegex("turn right.*turn left.*another route.*destination"));
  EXPECT_GT(chunks.seen.size(), 2u) << "the planned route came in one piece";
  EXPECT_THAT(updates.seen, IsEmpty()) << "the network counted as back";
}

TEST_F(Trip, AfterTheRegionIsDownloaded) {
  // With false the map data path is the empty temporary folder, so the region has to be downloaded
  // before the device can use it.
  start(town, false);
  const support::TemporaryFolder offer;
  std::filesystem::create_directory(offer.path("1.9.0"));
  ASSERT_EQ(device->map.publish(offer.path("1.9.0"), server.url("/1.9.0")), "");
  offerVoice(offer.path("voice"), 1000);
  server.serveFolder(offer.path());

  setNetwork(NetworkStatus_Connected);
  switchFeaturesOn();
  publish(BSSIDNotifyRequest().setBssid("home"));
  ServiceLocatorUpdateRequest locator;
  locator.addServices().setName("MapRegionId:Town").setUrl(server.url("/{format}/metadata.json"));
  locator.addServices().setName("ttsClientRes").setUrl(server.url("/voice"));
  publish(locator);

  Recorder<DownloadableMapRegionsResponse> lists;
  // Asks again at each look until a list has come. Each look also moves the quick clock by 100 ms,
  // while the transfer itself takes real time.
  const auto isListed = [&] {
    publish(DownloadableMapRegionsRequest());
    return !lists.seen.empty();
  };
  ASSERT_TRUE(await(isListed, 100));
  Recorder<MapRegionDownloadProgress> progress;
  publish(StartMapRegionDownloadRequest().setRegionId(lists.seen[0].getRegions(0).getRegionId()));
  // Progress is a fraction here: 1 means the whole region.
  const auto isInstalled = [&] {
    return !progress.seen.empty() && progress.seen.back().getPercentDownloaded() == 1;
  };
  ASSERT_TRUE(await(isInstalled, 100));

  setNetwork(NetworkStatus_Disconnected);
  EXPECT_EQ(findCafe(), "CORNER CAFE");
  EXPECT_THAT(travel(throughTown), ContainsRegex("turn left.*P(ark|ARK).*destination"));
  // The content is not looked at, but ask() throws unless exactly one response comes.
  ask<MapCacheClearResponse>(MapCacheClearRequest());
}

TEST_F(Trip, FromTheServer) {
  startWithServer();
  EXPECT_EQ(findCafe(), "Cafe");
  // Moves the start of the detour to where the car is now, every second, so that a new route
  // begins at the car whenever it is asked for. The position is taken from a copy, as the driver
  // is const here.
  const auto tellServer = [&](const support::Driver& driver) {
    support::Way detour = wayOver(acrossCountry.detour);
    const Position here = *support::Driver(driver).fix(0);
    detour[0] = {here.getLatitude(), here.getLongitude()};
    routes->setDetour(detour);
  };
  EXPECT_THAT(travel(acrossCountry, tellServer),
              ContainsRegex("turn right.*turn left.*another route.*destination"));
  EXPECT_EQ(askedFor("Chunk_CheckSelected_Deviation"), 1);
  // The planned route has 8 places and so 7 legs, which makes 6 without the first. The detour has
  // 5 places and 4 legs, which makes 3.
  EXPECT_EQ(askedFor("Get_Extra_Edge"), 6 + 3) << "each leg but the first of both routes";
}

TEST_F(Trip, GoesOnFromTheDeviceWhenTheServerFindsNoNewRoute) {
  startWithServer(town, throughTown);
  Recorder<Qz::Events::Internal::Reroute> questions;
  const auto awaitRefusal = [&](const support::Driver&) {
    // The plan has come from the server by now. Clearing the flag as well keeps travel() from
    // counting the reroute as a server request, whose completed route would never come.
    routes->setKnowsWay(isServerAsked = false);
    // take() empties the recorder, so the waiting below happens just in the second in which a
    // reroute was asked for.
    if (questions.take().empty()) return;
    // The clock stands still until the request has reached the server and the refusal is back.
    // Otherwise the car would drive on in quick time during a transfer in real time.
    EXPECT_TRUE(await([&] { return askedFor("Chunk_CheckSelected_Deviation") == 1; }));
    awaitTransfers();
  };
  EXPECT_THAT(travel(throughTown, awaitRefusal),
              ContainsRegex("another route.*turn left.*destination"));
}

TEST_F(Trip, GoesOnWhileTheServerIsLostAndReturnsToIt) {
  startWithServer();
  const auto setConnected = [&](bool isConnected) {
    isServerAsked = isConnected;
    setNetwork(isConnected ? NetworkStatus_Connected : NetworkStatus_Disconnected);
  };
  // By the metres driven. At first the server falls silent with most of the route still to come;
  // then the host reports that the network is gone, and the wrong turn falls into that time.
  const std::map<double, std::function<void()>> happenings = {
      {60, [&] { server.misbehave(support::Fault::Refuse); }},
      {1500, [&] { server.behave(); }},
      {21'000, [&] { setConnected(false); }},
      {33'000, [&] { setConnected(true); }},
  };
  // Looks for exactly equal metres, so the keys are multiples of the journey's speed of 30: 60 is
  // reached after 2 seconds, 21'000 after 700.
  const auto letHappen = [&](const support::Driver& driver) {
    if (happenings.contains(driver.driven())) happenings.at(driver.driven())();
  };
  Recorder<DataConnectionStatusUpdate> updates;
  EXPECT_THAT(travel(acrossCountry, letHappen),
              ContainsRegex("turn right.*turn left.*another route.*destination"));
  // These are the 6 later legs of the planned route. The detour adds none, because the wrong turn
  // falls into the time without network and the device makes that route.
  EXPECT_EQ(askedFor("Get_Extra_Edge"), 6);
  EXPECT_EQ(askedFor("Chunk_CheckSelected_Deviation"), 0);
  std::vector<bool> connected;
  for (const auto& update : updates.seen) connected.push_back(update.getConnected());
  // In order: the server refuses at 60 m, answers again from 1500 m, the network goes at 21'000 m
  // and returns at 33'000 m.
  EXPECT_THAT(connected, ElementsAre(false, true, false, true));
  EXPECT_EQ(findCafe(), "Cafe");
}

}  // namespace
}  // namespace whole_system
