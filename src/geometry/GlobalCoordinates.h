#pragma once

#include <cstdint>

#include "geometry/Vec.h"

// The renderer's world is a Mercator square of 2^25 units a side: x grows eastwards from 180
// degrees west, y northwards, and z is a height that is never scaled. A geographic point keeps the
// longitude in x, while separate arguments name the latitude first. Any thread may call all this.
namespace Qz::math {

constexpr uint32_t MaxGlobalCoordinate() { return 1u << 25; }

double latToGlobal(double lat);
Point3d latLonToGlobalNoWrap(double lat, double lon, double height);
// Wraps the longitude into [-180, 180) first.
Point3d latLonToGlobal(double lat, double lon, double height);
inline Point3d latLonToGlobalNoWrap(const Point3d& p) {
  return latLonToGlobalNoWrap(p.y(), p.x(), p.z());
}
inline Point3d latLonToGlobal(const Point3d& p) { return latLonToGlobal(p.y(), p.x(), p.z()); }
inline Point2d latLonToGlobalNoWrap(const Point2d& p) {
  return noZ(latLonToGlobalNoWrap(p.y(), p.x(), 0));
}
inline Point2d latLonToGlobal(const Point2d& p) { return noZ(latLonToGlobal(p.y(), p.x(), 0)); }

double globalToLon(double x);
double globalToLat(double y);
inline double globalToAlt(double z) { return z; }
template <class T>
double globalToLon(const Point<3, T>& p) {
  return globalToLon(p.x());
}
template <class T>
double globalToLat(const Point<3, T>& p) {
  return globalToLat(p.y());
}
template <class T>
double globalToAlt(const Point<3, T>& p) {
  return p.z();
}
inline Point3d globalToLatLon(const Point3d& p) { return {globalToLon(p), globalToLat(p), p.z()}; }

// Moves x by one width of the world, if it lies outside.
Point3d globalWrapPoint(Point3d p);
// The same in place, and y is clamped to the world.
void globalWrapAndClamp(Point3d& p);

float metersToGlobalAtLat(float meters, double lat);

// Lets latToGlobal interpolate in a table of this size; 0 goes back to the formula.
void buildMercatorTable(uint32_t sizeKb);
// Returns whether there is a table now.
bool generateMercatorTable(uint32_t sizeKb);
bool isUsingMercatorTable();
// From 0 to 1, by the table if there is one.
double latToMercator(double lat);

// A value of zoom space is the base-2 logarithm of an extent, measured in count * unit.
float realToZoomSpace(float real, float unit, uint32_t count);
float zoomSpaceToReal(float zoom, float unit, uint32_t count);
// The nearest whole level from 0 to 15.
int zoomSpaceToZoomLevel(float zoom);

}  // namespace Qz::math
