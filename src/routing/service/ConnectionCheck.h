#pragma once

#include "routing/search/RouterAlgorithm.h"
#include "routing/service/RouteEnd.h"

namespace micro {

// Moves both ends of a leg off roads that lead nowhere: to a further candidate, then to further
// rings. A road will do when one can drive on over three more, or reach the other end sooner. False
// when an end has no such road. The search's route links are used up.
bool DeriveConnection(RouteEnd& origin, RouteEnd& destination, RouterAlgorithm& search);

// Whether a candidate of that end lies on the edge, and the extra metres with the driven part of
// the edge exceed its length.
bool IsDirectEdgeConnectOrigDest(const DirectedEdgeId& edge, int32_t extra,
                                 const OrigDestInfos& candidates, RouteEnd::Kind kind,
                                 RouteAttrsAccess& access);

// A driver who leaves an origin's edge within ten seconds, at that many metres per second, cannot
// be told to turn there: the search, which has these origins, then begins with the straightest way
// on.
void DerivePredict(const OrigDestInfos& origins, int32_t speed, RouterAlgorithm& search,
                   RouteAttrsAccess& access);

}  // namespace micro
