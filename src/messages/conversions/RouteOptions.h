#pragma once

#include <cstdint>
#include <string_view>

namespace Qz::DerUvo::Events {
class NavigationParameters;
}

// How the host's wishes for a route, and the numbers of routes, travel to the servers.
namespace Qz::Messages {

// The servers' code for a RouteComputationMode.
std::int32_t routeStyle(int computationMode);

// What to avoid, one bit each: 1 HOV lanes, 2 toll roads, 4 traffic.
std::int32_t avoidSetting(const DerUvo::Events::NavigationParameters& parameters);

// Routes and edges are numbered by signed 32-bit integers that travel inside the core as decimal
// text. Reads such a text: blanks, a sign and digits up to the first other character; 0 when there
// are none. Numbers above 2^31 wrap, so that the text of an unsigned id gives the same id.
std::int32_t idOfText(std::string_view text);

}  // namespace Qz::Messages
