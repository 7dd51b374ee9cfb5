#include "mapview/HostMap.h"
#include "mapview/sources/MapClientSupport.h"
#include "support/RouteText.h"

namespace mapview {
namespace {

// No task runs here, so that events wait until the test asks what has come of them.
class Routes : public HostMap {
 protected:
  Routes() {
    Qz::Foundation::FoundationFactory::GetTaskManagerObj()->ShutDown();
    service->CreateAndInitMapEngine("");
  }

  std::string shown() const {
    publish(Internal::RoutePlanResponse());  // it lets all that waits go first
    return seenByAView();
  }
  std::string seenByAView() const {
    const auto request = std::make_shared<support::RouteText>();
    dynamic_cast<IQzMapRouteProxy&>(service->GetMapClientSupport()->Routes()).RequestRoute(request);
    return request->text;
  }

  // An empty name leaves a route without one.
  static Internal::RoutePlanResponse planOf(const std::vector<std::string>& names) {
    Internal::RoutePlanResponse plan;
    for (const std::string& name : names) {
      auto route = plan.addRoutes();
      if (!name.empty()) route.setRouteSummary(RouteSummary().setRouteName(name));
      route.appendRoute(locationOf({0, 0})).addRoute().setLatitude(10);
    }
    return plan;
  }

  static void sendPiece(bool isLast, const char* routeId = "7") {
    Internal::NavigationResponse piece;
    piece.setDataSource(DataSource_Onboard).setSegmentsChunkStartIndex(2).setCompleted(isLast);
    piece.addRoutes().setRouteId(routeId).addSegments().addEdges().addPoints();
    publish(Internal::RoutesTaken().setAnswer(piece));
  }

  static void sendEdge(const std::string& id, int firstSegment) {
    Internal::GetEdgesResponse edges;
    edges.setRouteId("7").setStartSegmentIndex(firstSegment).setEndSegmentIndex(99);
    auto edge = edges.addEdges().setEdgeId(id);
    for (int point = 0; point < 4; ++point) edge.addPoints();
    publish(edges);
  }

  support::Recorder<Internal::NotifyMapEngineLoadRouteDataFinished> notices;
};

TEST_F(Routes, PreviewsHaveTheStyleOfTheirPlaceInThePlan) {
  publish(planOf({"a", "", "c", "d"}));
  const std::string planned =
      " aUnselectedrouteA|-. aSelectedrouteABold|-. cUnselectedrouteC|-. cSelectedrouteCBold|-.";
  EXPECT_EQ(shown(), planned + "0");
  publish(Internal::DeciRerouteResponse().setRoutePlan(planOf({"x", "y", "z"})));
  const std::string all = planned + " xDecimatedroute|-. ytrafficAlternateRoute|-.0";
  EXPECT_EQ(shown(), all);
  const std::string driven = " 7default|-..|-..0";
  const std::string both = all.substr(0, all.size() - 1) + driven;
  startNavigation(false);  // the host only looks at it
  EXPECT_EQ(shown(), both);
  service->CreateAndInitMapEngine("");
  EXPECT_EQ(seenByAView(), both);
  startNavigation();
  EXPECT_EQ(shown(), driven);
}

TEST_F(Routes, PreviewsOfTwoPlansOutlastALook) {
  for (const std::string plan : {"a", "b", "c"})
    publish(planOf({plan + "1", plan + "2", plan + "3"}));
  startNavigation(false);
  EXPECT_TRUE(shown().starts_with(" b1Unselected"));
}

TEST_F(Routes, GrowByPiecesAndEdgesAlsoDuringAReroute) {
  startNavigation();
  sendPiece(false);
  sendPiece(true);
  EXPECT_EQ(shown(), " 7default|-..|-..|-.|-.0");
  EXPECT_EQ(notices.take().size(), 2u) << "the piece in between was only stored";

  sendEdge("0", 1);
  sendEdge("1", 1);
  publish(Internal::Reroute());  // it may fail
  sendEdge("0", 0);
  sendPiece(true);
  sendPiece(true, "6");
  EXPECT_EQ(shown(), " 7default|-....|-....|-.|-.|-.0");
}

TEST_F(Routes, StayOnTheMapWhileTheyAreUpdated) {
  publish(planOf({"a"}));
  startNavigation(false);
  const std::string all = shown();
  int looksThatMissOne = 0;
  std::jthread view([&](const std::stop_token& end) {
    while (!end.stop_requested()) looksThatMissOne += seenByAView() != all;
  });
  for (int update = 0; update < 500; ++update) {
    startNavigation(false);
    shown();
  }
  view.request_stop();
  view.join();
  EXPECT_EQ(looksThatMissOne, 0);
}

TEST_F(Routes, AStopMakesWhatWaitsVoid) {
  startNavigation();
  stopNavigation();
  EXPECT_EQ(shown(), "0");
  EXPECT_TRUE(notices.seen.empty());
}

}  // namespace
}  // namespace mapview
