#pragma once

#include <cstdint>

#include "foundation/util/RouteUnits.h"

// The servers measure lengths in route units, each 1.11316 m (1e-5 degree of latitude), and speeds
// in tenths of a route unit a second. Pure functions; numbers that the result can't hold give the
// nearest one it can.
namespace Qz::Messages {

// In whole numbers, rounded.
using Foundation::metresOfRouteUnits;
using Foundation::routeUnitsOfMetres;
// Metres with their fraction, in single precision.
float exactMetresOfRouteUnits(std::int32_t length);

float kmhOfRouteSpeed(std::int32_t speed);
// Whole metres a second, cut towards zero.
std::int32_t metresPerSecondOfRouteSpeed(std::int32_t speed);
// Cut towards zero.
std::int32_t routeSpeedOfMetresPerSecond(float speed);

// The error radius of a fix as the servers take it: whole metres in, rounded route units out.
std::int32_t errorSizeOfMetres(float radius);

// Towards zero; what is not a number gives 0.
std::int32_t cutToInt(double value);

}  // namespace Qz::Messages
