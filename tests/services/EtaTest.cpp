#include <gtest/gtest.h>

#include <cmath>

#include "messages/public/NavigationSDKBase/LocationData.h"
#include "messages/public/NavigationSDKBase/NavigationData.h"
#include "messages/public/NavigationSDKBase/PointOfInterestData.h"
#include "services/Eta.h"
#include "support/MainBus.h"

namespace {

using namespace Qz::DerUvo::Events;
using Qz::Events::Internal::GetEta;
using support::publish;

PointOfInterest place(double latitude, double longitude) {
  PointOfInterest result;
  result.mutableLocation().setLatitude(latitude).setLongitude(longitude);
  return result;
}

NavigationParameters trip(const std::vector<PointOfInterest>& waypoints) {
  NavigationParameters result;
  for (const PointOfInterest& waypoint : waypoints) result.appendWaypoints(waypoint);
  return result;
}

EtaRequest request(int id, const std::vector<NavigationParameters>& trips) {
  EtaRequest result;
  result.setRequestId(id);
  for (const NavigationParameters& each : trips) result.appendNav(each);
  return result;
}

const PointOfInterest home = place(52, 13), work = place(52.1, 13.1), shop = place(52.2, 13.2);

class EtaTest : public testing::Test {
 protected:
  // Answers a question as the data layer does: each trip comes back with its result.
  void answer(const GetEta& question) {
    Qz::Events::Internal::EtaResponse answer;
    EtaResponse response = answer.mutableEtaResp();
    response.setStatus(NAVIGATION_STATUS_CODE_SUCCESS).setRequestId(question.getRequestId());
    for (int i = 0; i < question.navCount(); ++i)
      response.addEtaResults().setEtaParameters(question.getNav(i)).setStaticEta(600 + i);
    publish(answer);
  }
  // Whether the request goes to the data layer.
  bool asks(const NavigationParameters& wanted) {
    publish(request(1, {wanted}));
    return !questions.take().empty();
  }

  std::int32_t now = 2'147'483'000;  // it wraps within the first second
  Qz::Misc::Eta eta{[this] { return now; }};
  support::Recorder<GetEta> questions;
  support::Recorder<EtaResponse> responses;
  support::Recorder<EtaError> errors;
};

TEST_F(EtaTest, AnswersARequestWithoutTripsAtOnceAndATripToNowhereWithAnError) {
  publish(request(7, {}));
  ASSERT_EQ(responses.seen.size(), 1u);
  EXPECT_EQ(responses.seen[0].getRequestId(), 7);
  EXPECT_EQ(responses.seen[0].getStatus(), NAVIGATION_STATUS_CODE_SUCCESS);
  publish(request(8, {trip({home, work}), trip({})}));
  ASSERT_EQ(errors.seen.size(), 1u);
  EXPECT_EQ(errors.seen[0].getRequestId(), 8);
  EXPECT_TRUE(questions.seen.empty());
}

TEST_F(EtaTest, AsksForOriginAndDestinationOnlyAndStartsAtTheVehicle) {
  LocationUpdatedRequest update;
  update.mutableLocation().setLatitude(50).setLongitude(10);
  publish(update);
  update.mutableLocation().setLatitude(0);
  publish(update);
  publish(request(1, {trip({home, shop, work}), trip({work})}));
  ASSERT_EQ(questions.seen.size(), 1u);
  const GetEta& question = questions.seen[0];
  ASSERT_EQ(question.navCount(), 2);
  ASSERT_EQ(question.getNav(0).waypointsCount(), 2);
  EXPECT_EQ(question.getNav(0).getWaypoints(1).getLocation().getLatitude(), 52.1);
  ASSERT_EQ(question.getNav(1).waypointsCount(), 2);
  EXPECT_EQ(question.getNav(1).getWaypoints(0).getLocation().getLatitude(), 50);
}

TEST_F(EtaTest, ACoordinateThatIsNoNumberMatchesNoCachedTrip) {
  publish(request(1, {trip({home, work})}));
  answer(questions.take().at(0));
  EXPECT_FALSE(asks(trip({home, work})));
  EXPECT_TRUE(asks(trip({place(NAN, 13), work})));
  EXPECT_TRUE(asks(trip({home, place(52.1, NAN)})));
}

TEST_F(EtaTest, StartsWhereTheMapsOfTheCountryShowTheVehicle) {
  LocationUpdatedRequest update;
  update.mutableLocation().setLatitude(39.9).setLongitude(116.4);
  for (const ProviderType provider : {ProviderType_1, ProviderType_7}) {
    update.setProvider(provider);
    publish(update);
    publish(request(1, {trip({work})}));
    const NavigationParameters asked = questions.take().at(0).getNav(0);
    const double latitude = asked.getWaypoints(0).getLocation().getLatitude();
    EXPECT_EQ(latitude != 39.9, provider != ProviderType_7);
  }
}

TEST_F(EtaTest, KeepsAnswersForFiveMinutes) {
  const NavigationParameters known = trip({home, work});
  publish(request(1, {known}));
  answer(questions.take().at(0));
  EXPECT_EQ(responses.take().at(0).getEtaResults(0).getStaticEta(), 600);

  now = static_cast<std::int32_t>(static_cast<std::uint32_t>(now) + 299'999);
  publish(request(2, {known}));
  EXPECT_TRUE(questions.seen.empty());
  EXPECT_EQ(responses.take().at(0).getEtaResults(0).getStaticEta(), 600);

  publish(request(3, {known, trip({home, shop})}));  // half known: all of it is asked for
  EXPECT_EQ(questions.take().at(0).navCount(), 2);
  EXPECT_TRUE(responses.seen.empty());

  ++now;
  EXPECT_TRUE(asks(known));
}

TEST_F(EtaTest, KnowsATripByItsModeAndDestinationAndRoughlyByItsOrigin) {
  publish(request(1, {trip({home, work})}));
  answer(questions.take().at(0));
  EXPECT_FALSE(asks(trip({place(52.00089, 13), work})));  // 99 m
  EXPECT_TRUE(asks(trip({place(52.00091, 13), work})));   // 101 m
  EXPECT_TRUE(asks(trip({home, place(52.10001, 13.1)})));
  NavigationParameters otherMode = trip({home, work});
  otherMode.setComputationMode(static_cast<RouteComputationMode>(2));
  EXPECT_TRUE(asks(otherMode));
}

TEST_F(EtaTest, ForgetsInTheBackgroundAndWhenMemoryIsShort) {
  for (const int transition : {3, 4, 7}) {
    publish(request(1, {trip({home, work})}));
    answer(questions.take().at(0));
    ApplicationLifecycletransitionRequest change;
    change.setTransition(static_cast<ApplicationLifecycleTransition>(transition));
    publish(change);
    EXPECT_EQ(asks(trip({home, work})), transition != 4) << transition;
    change.setTransition(ApplicationLifecycleTransition_LowMemory);
    publish(change);
  }
}

}  // namespace
