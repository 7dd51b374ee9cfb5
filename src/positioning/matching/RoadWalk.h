#pragma once

#include "positioning/snapping/QzSnapCandidate.h"

namespace CPNL {

// Walks along the linked edges of tiles.

// The distances from a place to the next fork ahead and to the last one behind;
// QzMatIndicator::noBifurcation when there is none.
int DistanceToFork(const QzSnapNode& place);
int DistanceFromFork(const QzSnapNode& place);

// Moves a candidate ahead as long as the road keeps its heading to within the limit, and puts it
// into `out`. Returns the distance that it came.
double PropagateTopo(const QzSnapCandidate& candidate, double distance, int headingLimit,
                     QzSnapCandidate& out);

}  // namespace CPNL
