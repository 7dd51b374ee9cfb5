#pragma once

#include "renderer/culling/QzMapCullObject.h"
#include "renderer/text/QzMapGlyphString.h"

// The order for one icon that is to stand for colliding icons of a family.
struct QzMapGroupIcon {
  Qz::math::Point3d position;
  std::shared_ptr<QzMapGroupIconParams> params;
  QzMapGlyphStringPtr glyphs;  // of the family's text; may be null
  QzMapPickablePtr pickable;
  QzMapCullObjects members;
};
