/*
 * Drives across the country without a network and checks the drawn frames by counting pixels of
 * known colours. The system is restarted after a view was opened and arrows requested, so the map
 * has to drop the old drive's arrows yet show the new route.
 */
#include "host/whole/Screen.h"
#include "host/whole/WholeSystem.h"

namespace whole_system {
namespace {

using DrawnTrip = WholeSystem;

TEST_F(DrawnTrip, TheMapFollowsTheVehicleOntoItsNewRoute) {
  start(country);
  Screen screen(folder.path());
  Screen::openView(device->at("AB"));
  publish(MapViewEnableAllTurnArrowsRequest().setViewName(Screen::view));
  uninit();  // in mid-drive, as far as the map knows
  init();
  screen.build();
  setNetwork(NetworkStatus_Disconnected);
  switchFeaturesOn();

  Recorder<RouteSummaryResponse> routes;
  int seconds = 0, arrowPixels = 0;
  const auto draw = [&](const support::Driver& driver) {
    for (const auto& route : routes.take()) Screen::showRoute(route.getSummary().getRouteName());
    // Draws on each tenth call only, adding up arrow pixels over the whole drive.
    if (++seconds % 10 == 0) arrowPixels += screen.nextFrame().count(Screen::turnArrow, 24);
    if (!driver.isOver()) return;
    const auto showsAll = [&] {
      const support::Picture picture = screen.nextFrame();
      return picture.count(Screen::route, 24) > 30 && picture.count(Screen::road, 24) > 30;
    };
    // The last frame may lag behind, so frames are drawn until both colours appear or the wait
    // ends.
    EXPECT_TRUE(await(showsAll, 20)) << "the way he came, and the road beyond";
  };
  travel(acrossCountry, draw);
  EXPECT_EQ(arrowPixels, 0) << "they were for the drive before";
}

}  // namespace
}  // namespace whole_system
