#include <atomic>
#include <semaphore>

#include "engine/ServiceManager.h"
#include "foundation/util/Settings.h"
#include "messages/map/map.vector.pb.h"
#include "onboard/Device.h"
#include "storage/FileCache.h"
#include "support/UnreadableFile.h"

namespace onboard_tests {
namespace {

using Ids = std::vector<long long>;

constexpr char street[] = R"(
    A-------B-------C                                             p   q
                                                                    x
                                                                  s   r
    state pqrs "NEVADA")";

// As an installation does.
void reopenMap() {
  micro::ServiceManagerProxy& engine = *micro::ServiceManager::GetInstance()->GetProxy();
  engine.BeginUpdate(0);
  engine.DestroyDataSet();
  EXPECT_TRUE(engine.Reload());
  engine.EndUpdate();
}

// ---- Starting

struct Start : testing::Test, Device {
  Start() : Device(street) {}

  void listRegions(bool isDownloaded) {
    Public::DownloadableMapRegionsResponse list;
    list.addRegions().setRegionId("north");
    list.addRegions().setRegionId("west").setFullyDownloaded(isDownloaded);
    support::publish(list);
  }

  support::Recorder<Public::DeleteMapRegionRequest> deletions;
  support::Recorder<Public::DownloadedMapRegionStatusChangeNotification> reasons;
};

TEST_F(Start, UntilItHasEndedAllIsRefusedAtOnce) {
  support::Recorder<Public::DownloadableMapRegionsRequest> questions;
  EXPECT_TRUE(start(true));
  clock.pass(49);
  EXPECT_EQ(questions.seen.size(), 1u);
  EXPECT_FALSE(adapter.IsAdapterAvailable());
  EXPECT_EQ(send(GetRoutePlan())->errors.at(0).getRoutePlanError().getError(), 1);
  EXPECT_EQ(send(StartNavigation().setRequestId(4))->errors.at(0).getNavError().getRequestId(), 4);
  EXPECT_EQ(send(NavigateUsingRoute())->errors.at(0).getUsingRouteError().getError(), 1);
  EXPECT_EQ(send(Reroute())->errors.at(0).getNavError().getError(), 4);
  EXPECT_EQ(send(GetEta())->errors.at(0).getError(), 1);
  EXPECT_EQ(send(SearchPoi())->errors.at(0).getError(), 2);
  EXPECT_EQ(send(ReverseGeocodeRequest())->errors.at(0).getError(), 2);
  EXPECT_EQ(send(AutocompleteAddress().setReq({}))->errors.at(0).getError(), 2);
  EXPECT_EQ(send(GetMapTile{{3, 4}, 1})->errors.at(0).request.tileIds, (Ids{3, 4}));
  clock.pass(1);
  EXPECT_TRUE(adapter.IsAdapterAvailable());
}

TEST_F(Start, ASecondOneDisturbsOnlyAfterTheMapHasChanged) {
  start(true);
  start();
  const auto undisturbed = send(request<GetRoutePlan>("AB", {"BC"}));
  clock.pass(1000);
  EXPECT_EQ(undisturbed->results.size(), 1u);

  const auto waiting = send(request<StartNavigation>("AB", {"BC"}));
  reopenMap();
  EXPECT_TRUE(adapter.Init(root.path(), nullptr, false));
  EXPECT_EQ(waiting->errors.size(), 1u);
  EXPECT_EQ(ask(NavigateUsingRoute().setPathId("1")).errors.size(), 1u) << "of the old map";
  EXPECT_EQ(ask(request<StartNavigation>("AB", {"BC"})).results.size(), 1u);
  EXPECT_EQ(waiting->count(), 1u);
}

TEST_F(Start, IncompatibleDataGoOnceTheirRegionIsKnown) {
  describe("1.9.0", "2.0.0");
  EXPECT_FALSE(start());
  listRegions(false);
  EXPECT_THAT(deletions.seen, IsEmpty());
  listRegions(true);
  listRegions(true);
  ASSERT_EQ(deletions.seen.size(), 1u);
  EXPECT_EQ(deletions.seen[0].getRegionId(), "west");
  EXPECT_EQ(reasons.seen.at(0).getStatus(), 3);
}

TEST_F(Start, InvalidDataGoOnlyIfTheirRegionIsKnownAlready) {
  std::filesystem::remove(map.groupPath());
  EXPECT_FALSE(start());
  listRegions(true);
  EXPECT_THAT(deletions.seen, IsEmpty());
  EXPECT_FALSE(start());
  clock.pass();
  EXPECT_EQ(deletions.seen.size(), 1u);
  EXPECT_EQ(reasons.seen.at(0).getStatus(), 4);
}

TEST_F(Start, DataThatCantBeReadStay) {
  listRegions(true);
  {
    const support::UnreadableFile unreadable(map.groupPath());
    EXPECT_FALSE(start());
  }
  clock.pass();
  EXPECT_THAT(deletions.seen, IsEmpty());
  EXPECT_TRUE(start());
}

TEST_F(Start, AnExecutorGoesOnAfterARequestThatThrows) {
  start();
  adapter.HandleDataServiceAdapterReq(
      request<StartNavigation>("AB", {"BC"}), [](auto&) { throw std::runtime_error("broken"); },
      [](auto&, auto&) { ADD_FAILURE() << "it has had its answer"; });
  EXPECT_EQ(ask(request<StartNavigation>("AB", {"BC"})).results.size(), 1u);
}

TEST(Threads, EveryRequestHasOneAnswerWhileTheEngineRestarts) {
  const support::DeviceMap device(street);
  const auto adapter = LocalAdapter::GetInstance();
  const auto tasks = Qz::Foundation::FoundationFactory::GetTaskManagerObj();
  tasks->Resize(6);
  ASSERT_TRUE(adapter->Init(device.root.path(), tasks, false));

  constexpr int rounds = 8, each = 20;
  std::vector<std::atomic<int>> answers(rounds * each * 2);
  std::counting_semaphore<> answered(0);
  size_t sent = 0;
  const auto send = [&](const auto& event) {
    const auto count = [&, i = sent++](auto&...) {
      ++answers[i];
      answered.release();
    };
    adapter->HandleDataServiceAdapterReq(event, count, count);
  };
  for (int round = 0; round < rounds; ++round) {
    for (int i = 0; i < each; ++i) {
      send(device.request<StartNavigation>("AB", {"BC"}));
      send(GetMapTile{{device.tileAt(device.at("B"), i)}, 0});
    }
    adapter->FreeMemory();
    answered.acquire();  // the executors are at work
    reopenMap();
    ASSERT_TRUE(adapter->Init(device.root.path(), nullptr, false));
    for (int i = 1; i < each * 2; ++i) ASSERT_TRUE(answered.try_acquire());
  }
  tasks->ShutDown();
  for (const auto& count : answers) EXPECT_EQ(count, 1);
}

TEST(Threads, AnEstimateThatGivesWayHasOneAnswerAndSpoilsNoReroute) {
  const support::DeviceMap device(street);
  const auto adapter = LocalAdapter::GetInstance();
  const auto tasks = Qz::Foundation::FoundationFactory::GetTaskManagerObj();
  tasks->Resize(3);
  ASSERT_TRUE(adapter->Init(device.root.path(), tasks, false));
  GetEta estimate;
  for (int i = 0; i < 50; ++i) estimate.appendNav(device.trip({"AB", "BC"}));

  constexpr int rounds = 5;
  std::atomic<int> estimates = 0;
  std::counting_semaphore<> answered(0);
  const auto wake = [&](auto&...) { answered.release(); };
  const auto count = [&](auto&...) { ++estimates; };
  for (int round = 0; round < rounds; ++round) {
    adapter->HandleDataServiceAdapterReq(device.request<StartNavigation>("AB", {"BC"}), wake, wake);
    adapter->HandleDataServiceAdapterReq(estimate, count, count);
    answered.acquire();  // the estimate is next
    adapter->HandleDataServiceAdapterReq(device.request<Reroute>("AB", {"BC"}), wake,
                                         [&](auto&...) {
                                           ADD_FAILURE();
                                           wake();
                                         });
    answered.acquire();
  }
  tasks->ShutDown();
  EXPECT_EQ(estimates, rounds);
}

// ---- Tiles

struct Tiles : testing::Test, Device {
  Tiles() : Device(street) {
    Qz::Common::SecretSettingFileHelper::GetInstance()->SetValue("FileCacheSizeForOnboardMap",
                                                                 "1000000");
  }

  static Ids idsOf(const MapTileResponse& response) {
    Ids ids;
    for (const TileData& tile : response.tiles) ids.push_back(tile.tileId);
    return ids;
  }
  // Puts a tile into the file that the engine would never make; its road has this name.
  void forge(const std::string& name) {
    using namespace Qz::Common;
    FileCache file(root.path("vectormapcache.onboard"));
    file.Open(QzCacheConflictPolicy::Replace, QzCacheStoragePolicy::Persistent,
              QzCacheEvictionPolicy::Never, QzCacheAccessPolicy::Fresh);
    const std::string key =
        "0/" + std::to_string(withRoad & 0xffffff) + "/" + std::to_string(withRoad >> 24);
    EXPECT_EQ(file.Find(key, 100).status, FileCache::Status::Fresh);
    com::quilfex::proto::VectorMapTile tile;
    tile.add_rf()->set_roadname(name);
    const std::string bytes = tile.SerializeAsString();
    file.Insert(key, reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
  }
  std::string nameOfRoad() {
    return resultOf(GetMapTile{{withRoad}, 0}).tiles.at(0).tile->rf(0).roadname();
  }

  const long long withRoad = tileAt(at("B")), empty = tileAt(at("B"), -20),
                  foreign = tileAt(at("x"));
};

TEST_F(Tiles, AreDeliveredOrNamedInTheError) {
  describe("\"made\"", "\"\"");
  keepToCalifornia();
  start();
  const auto answers = ask(GetMapTile{{withRoad, foreign, empty}, 0});
  ASSERT_EQ(answers.count(), 2u);
  const MapTileResponse& response = answers.results.at(0);
  ASSERT_EQ(idsOf(response), (Ids{withRoad, empty}));
  EXPECT_GT(response.tiles[0].tile->rf_size(), 0);
  EXPECT_EQ(response.tiles[1].tile->rf_size(), 0);
  EXPECT_NE(response.tiles[0].dataSet, "") << "or its points would be read as steps";
  EXPECT_EQ(answers.errors.at(0).request.tileIds, Ids{foreign});
}

TEST_F(Tiles, FailWhenTheMapDoesNotTellWhatTheyShow) {
  describe("<VectorMap>", "<Other>");
  describe("</VectorMap>", "</Other>");
  start();
  EXPECT_EQ(ask(GetMapTile{{withRoad}, 0}).errors.at(0).request.tileIds, Ids{withRoad});
}

TEST_F(Tiles, ComeFromTheFileUntilAnotherMapIsInstalled) {
  start();
  EXPECT_EQ(resultOf(GetMapTile{{withRoad}, 0}).tiles.at(0).dataSet, "made");
  forge("OLD ROAD");
  EXPECT_EQ(idsOf(resultOf(GetMapTile{{withRoad, empty}, 0})), (Ids{empty, withRoad}));
  reopenMap();
  start();
  EXPECT_EQ(nameOfRoad(), "OLD ROAD");

  for (const char* version :
       {"\"made\"", "\"remade\""}) {  // a region of that release, then another
    forge("OLD ROAD");
    describe("\"made\"", version);
    reopenMap();
    start();
    EXPECT_NE(nameOfRoad(), "OLD ROAD");
  }
}

TEST_F(Tiles, WaitWhilePausedAndMayBeWithdrawn) {
  start();
  adapter.PauseMapService();
  const auto partly = send(GetMapTile{{withRoad, empty}, 0}), wholly = send(GetMapTile{{empty}, 0}),
             otherLevel = send(GetMapTile{{empty}, 1}), driven = send(GetMapTile{{empty}, 0, true});
  clock.pass(1000);
  adapter.HandleDataServiceAdapterReq(CancelMapTile{{empty}, 0});
  adapter.ResumeMapService();
  clock.pass(1000);
  EXPECT_EQ(idsOf(partly->results.at(0)), Ids{withRoad});
  EXPECT_EQ(partly->count(), 1u);
  EXPECT_EQ(wholly->count(), 0u);
  EXPECT_EQ(otherLevel->count(), 1u);
  EXPECT_EQ(driven->count(), 1u);

  adapter.PauseMapService();
  const auto dropped = send(GetMapTile{{withRoad}, 0});
  adapter.CancelAllMapServiceReq();
  adapter.ResumeMapService();
  EXPECT_EQ(ask(GetMapTile{{withRoad}, 0}).count(), 1u);
  EXPECT_EQ(dropped->count(), 0u);
}

// ---- Places

struct Searches : testing::Test, Device {
  Searches()
      : Device(R"(
          A-------B-------C-------D
           x      |y             z
                  |
                  E   w
          city "SPRINGTOWN" state=CALIFORNIA country=USA zip=94001 at=B
          road ABCD "MAIN STREET" left=1-299 right=2-300
          road BE "OAK AVENUE"
          category "FOOD" id=100
          category "FUEL" id=200
          place x "CORNER CAFE" category=100 phone=5551234 street="MAIN STREET" house=12
          place y "CITY PUMP" category=200 street="OAK AVENUE"
          place z "FAR CAFE" category=100
          airport w "SPRINGTOWN FIELD" code=SPT)") {
    start();
  }

  SearchPoi search(Public::SearchType type = Public::SearchType_Poi) const {
    SearchPoi event;
    event.mutablePoiSearch().setRequestId(7).setSearchType(type).mutableNearPoi().setLocation(
        at("A"));
    return event;
  }
  std::vector<std::string> names(const SearchPoi& event) {
    std::vector<std::string> found;
    for (const auto& result : resultOf(event).getResponse().allResults())
      found.push_back(result.getPoi().getName());
    return found;
  }
};

TEST_F(Searches, FindPlacesByNameOrCategory) {
  SearchPoi event = search();
  event.mutablePoiSearch().setCategoryToSearch(200);
  EXPECT_THAT(names(event), ElementsAre("CITY PUMP"));
  EXPECT_EQ(resultOf(event).getResponse().getResults(0).getPoi().getAddress().getFormattedAddress(),
            "OAK AVENUE");

  event.mutablePoiSearch().setQueryString("cafe");
  EXPECT_THAT(names(event), ElementsAre("CORNER CAFE", "FAR CAFE"));
  const Public::PoiSearchResponse response = resultOf(event).getResponse();
  EXPECT_EQ(response.getRequestId(), 7);
  EXPECT_EQ(response.getSource(), Public::DataSource_Onboard);
  const Public::PointOfInterest cafe = response.getResults(0).getPoi();
  EXPECT_EQ(cafe.getPhone(), "5551234");
  EXPECT_EQ(cafe.getAddress().getFormattedAddress(), "12 MAIN STREET");
  EXPECT_NEAR(cafe.getLocation().getLongitude(), at("x").getLongitude(), 2e-5);

  event.mutablePoiSearch().setQueryString("nothing");
  EXPECT_THAT(names(event), IsEmpty());
}

TEST_F(Searches, FollowTheRoute) {
  SearchPoi event = search();
  event.setRadiusInMeters(100).mutableRouteInfo().appendRouteLocation(at("C")).appendRouteLocation(
      at("D"));
  event.mutablePoiSearch().setSearchMode(Public::SearchMode_1).setCategoryToSearch(100);
  EXPECT_THAT(names(event), ElementsAre("FAR CAFE"));
  event.mutablePoiSearch().setQueryString("cafe");
  EXPECT_THAT(names(event), ElementsAre("FAR CAFE"));
}

TEST_F(Searches, KeepAnyPageWithinTheList) {
  const int cases[][3] = {{1, 1, 1},
                          {1, 9, 2},
                          {-4, 2, 2},
                          {0, -1, 0},
                          {50, 5, 0},
                          {2, INT32_MAX, 1},
                          {INT32_MAX, INT32_MAX, 0}};
  for (const auto& [first, most, expected] : cases) {
    SearchPoi event = search();
    event.mutablePoiSearch().setFirstResultIndex(first).setMaxNumberOfResults(most);
    const Public::PoiSearchResponse response = resultOf(event).getResponse();
    EXPECT_EQ(response.getTotalAvailableResults(), 3);
    EXPECT_EQ(response.resultsCount(), expected) << first << " " << most;
  }
}

TEST_F(Searches, FindAirportsAndAddresses) {
  SearchPoi airport = search(Public::SearchType_Airport);
  airport.mutablePoiSearch().setQueryString("SPT");
  EXPECT_EQ(resultOf(airport).getResponse().getResults(0).getPoi().getAirportCode(), "SPT");

  AutocompleteAddress typed;
  typed.setLoc(at("A"))
      .mutableReq()
      .setRequestId(8)
      .mutablePartialAddress()
      .setFormattedAddress("150 main street")
      .setCity("springtown")
      .setProvince("California")
      .setCountry("usa")
      .setCrossStreetName("\xc3\xa4u");
  const Public::AutocompleteAddressResponse completed = resultOf(typed);
  EXPECT_EQ(completed.getRequestId(), 8);
  EXPECT_EQ(completed.getPartialAddress().getName(), "\xc3\xa4U");
  const Public::PointOfInterest house = completed.getMatches(0).getPoi();
  EXPECT_EQ(house.getAddress().getDoorNumber(), "150");
  EXPECT_EQ(house.getAddress().getCity(), "SPRINGTOWN");
  EXPECT_NEAR(house.getLocation().getLongitude(), at("BC").getLongitude(), 5e-4);

  ReverseGeocodeRequest position;
  position.mutableReq().setLoc(at("BE"));
  EXPECT_EQ(resultOf(position).getPoi().getAddress().getStreetName(), "OAK AVENUE");
  position.mutableReq().setLoc(at("")).setRequestId(9);
  EXPECT_EQ(ask(position).errors.at(0).getRequestId(), 9);
}

TEST_F(Searches, ThatTheEngineCannotDoAreErrors) {
  for (const auto type : {Public::SearchType_OneBox, Public::SearchType_Suggestion})
    EXPECT_EQ(ask(search(type)).errors.at(0).getRequestId(), 7);

  micro::ServiceManager::GetInstance()->Clear();
  for (const auto type : {Public::SearchType_Poi, Public::SearchType_Airport}) {
    SearchPoi event = search(type);
    event.mutablePoiSearch().setQueryString("SPT");
    EXPECT_EQ(ask(event).errors.size(), 1u);
  }
  EXPECT_EQ(ask(AutocompleteAddress().setReq({})).errors.size(), 1u);
}

TEST_F(Start, AGeocoderThatCouldNotBeSetUpAnswersWithErrors) {
  const std::string folder = root.path("microdata");
  micro::ServiceManager::GetInstance()->Initialize(folder.c_str(), folder.c_str());
  micro::ServiceManager::GetInstance()->Clear();
  start();
  ASSERT_TRUE(adapter.IsAdapterAvailable());
  EXPECT_EQ(ask(AutocompleteAddress().setReq({})).errors.size(), 1u);
}

}  // namespace
}  // namespace onboard_tests
