#include <gmock/gmock.h>

#include "services/SearchService.h"
#include "support/MainBus.h"

namespace {

using namespace Qz::Search;
using support::publish;
using support::Recorder;
using testing::IsEmpty;

struct Search : testing::Test {
  Search() {
    for (const double longitude : {2.0, 0.0})  // the second is no position
      publish(Public::VehiclePosition().setMatchedLocation(
          Public::Location().setLatitude(1).setLongitude(longitude)));
  }

  static Public::PoiSearchRequest request() { return Public::PoiSearchRequest().setRequestId(7); }
  static Internal::SearchPoiResponse answer(int status) {
    Internal::SearchPoiResponse made;
    made.setStatus(status).setStatusString("busy").mutableResponse().setRequestId(7);
    return made;
  }

  SearchService service;
  Recorder<Internal::SearchPoi> searches;
  Recorder<Public::PoiSearchResponse> responses;
  Recorder<Public::PoiSearchError> errors;
};

TEST_F(Search, IsNearTheVehicleUnlessTheHostSaysWhere) {
  Recorder<Internal::ReverseGeocodeRequest> positions;
  Recorder<Internal::AutocompleteAddress> addresses;
  publish(Public::PoiSearchRequest());
  publish(request());
  publish(request().setNearPoi(Public::PointOfInterest().setName("There")));
  publish(Public::ReverseGeocodeRequest());
  publish(Public::ReverseGeocodeRequest().setLoc(Public::Location().setLongitude(5)));
  publish(Public::AutocompleteAddressRequest());

  ASSERT_EQ(searches.seen.size(), 2u);
  EXPECT_EQ(searches.seen[0].getRadiusInMeters(), 10'000);
  EXPECT_EQ(searches.seen[0].getPoiSearch().getNearPoi().getLocation().getLongitude(), 2);
  EXPECT_FALSE(searches.seen[1].getPoiSearch().getNearPoi().hasLocation());
  EXPECT_EQ(positions.seen.at(0).getReq().getLoc().getLongitude(), 2);
  EXPECT_EQ(positions.seen.at(1).getReq().getLoc().getLongitude(), 5);
  EXPECT_EQ(addresses.seen.at(0).getLoc().getLongitude(), 2);
}

TEST_F(Search, AlongTheRouteWaitsForTheRoute) {
  Recorder<Internal::GetSearchAlongInfo> questions;
  publish(request().setSearchMode(Public::SearchMode_1));
  EXPECT_EQ(questions.seen.at(0).getRequestId(), 7);
  publish(Internal::SearchAlongInfo().setRequestId(8));
  EXPECT_THAT(searches.seen, IsEmpty());
  publish(Internal::SearchAlongInfo().setRequestId(7).setNavSessionId("S1"));
  EXPECT_EQ(searches.take().at(0).getRouteInfo().getNavSessionId(), "S1");

  service.Init();  // for a new host, whose first search has that id too
  publish(request().setSearchMode(Public::SearchMode_1).setQueryString("coffee"));
  publish(Internal::SearchAlongInfo().setRequestId(7));
  EXPECT_EQ(searches.take().at(0).getPoiSearch().getQueryString(), "coffee");

  publish(request().setSearchMode(Public::SearchMode_1).setSearchType(Public::SearchType_Airport));
  EXPECT_EQ(searches.seen.size(), 1u);
}

TEST_F(Search, ResultsAreCountedAndLinked) {
  Public::ServiceLocatorUpdateRequest locator;
  locator.addServices().setName("PoiDetail").setUrl("details");
  publish(locator);
  Internal::SearchPoiResponse found = answer(0);
  found.mutableResponse().addResults().mutablePoi();
  found.mutableResponse().addResults();
  found.mutableResponse().addSponsoredResults().mutablePoi();
  publish(request());
  publish(found);
  publish(found);

  ASSERT_EQ(responses.seen.size(), 1u);
  const Public::PoiSearchResponse& response = responses.seen[0];
  EXPECT_EQ(response.getTotalAvailableResults(), 2);
  EXPECT_EQ(response.getResults(0).getPoi().getPoiUrl(), "details");
  EXPECT_FALSE(response.getResults(1).hasPoi());
  EXPECT_EQ(response.getSponsoredResults(0).getPoi().getPoiUrl(), "details");
}

TEST_F(Search, ThatFailedOrWasCancelledHasNoFurtherAnswer) {
  const auto endWith = [](const auto& event) {
    publish(request());
    publish(event);
    publish(answer(0));
    publish(answer(1));
  };
  endWith(Public::CancelPoiSearchRequest().setRequestId(7));
  EXPECT_THAT(errors.seen, IsEmpty());
  endWith(answer(3));
  endWith(Public::PoiSearchError().setRequestId(7));
  EXPECT_THAT(responses.seen, IsEmpty());
  ASSERT_EQ(errors.seen.size(), 2u);
  EXPECT_EQ(errors.seen[0].getError(), 2);
  EXPECT_EQ(errors.seen[0].getErrorString(), "busy");
}

}  // namespace
