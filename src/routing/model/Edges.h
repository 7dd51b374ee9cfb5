#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "mapdb/codecs/FeatureId.h"
#include "mapdb/geometry/BinPoint.h"

namespace Qz::MapDb {
class OrvikReader;
}

// The database's words for edges, and the codes of their records that routing acts on.
namespace micro {

using Qz::MapDb::BinPoint;
using Qz::MapDb::DirectedEdgeId;
using Qz::MapDb::FeatureId;
using Qz::MapDb::OrvikReader;

using DirectedEdges = std::vector<DirectedEdgeId>;

constexpr uint8_t privateRoadType = 7;
constexpr uint8_t roundaboutSubType = 0;
constexpr uint8_t junctionSubType = 4;  // a road inside a junction

inline bool isFeature(const FeatureId& id) {
  return id.featSet != Qz::MapDb::noFeatSet && id.index != Qz::MapDb::noFeatIndex;
}

inline DirectedEdgeId reversed(const DirectedEdgeId& edge) {
  return {edge.id, static_cast<uint8_t>(edge.direction == 0)};
}

struct DirectedEdgeHash {
  size_t operator()(const DirectedEdgeId& edge) const noexcept {
    return edge.direction + 2 * edge.id.index + 0x9E3779B1u * edge.id.featSet;
  }
};

}  // namespace micro
