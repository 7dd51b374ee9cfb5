#include <algorithm>

#include "server/Support.h"
#include "server/replies/GuidanceConversion.h"
#include "support/Bytes.h"

namespace server_tests {
namespace {

using namespace Internal;
using testing::HasSubstr;

Package package(const std::string& name, const std::string& type, const std::string& text) {
  return {name, encode(type, text)};
}

// As the value of a field in the text format.
std::string quoted(const std::string& hex) {
  std::string text = "'";
  for (const unsigned char byte : bytes(hex))
    text += {'\\', 'x', "0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
  return text + "'";
}

// Edge 5 of street 1, 50 km/h, road type 3, with one point; edge 6 of an unknown street and type.
const std::string section =
    " MapSection {RouteStreets: 'Main St' RouteStreetIds: " + quoted("01000000") + " MapEdges: " +
    quoted(
        "00 05 01 0000 32000000 00000000 03 00 a0860100 400d0300"
        "00 06 02 0000 1e000000 00000000 63 00 a0860100 400d0300") +
    "} ";
const std::string edge5 =
    " Edges {EdgeId: '5' Name: 'Main St' SpeedLimitInKMH: 50 RoadType: 3 LengthInMeters: 0"
    " Points {Latitude: 1 Longitude: 2}} ";
const std::string edge6 =
    " Edges {EdgeId: '6' SpeedLimitInKMH: 30 LengthInMeters: 0 Points {Latitude: 1 Longitude: 2}} ";
const std::string standing = " Timestamp: 0 VelocityNorthInMS: 0 VelocityEastInMS: 0 ";
const std::string routeSeven = " Routes {RouteId: '7'" + standing + "} ";
const std::string accepted = "ok Status: 0 StatusMessage: '' DataSource: 1 ";
const std::string refusal = "Status: 7 ErrorMessage: 'no' ";
const std::string stop = "{Lat: 100000 Lon: 200000 City: 'Town'}";
const std::string place =
    " Location {Latitude: 1 Longitude: 2} Address {FormattedAddress: '' DoorNumber: ''"
    " StreetName: '' CrossStreetName: '' City: 'Town' County: '' Country: '' PostalCode: ''"
    " StateCode: ''} ";

std::string clip(int id) { return " {Id: " + std::to_string(id) + " Version: -1 Data: 'mp3'} "; }
std::string audio(int id) {
  return " {AudioId: " + std::to_string(id) +
         " AudioVersion: '-1' AudioData: 'mp3' ClearLocalCopy: false} ";
}
std::string attribute(const std::string& key, const std::string& value) {
  return " ExtraAttributes {Key: '" + key + "' Value: '" + value + "'} ";
}

struct Row {
  Question question;
  std::vector<Package> reply;
  Texts answers;
};

std::vector<Row> planRows() {
  const std::string route =
      " DecimateRoutes {RoutePathId: 7 StaticETA: 600 DelayTime: 120 TotalDistance: 1000"
      " RouteBin: " +
      quoted("a0860100 400d0300 e803 19ce");
  const auto summary = [](const std::string& turns) {
    return " Routes {Route {Latitude: 1 Longitude: 2} Route {Latitude: 1.25 Longitude: 1.5}"
           " RouteSummary {TotalTimeInSeconds: 720 TotalDistanceInMeters: 1113 RouteName: '7' " +
           turns + "}} ";
  };
  const std::string plain = "ProtoDecimatedMultiRouteResp";
  return {
      {ask<GetRoutePlan>("RequestId: 9"),
       {package("Decimated_MultiRouteWithSegment", "ProtoDecimatedMultiRouteWithSegmentResp",
                "NavSessionID: 'S'" + route +
                    " Segments {TurnType: 20 Length: 1000 StreetName: 'a' StreetAlias: 'b'}"
                    " Segments {TurnType: 555}}")},
       {"ok Status: 0 StatusString: '' RequestId: 9 NavSessionId: 'S'" +
        summary("Turn {TurnType: 101 TotalLegDistanceInMeters: 1113 DisplayStreetName: 'a'"
                " AlternateDisplayStreetName: 'b'} Turn {TotalLegDistanceInMeters: 0}")}},
      {ask<GetRoutePlan>("RequestId: 9"),
       {{"other", ""}, package("Decimated_MultiRoute", plain, refusal + route + "}")},
       {"ok Status: 7 StatusString: 'no' RequestId: 9 NavSessionId: ''"}},
      {ask<GetRoutePlan>("RequestId: 9"),
       {package("Decimated_MultiRoute", plain, "NavSessionID: 'S'")},
       {"error RoutePlanError {Error: 3 RequestId: 9}"}},
      {ask<StaticAvoidSegment>("ReqId: 9"),
       {package("Traffic_Min_Delay_Deci_Reroute", plain, "NavSessionID: 'S'" + route + "}")},
       {"ok ReqId: 9 NavSessionId: 'S' RoutePlan {Status: 0 StatusString: ''" + summary("") + "}"}},
  };
}

std::vector<Row> navigationRows() {
  const auto routes = [](const std::string& text) {
    return package("Proto_Multi_Route", "ProtoMultiRouteResp", text);
  };
  const auto detour = [](const std::string& text) {
    return package("Traffic_Selected_Reroute", "ProtoRoutesResp", text);
  };
  const auto stopped = [](const std::string& text) {
    return package("STOP_SESSION", "ProtoStopSessionResp", text);
  };
  const Package noClips{"Proto_Route_Audio", ""}, tiles{"Proto_MapTile", ""};
  const std::string level = " DistanceToDestInMeters: 0 SpeedLimitInKMH: 0 ";
  const std::string startFailed = "error NavError {Error: 1 ErrorString: '' RequestId: 9}";
  return {
      {ask<StartNavigation>("RequestId: 9"),
       {{"ssoToken", "secret"},
        routes("NavSessionID: 'S' MultiRoute {SelectedRoutePathId: 8" + section +
               "Routes {RouteId: 7 Segments {TurnType: 555 RoadType: 555 SegmentType: 555"
               " StreetAliasId: 1 EdgeID: " +
               quoted("05000000") +
               "}} Routes {RouteId: 8 OriginVe: 100 OriginVn: -200 OriginTimeStamp: 3 DelayTime: 4"
               " Segments {Length: 1000 TurnType: 21 RoadType: 2 SegmentType: 1 StreetNameId: 1"
               " StreetAlias: 'B1' StreetAliasId: 1 ExitNumber: 12 ExitName: 'East'"
               " LaneInfo {LanePattens {BInRoute: true LaneType: 3} LanePattens {LaneType: 555}}"
               " EdgeID: " +
               quoted("06000000 05000000 05000000 ffffffff 00") + "}} Routes {RouteId: 8}}"),
        package("Proto_Route_Audio", "ProtoRouteAudio",
                "DestAudio" + clip(1) +
                    "DynamicAudios {RoutePathId: 8 SegmentAudios {SegmentId: 2"
                    " AudioAssembleType: 1 AudioDatas" +
                    clip(2) + "PrepAudioDatas" + clip(3) + "InfoAudioDatas" + clip(4) +
                    "ActionAudioDatas" + clip(5) + "}}"),
        tiles},
       {accepted +
            "Completed: false RequestId: 9 NavSessionId: 'S' Routes {RouteId: '8' Timestamp: 3"
            " DelayTime: 4 VelocityEastInMS: 11 VelocityNorthInMS: -22 Segments {"
            " LengthInMeters: 1113 RoadType: 2 SegmentType: 1 ExitName: 'East'"
            " Turn {TurnType: 102 DisplayStreetName: 'Main St' AlternateDisplayStreetName: 'B1'"
            " ExitNumber: 12} Lanes {InRoute: true LaneType: 3} Lanes {InRoute: false}" +
            level + edge6 + edge5 +
            "Edges {EdgeId: '5'} Edges {EdgeId: '4294967295'}}} Routes {RouteId: '7'" + standing +
            "Segments {LengthInMeters: 0 ExitName: ''"
            " Turn {AlternateDisplayStreetName: 'Main St'}" +
            level + edge5 + "}}",
        "ok RequestId: 9 Guidance {Destination" + audio(1) +
            "RouteAudio {RouteId: '8' SegmentAudio {SegmentIndex: 2 AssembleType: 1 Data" +
            audio(2) + "PrepData" + audio(3) + "InfoData" + audio(4) + "ActionData" + audio(5) +
            "}}}",
        "ok RequestId: 9 Completed: true"}},
      {ask<StartNavigation>("RequestId: 9"),
       {routes(refusal), routes(""), {"other", ""}},
       {"ok Status: 7 StatusMessage: 'no' RequestId: 9"}},
      {ask<StartNavigation>("RequestId: 9"),
       {{"Proto_Multi_Route", "\xff"}, noClips, tiles},
       {startFailed}},
      {ask<StartNavigation>("RequestId: 9"),
       {routes("NavSessionID: 'S' MultiRoute {}"), noClips, tiles},
       {startFailed}},
      {ask<StartNavigation>("RequestId: 9"),
       {noClips},
       {"ok RequestId: 9 Guidance {}", startFailed}},
      {ask<Reroute>(),
       {routes("MultiRoute {Routes {RouteId: 7}}"), {"Proto_Route_Audio", "\xff"}, {"other", ""}},
       {accepted + "Completed: false RequestId: 0 NavSessionId: ''" + routeSeven,
        "ok RequestId: 0 Guidance {}", "ok RequestId: 0 Completed: true"}},
      {ask<Reroute>(),
       {routes("MultiRoute {Routes {RouteId: 7}}")},
       {accepted + "Completed: false RequestId: 0 NavSessionId: ''" + routeSeven,
        "ok RequestId: 0 Guidance {}"}},
      {ask<Reroute>(),
       {routes(refusal), noClips},
       {"error NavError {Error: 1 ErrorString: 'no'}", "ok RequestId: 0 Guidance {}"}},
      {ask<Reroute>(), {routes(""), noClips}, {"error NavError {Error: 3}"}},
      {ask<NavigateUsingRoute>("RequestId: 9"),
       {detour("")},
       {"error UsingRouteError {Error: 1 ErrorString: '' RequestId: 9}"}},
      {ask<NavigateUsingRoute>("RequestId: 9"),
       {detour("NavSessionID: 'S' MultiRoutes {Routes {RouteId: 7}} RouteAudio {DestAudio" +
               clip(1) + "}")},
       {accepted + "Completed: false RequestId: 9 NavSessionId: 'S' Guidance {Destination" +
        audio(1) + "}" + routeSeven}},
      {ask<AvoidIncidentAhead>("RequestId: 9"),
       {detour("")},
       {"error NavError {Error: 1 ErrorString: '' RequestId: 9}"}},
      {ask<AvoidIncidentAhead>("RequestId: 9"),
       {detour("MultiRoutes {Routes {RouteId: 7}}")},
       {accepted + "Completed: true RequestId: 9 Guidance {}" + routeSeven}},
      {ask<AvoidIncidentAhead>("RequestId: 9"),
       {detour(refusal + "NavSessionID: 'S'")},
       {"ok Status: 7 StatusMessage: 'no' Completed: true RequestId: 9 Guidance {}"}},
      {ask<GetEdges>(),
       {package("Get_Extra_Edge", "ProtoExtraEdgeResp",
                "RoutePathId: 7 StartSegmentId: 1 EndSegmentId: 2 NavSessionID: 'S'" + section)},
       {"ok Status: 0 ErrorMessage: '' RouteId: '7' StartSegmentIndex: 1 EndSegmentIndex: 2"
        " NavSessionId: 'S'" +
        edge5 + edge6}},
      {ask<ClearNavSessionIdRequest>("NavSessionIds: ['A', 'B', 'C']"),
       {stopped(""), stopped("Status: 2"), stopped(""), stopped("")},
       {"ok NavSessionIds: ['A', 'C']"}},
      {ask<ClearNavSessionIdRequest>("NavSessionIds: ['A', 'B']"),
       {stopped("")},
       {"ok NavSessionIds: 'A'"}},
      {ask<ClearNavSessionIdRequest>(), {stopped("")}, {"ok"}},
  };
}

std::vector<Row> searchRows() {
  const Question search = ask<SearchPoi>("PoiSearch {RequestId: 9 SearchType: 2 SortBy: 1}");
  const std::string found = "ok Status: 0 Response {RequestId: 9 Source: 1 ";
  const Package ad =
      package("bannerAds", "ProtoBannerAdsResp", "ClickUrl: 'c' ImageUrl: 'i' ImgData: 'd'");
  const std::string banner = " BannerAd {ClickUrl: 'c' ImageUrl: 'i' ImageData: 'd'} ";
  const Question address =
      ask<AutocompleteAddress>("Req {RequestId: 9 PartialAddress {City: 'T'}}");
  const Question here = ask<ReverseGeocodeRequest>("Req {RequestId: 9}");
  return {
      {search,
       {ad,
        package("SearchPoi", "ProtoPoiSearchResp",
                "TotalCount: 30 Pois {PoiId: 11 AvgRating: 4 Popularity: 5 IsRatingEnable: true"
                " BizPoi {Brand: 'Cafe' PhoneNumber: '1' CategoryId: '22x' Navigable: true"
                " Price: '$' Address " +
                    stop +
                    "} BasePoiExtraInfo {ShortMessage: 's' Message: 'm' SourceAdId: 'ad'"
                    " RatingNumber: 6 ExtraProperties {Key: 'hasDeals' Value: 'true'}"
                    " ExtraProperties {Key: 'hasAdsMenu' Value: 'false'}}}"
                    " SponsorPois {PoiId: 12 BusinessHour: '9-5' Ad {SourceAdId: '77'"
                    " AdSource: 'src' Message: 'm' ShortMessage: 's'}"
                    " ExtraProperties {Key: 'hasPoiMenu' Value: 'true'}}"),
        ad},
       {found + banner + banner +
        "TotalAvailableResults: 30 Results {HasCoupon: true HasMenu: false Poi {PoiId: 11"
        " Rating: 4 Popularity: 5 Name: 'Cafe' Phone: '1' CategoryIds: 22 Navigable: true"
        " PriceRange: '$' Description: 'm' AdID: 'ad'" +
        place + attribute("hasDeals", "true") + attribute("hasAdsMenu", "false") +
        attribute("shortMessage", "s") + attribute("ratingNumber", "6") +
        attribute("isRatingEnable", "true") +
        "}} SponsoredResults {AdId: 77 AdSource: 'src' ShortMessage: 's' HasCoupon: false"
        " HasMenu: true Poi {PoiId: 12 Rating: 0 Popularity: 0 BusinessHours: '9-5' AdID: '77'"
        " Description: 'm'" +
        attribute("hasPoiMenu", "true") + attribute("ratingNumber", "0") +
        attribute("isRatingEnable", "false") + "}}}"}},
      {search,
       {package("OneBox", "ProtoOneBoxSearchResp",
                "TotalCount: '2 or so' ExactMatchStatus: 'not_exact_match' Pois {PoiId: 11}"
                " SuggestionItem {DisplayLabel: 'Tea?' QueryStr: 'tea'}"
                " AddressItem {Latitude: 100000 Lotitude: 200000 StopType: 4 Label: 'XYZ'"
                " FirstLine: 'f' City: 'c' State: 's' ZipCode: 'z' Country: 'n' Street: 't'}")},
       {found +
        "Status: 2 TotalAvailableResults: 2 Suggestion {DisplayLabel: 'Tea?' SearchRequest {"
        " RequestId: 9 SortBy: 1 SearchType: 1 QueryString: 'tea' FirstResultIndex: 0}}"
        " Results {Poi {Name: 'XYZ' AirportCode: 'XYZ' Location {Latitude: 1 Longitude: 2}"
        " Address {FormattedAddress: 'f' City: 'c' Province: 's' PostalCode: 'z' Country: 'n'"
        " StreetName: 't'}}} Results {HasCoupon: false HasMenu: false"
        " Poi {PoiId: 11 Rating: 0 Popularity: 0" +
        attribute("isRatingEnable", "false") + "}}}"}},
      {search,
       {package("ValidateAirport", "ProtoValidateAirportResp",
                "AirportStops {Message: 'nowhere'} AirportStops {Message: 'Big: XYZ'"
                " Stop {Lat: 100000 Lon: 200000 City: 'Town' Label: 'XYZ'}}")},
       {found + "Results {Poi {Name: 'Big' AirportCode: 'XYZ'" + place + "}}}"}},
      {search,
       {package("AutoSuggestList", "ProtoAutoSuggestListResp",
                "SuggestItem {Lat: 1.5 Lon: 2.5 Showterm: 'Tea' SearchTerm: 'tea'}")},
       {found + "Suggestion {DisplayLabel: 'Tea' SearchRequest {QueryString: 'tea'"
                " NearPoi {Location {Latitude: 1.5 Longitude: 2.5}}}}}"}},
      {search, {ad}, {"error RequestId: 9 Error: 1"}},
      {search,
       {package("SearchPoi", "ProtoPoiSearchResp", refusal + "Pois {}"), ad},
       {"ok Status: 7 StatusString: 'no' Response {RequestId: 9 Source: 1" + banner + "}"}},
      {search,
       {{"searchpoi", ""}, {"SearchPoi", ""}, {"bannerAds", "\xff"}},
       {found + "TotalAvailableResults: 0}"}},
      {search, {{"searchpoi", ""}}, {"error RequestId: 9 Error: 1"}},
      {address,
       {package("ValidateAddress", "ProtoValidateAddressResp", "Addresses " + stop)},
       {"ok RequestId: 9 Status: 1 PartialAddress {City: 'T'} Matches {Poi {" + place + "}}"}},
      {address,
       {package("ValidateAddress", "ProtoValidateAddressResp", refusal)},
       {"error RequestId: 9 Error: 2"}},
      {here,
       {package("any", "ProtoReverseGeocodingResp", "Stop " + stop), {"any", ""}},
       {"ok RequestId: 9 Status: 1 Poi {" + place + "}"}},
      {here,
       {package("any", "ProtoReverseGeocodingResp", refusal)},
       {"error RequestId: 9 Error: 2 ErrorString: 'no'"}},
  };
}

std::vector<Row> serviceRows() {
  const std::string incident =
      " Incidents {Type: 1 Severity: 2 LaneClosed: 3 Id: 12345678901 AlertId: 'a' Lat: 4 Lon: 5"
      " Delay: 6 EdgeID: 7 Msg: 'm' CrossSt: 'c' ";
  const std::string summary =
      " NumAlerts: 1 TotalDelay: 2 TimeStamp: 3 TrafficSegments {Length: 1 PostedSpeed: 2 Delay: 3"
      " TravelTime: 4 AvgSpeed: 5 SlowestSpeed: 6 JamTrend: 7 Time: 8 Name: 'n'"
      " TmcIDs: ['x', 'y'] Incidents {Type: 1}} ";
  const std::string eta = " EtaResults {StaticEta: 1 DynamicEta: 2 Distance: 3.5 ";
  const std::string ad =
      "{AdsId: 1 InitialViewTime: 2 DetailViewTime: 3 PoiViewTime: 4 ExpirationTime: 5"
      " AdsUrl: 'u' ";
  return {
      {ask<GetTrafficSummary>(),
       {package("Traffic_Summary", "ProtoTrafficSummaryResp", "TrafficSummary {" + summary + "}")},
       {"ok Status: 0 ErrorMessage: ''" + summary}},
      {ask<GetTrafficAlerts>("RoutePathId: '12'"),
       {package("Traffic_Alerts_Moving_Map", "ProtoTrafficAlertsMovingMapResp",
                refusal + "TotalDelay: 8 IsIncidentAvoidable: true" + incident + "LocationAudio" +
                    clip(1) + "StreetAudio" + clip(2) + "}")},
       {"ok RoutePathId: '12' " + refusal + "TotalDelay: 8 IsIncidentAvoidable: true" + incident +
        "LocationAudio" + audio(1) + "StreetAudio" + audio(2) + "}"}},
      {ask<GetEta>("RequestId: 9 Nav {AvoidTraffic: true}"),
       {package("GET_ETA", "ProtoETAResp", eta + "}" + eta + "}")},
       {"ok EtaResp {Status: 1 StatusString: '' RequestId: 9" + eta +
        "EtaParameters {AvoidTraffic: true}}" + eta + "}}"}},
      {ask<GetEta>("RequestId: 9"),
       {package("GET_ETA", "ProtoETAResp", refusal)},
       {"error Error: 1 ErrorString: 'no' RequestId: 9"}},
      {ask<GetMissingAudio>(),
       {package("GetMissingAudio", "ProtoAudioResp", "AudioData" + clip(1))},
       {"ok Status: 0 StatusMessage: '' AudioData" + audio(1)}},
      {ask<GetMissingAudio>(),
       {package("GetMissingAudio", "ProtoAudioResp", refusal + "AudioData" + clip(1))},
       {"ok Status: 7 StatusMessage: 'no'"}},
      {ask<GetBillBoardAdsRequest>(),
       {package("BillBoardAds", "ProtoBillBoardAdsResp",
                "BillBoardAds " + ad + "AdsSource: 's' GeoFence {Distance: 6 Lat: 7 Lon: 8}}" +
                    "BillBoardAds " + ad + "}")},
       {"ok Ads " + ad + "Distance: 6 Lat: 7 Lon: 8} Ads " + ad + "}"}},
      {ask<GetBillBoardAdsRequest>(),
       {package("BillBoardAds", "ProtoBillBoardAdsResp", refusal)},
       {"error Error: 1 ErrorString: 'no'"}},
      {ask<CrashLogUploadRequest>(), {{"any", bytes("0800")}}, {"ok Status: 0"}},
      {ask<CrashLogUploadRequest>(),
       {package("any", "ProtoClientLoggingResp", refusal)},
       {"ok Status: 1 ErrorMessage: 'no'"}},
  };
}

std::vector<Row> speechRows() {
  const auto heard = [](const std::string& reply, const std::string& answer) {
    return Row{ask<DsrInitializeRecognitionEngine>("RecType: 0 AudioFormat: 1 Location {}"),
               {package("any", "ProtoDSRResp", reply)},
               {answer}};
  };
  const auto parse = [](const std::string& text) {
    return "Status: 200 Results {Parses {ParseType: " + text + "}}}";
  };
  const std::string spoken =
      "ok CommandType: 4 Search {FirstResultIndex: 0 MaxNumberOfResults: 10 SearchEntryMode: 2 ";
  const std::string poi =
      "{PoiId: 11 Rating: 0 Popularity: 0" + attribute("isRatingEnable", "false") + "}";
  return {
      heard(refusal, "error Code: 4 ErrorString: 'no'"),
      heard("Status: 200", "error Code: 5"),
      heard(parse("4 CommandParse {Command: 'map'"), "error Code: 5"),
      heard(parse("7 CommandParse {Command: 'weather'"), "error Code: 5"),
      heard(parse("7 CommandParse {Command: 'drive'"), "error Code: 5"),
      heard(parse("1 PoiQueryParse {Command: 'search'"), "error Code: 5"),
      heard(parse("2 PoiResulstParse {Command: 'search'"), "error Code: 5"),
      heard(parse("1 PoiQueryParse {Command: 'DRIVE' SearchLocation " + stop),
            "ok CommandType: 1 NavPoi {" + place + "}"),
      heard(parse("5 AirportParse {Command: 'drive' Airport {PoiId: 11}"),
            "ok CommandType: 1 NavPoi " + poi),
      heard(parse("7 CommandParse {Command: 'drive work'"), "ok CommandType: 3 NavPoi {}"),
      heard(parse("7 CommandParse {Command: 'resume'"), "ok CommandType: 13 NavPoi {}"),
      heard(parse("7 CommandParse {Command: 'map home'"), "ok CommandType: 6 Poi {}"),
      heard(parse("3 AddressParse {Command: 'map' Address: 'current location'"),
            "ok CommandType: 8 Poi {}"),
      heard(parse("6 PersonalizedParse {Command: 'map' Location " + stop),
            "ok CommandType: 5 Poi {" + place + "}"),
      heard(parse("2 PoiResulstParse {Command: 'search' Name: 'tea' SearchResults {PoiId: 11}"),
            spoken + "QueryString: 'tea' CategoryToSearch: 4 NearPoi " + poi + "}"),
      heard(parse("3 AddressParse {Command: 'search' Stop {City: 'Town' State: 'ST'}"),
            spoken + "QueryString: ', Town, ST' CategoryToSearch: 5}"),
      heard(parse("6 PersonalizedParse {Command: 'search' Label: 'Mum' Type: RECENT_STOP"),
            spoken + "QueryString: 'Mum' CategoryToSearch: 8}"),
      heard(parse("7 CommandParse {Command: 'drive home'") +
                " PromptItem {Elements {Rule {Id: 3 IntArgs: [4, 5]"
                " Elements {Message {Info {Id: 7 Version: 1 Data: 'mp3'}}}"
                " Elements {Message {Elements {Message {Info {Id: 7}}}"
                " Elements {Message {Info {Id: 8}}}}}}}}",
            "ok CommandType: 2 NavPoi {} Prompts {Id: 3 IntArgs: [4, 5]"
            " NodeArgs {Data {AudioId: 7 AudioVersion: '1' AudioData: 'mp3'}}"
            " NodeArgs {Data {AudioData: 'mp3'} Data {}}}"),
  };
}

struct Family {
  const char* name;
  std::vector<Row> (*rows)();
};
void PrintTo(const Family& family, std::ostream* stream) { *stream << family.name; }

struct Replies : testing::TestWithParam<Family> {};

TEST_P(Replies, BecomeTheirEvents) {
  for (const auto& [question, reply, answers] : GetParam().rows())
    EXPECT_EQ(question.answersTo(reply), question.spell(answers)) << question.description();
}

TEST_P(Replies, AreAnsweredOnceHoweverTheyAreDamaged) {
  // Beside the answer come only results without a status: a route's guidance and its end.
  const auto isAnswer = [](const std::string& text) {
    return text.starts_with("error") || text.starts_with("ok Status");
  };
  for (const Row& row : GetParam().rows())
    for (size_t i = 0; i < row.reply.size(); ++i)
      feedDamaged(row.reply[i].data, [&](const std::string& damaged) {
        std::vector<Package> reply = row.reply;
        reply[i].data = damaged;
        const Texts answers = row.question.answersTo(reply);
        ASSERT_TRUE(answers.size() == 1 || std::ranges::count_if(answers, isAnswer) == 1)
            << row.question.description() << testing::PrintToString(answers);
      });
}

INSTANTIATE_TEST_SUITE_P(, Replies,
                         testing::Values(Family{"Plans", planRows},
                                         Family{"Navigation", navigationRows},
                                         Family{"Search", searchRows},
                                         Family{"Services", serviceRows},
                                         Family{"Speech", speechRows}));

TEST_F(WithServer, RepliesLaidByHandArriveWholeEvenByteByByte) {
  const std::string start = bytes(
      "78000000 00000000 11000000 50726f746f5f4d756c74695f526f757465 5b000000"
      "08002253 0807 1a22080010001800 2007 28003216088407100120840728014803507d58006a0405000000"
      "222b0a1a 000501000032000000000000000301d2a33900ec3345ff110e00 12074d61696e205374"
      "1a0401000000 2a025331"
      "1d000000 00000000 11000000 50726f746f5f526f7574655f417564696f 00000000"
      "19000000 00000000 0d000000 50726f746f5f4d617054696c65 00000000 00000000");
  ASSERT_EQ(sampleStart(), start);
  reformatter.SetServiceMapping(locator());
  server.misbehave(Fault::ByteByByte);

  EXPECT_THAT(ask<GetRoutePlan>("Nav {Waypoints {}}").send().get(),
              testing::ElementsAre(testing::AllOf(
                  HasSubstr("TotalTimeInSeconds: 60 TotalDistanceInMeters: 1002 RouteName: \"7\""),
                  HasSubstr("Route { Latitude: 37.7839 Longitude: -122.4194 }"))));
  EXPECT_THAT(ask<SearchPoi>("PoiSearch {RequestId: 1 SearchType: 2}").send().get(),
              testing::ElementsAre(HasSubstr("PoiId: 11 Name: \"Cafe\"")));

  auto results = std::make_shared<Collector<NavigationResponse>>();
  auto done = results->promise.get_future();
  reformatter.HandleDataServiceAdapterReq(
      eventOf<StartNavigation>("Nav {Waypoints {}}"),
      [results = std::move(results)](auto& result) { results->add(*result); });
  const auto parts = done.get();
  ASSERT_EQ(parts.size(), 3u);
  EXPECT_TRUE(parts[2].getCompleted());
  const Segment segment = parts[0].getRoutes(0).getSegments(0);
  EXPECT_EQ(segment.getTurn().getDisplayStreetName(), "Main St");
  EXPECT_EQ(segment.getLengthInMeters(), 1002);
  EXPECT_NEAR(segment.getDistanceToDestInMeters(), 1002, 0.5);
  EXPECT_NEAR(segment.getSpeedLimitInKMH(), 50, 0.5);
  EXPECT_NEAR(segment.getEdges(0).getLengthInMeters(), 1002, 0.5);
  EXPECT_DOUBLE_EQ(segment.getEdges(0).getPoints(1).getLatitude(), 37.7839);
}

TEST(Incident, IsWordedForTheHost) {
  const std::pair<const char*, const char*> cases[] = {
      {"Type: 1 CrossSt: 'Elm' Msg: 'Crash' LaneClosed: 2 Delay: 60",
       "ShortSummary: 'Near Elm Crash 2 lanes closed' IncidentType: 1 DelayInSeconds: 60"
       " ImageURL: 'traffic_accident_unfocused.png'"},
      {"Type: 8 LaneClosed: 99",
       "ShortSummary: ' 99 road closed' IncidentType: 5"
       " ImageURL: 'traffic_incident_unfocused.png'"},
      {"Type: 5", "ImageURL: 'traffic_incident_unfocused.png'"},
  };
  for (const auto& [incident, expected] : cases) {
    const Public::TrafficIncident shown;
    ConvertIncident(eventOf<TrafficIncident>(incident), shown);
    EXPECT_EQ(textOf(shown), textOf(eventOf<Public::TrafficIncident>(expected)));
  }
}

}  // namespace
}  // namespace server_tests
