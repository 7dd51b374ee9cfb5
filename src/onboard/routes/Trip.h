#pragma once

#include <string>
#include <vector>

#include "messages/internal/Navigation.h"
#include "routing/model/RouteTypes.h"

namespace Qz::Onboard {

// What a request wants calculated, in the engine's terms.
struct Trip {
  micro::Location origin, destination;
  std::vector<micro::Location> vias;
  int routeStyle = 0;
  micro::RouteCriteria criteria;
  int alternatives = 0;
};

// From the vehicle or, in static navigation, from the first waypoint, to the last one. Only a plan
// passes the waypoints between them, and has alternatives.
Trip tripOf(const Events::Internal::GetRoutePlan& event);
Trip tripOf(const Events::Internal::StartNavigation& event);
Trip tripOf(const Events::Internal::Reroute& event);
// For an arrival time: along all its waypoints.
Trip tripOf(const DerUvo::Events::NavigationParameters& parameters);

// The engine's style for a RouteComputationMode.
int ConvertRouteStyle(int computationMode);

// True for digits and a blank before the street. Else all the text is the street, unless it is only
// a number, which changes nothing.
bool SplitDoorNumber(const std::string& text, std::string& doorNumber, std::string& street);

}  // namespace Qz::Onboard
