#pragma once

#include <cstdint>

#include "geometry/DM5Position.h"

// Where a camera is and how it looks: a plain record. Angles are in degrees. The setters keep a
// value within its bounds and ignore one that is not finite, which would blank the map for good.
struct QzMapCameraAttributes {
  void SetZoom(float value, double lower, double upper);
  void SetDeclination(double value, double lower, double upper);
  // Into [-180, 180).
  void SetHeading(float value);
  // At most 85 degrees from the equator.
  void SetOrigin(const Qz::math::DM5Position& value);
  void SetOriginElevation(double elevation);

  float GetBiasedZoom() const { return float(zoom + zoomBias + predictiveZoom); }
  float GetDeclination() const { return float(declination + predictiveDeclination); }

  // The angles take the shorter way round.
  static QzMapCameraAttributes Lerp(const QzMapCameraAttributes& a, const QzMapCameraAttributes& b,
                                    double t);

  double width = 1;  // of the screen, in pixels
  double height = 1;
  double dotsPerInch = 160;
  Qz::math::DM5Position origin;  // the point looked at
  double fov = 45;               // along the diagonal
  double zoom = 0;               // the eye is 2^zoom * baseTileSize * distance away
  double zoomBias = 0;
  double predictiveZoom = 0;  // added for the vehicle's speed
  double predictiveDeclination = 0;
  double distance = 1;
  double range = 10;                // of the far plane, in tiles
  double heading = 0;               // clockwise from north
  double declination = -90;         // -90 looks down, 0 at the horizon
  double verticalOffsetFactor = 0;  // of the origin from the screen's centre, in half screens
  double horizontalOffsetFactor = 0;
  double orientation = 0;           // of the picture on the screen
  double skyLowerFactor = 0;        // tilt of the sky
  double billboardPerspective = 1;  // 1 shrinks with the distance as the map does, 0 not at all
  double annotationPerspective = 1;
  double annotationScale2D = 1;
  double annotationScale3D = 1;
  uint32_t baseTileSize = 256;
};

// Field by field, angles as plain numbers; the tile size is that of a.
QzMapCameraAttributes operator*(const QzMapCameraAttributes& a, double factor);
QzMapCameraAttributes operator+(const QzMapCameraAttributes& a, const QzMapCameraAttributes& b);
