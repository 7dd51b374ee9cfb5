/*
 * Describes the server actions as constant rows that can be called like functions. A row holds
 * only its ServerAction; a call passes that action, the url, the message and the handler to Send
 * of the proxy that the row belongs to, and gives the caller the RequestPtr. Rows are bound to
 * their proxy at compile time and share no changing state. Where a caller has strings, raw data or
 * finished requests in place of a message, ordinary functions do the work.
 */
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "messages/Constants.h"
#include "server/transport/NetworkProxy.h"

namespace com::quilfex::framework::protocol {
// Declarations are enough here, because a row takes its message only by reference. Code that calls
// a row must include the generated header of that message, since the type has to be complete
// there.
class ProtoAudioReq;
class ProtoAutoSuggestListReq;
class ProtoBillBoardAdsReq;
class ProtoCheckSelectedDeviationReq;
class ProtoClientLoggingReq;
class ProtoDecimatedMultiRouteReq;
class ProtoDecimatedMultiRouteWithSegmentReq;
class ProtoDynamicRouteReq;
class ProtoETAReq;
class ProtoExtraEdgeReq;
class ProtoOneBoxSearchReq;
class ProtoPoiSearchReq;
class ProtoReverseGeocodingReq;
class ProtoSelectionRouteReq;
class ProtoStaticRouteReq;
class ProtoTrafficAlertsMovingMapReq;
class ProtoTrafficAvoidIncidentsRerouteReq;
class ProtoTrafficAvoidSelectedSegRerouteReq;
class ProtoTrafficMinDelayRerouteReq;
class ProtoTrafficSelectedRerouteReq;
class ProtoTrafficStaticAvoidSelectedSegRerouteReq;
class ProtoTrafficStaticMinDelayRerouteReq;
class ProtoTrafficSummaryReq;
class ProtoValidateAddressReq;
class ProtoValidateAirportReq;
}  // namespace com::quilfex::framework::protocol

// The servers' actions, by the proxy whose profile and positions travel with them. A row is called
// like a function, from any thread:
//   NavServiceProxy::GetStaticRoute(url, message, handler[, ownProfile, ownFix])
namespace Qz::Proxies {

// An aggregate without a constructor: the outer braces of a row fill ProxyMethod, the inner ones
// its ServerAction. Designated fields must keep the order in which ServerAction declares them. A
// field left out takes its default from there, which need not be zero.
template <typename Proxy, typename Message>
struct ProxyMethod {
  ServerAction action;

  // Own takes the optional trailing arguments: none, the profile, or the profile and the fix. Send
  // settles what a missing one means.
  template <typename... Own>
  RequestPtr operator()(const std::string& url, const Message& message, HandlerPtr handler,
                        const Own&... own) const {
    // Proxy is still incomplete while its rows are being declared. That works because this body is
    // compiled only for a call, when Proxy is complete. The handler came by value and is moved on,
    // so the row keeps nothing of the call.
    return Proxy::GetInstance()->Send(action, url, message, std::move(handler), own...);
  }
};

// The derived struct passes itself as Proxy, so a row in PoiServiceProxy sends through
// PoiServiceProxy::GetInstance(). Moving a row to another struct therefore changes whose profile
// and positions travel with it.
template <typename Proxy>
struct ServiceProxy : ProcessWideProxy<Proxy> {
  // Without a type: the action's message is not defined here, and any is taken.
  template <typename Message = CServerRequest::Message>
  using Method = ProxyMethod<Proxy, Message>;
};

struct NavServiceProxy : ServiceProxy<NavServiceProxy> {
  static constexpr Method<protocol::ProtoStaticRouteReq> GetStaticRoute{
      {Constants::ACTION_STATIC_ROUTE}};
  // Only this row and the next two set streamedReply; the others keep the default of ServerAction.
  static constexpr Method<protocol::ProtoDynamicRouteReq> GetChunkedDynamicRoute{
      {.name = Constants::ACTION_CHUNKED_DYNAMIC_ROUTE, .streamedReply = true}};
  static constexpr Method<protocol::ProtoSelectionRouteReq> GetChunkSelectionRoute{
      {.name = Constants::ACTION_CHUNK_SELECTION_ROUTE, .streamedReply = true}};
  static constexpr Method<protocol::ProtoCheckSelectedDeviationReq> ChunkedCheckSelectedDeviation{
      {.name = Constants::ACTION_CHUNK_CHECK_SELECTED_DEVIATION, .streamedReply = true}};
  // With Method<> the compiler accepts any message, so a wrong one goes unnoticed here, while a
  // typed row refuses it.
  static constexpr Method<> GetDecimatedRoute{{"Decimated_Route"}};
  // Constants with the prefix PACKAGE_ or SERVICE_ serve as action names just like those with
  // ACTION_.
  static constexpr Method<protocol::ProtoDecimatedMultiRouteReq> GetDecimateMultiRoute{
      {Constants::PACKAGE_DECIMATED_MULTI_ROUTE}};
  static constexpr Method<protocol::ProtoDecimatedMultiRouteWithSegmentReq>
      GetDecimateMultiRouteWithSegment{{Constants::ACTION_DECIMATED_MULTI_ROUTE_WITH_SEGMENT}};
  // Sets only repeatsOfFullForm to 0; repeats keeps its default.
  static constexpr Method<protocol::ProtoETAReq> GetETA{
      {.name = Constants::ACTION_GET_ETA, .repeatsOfFullForm = 0}};
  static constexpr Method<protocol::ProtoExtraEdgeReq> GetExtraEdge{
      {Constants::ACTION_GET_EXTRA_EDGE}};
  static constexpr Method<protocol::ProtoReverseGeocodingReq> ReverseGeocoding{
      {Constants::ACTION_REVERSE_GEOCODING}};
  static constexpr Method<protocol::ProtoTrafficAlertsMovingMapReq> GetTrafficAlertsMovingMap{
      {.name = Constants::ACTION_TRAFFIC_ALERTS_MOVING_MAP, .repeats = 0}};  // the asker repeats
  static constexpr Method<protocol::ProtoTrafficSummaryReq> GetTrafficSummary{
      {Constants::ACTION_TRAFFIC_SUMMARY}};
  static constexpr Method<> GetTrafficTile{
      {.name = Constants::SERVICE_TRAFFIC_MAP, .priority = 1, .repeats = 0}};
  static constexpr Method<protocol::ProtoTrafficAvoidIncidentsRerouteReq>
      GetTrafficAvoidIncidentsReroute{{Constants::ACTION_TRAFFIC_AVOID_INCIDENTS_REROUTE}};
  static constexpr Method<protocol::ProtoTrafficSelectedRerouteReq> GetTrafficSelectedReroute{
      {Constants::ACTION_TRAFFIC_SELECTED_REROUTE}};
  // This row and the next take the same message type and differ only in their action, so the
  // compiler cannot catch a mix-up. The same holds for the three pairs of Deci and plain reroutes
  // that follow.
  static constexpr Method<protocol::ProtoTrafficAvoidSelectedSegRerouteReq>
      GetTrafficAvoidSelectedSegDeciReroute{
          {Constants::ACTION_TRAFFIC_AVOID_SELECTED_SEG_DECI_REROUTE}};
  static constexpr Method<protocol::ProtoTrafficAvoidSelectedSegRerouteReq>
      GetTrafficAvoidSelectedSegReroute{{"Traffic_Avoid_Selected_Seg_Reroute"}};
  static constexpr Method<protocol::ProtoTrafficMinDelayRerouteReq> GetTrafficMinDelayDeciReroute{
      {Constants::ACTION_TRAFFIC_MIN_DELAY_DECI_REROUTE}};
  static constexpr Method<protocol::ProtoTrafficMinDelayRerouteReq> GetTrafficMinDelayReroute{
      {"Traffic_Min_Delay_Reroute"}};
  static constexpr Method<protocol::ProtoTrafficStaticAvoidSelectedSegRerouteReq>
      GetTrafficStaticAvoidSelectedSegDeciReroute{
          {Constants::ACTION_TRAFFIC_STATIC_AVOID_SELECTED_SEG_DECI_REROUTE}};
  static constexpr Method<protocol::ProtoTrafficStaticAvoidSelectedSegRerouteReq>
      GetTrafficStaticAvoidSelectedSegReroute{{"Traffic_Static_Avoid_Selected_Seg_Reroute"}};
  static constexpr Method<protocol::ProtoTrafficStaticMinDelayRerouteReq>
      GetTrafficStaticMinDelayDeciReroute{
          {Constants::ACTION_TRAFFIC_STATIC_MIN_DELAY_DECI_REROUTE}};
  static constexpr Method<protocol::ProtoTrafficStaticMinDelayRerouteReq>
      GetTrafficStaticMinDelayReroute{{"Traffic_Static_Min_Delay_Reroute"}};
  // Both rows carry the same action and accept any message, so only the url and the message can
  // tell a query from a report.
  static constexpr Method<> GetTrafficIncidentReport{{"Traffic_Incident_Report"}};
  static constexpr Method<> ReportTrafficIncident{{"Traffic_Incident_Report"}};
};

struct PoiServiceProxy : ServiceProxy<PoiServiceProxy> {
  static constexpr Method<protocol::ProtoPoiSearchReq> SearchPOI{
      {.name = Constants::ACTION_SEARCH_POI, .repeats = 0}};
  static constexpr Method<protocol::ProtoOneBoxSearchReq> OneBoxSearch{
      {.name = Constants::ACTION_ONE_BOX, .repeats = 0}};
  static constexpr Method<protocol::ProtoValidateAddressReq> ValidateAddress{
      {.name = Constants::ACTION_VALIDATE_ADDRESS, .repeats = 0}};
  // The two repeat settings are independent: here and in GetWeather repeats is 0 while
  // repeatsOfFullForm is 3.
  static constexpr Method<protocol::ProtoValidateAirportReq> ValidateAirport{
      {.name = Constants::ACTION_VALIDATE_AIRPORT, .repeats = 0, .repeatsOfFullForm = 3}};
  static constexpr Method<protocol::ProtoBillBoardAdsReq> GetBillBoardAds{
      {.name = Constants::ACTION_BILLBOARD_ADS, .repeatsOfFullForm = 0}};
  static constexpr Method<> GetBannerAds{{.name = Constants::PACKAGE_BANNER_ADS, .repeats = 0}};
  static constexpr Method<> GetWeather{
      {.name = "I18NWeather", .repeats = 0, .repeatsOfFullForm = 3}};
  static constexpr Method<> SentAddress{{"SentAddress"}};
  static constexpr Method<> ShareAddress{{"ShareAddress"}};
};

struct ResourceProxy : ServiceProxy<ResourceProxy> {
  static constexpr Method<protocol::ProtoClientLoggingReq> ClientLogging{
      {Constants::ACTION_CLIENT_LOGGING}};
  static constexpr Method<protocol::ProtoAudioReq> GetMissingAudio{
      {Constants::ACTION_GET_MISSING_AUDIO}};
  static constexpr Method<> SyncClientSettingData{{"SyncClientSettingData"}};
  static constexpr Method<> MisLogReport{{"MISReporting"}};
  static constexpr Method<> SearchLocation{{"LocationSearch"}};
  static constexpr Method<> StartUp{{"Startup"}};
  // Two names for one action: a change to this row's action needs the same change in the next.
  static constexpr Method<> CombinationSyncResource{{"CombinationSyncResource"}};
  static constexpr Method<> SyncResource{{"CombinationSyncResource"}};

  // A function and not a row, because callers give plain strings and need no generated header. A
  // profile or fix that is left out is passed on as an empty value.
  static RequestPtr GetCacheCities(const std::string& url, const std::string& lat,
                                   const std::string& lon, HandlerPtr handler,
                                   const ProfilePtr& ownProfile = {}, const GpsFixPtr& ownFix = {});
  static RequestPtr SyncServiceLocator(const std::string& url, const std::string& version,
                                       HandlerPtr handler, const ProfilePtr& ownProfile = {},
                                       const GpsFixPtr& ownFix = {});
};

struct CommonProxy : ServiceProxy<CommonProxy> {
  static constexpr Method<protocol::ProtoAutoSuggestListReq> GetAutoSuggestList{
      {Constants::ACTION_AUTO_SUGGEST_LIST}};
  static constexpr Method<> SyncNewStops{{"SyncNewStops"}};
  static constexpr Method<> FetchAllStops{{"FetchAllStops"}};
  static constexpr Method<> ConfirmRecentStops{{"ConfirmRecentStops"}};
  static constexpr Method<> SyncPreference{{"SyncPreference"}};
  static constexpr Method<> Logging{{"Logging"}};
  static constexpr Method<> Feedback{{"Feedback"}};
  static constexpr Method<> Dsm{{"Dsm"}};

  // Posts requests that the caller has made, in their order.
  static void SendRequests(const std::vector<RequestPtr>& requests);
};

// Derives from ProcessWideProxy directly, so it has no Method and cannot hold rows.
struct GpsUdpProxy : ProcessWideProxy<GpsUdpProxy> {
  // A GET, whose whole reply is one package.
  static RequestPtr GetGpsTrackingPolicy(const std::string& url, HandlerPtr handler);
  // Takes no handler, so there is no callback for a datagram.
  static RequestPtr SendGpsUDPRequest(const std::string& host, const std::string& port,
                                      std::string data);
};

}  // namespace Qz::Proxies
