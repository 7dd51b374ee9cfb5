/*
 * Turns a zoom and two corners into the level and rectangle that the readers query.
 */
#include "maptiles/elements/MapContext.h"

#include <algorithm>

namespace micro {

void MapContext::SetCamera(int zoom, const BaseIntLatLon& corner1, const BaseIntLatLon& corner2) {
  using Qz::MapDb::BinPoint;
  // Zoom 20 reads level 15, and a negative one level 0.
  level = std::clamp(zoom, 0, MapConfig::levelCount - 1);
  const BinPoint a = BinPoint::FromLatLon(corner1.lat / 1e5, corner1.lon / 1e5);
  const BinPoint b = BinPoint::FromLatLon(corner2.lat / 1e5, corner2.lon / 1e5);
  rectangle.min = {std::min(a.x, b.x), std::min(a.y, b.y)};
  // Equal coordinates are set one unit apart: x from 500 to 500 becomes 500 to 501.
  rectangle.max = {std::max(a.x, b.x) + (a.x == b.x), std::max(a.y, b.y) + (a.y == b.y)};
}

}  // namespace micro
