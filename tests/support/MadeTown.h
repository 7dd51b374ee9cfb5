/*
 * Appends a town to the lists of a map and clears none of them, so a second call would lay another
 * town over the first. Everything is placed in blocks on one bent grid, which keeps streets,
 * houses and the route in line with each other.
 */
#pragma once

#include <cmath>
#include <string>

#include "support/MadeMap.h"

namespace support {

// Fills a made map with a town that reaches so many blocks of 90 metres from the middle: named
// streets that wind a little, a highway with traffic, a lake, parks, houses, places and a route.
inline void makeTown(MadeMap& map, int blocks) {
  constexpr double block = 90;
  const auto at = [](double column, double row) {
    return Spot{column * block + 14 * std::sin(row * 0.7),
                row * block + 14 * std::sin(column * 0.5)};
  };
  const auto lot = [&](double column, double row, double side) {
    return Line{at(column, row), at(column + side, row), at(column + side, row + side),
                at(column, row + side)};
  };
  const char* names[] = {"Maple", "Harbor", "Union", "Quarry", "King", "Orchard", "Bridge"};
  const char* places[] = {"restaurant", "petrol_station", "bank", "school", "museum"};

  for (int i = -blocks; i <= blocks; ++i) {
    const std::string kind = i % 4 == 0 ? "arterial" : "street";
    const std::string name = names[(i + blocks) % std::size(names)];
    Line across, along;
    for (int j = -blocks; j <= blocks; ++j) {
      across.push_back(at(j, i));
      along.push_back(at(i, j));
      if (i == blocks || j == blocks) continue;
      // Spreads parks and places without chance, so that each run draws the same town. One step in
      // i and two in j from the first corner give 7 + 6 = 13, a school, as 13 % 5 is 3; one and
      // five give 22, a park.
      const int number = (i + blocks) * 7 + (j + blocks) * 3;
      if (number % 11 == 0) {
        map.areas.push_back({"park", {lot(i + 0.1, j + 0.1, 0.8)}});
        continue;
      }
      for (const double corner : {0.2, 0.55})
        map.areas.push_back({"building", {lot(i + corner, j + corner, 0.25)}});
      if (number % 13 == 0)
        map.icons.push_back({std::string("poi_annotations.") + places[number % std::size(places)],
                             at(i + 0.5, j + 0.5)});
    }
    for (const auto& [line, suffix] : {std::pair(across, " Street"), {along, " Avenue"}}) {
      map.roads.push_back({kind, line});
      map.labels.push_back(
          {name + suffix, "flat_labels." + kind, "billboard_labels.default", line});
    }
  }

  Line highway, shore;
  for (int i = -blocks; i <= blocks; ++i) highway.push_back(at(i, -2.5 + 0.3 * i));
  // 24 steps of 0.262 make about one full turn, so the ring stops one step before its first spot
  // and doesn't repeat it.
  for (int i = 0; i < 24; ++i)
    shore.push_back(at(-2.5 + 0.42 * std::cos(i * 0.262), 1.5 + 0.38 * std::sin(i * 0.262)));
  map.roads.push_back({"highway", highway, "highway"});
  map.traffic["highway"] = "SLOW_SPEED";
  // This sign and the accident lie on the highway: column -2 gives row -2.5 - 0.6 = -3.1, and
  // column 2 gives -1.9.
  map.icons.push_back({"annotations.highway_USA_2", at(-2, -3.1), "83"});
  map.incidents.push_back({"traffic_annotation.accident_major", at(2, -1.9)});
  map.areas.push_back({"water", {shore}});
  map.labels.push_back({"Mill Pond", "flat_labels.water", "", {at(-2.5, 1.5)}});
  map.buildings.push_back({at(-0.5, 1.5), 40, 70, {170, 150, 140}});
  map.oneWayArrows.push_back({at(-1, -0.7), at(-1, -0.3)});
  // Each segment starts where the one before it ends. The last spot is in row 4, so with fewer
  // than 4 blocks the route runs beyond the streets.
  map.routes.push_back({"home",
                        "default",
                        {{at(0, -2), at(0, -1), at(0, 0), at(0, 1)},
                         {at(0, 1), at(1, 1), at(2, 1)},
                         {at(2, 1), at(2, 2), at(2, 3), at(2, 4)}}});
}

}  // namespace support
