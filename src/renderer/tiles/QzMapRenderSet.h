#pragma once

#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "geometry/QuadCoord.h"
#include "renderer/camera/RenderInstruction.h"
#include "renderer/tiles/QzMapLoadedCriteria.h"

class QzMapTile;

// The tiles that one frame draws for one criterion, coarse ones first, each with its places before
// the cameras. A set does not change once its frame has handed it out.
using QzMapRenderSetEntry = std::pair<std::shared_ptr<QzMapTile>, std::vector<RenderInstruction>>;
using QzMapRenderSet = std::map<Qz::math::QuadCoord, QzMapRenderSetEntry>;
using QzMapRenderSetPtr = std::shared_ptr<QzMapRenderSet>;

// A criterion with nothing to draw has no entry.
using QzMapRenderSetMap = std::map<eQzMapLoadedCriteria, QzMapRenderSetPtr>;

// Null without one.
inline QzMapRenderSetPtr QzMapFindRenderSet(const QzMapRenderSetMap& sets,
                                            eQzMapLoadedCriteria criteria) {
  const auto found = sets.find(criteria);
  return found == sets.end() ? nullptr : found->second;
}
