#pragma once

#include "routing/costs/CostModels.h"

namespace micro::AvoidEdgeGenerator {

// Gives each road among the edges, or below them, its penalty in the cost model, and each shortcut
// above the sum of the penalties of its roads. A road counts once.
void AddEdges(const DirectedEdges& edges, DynamicCM& costs, RouteAttrsAccess& access);

// Gives the edges, which are of one level, and each shortcut above them the penalty for avoiding
// the whole of it.
void SetAvoidDirectEdgeIDs(DirectedEdges edges, DynamicCM& costs, RouteAttrsAccess& access);

}  // namespace micro::AvoidEdgeGenerator
