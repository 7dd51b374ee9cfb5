#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "geometry/Polyline.h"

class QzMapTexture;

// The shapes of a tile besides its lines and labels. Positions are relative to the tile's origin.

struct QzMapPolygon {
  std::deque<Qz::math::Polyline> contours;
  std::string name;
  std::string styleKey;
};

using QzMapPolygons = std::deque<QzMapPolygon>;
using QzMapPolygonsPtr = std::shared_ptr<QzMapPolygons>;

enum eQzMapArrowStyle : int32_t { ArrowStyleFull, ArrowStyleHeadOnly, ArrowStyleLine };

struct QzMapTileArrow {
  Qz::math::Point3d start;
  Qz::math::Point3d end;
  eQzMapArrowStyle style = ArrowStyleFull;
};

using QzMapTileArrows = std::deque<QzMapTileArrow>;
using QzMapTileArrowsPtr = std::shared_ptr<QzMapTileArrows>;

// One of the pictures that cover a tile.
struct QzMapRasterImage {
  std::shared_ptr<QzMapTexture> texture;  // only while the package for its arrival is made
  std::string url;
  Qz::math::Point3d corner1;  // north-east
  Qz::math::Point3d corner2;  // south-west
  uint32_t textureSize = 0;   // bytes; 0 until it has arrived
};

using QzMapRasterImages = std::vector<QzMapRasterImage>;
