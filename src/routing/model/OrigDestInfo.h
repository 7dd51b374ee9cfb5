#pragma once

#include <cstdint>
#include <vector>

#include "routing/model/Edges.h"

namespace micro {

// A place on a road where a leg may begin or end.
struct OrigDestInfo {
  BinPoint location;  // as it was given
  DirectedEdgeId edge{{}, 1};
  BinPoint projection;           // the edge's point nearest to the location
  int32_t distance = INT32_MAX;  // metres between the two
  int32_t bearing = 0;           // of the segment there, as it is digitised
  double fraction = 0;           // of the edge that lies before the projection, as it is travelled
  int32_t segmentCount = 0;
  int32_t segmentIndex = 0;  // counted as the edge is travelled
};

using OrigDestInfos = std::vector<OrigDestInfo>;

inline bool LessCost(const OrigDestInfo& a, const OrigDestInfo& b) {
  return a.distance < b.distance;
}

}  // namespace micro
