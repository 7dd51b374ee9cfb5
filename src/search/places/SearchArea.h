#pragma once

#include <cstddef>
#include <vector>

#include "engine/geometry/BaseLatLon.h"
#include "mapdb/geometry/BinBandHull.h"

// How the area grows in which places are sought. Lengths are in degrees.
namespace micro {

inline constexpr double mileInDegrees = 0.014484096;
inline constexpr double metresPerDegree = 111111.111111;  // as the map takes them for its margins

// The squared distance, with the longitudes shrunk as the latitude asks.
double Distance2(const BaseDoubleLatLon& a, const BaseDoubleLatLon& b);
// The distance in the plane of longitude and latitude.
double Distance(const BaseDoubleLatLon& a, const BaseDoubleLatLon& b);

// Grows half the side of a square to where it should hold the wanted number of places, by a fifth
// at least and to twice at most. False when it is as large as it may be.
bool ExpandBBox(double& half, size_t found, size_t wanted, double maxHalf);

// Adds the next mile of a path to a corridor, which has its first point at least. The index is that
// of the first position not yet in it. False at the end of the path or of the length allowed.
bool ExtendBandHull(const std::vector<BaseDoubleLatLon>& path, size_t& nextIndex, double& covered,
                    Qz::MapDb::BinBandHull& hull, double maxCovered);

inline Qz::MapDb::BinPoint toBinPoint(const BaseDoubleLatLon& position) {
  return Qz::MapDb::BinPoint::FromLatLon(position.lat, position.lon);
}

}  // namespace micro
