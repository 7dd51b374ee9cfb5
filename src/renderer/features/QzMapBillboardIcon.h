/*
 * Keeps an icon's place, text, style and pick target together, and names the shared containers for
 * icons and layer sets.
 */
#pragma once

#include <deque>
#include <memory>
#include <set>
#include <utility>

#include "renderer/config/QzMapPickables.h"
#include "renderer/styles/QzMapAnnotationParams.h"
#include "renderer/text/QzMapGlyphString.h"

// An icon at a point of the map, perhaps with a text.
struct QzMapBillboardIcon {
  QzMapBillboardIcon(QzMapAnnotationParams style, QzMapGlyphStringPtr text, QzMapPickablePtr hit)
      : position(style.GetGlobalPosition()),
        glyphString(std::move(text)),
        params(std::move(style)),
        pickable(std::move(hit)) {}

  // Must stay declared before params: members are initialised in this order, and the position is
  // read from the style before that is moved away.
  Qz::math::Point3d position;  // global
  QzMapGlyphStringPtr glyphString;
  QzMapAnnotationParams params;
  QzMapPickablePtr pickable;
};

using QzMapBillboardIcons = std::deque<QzMapBillboardIcon>;
using QzMapBillboardIconsPtr = std::shared_ptr<QzMapBillboardIcons>;
using QzMapLayersPtr = std::shared_ptr<std::set<eQzMapLayer>>;
