// Drives the engine over the tests' junction, first along the route, which turns right, and then
// straight on, and prints where the vehicle is and where the engine believes it to be, in metres to
// the east and to the north of the junction.

#include <cmath>
#include <cstdio>
#include <string>

#include "positioning/engine/Drive.h"
#include "positioning/support/TJunction.h"

namespace {

using namespace CPNL;
using namespace CPNL::Test;

const char* nameOf(int road) {
  static constexpr const char* names[] = {"none", "approach", "turn", "ahead"};
  return road >= TJunction::approach && road <= TJunction::ahead ? names[road] : names[0];
}

std::string describe(int status) {
  if (status & NAV_STATUS_ROUTE) return "on route";
  if (status & NAV_STATUS_ROAD) return "off route, on road";
  return "off road";
}

// A line for each second near the junction, and for every tenth one elsewhere.
bool isWorthALine(const Drive& drive) {
  return distanceOf(drive.place(), {}) <= 55 || std::lround(drive.driven()) % 100 == 0;
}

void run(const char* title, const std::vector<Place>& way) {
  Passenger passenger;
  passenger.AddMmTile(TJunction::makeTile());
  TJunction::setRoute(passenger.GetRouteManager());
  TxNavEngine engine{{}};
  engine.SetUser(&passenger, NE_MODE_TILES | NE_MODE_ROUTES);

  std::printf("%s\n%8s  %16s  %16s  %-8s  %6s  %s\n", title, "time", "vehicle at", "matched at",
              "road", "left", "status");
  for (Drive drive(way, 10, 2); !drive.isOver(); drive.goOn()) {
    engine.SetFix(drive.fix());
    engine.OneProc();
    if (!isWorthALine(drive)) continue;
    const TxEdge* edge = passenger.seen.m_OnRoute.GetCurrentEdge();
    const bool onRoute = passenger.has(NAV_STATUS_ROUTE) && edge;
    const int road = onRoute ? edge->m_nEdgeID : passenger.seen.m_MatIndicator.m_nEdgeID;
    const std::string left =
        onRoute ? std::to_string(std::lround(passenger.metresToTurn())) + " m" : "-";
    const Place vehicle = drive.place();
    const Place matched = passenger.place();
    std::printf("%6.0f s  %6ld, %6ld m  %6ld, %6ld m  %-8s  %6s  %s\n", drive.driven() / 10,
                std::lround(vehicle.east), std::lround(vehicle.north), std::lround(matched.east),
                std::lround(matched.north), nameOf(road), left.c_str(),
                describe(passenger.seen.m_NavStatus).c_str());
  }
  engine.SetUser(nullptr, 0);
}

}  // namespace

int main() {
  run("The route turns right, and so does the vehicle.", {{-1000, 0}, {0, 0}, {0, -300}});
  run("The vehicle drives straight on.", {{-100, 0}, {0, 0}, {300, 0}});
}
