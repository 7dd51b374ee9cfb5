/*
 * Answers place searches, address completion and reverse geocoding from the engine's services.
 * Each RequestAndResponse translates the event into the engine's terms, calls its service, and
 * either refuses on a failing code or fills a response and sends it with SuccessResponse. Both
 * kinds of POI search share responseWithoutResults and addResult, while the two address requests
 * share describe. The objects that the mutable accessors return are views, so writing to them
 * fills the response they came from.
 */
#include "onboard/places/PlaceRequests.h"

#include <algorithm>

#include "onboard/common/Positions.h"

namespace Qz::Onboard {
namespace {

using Common::Util;
using Items = MicroServicePoiQuery::Items;
using micro::ServicePoiQuery;
namespace SearchCode = micro::SearchCode;

// The engine is asked for this many at once, and a page is cut from the result afterwards.
constexpr unsigned mostItems = 100;  // whatever page the host asks for
constexpr int usualPageSize = 10;
// The radius when the host gives none: 5 x 1609.344 metres.
constexpr double fiveMiles = 8046.72;
// Any other sort order ranks by distance.
constexpr Public::SortBy byRelevance = Public::SortBy_4;

micro::BaseDoubleLatLon centreOf(const Public::PoiSearchRequest& search) {
  const Public::Location location = search.getNearPoi().getLocation();
  return {location.getLatitude(), location.getLongitude()};
}

// A missing coordinate is that of the point before.
MicroServicePoiQuery::Path pathOf(const Internal::SearchAlongInfo& route) {
  // Points (10, 20) and then latitude 11 alone give (10, 20) and (11, 20). A coordinate missing
  // from the first point is 0. An empty route gives an empty path.
  MicroServicePoiQuery::Path path;
  micro::BaseDoubleLatLon point{0, 0};
  for (const Public::Location& location : route.allRouteLocation()) {
    if (location.hasLatitude()) point.lat = location.getLatitude();
    if (location.hasLongitude()) point.lon = location.getLongitude();
    path.push_back(point);
  }
  return path;
}

// The total counts all items found and not just the page sent: 23 found with a page of 10 still
// reports 23. The status is the same when nothing was found.
Internal::SearchPoiResponse responseWithoutResults(int requestId, const Items& items) {
  Internal::SearchPoiResponse answer;
  answer.mutableResponse()
      .setRequestId(requestId)
      .setStatus(Public::SearchStatus_ExactMatch)
      .setSource(Public::DataSource_Onboard)
      .setTotalAvailableResults(static_cast<int>(items.size()));
  return answer;
}

// Returns the view of the place just added, so that a caller can set further fields in the answer.
// The formatted address holds door number and street only: "12" and "MAIN ST" give "12 MAIN ST",
// and without a door number no leading space is left.
Public::PointOfInterest addResult(Internal::SearchPoiResponse& answer, const micro::PoiItem& item) {
  Public::PointOfInterest place = answer.mutableResponse().addResults().mutablePoi();
  place.setPoiId(item.poiId).setName(item.name).setPhone(item.phone);
  place.mutableAddress()
      .setCity(item.city)
      .setProvince(item.state)
      .setCountry(item.country)
      .setStreetName(item.streetName)
      .setDoorNumber(item.doorNumber)
      .setFormattedAddress(item.doorNumber.empty() ? item.streetName
                                                   : item.doorNumber + " " + item.streetName);
  place.mutableLocation().setLatitude(item.position.lat).setLongitude(item.position.lon);
  return place;
}

// As the host gets it back, with the cross street for a name.
Public::Address inCapitals(const Public::Address& typed) {
  // Starts from an empty address, so a field not copied here reaches neither the query nor the
  // answer.
  Public::Address address;
  address.setFormattedAddress(Util::ToUpper(typed.getFormattedAddress()))
      .setStreetName(Util::ToUpper(typed.getStreetName()))
      .setDoorNumber(Util::ToUpper(typed.getDoorNumber()))
      .setCity(Util::ToUpper(typed.getCity()))
      .setProvince(Util::ToUpper(typed.getProvince()))
      .setCountry(Util::ToUpper(typed.getCountry()))
      .setPostalCode(Util::ToUpper(typed.getPostalCode()))
      .setName(Util::ToUpper(typed.getCrossStreetName()));
  return address;
}

micro::FullAddress queryOf(const Public::Address& address, const Public::Location& near) {
  micro::FullAddress query{.firstLine = address.getFormattedAddress(),
                           .center = positionOf(near),
                           .country = address.getCountry()};
  // Without a formatted address the street name alone is searched, without the door number.
  if (query.firstLine.empty()) query.firstLine = address.getStreetName();
  // Empty parts leave no stray comma: city "A", no province and postal code "9" give "A, 9".
  for (const std::string& part :
       {address.getCity(), address.getProvince(), address.getPostalCode()})
    if (!part.empty()) query.secondLine += (query.secondLine.empty() ? "" : ", ") + part;
  return query;
}

// Leaves the formatted address alone, so a caller that has one sets it afterwards. The position
// comes in the engine's integer units and placeAt turns it into degrees, whereas addResult copies
// its position unconverted.
void describe(const micro::CombinedAddress& found, Public::PointOfInterest& place) {
  place.mutableAddress()
      .setDoorNumber(found.houseNumber)
      .setStreetName(found.street)
      .setCrossStreetName(found.crossStreet)
      .setCity(found.city)
      .setProvince(found.state)
      .setPostalCode(found.zipCode)
      .setCountry(found.country);
  placeAt(place.mutableLocation(), found.latitude, found.longitude);
}

}  // namespace

int MicroPoiSearchRequest::Search(Items& items) {
  const Public::PoiSearchRequest asked = GetEvent().getPoiSearch();
  const micro::BaseDoubleLatLon centre = centreOf(asked);
  const double metres = GetEvent().hasRadiusInMeters() ? GetEvent().getRadiusInMeters() : fiveMiles;
  const bool isAlongRoute = asked.getSearchMode() != Public::SearchMode_0;
  const MicroServicePoiQuery::Path path = pathOf(GetEvent().getRouteInfo());

  // A query string takes precedence: if it is present, the category is ignored. The sort order
  // matters only in this branch, since the category searches take no rank.
  if (asked.hasQueryString()) {
    const std::string& name = asked.getQueryString();
    const auto rank = asked.getSortBy() == byRelevance ? ServicePoiQuery::RankByRelevance
                                                       : ServicePoiQuery::RankByDistance;
    return isAlongRoute
               ? service_.SearchName(path, metres, &centre, name, mostItems, rank, items)
               : service_.SearchName(name, centre, nullptr, metres, mostItems, rank, items);
  }
  // Without a category the list stays empty, and the service is called all the same.
  std::vector<int> categories;
  if (asked.hasCategoryToSearch()) categories.push_back(asked.getCategoryToSearch());
  return isAlongRoute ? service_.SearchCat(path, metres, &centre, categories, mostItems, items)
                      : service_.SearchCat(categories, centre, nullptr, metres, mostItems, items);
}

void MicroPoiSearchRequest::RequestAndResponse() {
  Items items;
  if (Search(items) != SearchCode::success) return Refuse();
  const Public::PoiSearchRequest asked = GetEvent().getPoiSearch();
  // A page needs both its start and its size. With only one of them given, the first ten results
  // are sent.
  const bool hasPage = asked.hasFirstResultIndex() && asked.hasMaxNumberOfResults();
  const int64_t first = hasPage ? std::max(asked.getFirstResultIndex(), 0) : 0;
  // First 20, size 10 and 25 items give an end of 25, so items 20 to 24 are sent. A start beyond
  // the last item, or a negative size, sends none. The sum is taken in 64 bits, so large values
  // from the host cannot overflow it.
  const int64_t end = std::min<int64_t>(
      first + (hasPage ? asked.getMaxNumberOfResults() : usualPageSize), std::ssize(items));

  Internal::SearchPoiResponse answer = responseWithoutResults(asked.getRequestId(), items);
  for (int64_t i = first; i < end; ++i) addResult(answer, items[static_cast<size_t>(i)]);
  SuccessResponse(answer);
}

void MicroValidateAirportRequest::RequestAndResponse() {
  const Public::PoiSearchRequest asked = GetEvent().getPoiSearch();
  Items items;
  const int code =
      service_.SearchAirport(asked.getQueryString(), centreOf(asked), mostItems, items);
  if (code != SearchCode::success) return Refuse();
  Internal::SearchPoiResponse answer = responseWithoutResults(asked.getRequestId(), items);
  // Airports are not paged: each item found is sent, and its code goes in through the view that
  // addResult returns.
  for (const micro::PoiItem& item : items) addResult(answer, item).setAirportCode(item.airportCode);
  SuccessResponse(answer);
}

void MicroValidateAddressRequest::RequestAndResponse() {
  // The same capitalised address is searched for and sent back as the partial address.
  const Public::Address address = inCapitals(GetEvent().getReq().getPartialAddress());
  std::vector<micro::FullAddress> candidates;
  const int code = service_.GetAddressCandidates(queryOf(address, GetEvent().getLoc()), candidates);
  if (code != SearchCode::success) return Refuse();

  Public::AutocompleteAddressResponse response;
  response.setRequestId(requestIdOf(GetEvent())).setPartialAddress(address);
  // No candidates with a success code is still a success, with no matches in it; MicroRGCRequest
  // refuses in that case.
  for (const micro::FullAddress& candidate : candidates) {
    Public::PointOfInterest match = response.addMatches().mutablePoi();
    describe(candidate.combined, match);
    // Set after describe, which does not fill it.
    match.mutableAddress().setFormattedAddress(candidate.firstLine);
  }
  SuccessResponse(response);
}

void MicroRGCRequest::RequestAndResponse() {
  constexpr double noDirection = -1;
  std::vector<micro::RgcAddress> found;
  const int code =
      service_.Process(positionOf(GetEvent().getReq().getLoc()), noDirection, 0, found);
  // The test for an empty list must come before front() below, which is undefined on one.
  if (code != SearchCode::success || found.empty()) return Refuse();

  Public::ReverseGeocodeResponse response;
  response.setRequestId(requestIdOf(GetEvent())).setStatus(Public::SearchStatus_ExactMatch);
  Public::PointOfInterest place = response.mutablePoi();
  // Only the first address is sent; any others are dropped.
  const micro::RgcAddress& nearest = found.front();
  // Recasts the result as the address type that describe takes, so both address requests fill a
  // place in the same way.
  describe({.houseNumber = nearest.doorNumber,
            .street = nearest.streetName,
            .crossStreet = nearest.crossStreet,
            .city = nearest.city,
            .state = nearest.state,
            .zipCode = nearest.postalCode,
            .country = nearest.country,
            .latitude = nearest.position.lat,
            .longitude = nearest.position.lon},
           place);
  SuccessResponse(response);
}

}  // namespace Qz::Onboard
