#pragma once

#include <memory>

#include "follower/route/Route.h"
#include "positioning/route/TxRouteManager.h"

// Between the follower's routes and the engine's, whose lengths are in 1e-5 degree.
namespace Qz::Navigation {

// The edges come resolved, and can be driven in the direction of their shapes only.
std::unique_ptr<CPNL::TxRoute> TransformWholeRoute(const Route& route);
CPNL::TxRouteManager::Routes ConvertRoutes(const Routes& routes);

// Moves the piece's segments behind those of the first route with its id, if there is one.
void MergeSegments(CPNL::TxRoute& piece, CPNL::TxRouteManager::Routes& routes);

// The caller holds the engine user's lock while the route may change.
Events::Internal::Route ReverseTransformWholeRoute(const CPNL::TxRoute& route);

}  // namespace Qz::Navigation
