#pragma once

#include <filesystem>
#include <stdexcept>
#include <string>
#include <vector>

#include "engine/geometry/TileID.h"
#include "foundation/util/FileSystem.h"
#include "messages/MapTiles.h"
#include "messages/internal/Navigation.h"
#include "region/Maker.h"
#include "support/TemporaryFolder.h"

namespace support {

// A made region where a device keeps its map, below the process's data cache path, and the events
// that ask about it. A place is the letter of a node, or those of two for the middle between them.
class DeviceMap {
 public:
  using Trip = Qz::DerUvo::Events::NavigationParameters;
  using Places = std::vector<std::string>;

  // The way from AB to KL has 149 km and a turn at each corner, and is guided in three pieces.
  static constexpr char stairs[] = R"(
      A-B-a                                     p   q
        |                                         x
        C-D-c                                   s   r
        | |
        b E-F-e
          | |
          d G--------------------H-g
            |                    |
            f                    I--------------------J-i
                                 |                    |
                                 h                    K----L
                                                      |
                                                      j
      scale 2500
      state pqrs "NEVADA")";

  template <typename Source>
  explicit DeviceMap(Source source, const region::Options& options = {})
      : map(std::move(source), madeFolder(), options) {
    if (!map.error().empty()) throw std::invalid_argument(map.error());
    Qz::Foundation::SimpleFileSystem::SetDataCachePath(root.path());
  }

  // Changes the first such text in the description of the map.
  void describe(const std::string& before, const std::string& after) const {
    const std::string path = root.path("microdata/DataInfo.xml");
    std::string text = readFile(path);
    writeFile(path, text.replace(text.find(before), before.size(), after));
  }

  // The device then has no tiles of other states.
  void keepToCalifornia() const {
    describe("<BoundaryCheck value=\"false\"/>", "");
    describe("<DataInfo>", "<DataInfo><region_content value=\"CA\"/>");
  }

  Qz::DerUvo::Events::Location between(uint32_t from, uint32_t to) const {
    const region::Point a = map.region().nodes[from], b = map.region().nodes[to];
    return Qz::DerUvo::Events::Location()
        .setLatitude((a.y + b.y) / 2e6)
        .setLongitude((a.x + b.x) / 2e6);
  }
  // Off the map for an empty text.
  Qz::DerUvo::Events::Location at(const std::string& place) const {
    if (place.empty()) return Qz::DerUvo::Events::Location().setLatitude(10).setLongitude(10);
    return between(map.region().letters.at(place.front()), map.region().letters.at(place.back()));
  }

  Trip trip(const Places& waypoints) const {
    Trip made;
    for (const std::string& place : waypoints) made.addWaypoints().setLocation(at(place));
    return made;
  }
  // A plan, a start or a reroute of a vehicle whose heading is not known.
  template <typename Event>
  Event request(const std::string& vehicle, const Places& waypoints, int id = 5) const {
    Event event;
    event.setNav(trip(waypoints)).addLocations().setMatchedLocation(at(vehicle));
    if constexpr (requires { event.setRequestId(id); })
      event.setRequestId(id).setLastKnownHeading(-1);
    else
      event.setRouteId("7").setHeading(-1);
    return event;
  }
  // The id of the finest tile at a place, or of one that many columns east of it.
  static long long tileAt(const Qz::DerUvo::Events::Location& place, int east = 0) {
    const micro::TileID id(micro::BaseDoubleLatLon{place.getLatitude(), place.getLongitude()}, 0);
    return (id.x + east) * (1LL << 24) + id.y;
  }

  const TemporaryFolder root;
  const region::MadeRegion map;

 private:
  std::string madeFolder() const {
    std::filesystem::create_directory(root.path("microdata"));
    return root.path("microdata");
  }
};

}  // namespace support
