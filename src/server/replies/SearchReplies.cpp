#include "messages/Constants.h"
#include "messages/conversions/Places.h"
#include "messages/conversions/RouteOptions.h"
#include "messages/server/ProtoAutoSuggestListResp.pb.h"
#include "messages/server/ProtoBannerAdsResp.pb.h"
#include "messages/server/ProtoOneBoxSearchResp.pb.h"
#include "messages/server/ProtoPoiSearchResp.pb.h"
#include "messages/server/ProtoReverseGeocodingResp.pb.h"
#include "messages/server/ProtoValidateAddressResp.pb.h"
#include "messages/server/ProtoValidateAirportResp.pb.h"
#include "server/replies/CServerResponse.h"
#include "server/replies/PlaceConversion.h"
#include "server/replies/ReplyHandlers.h"

namespace Qz::Offboard {
namespace {

using namespace Constants;
using namespace protocol;
using namespace Public;
using Common::Util;
using Internal::AutocompleteAddress;
using Internal::SearchPoi;
using Messages::placeOfStop;

constexpr int airportStop = 4;

void AddressItemToInterest(const ProtoAddressItem& item, PointOfInterest place) {
  place.mutableLocation()
      .setLatitude(Util::ConvertCoordinate(item.latitude()))
      .setLongitude(Util::ConvertCoordinate(item.lotitude()));
  Address address = place.mutableAddress();
  address.setFormattedAddress(item.firstline())
      .setCity(item.city())
      .setProvince(item.state())
      .setPostalCode(item.zipcode())
      .setCountry(item.country());
  if (item.has_street()) address.setStreetName(item.street());
  if (item.stoptype() == airportStop) place.setAirportCode(item.label()).setName(item.label());
}

template <typename Message>
void appendPlaces(const Message& message, PoiSearchResponse& found) {
  for (const auto& poi : message.pois()) found.appendResults(searchResultOf(poi));
  for (const auto& poi : message.sponsorpois())
    found.appendSponsoredResults(PoiDetailToInterest(poi));
}

// Of all kinds of search. The places and the advertisements come in packages of their own, in any
// order; the end of the reply completes the answer. A refusal is a result with a status.
class SearchPoiResp : public CServerResponse<SearchPoi> {
 public:
  using CServerResponse::CServerResponse;

 private:
  void HandleResponse(std::string_view name, std::string_view data) override {
    if (name == ACTION_SEARCH_POI) Take<ProtoPoiSearchResp>(data);
    if (name == ACTION_ONE_BOX) Take<ProtoOneBoxSearchResp>(data);
    if (name == ACTION_VALIDATE_AIRPORT) Take<ProtoValidateAirportResp>(data);
    if (name == ACTION_AUTO_SUGGEST_LIST) Take<ProtoAutoSuggestListResp>(data);
    if (name == PACKAGE_BANNER_ADS) TakeAdvertisement(data);
  }

  void HandleEnd() override {
    if (!m_searchResponse.hasStatus()) return;  // nothing but an advertisement
    m_searchResponse.mutableResponse()
        .setRequestId(Asked().getPoiSearch().getRequestId())
        .setSource(DataSource_Offboard);
    SuccessResponse(m_searchResponse);
  }

  template <typename Message>
  void Take(std::string_view data) {
    Message message;
    if (!ParsePackage(data, message)) return;
    m_searchResponse.setStatus(message.status());
    if (!message.errormessage().empty()) m_searchResponse.setStatusString(message.errormessage());
    PoiSearchResponse found = m_searchResponse.mutableResponse();
    if (message.status() == 0) Convert(message, found);
  }

  // Whatever became of it says nothing of the search.
  void TakeAdvertisement(std::string_view data) {
    ProtoBannerAdsResp message;
    if (!message.ParsePartialFromArray(data.data(), static_cast<int>(data.size())) ||
        message.status() != 0)
      return;
    m_searchResponse.mutableResponse()
        .addBannerAd()
        .setClickUrl(message.clickurl())
        .setImageUrl(message.imageurl())
        .setImageData(message.imgdata());
  }

  static void Convert(const ProtoPoiSearchResp& message, PoiSearchResponse& found) {
    found.setTotalAvailableResults(static_cast<int32_t>(message.totalcount()));
    appendPlaces(message, found);
  }

  void Convert(const ProtoOneBoxSearchResp& message, PoiSearchResponse& found) const {
    found.setTotalAvailableResults(Messages::idOfText(message.totalcount()));
    for (const auto& item : message.suggestionitem())
      found.addSuggestion()
          .setDisplayLabel(item.displaylabel())
          .setSearchRequest(Asked().getPoiSearch())
          .mutableSearchRequest()
          .setQueryString(item.querystr())
          .setFirstResultIndex(0)
          .setSearchType(SearchType_OneBox);
    for (const auto& item : message.addressitem())
      AddressItemToInterest(item, found.addResults().mutablePoi());
    appendPlaces(message, found);
    found.setStatus(SearchStatus_Other);
    if (message.exactmatchstatus() == "exact_match") found.setStatus(SearchStatus_ExactMatch);
    if (message.exactmatchstatus() == "not_exact_match")
      found.setStatus(SearchStatus_NotExactMatch);
  }

  static void Convert(const ProtoValidateAirportResp& message, PoiSearchResponse& found) {
    for (const ProtoAirportStop& airport : message.airportstops()) {
      if (!airport.has_stop()) continue;
      ProtoStop stop = airport.stop();
      stop.set_stoptype(airportStop);
      const std::string& title = airport.message();
      found.addResults().setPoi(placeOfStop(stop).setName(title.substr(0, title.find(':'))));
    }
  }

  static void Convert(const ProtoAutoSuggestListResp& message, PoiSearchResponse& found) {
    for (const ProtoSuggestItem& item : message.suggestitem())
      found.addSuggestion()
          .setDisplayLabel(item.showterm())
          .mutableSearchRequest()
          .setQueryString(item.searchterm())
          .mutableNearPoi()
          .mutableLocation()
          .setLatitude(item.lat())
          .setLongitude(item.lon());
  }

  void HandleError(QzUrl::ErrorCode) override {
    FailureResponse(PoiSearchError()
                        .setRequestId(Asked().getPoiSearch().getRequestId())
                        .setError(SearchError_Network));
  }

  Internal::SearchPoiResponse m_searchResponse;
};

class AutocompleteAddressResp
    : public MessageResponse<AutocompleteAddress, ProtoValidateAddressResp,
                             ACTION_VALIDATE_ADDRESS> {
 public:
  using MessageResponse::MessageResponse;

 private:
  void Answer(const ProtoValidateAddressResp& message) override {
    if (message.status() != 0) return FailureResponse(ErrorOf(AutocompleteError_Failed));
    AutocompleteAddressResponse result;
    result.setRequestId(Asked().getReq().getRequestId())
        .setPartialAddress(Asked().getReq().getPartialAddress());
    if (message.totalcount() == 0) result.setStatus(AutocompleteStatus_Success);
    for (const ProtoStop& stop : message.addresses()) result.addMatches().setPoi(placeOfStop(stop));
    SuccessResponse(result);
  }

  void HandleError(QzUrl::ErrorCode) override {
    FailureResponse(ErrorOf(AutocompleteError_Network).setErrorString(""));
  }

  AutocompleteAddressError ErrorOf(AutocompleteErrorCode code) const {
    return AutocompleteAddressError().setRequestId(Asked().getReq().getRequestId()).setError(code);
  }
};

class RgcResp : public MessageResponse<Internal::ReverseGeocodeRequest, ProtoReverseGeocodingResp,
                                       anyPackage> {
 public:
  using MessageResponse::MessageResponse;

 private:
  void Answer(const ProtoReverseGeocodingResp& message) override {
    if (message.status() != 0)
      return FailureResponse(ErrorOf(SearchError_Failed).setErrorString(message.errormessage()));
    ReverseGeocodeResponse result;
    result.setRequestId(Asked().getReq().getRequestId()).setStatus(SearchStatus_ExactMatch);
    if (message.has_stop()) result.setPoi(placeOfStop(message.stop()));
    SuccessResponse(result);
  }

  void HandleError(QzUrl::ErrorCode) override { FailureResponse(ErrorOf(SearchError_Network)); }

  ReverseGeocodeError ErrorOf(SearchErrorCode code) const {
    return ReverseGeocodeError().setRequestId(Asked().getReq().getRequestId()).setError(code);
  }
};

}  // namespace

ReplyHandlerPtr makeReplyHandler(const Request<SearchPoi>& request) {
  return std::make_shared<SearchPoiResp>(request);
}

ReplyHandlerPtr makeReplyHandler(const Request<AutocompleteAddress>& request) {
  return std::make_shared<AutocompleteAddressResp>(request);
}

ReplyHandlerPtr makeReplyHandler(const Request<Internal::ReverseGeocodeRequest>& request) {
  return std::make_shared<RgcResp>(request);
}

}  // namespace Qz::Offboard
