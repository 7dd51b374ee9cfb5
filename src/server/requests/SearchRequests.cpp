#include "messages/server/ProtoAutoSuggestListReq.pb.h"
#include "messages/server/ProtoOneBoxSearchReq.pb.h"
#include "messages/server/ProtoPoiSearchReq.pb.h"
#include "messages/server/ProtoReverseGeocodingReq.pb.h"
#include "messages/server/ProtoValidateAddressReq.pb.h"
#include "messages/server/ProtoValidateAirportReq.pb.h"
#include "server/OffboardDataReformatter.h"
#include "server/common/CopyIfPresent.h"
#include "server/requests/Positions.h"

namespace Qz::Offboard {
namespace {

using namespace protocol;
using Internal::SearchAlongInfo;
using Internal::SearchPoi;
using Poi = Proxies::PoiServiceProxy;
using Public::PoiSearchRequest;

constexpr int usualPageSize = 200;
constexpr size_t shortestSuggestionQuery = 3;  // in bytes
constexpr int anyCategory = -1;

// The servers' numbers.
enum SearchArea { nearAPlace = 5, alongTheRoute = 7 };
enum ItemType { poiAnchor = 28, routeItem = 117, oneBoxAnchor = 118, destinationItem = 119 };
enum SearchOrigin { typedNear = 1, spokenNear = 2, typedAlong = 3, spokenAlong = 4 };
enum DistanceUnit { oneBoxUnit = 1, poiUnit = 7230 };

bool isAlongRoute(const PoiSearchRequest& search) {
  return search.hasSearchMode() && search.getSearchMode() != Public::SearchMode_0;
}

SearchOrigin originOf(const PoiSearchRequest& search) {
  const bool spoken = search.getSearchEntryMode() == Public::SearchEntryMode_Speech;
  if (isAlongRoute(search)) return spoken ? spokenAlong : typedAlong;
  return spoken ? spokenNear : typedNear;
}

ProtoSearchItem itemOf(const SearchAlongInfo& event, Public::SearchMode mode) {
  ProtoSearchItem item;
  if (!event.hasRouteIndex()) return item;
  Common::TaggedLog{"OffboardDataReformatter"}("Search along type.");
  item.set_type(routeItem);
  ProtoOneBoxRoute& message = *item.mutable_oneboxroute();
  const Internal::RouteIndex index = event.getRouteIndex();
  message.set_routeid(index.getRouteId());
  message.set_edgeid(index.getEdgeId());
  message.set_shapepointid(index.getShapePointId());
  message.set_range(event.getSearchAlongRangeInMeters());
  message.set_searchalongtype(mode == Public::SearchMode_1 ? 0 : 1);
  if (event.hasCurrentLocation()) {
    message.set_currentlat(latitudeOf(event.getCurrentLocation()));
    message.set_currentlon(longitudeOf(event.getCurrentLocation()));
  }
  TO_MESSAGE_IF_PRESENT(NavSessionId, navsessionid);

  const int last = event.routeLocationCount() - 1;
  for (int i = 0; i < last; ++i) placeAt(*item.add_points(), event.getRouteLocation(i));
  if (last >= 0) placeAt(*item.mutable_dest(), event.getRouteLocation(last));
  return item;
}

// What the one-box search and the search for places have in common.
template <typename Message>
Message pagedSearch(const SearchPoi& search, ItemType anchorType) {
  const PoiSearchRequest event = search.getPoiSearch();
  Message message;
  message.set_transactionid(event.getRelatedTransactionId());
  TO_MESSAGE_IF_PRESENT(QueryString, searchstring);
  message.set_searchtype(isAlongRoute(event) ? alongTheRoute : nearAPlace);
  message.set_searchfromtype(originOf(event));
  const int pageSize =
      event.hasMaxNumberOfResults() ? event.getMaxNumberOfResults() : usualPageSize;
  message.set_maxresult(pageSize);
  message.set_pagenumber(pageSize > 0 ? event.getFirstResultIndex() / pageSize : 0);
  if (event.hasNearPoi()) {
    ProtoSearchItem& anchor = *message.add_searchitems();
    anchor.set_type(anchorType);
    *anchor.mutable_stop() = Messages::stopOfPlace(event.getNearPoi());
  }
  if (isAlongRoute(event) && search.hasRouteInfo())
    *message.add_searchitems() = itemOf(search.getRouteInfo(), event.getSearchMode());
  return message;
}

ProtoOneBoxSearchReq oneBoxSearch(const SearchPoi& search) {
  auto message = pagedSearch<ProtoOneBoxSearchReq>(search, oneBoxAnchor);
  message.set_distanceunit(oneBoxUnit);
  message.set_sponsorlistingnumber(0);
  const SearchAlongInfo route = search.getRouteInfo();
  if (isAlongRoute(search.getPoiSearch()) && route.routeLocationCount() > 0) {
    ProtoSearchItem& destination = *message.add_searchitems();
    destination.set_type(destinationItem);
    placeAt(*destination.mutable_dest(), route.getRouteLocation(route.routeLocationCount() - 1));
  }
  return message;
}

ProtoPoiSearchReq poiSearch(const SearchPoi& search) {
  const PoiSearchRequest event = search.getPoiSearch();
  auto message = pagedSearch<ProtoPoiSearchReq>(search, poiAnchor);
  const int64_t category = event.hasCategoryToSearch() ? event.getCategoryToSearch() : anyCategory;
  message.set_categoryid(static_cast<int32_t>(category < anyCategory ? -category : category));
  message.set_distanceunit(poiUnit);
  message.set_radiusinmeter(0);
  message.set_sponsorlistingnumber(1);
  message.set_ismostpopular(search.getIsPopularSearch());
  if (event.hasSortBy()) message.set_sorttype(event.getSortBy() - 1);
  return message;
}

ProtoValidateAirportReq airportSearch(const PoiSearchRequest& event) {
  ProtoValidateAirportReq message;
  TO_MESSAGE_IF_PRESENT(QueryString, airportname);
  TO_MESSAGE_IF_PRESENT(QueryString, region);
  const Public::PointOfInterest near = event.getNearPoi();
  if (near.hasAirportCode()) {
    message.set_airportname(near.getAirportCode());
    message.set_region(near.getAirportCode());
  }
  if (near.hasAddress()) message.set_region(near.getAddress().getCountry());
  return message;
}

ProtoAutoSuggestListReq suggestionSearch(const PoiSearchRequest& event) {
  ProtoAutoSuggestListReq message;
  message.set_transactionid(event.getRelatedTransactionId());
  message.set_querystr(event.getQueryString());
  message.set_listsize(event.getMaxNumberOfResults());
  if (const auto near = event.getNearPoi(); near.hasLocation()) {
    message.set_lat(near.getLocation().getLatitude());
    message.set_lon(near.getLocation().getLongitude());
  }
  return message;
}

Internal::SearchPoiResponse noSuggestions(const PoiSearchRequest& search) {
  Internal::SearchPoiResponse result;
  result.setStatus(0)
      .mutableResponse()
      .setStatus(Public::SearchStatus_Other)
      .setRequestId(search.getRequestId())
      .setTotalAvailableResults(0);
  return result;
}

ProtoValidateAddressReq addressSearch(const Public::AutocompleteAddressRequest& event) {
  ProtoValidateAddressReq message;
  if (!event.hasPartialAddress()) return message;
  const Public::Address address = event.getPartialAddress();
  message.set_addressline(address.getCity().empty()
                              ? "<ALL>=" + address.getFormattedAddress()
                              : "<HOUSE_NUMBER,STREET>=" + address.getFormattedAddress() +
                                    ";<CITY,STATE,POSTAL_CODE>=" + address.getCity());
  message.set_addrsearchid(event.getRelatedTransactionId());
  message.set_transactionid(event.getRelatedTransactionId());
  return message;
}

}  // namespace

void OffboardDataReformatter::SendRequestToOffboard(const Request<SearchPoi>& request) {
  const PoiSearchRequest search = request.event.getPoiSearch();
  if (!search.hasRequestId()) return;
  if (!search.hasSearchType()) return makeReplyHandler(request)->Refuse();
  const Entry entry{Entry::Search, search.getRequestId()};
  switch (search.getSearchType()) {
    case Public::SearchType_OneBox:
      return Send(request, Poi::OneBoxSearch, oneBoxSearch(request.event), nullptr, entry);
    case Public::SearchType_Poi:
      return Send(request, Poi::SearchPOI, poiSearch(request.event), nullptr, entry);
    case Public::SearchType_Airport:
      return Send(request, Poi::ValidateAirport, airportSearch(search), nullptr, entry);
    case Public::SearchType_Suggestion:
      if (search.getQueryString().size() < shortestSuggestionQuery)
        return request.succeed(noSuggestions(search));
      return Send(request, Proxies::CommonProxy::GetAutoSuggestList, suggestionSearch(search),
                  nullptr, entry);
  }
}

void OffboardDataReformatter::SendRequestToOffboard(
    const Request<Internal::AutocompleteAddress>& request) {
  if (!request.event.hasReq()) return;
  Send(request, Poi::ValidateAddress, addressSearch(request.event.getReq()), nullptr,
       Entry{Entry::Search, request.event.getReq().getRequestId()});
}

void OffboardDataReformatter::SendRequestToOffboard(
    const Request<Internal::ReverseGeocodeRequest>& request) {
  if (!request.event.hasReq()) return;
  ProtoReverseGeocodingReq message;
  message.set_latitude(latitudeOf(request.event.getReq().getLoc()));
  message.set_longitude(longitudeOf(request.event.getReq().getLoc()));
  Send(request, Proxies::NavServiceProxy::ReverseGeocoding, message);
}

void OffboardDataReformatter::SendRequestToOffboard(
    const Request<Public::CancelPoiSearchRequest>& request) {
  log("Receive cancel poi search request");
  Withdraw({Entry::Search, request.event.getRequestId()});
}

}  // namespace Qz::Offboard
