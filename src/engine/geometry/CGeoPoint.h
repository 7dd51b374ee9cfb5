#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace micro {

// Longitude and latitude in degrees.
struct QZ_DOUBLE_POINT {
  double x = 0, y = 0;
};

// In 1e-5 degree.
struct tagQZ_INT_POINT {
  int32_t lat = 0, lon = 0;
};

// A place in degrees, and distances on the earth and in the plane of longitude and latitude.
struct CGeoPoint {
  using Point = QZ_DOUBLE_POINT;

  double lon = 0, lat = 0;

  CGeoPoint operator+(const CGeoPoint& other) const { return {lon + other.lon, lat + other.lat}; }
  CGeoPoint operator-(const CGeoPoint& other) const { return {lon - other.lon, lat - other.lat}; }
  CGeoPoint operator*(double factor) const { return {lon * factor, lat * factor}; }

  bool ApprEquals(const CGeoPoint& other, double eps) const;
  static bool ApprEquals(const Point& a, const Point& b, double eps);
  // The edges at max are outside.
  static bool IsPtsInRect(const Point* points, int count, const Point& min, const Point& max);

  // Metres on the great circle.
  static double EarthDist(const CGeoPoint& a, const CGeoPoint& b);
  static double EarthDist(const std::vector<CGeoPoint>& line);
  // Flat, with the longitudes shrunk at the first point's latitude; in the points' own unit.
  static double Dist(const tagQZ_INT_POINT& a, const tagQZ_INT_POINT& b);
  double DistanceBetweenPt(const CGeoPoint& other) const;

  // From p to its foot on the line through a and b, which must differ, or on the segment.
  static double DistToLineInMeter(const Point& p, const Point& a, const Point& b, Point& foot);
  static double DistToSegmentInMeter(const Point& p, const Point& a, const Point& b, Point& foot);
  static double DistToSegment(const Point& p, const Point& a, const Point& b, Point& foot);
  // Degrees to a polyline, with the first segment that comes so near. Infinite without points.
  static double NearestOfPL(const Point& p, const Point* points, long count, Point& nearest,
                            long& index);

  int32_t GetScaledRoundoffLon() const;
  int32_t GetScaledRoundoffLat() const;
  Point ToVEX_DOUBLE_POINT() const { return {lon, lat}; }
  tagQZ_INT_POINT ToVEX_INT_POINT() const {
    return {GetScaledRoundoffLat(), GetScaledRoundoffLon()};
  }
  // "count,lat,lon,lat,lon...": in 1e-5 degree, each point counted from the one before.
  static void ToDM5String(const std::vector<CGeoPoint>& points, std::string& out);
  static void ToDM5String(const std::vector<Point>& points, std::string& out);
  void Print() const {}
};

}  // namespace micro
