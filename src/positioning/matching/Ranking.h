#pragma once

#include <optional>

#include "positioning/matching/QzStep.h"

namespace CPNL {

// Rules that compare two candidates: true keeps the first one ahead, false puts the second one
// ahead, nothing leaves it to the next rule.

// The one that lies on this route.
std::optional<bool> Compare_PreferRoute(const QzStepCandidate& a, const QzStepCandidate& b,
                                        int route);
// The one on a route, if it is nearer than the limit.
std::optional<bool> Compare_GPSOffset(const QzStepCandidate& a, const QzStepCandidate& b,
                                      double limit);
// The one on a route, if both are close together and its heading isn't clearly worse.
std::optional<bool> Compare_Route_DistandHeading(const QzStepCandidate& a,
                                                 const QzStepCandidate& b);
// The one on a route, or else the first, of two parallel roads that nothing tells apart.
std::optional<bool> Compare_Parallel_roads(const QzStepCandidate& a, const QzStepCandidate& b);

// Finds the last fork behind a place, `offset` units up the edge from the node: its distance and
// the edge that leads to it. False if there is none within the limit.
bool g_FindPriBifurcation(const TxEdgeNode* node, int offset, int limit, int& distance,
                          TxIndex& edge);

}  // namespace CPNL
