#include "services/SearchService.h"

#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"
#include "messages/Constants.h"

namespace Qz::Search {
namespace {

using Common::Util;

constexpr int32_t searchRadiusMetres = 10'000;

constexpr Common::TaggedLog log{"SearchService"};

void logWithTime(const char* message, int32_t id) {
  log(message, id, "Time: ", Util::GetTimeTicket());
}

bool isAlongRoute(const Public::PoiSearchRequest& request) {
  const Public::SearchType type = request.getSearchType();
  return request.getSearchMode() != Public::SearchMode_0 &&
         (type == Public::SearchType_OneBox || type == Public::SearchType_Poi);
}

}  // namespace

std::shared_ptr<SearchService> SearchService::GetInstance() {
  static const auto* const instance =
      new std::shared_ptr<SearchService>(std::make_shared<SearchService>());
  return *instance;
}

void SearchService::handle(const Public::PoiSearchRequest& request) {
  const int32_t id = request.getRequestId();
  logWithTime("Start PoiSearch,RequestId = ", id);
  if (!request.hasRequestId()) return;
  Internal::SearchPoi search;
  search.setPoiSearch(request).setRadiusInMeters(searchRadiusMetres);
  if (!request.hasNearPoi()) search.mutablePoiSearch().mutableNearPoi().setLocation(vehicle_.get());
  pending_.emplace(id, search);
  if (isAlongRoute(request)) return broadcast(Internal::GetSearchAlongInfo().setRequestId(id));
  log("Dispatch Internal PoiSearch,RequestId=", id);
  broadcast(search);
}

void SearchService::handle(const Internal::SearchAlongInfo& route) {
  log("SearchAlongInfo Response", route.getRequestId());
  const auto found = pending_.find(route.getRequestId());
  if (found == pending_.end()) return;
  Internal::SearchPoi search;  // the data layer may be reading the held one
  search.copyFrom(found->second);
  log("Broadcast Internal PoiSearch");
  broadcast(search.setRouteInfo(route));
}

void SearchService::handle(const Internal::SearchPoiResponse& answer) {
  const bool isSuccess = answer.getStatus() == 0;
  if (isSuccess && !answer.hasResponse()) return;
  const Public::PoiSearchResponse found = answer.getResponse();
  const int32_t id = found.getRequestId();
  if (pending_.erase(id) == 0) return;
  logWithTime(isSuccess ? "End PoiSearch,RequestId = " : "PoiSearch Error, RequestId = ", id);
  if (isSuccess) return broadcast(SearchPoiResponseToClient(found));
  broadcast(Public::PoiSearchError()
                .setRequestId(id)
                .setError(Public::SearchError_Failed)
                .setErrorString(answer.getStatusString()));
}

Public::PoiSearchResponse SearchService::SearchPoiResponseToClient(
    const Public::PoiSearchResponse& found) const {
  Public::PoiSearchResponse response;
  response.copyFrom(found);
  if (response.getTotalAvailableResults() < response.resultsCount())
    response.setTotalAvailableResults(response.resultsCount());
  const auto link = [this](auto result) {
    if (result.hasPoi()) result.mutablePoi().setPoiUrl(poiDetailUrl_);
  };
  for (int i = 0; i < response.resultsCount(); ++i) link(response.mutableResults(i));
  for (int i = 0; i < response.sponsoredResultsCount(); ++i)
    link(response.mutableSponsoredResults(i));
  return response;
}

// The error reaches the host by itself.
void SearchService::handle(const Public::PoiSearchError& error) {
  log("PoiSearch Error", error.getRequestId());
  pending_.erase(error.getRequestId());
}

void SearchService::handle(const Public::CancelPoiSearchRequest& cancel) {
  log("CancelPoiSearch", cancel.getRequestId());
  if (cancel.hasRequestId()) pending_.erase(cancel.getRequestId());
}

void SearchService::handle(const Public::ReverseGeocodeRequest& request) {
  Internal::ReverseGeocodeRequest question;
  question.setReq(request);
  if (!request.hasLoc()) question.mutableReq().setLoc(vehicle_.get());
  broadcast(question);
}

void SearchService::handle(const Public::AutocompleteAddressRequest& request) {
  broadcast(Internal::AutocompleteAddress().setReq(request).setLoc(vehicle_.get()));
}

void SearchService::handle(const Public::ServiceLocatorUpdateRequest& locator) {
  for (const Public::Service& service : locator.allServices())
    if (Util::Equal(service.getName(), Constants::SERVICE_POI_DETAIL)) {
      poiDetailUrl_ = service.getUrl();
      return;
    }
}

}  // namespace Qz::Search
