#include "foundation/Factory.h"
#include "server/Support.h"
#include "server/transport/NetworkManager.h"

namespace server_tests {
namespace {

using namespace Internal;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

const std::string home = "{Name: 'Home' Location {Latitude: 1.5 Longitude: -2.25}}";
const std::string homeStop = "{Label: 'Home' Lat: 150000 Lon: -225000}";
const std::string airport =
    "{Name: 'Airport' AirportCode: 'XYZ' Location {Latitude: 3 Longitude: 4}}";
const std::string airportStop = "{Label: 'XYZ' Lat: 300000 Lon: 400000 StopType: 4}";
const std::string trip = " Waypoints " + home + " Waypoints " + airport +
                         " DestinationType: [1, 4] ComputationMode: 4 AvoidTollRoads: true ";
const std::string ofTrip = " RouteStyle: 5 AvoidSetting: 2 NavSessionID: 'S' ";
const std::string driving =
    " Locations {MatchedLocation {Latitude: 5 Longitude: 6} Heading: 90.5 Speed: 13.9"
    " PositionErrorRadiusInMeters: 10 Time: 7} ";
const std::string drivingFix =
    "Gpsfix {TimeTag: 7000 Latitude: 500000 Lontitude: 600000 Speed: 124 Heading: 90 Type: 0"
    " ErrorSize: 9}";
const std::string onRoute =
    " LastKnownHeading: 1 RouteStyle: 2 SegmentIndex: 3 EdgeIndex: 4 PointIndex: 5 Offset: 6 ";
const std::string alongRoute =
    " RouteInfo {RouteIndex {RouteId: 1 SegmentId: 2 EdgeId: 3 ShapePointId: 4} NavSessionId: 'S'"
    " SearchAlongRangeInMeters: 5 CurrentLocation {Latitude: 6 Longitude: 7}"
    " RouteLocation {Latitude: 1 Longitude: 2} RouteLocation {Latitude: 3 Longitude: 4}} ";
std::string routeItem(int type) {
  return " SearchItems {Type: 117 Points {Lat: 100000 Lon: 200000} Dest {Lat: 300000 Lon: 400000}"
         " OneBoxRoute {RouteId: 1 EdgeId: 3 ShapePointId: 4 Range: 5 CurrentLat: 600000"
         " CurrentLon: 700000 NavSessionID: 'S' SearchAlongType: " +
         std::to_string(type) + "}} ";
}
const std::string searchFailed = "error RequestId: 9 Error: 1";
const std::string navigationFailed = "{Error: 1 ErrorString: '' RequestId: 9}";

struct RequestRow {
  Question question;
  std::string action, type, message;
  std::string failure;  // "$" stands for the transport's code
  std::optional<std::string> positions = {};
};

std::vector<RequestRow> routeRows() {
  const std::string live =
      "Nav {" + trip + "} RequestId: 9 NavSessionId: 'S' LastKnownHeading: 45" + driving;
  const std::string chosen = "PathId: '12abc' RequestId: 9 NavSessionId: 'S'" + driving;
  const std::string rerouted = onRoute + driving + "RoutePathId: '7' NavSessionId: 'S' ";
  const std::string reroute = onRoute + "RoutePathId: 7 NavSessionID: 'S' ";
  const std::string commute = "RouteStyle: 2 CommuteAlertID: 'c' Orig ";
  return {
      {ask<GetRoutePlan>(live), "Decimated_MultiRouteWithSegment",
       "ProtoDecimatedMultiRouteWithSegmentReq",
       "LastKnownHeading: '45' DestStop " + airportStop + ofTrip,
       "error RoutePlanError {Error: 3 RequestId: 9}", drivingFix},
      {ask<StartNavigation>(live), "Chunked_Dynamic_Route", "ProtoDynamicRouteReq",
       "LastKnownHeading: '45' Dest " + airportStop + ofTrip, "error NavError " + navigationFailed,
       drivingFix},
      {ask<StartNavigation>("Nav {IsStaticNavigation: true" + trip +
                            "} RequestId: 9 NavSessionId: 'S'"),
       "Static_Route", "ProtoStaticRouteReq", "Orig " + homeStop + " Dest " + airportStop + ofTrip,
       "error NavError " + navigationFailed},
      {ask<NavigateUsingRoute>(chosen + "Nav {Waypoints " + home + "}"), "Chunk_Selection_Route",
       "ProtoSelectionRouteReq",
       "RoutePathId: 12 RouteType: 0 NavSessionID: 'S'"
       " Dest {Label: 'Home' Lat: 150000 Lon: -225000 StopType: 0}",
       "error UsingRouteError " + navigationFailed, drivingFix},
      {ask<NavigateUsingRoute>(chosen), "Chunk_Selection_Route", "ProtoSelectionRouteReq",
       "RoutePathId: 12 RouteType: 1 NavSessionID: 'S' Dest {}",
       "error UsingRouteError " + navigationFailed, ""},
      {ask<NavigateUsingRoute>(chosen + "AcceptNewRoute: true Nav {" + trip + "}"),
       "Traffic_Selected_Reroute", "ProtoTrafficSelectedRerouteReq",
       "NavSessionID: 'S' Dest " + airportStop, "error UsingRouteError " + navigationFailed,
       drivingFix},
      {ask<Reroute>("RouteId: '7' Heading: 359.9 NavSessionId: 'S' Nav {" + trip + "}" + driving),
       "Chunk_CheckSelected_Deviation", "ProtoCheckSelectedDeviationReq",
       "RoutePathId: 7 LastKnownHeading: 359 GetSPT: false NavSessionID: 'S' Dest " + airportStop,
       "error NavError {Error: 3}", drivingFix},
      {ask<AvoidIncidentAhead>(rerouted + "RequestId: 9"), "Traffic_Avoid_Incidents_Reroute",
       "ProtoTrafficAvoidIncidentsRerouteReq", reroute, "error NavError " + navigationFailed,
       drivingFix},
      {ask<GetEdges>("RouteId: '7' StartSegmentIndex: 1 EndSegmentIndex: 2"), "Get_Extra_Edge",
       "ProtoExtraEdgeReq", "RoutePathId: 7 StartSegmentId: 1 EndSegmentId: 2 NavSessionID: ''",
       "ok Status: $"},
      {ask<DynamicMinimizeDelay>(rerouted + "ReqId: 9"), "Traffic_Min_Delay_Deci_Reroute",
       "ProtoTrafficMinDelayRerouteReq", reroute, "ok ReqId: 9", drivingFix},
      {ask<DynamicAvoidSegment>(rerouted + "ReqId: 9 AvoidEdgeIds: ['a', 'b']"),
       "Traffic_Avoid_Selected_Seg_Deci_Reroute", "ProtoTrafficAvoidSelectedSegRerouteReq",
       reroute + "AvoidEdgeIds: ['a', 'b']", "ok ReqId: 9", drivingFix},
      {ask<StaticMinimizeDelay>(commute + home + " ReqId: 9 NavSessionId: 'S'"),
       "Traffic_Static_Min_Delay_Deci_Reroute", "ProtoTrafficStaticMinDelayRerouteReq",
       commute + homeStop + " NavSessionID: 'S'", "ok ReqId: 9"},
      {ask<StaticAvoidSegment>(commute + home + " ReqId: 9 AvoidEdgeIds: 'a'"),
       "Traffic_Static_Avoid_Selected_Seg_Deci_Reroute",
       "ProtoTrafficStaticAvoidSelectedSegRerouteReq", commute + homeStop + " AvoidEdgeIds: 'a'",
       "ok ReqId: 9"},
      {ask<GetEta>("RequestId: 9 Nav {Waypoints " + home + "} Nav {" + trip + "}"), "GET_ETA",
       "ProtoETAReq",
       "EtaReqItems {OriginLat: 150000 OriginLon: -225000 DestLat: 300000 DestLon: 400000"
       " RouteStyle: 5}",
       "error Error: 1 RequestId: 9"},
      {ask<ClearNavSessionIdRequest>("NavSessionIds: 'S'"), "STOP_SESSION", "ProtoStopSessionReq",
       "NavSessionID: 'S'", "ok"},
  };
}

std::vector<RequestRow> searchRequests() {
  const std::string search =
      "PoiSearch {RequestId: 9 QueryString: 'tea' RelatedTransactionId: 'T' ";
  return {
      {ask<SearchPoi>(search + "SearchType: 1 MaxNumberOfResults: 0}" + alongRoute), "OneBox",
       "ProtoOneBoxSearchReq",
       "SearchString: 'tea' TransactionId: 'T' SearchType: 5 SearchFromType: 1 MaxResult: 0"
       " PageNumber: 0 DistanceUnit: 1 SponsorListingNumber: 0",
       searchFailed},
      {ask<SearchPoi>(search + "SearchType: 1 SearchMode: 1 SearchEntryMode: 2 NearPoi " + home +
                      "}" + alongRoute),
       "OneBox", "ProtoOneBoxSearchReq",
       "SearchString: 'tea' TransactionId: 'T' SearchType: 7 SearchFromType: 4 MaxResult: 200"
       " PageNumber: 0 DistanceUnit: 1 SponsorListingNumber: 0 SearchItems {Type: 118 Stop " +
           homeStop + "}" + routeItem(0) + "SearchItems {Type: 119 Dest {Lat: 300000 Lon: 400000}}",
       searchFailed},
      {ask<SearchPoi>(search +
                      "SearchType: 2 SearchMode: 2 FirstResultIndex: 40 MaxNumberOfResults: 20"
                      " CategoryToSearch: -5 SortBy: 3 NearPoi " +
                      home + "} IsPopularSearch: true" + alongRoute),
       "SearchPoi", "ProtoPoiSearchReq",
       "SearchString: 'tea' TransactionID: 'T' CategoryId: 5 SearchType: 7 SearchFromType: 3"
       " SortType: 2 PageNumber: 2 MaxResult: 20 IsMostPopular: true DistanceUnit: 7230"
       " RadiusInMeter: 0 SponsorListingNumber: 1 SearchItems {Type: 28 Stop " +
           homeStop + "}" + routeItem(1),
       searchFailed},
      {ask<SearchPoi>(search + "SearchType: 3}"), "ValidateAirport", "ProtoValidateAirportReq",
       "AirportName: 'tea' Region: 'tea'", searchFailed},
      {ask<SearchPoi>(search + "SearchType: 3 NearPoi {AirportCode: 'X' Address {Country: 'C'}}}"),
       "ValidateAirport", "ProtoValidateAirportReq", "AirportName: 'X' Region: 'C'", searchFailed},
      {ask<SearchPoi>(search + "SearchType: 4 NearPoi " + home + "}"), "AutoSuggestList",
       "ProtoAutoSuggestListReq",
       "Lat: 1.5 Lon: -2.25 QueryStr: 'tea' ListSize: 0 TransactionId: 'T'", searchFailed},
      {ask<AutocompleteAddress>("Req {RequestId: 9 RelatedTransactionId: 'T'"
                                " PartialAddress {FormattedAddress: '1 %s St' City: 'Town'}}"),
       "ValidateAddress", "ProtoValidateAddressReq",
       "AddrSearchID: 'T' TransactionID: 'T'"
       " AddressLine: '<HOUSE_NUMBER,STREET>=1 %s St;<CITY,STATE,POSTAL_CODE>=Town'",
       searchFailed + " ErrorString: ''"},
      {ask<AutocompleteAddress>("Req {RequestId: 9 PartialAddress {FormattedAddress: 'Main'}}"),
       "ValidateAddress", "ProtoValidateAddressReq",
       "AddrSearchID: '' TransactionID: '' AddressLine: '<ALL>=Main'",
       searchFailed + " ErrorString: ''"},
      {ask<ReverseGeocodeRequest>("Req {RequestId: 9 Loc {Latitude: 1.000019 Longitude: -2.5}}"),
       "Reverse_Geocoding", "ProtoReverseGeocodingReq", "Latitude: 100001 Longitude: -250000",
       searchFailed},
  };
}

std::vector<RequestRow> serviceRequests() {
  const std::string traffic = " SegmentIndex: 1 EdgeIndex: 2 AlertID: ['a', 'b'] ";
  const std::string switches = "ShowTrafficCamera: true ShowSpeedTrap: false";
  const std::string crash = "FileName: 'f' FilePostfix: 'p' SendTime: 12345678901 LogData: '\\0'";
  return {
      {ask<GetTrafficAlerts>("RoutePathId: '12' NavSessionId: 'S'" + traffic + switches),
       "Traffic_Alerts_Moving_Map", "ProtoTrafficAlertsMovingMapReq",
       "RoutePathId: 12 NavSessionID: 'S'" + traffic + switches, "ok Status: $"},
      {ask<GetTrafficSummary>(traffic), "Traffic_Summary", "ProtoTrafficSummaryReq", traffic, "ok"},
      {ask<GetBillBoardAdsRequest>(
           "RouteName: '987' NavSessionId: 'S' RouteLocation {Latitude: 1 Longitude: 2}" + driving),
       "BillBoardAds", "ProtoBillBoardAdsReq",
       "RouteId: 987 NavSessionID: 'S' Points {Lat: 100000 Lon: 200000}", "error Error: 2",
       drivingFix},
      {ask<GetMissingAudio>("MissingAudio {AudioType: 3 AudioId: 4}"), "GetMissingAudio",
       "ProtoAudioReq", "MissingAudio {Type: 0 Id: 4}", "ok Status: $"},
      {ask<CrashLogUploadRequest>(crash), "ClientLogging", "ProtoClientLoggingReq",
       "ClientLogging {" + crash + "}", "ok Status: 2"},
  };
}

std::vector<RequestRow> rows() {
  std::vector<RequestRow> all = routeRows();
  for (const auto& more : {searchRequests(), serviceRequests()})
    all.insert(all.end(), more.begin(), more.end());
  return all;
}

struct Requests : WithServer {
  Requests() {
    reformatter.SetServiceMapping(locator());
    reformatter.SetUserProfile(eventOf<Public::UserProfileUpdateRequest>("UserId: 'me'"));
  }

  // Until the server behaves again, later requests wait in the queue.
  void occupyWorkers() {
    server.misbehave(Fault::Hang, "GET_ETA");
    for (int i = 0; i < 3; ++i) ask<GetEta>().send();
    server.waitForRequests(3);
  }
  template <typename Event>
  void tell(const std::string& text) {
    reformatter.HandleDataServiceAdapterReq(eventOf<Event>(text));
  }
  Package lastSent(size_t index) { return server.requests().back().packages().at(index); }

  const std::string search = "PoiSearch {SearchType: 2 RequestId: 1}";
  const std::string plan = "Nav {" + trip + "} RequestId: 1";
  const std::string reroute = "RouteId: '7' Nav {}";
};

TEST_F(Requests, EachEventGoesOutAsItsMessageToItsAddress) {
  for (const RequestRow& row : rows()) {
    SCOPED_TRACE(row.question.description());
    EXPECT_THAT(row.question.send().get(), testing::Not(IsEmpty()));
    EXPECT_EQ(server.requests().back().path, "/" + row.action);
    EXPECT_EQ(lastSent(0).name, row.action);
    EXPECT_EQ(decode(row.type, lastSent(0).data), normal(row.type, row.message));
    EXPECT_EQ(lastSent(1), (Package{"profile", encode("ProtoUserProfile", "UserId: 'me'")}));
    if (row.positions) {
      EXPECT_EQ(lastSent(2), (Package{"gps", encode("ProtoGpsList", *row.positions)}));
    }
  }
}

TEST_F(Requests, EachIsAnsweredOnceWithItsFailureWhateverTheServerDoes) {
  const auto expectFailures = [&](QzUrl::ErrorCode code) {
    for (const RequestRow& row : rows()) {
      std::string failure = row.failure;
      if (failure.ends_with('$')) failure.back() = static_cast<char>('0' + code);
      EXPECT_EQ(row.question.send().get(), row.question.spell({failure}))
          << code << ": " << row.question.description();
    }
  };
  for (const RequestRow& row : rows()) {
    const std::string name = row.action.starts_with("Chunk") ? "Proto_Multi_Route" : row.action;
    server.serve(row.action, HttpReply::plain({{name, "\xff"}}));
  }
  expectFailures(QzUrl::FAILED);
  for (const RequestRow& row : rows())
    server.serve(row.action, HttpReply::plain({{"ssoToken", "x"}}));
  expectFailures(QzUrl::FAILED);
  for (const auto& [fault, code] : {std::pair(Fault::Refuse, QzUrl::COULDNT_CONNECT),
                                    {Fault::Drop, QzUrl::UNSPECIFIED},
                                    {Fault::Cut, QzUrl::PARTIAL_FILE},
                                    {Fault::NotFound, QzUrl::HTTP_ERROR},
                                    {Fault::LoginPage, QzUrl::HTTP_ERROR},
                                    {Fault::WrongBytes, QzUrl::HTTP_ERROR},
                                    {Fault::Empty, QzUrl::FAILED}}) {
    server.misbehave(fault);
    expectFailures(code);
    server.behave();
  }
}

TEST_F(Requests, WhatNeedsNoServerIsAnsweredAtOnce) {
  reformatter.ClearMemory();
  const std::pair<Question, Texts> cases[] = {
      {ask<GetRoutePlan>("RequestId: 9 Nav {}"), {"error RoutePlanError {Error: 1 RequestId: 9}"}},
      {ask<StartNavigation>("RequestId: 9"), {"error NavError " + navigationFailed}},
      {ask<SearchPoi>("PoiSearch {RequestId: 9}"), {searchFailed}},
      {ask<SearchPoi>("PoiSearch {RequestId: 9 SearchType: 4 QueryString: 'ab'}"),
       {"ok Status: 0 Response {RequestId: 9 Status: 3 TotalAvailableResults: 0}"}},
      {ask<ClearNavSessionIdRequest>("NavSessionIds: ['a', 'b']"),
       {"ok NavSessionIds: ['a', 'b']"}},
      {ask<Reroute>("RouteId: '7'"), {}},
  };
  for (const auto& [question, answers] : cases) {
    auto sent = question.send();
    ASSERT_EQ(sent.wait_for(std::chrono::seconds(0)), std::future_status::ready);
    EXPECT_EQ(sent.get(), question.spell(answers));
  }
  Qz::Network::NetworkManager::GetInstance()->SetRetryPause(std::chrono::hours(1));
  const Question withoutAddress = ask<GetMissingAudio>();
  EXPECT_EQ(withoutAddress.send().get(), withoutAddress.spell({"ok Status: 6"}));
  EXPECT_THAT(server.requests(), IsEmpty());
}

TEST_F(Requests, AWaitingPlanKeepsItsOwnPositionsAndProfile) {
  reformatter.ClearMemory();
  reformatter.SetServiceMapping(locator({"GET_ETA", "Decimated_MultiRoute", "Static_Route"}));
  occupyWorkers();
  auto waiting = ask<GetRoutePlan>("Nav {IsStaticNavigation: true" + trip + "}" + driving).send();
  reformatter.SetUserProfile(eventOf<Public::UserProfileUpdateRequest>("UserId: 'other'"));
  ask<Reroute>(reroute + driving).send();
  server.behave();
  waiting.get();

  EXPECT_EQ(lastSent(0).name, "Decimated_MultiRoute");
  EXPECT_EQ(lastSent(1).data, encode("ProtoUserProfile", "UserId: 'me'"));
  EXPECT_THAT(decode("ProtoGpsList", lastSent(2).data),
              testing::MatchesRegex(
                  "(Gpsfix . TimeTag: [0-9]{13} Latitude: 150000 Lontitude: -225000[^}]*} ?){3}"));
}

TEST_F(Requests, ProfilesAndAddressesAddUp) {
  std::string all = "PtnSource: 5 ";
  for (const std::string field :
       {"Min",       "Password",    "Eqpin",        "Locale",        "Region",
        "SsoToken",  "GuideTone",   "ProgramCode",  "Product",       "Platform",
        "Device",    "Version",     "BuildNumber",  "GpsType",       "AudioFormat",
        "MacID",     "ScreenWidth", "ScreenHeight", "DeviceCarrier", "DataProcessType",
        "ImageType", "AudioLevel"})
    all += field + ": '" + field + "' ";
  reformatter.SetUserProfile(
      eventOf<Public::UserProfileUpdateRequest>(all + "DeviceId: 'd' OpenUdid: 'o'"));
  reformatter.SetServiceMapping(eventOf<Public::ServiceLocatorUpdateRequest>(
      "Services {Name: 'dsr' Url: 'a'} Services {Name: 'dsr' Url: 'b'} Services {Name: 'OneBox'}"));
  ask<GetEta>().send().get();

  EXPECT_EQ(decode("ProtoUserProfile", lastSent(1).data),
            normal("ProtoUserProfile", all + "UserId: 'me' DeviceID: 'd' OpenUDID: 'o'"));
  EXPECT_EQ(reformatter.GetUrlByKey("dsr"), "b");
  EXPECT_EQ(reformatter.GetUrlByKey("OneBox"), "http://");
  EXPECT_EQ(reformatter.GetUrlByKey("onebox"), "");
}

TEST_F(Requests, ACancelFindsTheRequestsOfItsKindAndId) {
  occupyWorkers();
  auto first = ask<GetRoutePlan>(plan).send(), second = ask<GetRoutePlan>(plan).send();
  auto start = ask<StartNavigation>(plan).send();
  auto kept = ask<SearchPoi>(search).send();
  auto address = ask<AutocompleteAddress>("Req {RequestId: 2}").send();
  auto detour = ask<AvoidIncidentAhead>("RequestId: 3").send();
  auto chosen = ask<NavigateUsingRoute>("PathId: '7' RequestId: 4").send();
  auto wayBack = ask<Reroute>(reroute).send();  // without an id
  auto oldEdges = ask<GetEdges>("RouteId: '7'").send(),
       edges = ask<GetEdges>("RouteId: '8'").send();
  tell<Public::CancelRoutePlanRequest>("RequestId: 0");
  tell<Public::CancelAvoidIncidentAheadRequest>("RequestId: 0");
  tell<Public::CancelNavigateUsingRouteRequest>("RequestId: 4");
  tell<Public::CancelStartNavigationRequest>("RequestId: 2");
  tell<Public::CancelRoutePlanRequest>("RequestId: 1");
  tell<Public::CancelPoiSearchRequest>("RequestId: 2");
  tell<Public::CancelAvoidIncidentAheadRequest>("RequestId: 3");
  server.behave();

  for (auto* cancelled : {&first, &second, &address, &detour, &chosen, &oldEdges})
    EXPECT_THAT(cancelled->get(), IsEmpty());
  for (auto* answered : {&kept, &edges}) EXPECT_THAT(answered->get(), SizeIs(1));
  for (auto* route : {&start, &wayBack}) EXPECT_THAT(route->get(), SizeIs(3));
  EXPECT_THAT(server.requests(), SizeIs(7));
}

TEST_F(Requests, AnotherStartWithdrawsWhatIsLeft) {
  occupyWorkers();
  auto route = ask<StartNavigation>(plan).send(), found = ask<SearchPoi>(search).send();
  reformatter.Init(Qz::Foundation::FoundationFactory::GetTaskManagerObj());
  server.behave();
  EXPECT_THAT(route.get(), IsEmpty());
  EXPECT_THAT(found.get(), IsEmpty());
}

TEST_F(Requests, AStopDropsTheRepliesOfRoutesEvenAfterEarlierOnesOfTheSameId) {
  for (int i = 0; i < 20; ++i) ASSERT_THAT(ask<Reroute>(reroute).send().get(), SizeIs(3));
  server.misbehave(Fault::Hang);
  auto edges = ask<GetEdges>("RouteId: '7'").send(), running = ask<Reroute>(reroute).send(),
       kept = ask<SearchPoi>(search).send();
  server.waitForRequests(23);
  tell<Public::StopNavigationRequest>("");
  server.behave();
  EXPECT_THAT(edges.get(), IsEmpty());
  EXPECT_THAT(running.get(), IsEmpty());
  EXPECT_THAT(kept.get(), SizeIs(1));
}

TEST_F(Requests, OnlyAStopEndsARouteThatHasBegunToCome) {
  const auto countPieces = [&](const std::function<void()>& meanwhile) {
    auto pieces = std::make_shared<Collector<int>>();
    auto all = pieces->promise.get_future();
    reformatter.HandleDataServiceAdapterReq(eventOf<StartNavigation>(plan),
                                            [pieces = std::move(pieces), meanwhile](auto&) {
                                              pieces->add(0);
                                              meanwhile();
                                            });
    return all.get().size();
  };
  EXPECT_EQ(countPieces([&] { tell<Public::CancelStartNavigationRequest>("RequestId: 1"); }), 3u);
  EXPECT_EQ(countPieces([&] { tell<Public::StopNavigationRequest>(""); }), 1u);
}

TEST_F(Requests, CallbacksMaySendWhileOthersDo) {
  constexpr int chains = 4;
  std::atomic<int> left = 200;
  auto ends = std::make_shared<Collector<int>>();
  auto ended = ends->promise.get_future();
  std::function<void(std::shared_ptr<Collector<int>>)> next = [&](auto chain) {
    if (--left < 0) return chain->add(0);
    reformatter.HandleDataServiceAdapterReq(GetTrafficSummary(),
                                            [&, chain](auto&) { next(chain); });
  };
  for (int i = 0; i < chains; ++i) next(ends);
  ends.reset();
  EXPECT_THAT(ended.get(), SizeIs(chains));
}

TEST_F(Requests, AlertsAreNotRepeatedAsTheyAreSoonAskedForAnew) {
  server.misbehave(Fault::NotFound);
  ask<GetTrafficAlerts>().send().get();
  EXPECT_THAT(server.requests(), SizeIs(1));
}

TEST_F(Requests, TheTrackingPolicyIsFetchedWithGet) {
  server.serve("/urlfortrackingpolicy", HttpReply{"every=5"});
  EXPECT_THAT(ask<GetTrackingPolicies>().send().get(), ElementsAre("ok Policies: \"every=5\""));
  EXPECT_EQ(server.requests().back().method, "GET");
  for (const Fault fault : {Fault::Empty, Fault::NotFound}) {
    server.misbehave(fault);
    EXPECT_THAT(ask<GetTrackingPolicies>().send().get(), IsEmpty());
  }
}

}  // namespace
}  // namespace server_tests
