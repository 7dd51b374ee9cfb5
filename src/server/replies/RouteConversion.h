#pragma once

#include "server/common/Protocol.h"
#include "server/common/Request.h"

// The servers' routes as events. Numbers that the events' enumerations lack are left out. Any
// thread may call.
namespace Qz::Offboard {

// An empty response whose thousands of records will come from one block of memory and go with it.
Internal::NavigationResponse responseForRoutes();

// Appends the routes, the selected one first. An edge without a record has only its id.
void SaveMultiRoute(const protocol::ProtoMultiRoute& routes,
                    Internal::NavigationResponse& response);

// Appends the section's edges, up to the first damaged one.
void saveEdges(const protocol::ProtoMapSection& section, Internal::GetEdgesResponse& response);

Public::RouteTurnType turnTypeOf(int32_t serverType);

}  // namespace Qz::Offboard
