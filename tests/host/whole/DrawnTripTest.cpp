#include "host/whole/Screen.h"
#include "host/whole/WholeSystem.h"

namespace whole_system {
namespace {

using DrawnTrip = WholeSystem;

TEST_F(DrawnTrip, TheMapFollowsTheVehicleOntoItsNewRoute) {
  start(country);
  setNetwork(NetworkStatus_Disconnected);
  switchFeaturesOn();
  Screen screen(folder.path());
  Screen::openView(device->at("AB"));

  Recorder<RouteSummaryResponse> routes;
  int seconds = 0;
  const auto draw = [&](const support::Driver& driver) {
    for (const auto& route : routes.take()) Screen::showRoute(route.getSummary().getRouteName());
    if (++seconds % 10 == 0) screen.nextFrame();
    if (!driver.isOver()) return;
    const auto showsAll = [&] {
      const support::Picture picture = screen.nextFrame();
      return picture.count(Screen::route, 24) > 30 && picture.count(Screen::road, 24) > 30;
    };
    EXPECT_TRUE(await(showsAll, 20)) << "the way he came, and the road beyond";
  };
  travel(acrossCountry, draw);
}

}  // namespace
}  // namespace whole_system
