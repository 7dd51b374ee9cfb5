#pragma once

#include <string>
#include <vector>

#include "follower/location/NavDataUtil.h"
#include "messages/internal/Navigation.h"
#include "messages/map/map.vector.pb.h"
#include "support/Driver.h"

namespace support {

// So many metres from a place in Pennsylvania.
inline Point at(double east, double north) { return moved({40.25, -76.85}, east, north); }

// A route by hand, as a source of routes would send it. The maneuvers follow from the shapes.
struct MadeRoute {
  struct Leg {
    std::string street;
    std::vector<Way> edges;
  };

  std::vector<Leg> legs;
  int id = 1;
  float kmh = 36;

  int legCount() const { return static_cast<int>(legs.size()); }
  static int edgeId(int leg, int edge) { return leg * 10000 + edge + 1; }

  Way way() const {
    Way all;
    for (const Leg& leg : legs)
      for (const Way& edge : leg.edges)
        all.insert(all.end(), edge.begin() + (all.empty() ? 0 : 1), edge.end());
    return all;
  }

  // Metres from the start to the end of each leg.
  std::vector<double> maneuvers() const {
    std::vector<double> ends;
    double metres = 0;
    for (const Leg& leg : legs) {
      for (const Way& edge : leg.edges) metres += lengthOf(edge);
      ends.push_back(metres);
    }
    return ends;
  }

  // The legs from `first` to before `end`; from `firstBare` on without shapes.
  Qz::Events::Internal::Route event(int first = 0, int end = INT32_MAX,
                                    int firstBare = INT32_MAX) const {
    Qz::Events::Internal::Route route;
    route.setRouteId(std::to_string(id));
    const std::vector<double> ends = maneuvers();
    for (int i = first; i < std::min(end, legCount()); ++i) {
      auto segment = route.addSegments();
      segment.setLengthInMeters(static_cast<int>(std::lround(ends[i] - (i > 0 ? ends[i - 1] : 0))));
      segment.setDistanceToDestInMeters(ends.back() - ends[i]).setSpeedLimitInKMH(kmh);
      segment.mutableTurn().setTurnType(turnAfter(i)).setDisplayStreetName(legs[i].street);
      for (auto& edge : edges(i, i)) segment.appendEdges(i < firstBare ? edge : edge.clearPoints());
    }
    return route;
  }

  // Those of the legs from `first` to `last`.
  std::vector<Qz::Events::Internal::Edge> edges(int first, int last) const {
    std::vector<Qz::Events::Internal::Edge> all;
    for (int i = first; i <= last; ++i) {
      for (int k = 0; const Way& shape : legs[i].edges) {
        auto& edge = all.emplace_back().setEdgeId(std::to_string(edgeId(i, k++)));
        edge.setLengthInMeters(std::round(lengthOf(shape)));
        for (const Point& point : shape)
          edge.addPoints().setLatitude(point.latitude).setLongitude(point.longitude);
      }
    }
    return all;
  }

  // From -180 for left to 180 for right.
  static double turnAngle(const Way& from, const Way& to) {
    return std::remainder(
        headingBetween(to[0], to[1]) - headingBetween(from[from.size() - 2], from.back()), 360);
  }

  Qz::DerUvo::Events::RouteTurnType turnAfter(int leg) const {
    using namespace Qz::DerUvo::Events;
    if (leg + 1 == legCount()) return RouteTurnType_19;  // the arrival
    const double angle = turnAngle(legs[leg].edges.back(), legs[leg + 1].edges.front());
    if (std::abs(angle) < 30) return ROUTE_TURN_TYPE_CONTINUE;
    return angle < 0 ? ROUTE_TURN_TYPE_LEFT : ROUTE_TURN_TYPE_RIGHT;
  }
};

// The roads that reach into a map-matching tile, in steps, as the server sends them.
inline com::quilfex::proto::VectorMapTile tileOf(int64_t key, const std::vector<Way>& roads) {
  int32_t south, west, north, east;
  Qz::Navigation::NavDataUtil::calcEarthBoundBoxOfTile(key, south, west, north, east);
  com::quilfex::proto::VectorMapTile tile;
  for (const Way& road : roads) {
    const auto [low, high] = std::ranges::minmax(road, {}, &Point::latitude);
    const auto [left, right] = std::ranges::minmax(road, {}, &Point::longitude);
    if (high.latitude * 1e5 < south || low.latitude * 1e5 > north || right.longitude * 1e5 < west ||
        left.longitude * 1e5 > east)
      continue;
    auto& feature = *tile.add_rf();
    feature.set_roadtype(com::quilfex::proto::RoadType_Street);
    auto& line = *feature.add_lines();
    const auto units = [](double degrees) { return static_cast<int>(std::lround(degrees * 1e6)); };
    for (Point before; const Point& point : road) {
      line.add_latlon(units(point.latitude) - units(before.latitude));
      line.add_latlon(units(point.longitude) - units(before.longitude));
      before = point;
    }
  }
  return tile;
}

}  // namespace support
