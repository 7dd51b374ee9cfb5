#pragma once

#include <cstdint>

// What a route calculation answers.
namespace micro::RouteResult {

constexpr int32_t found = 0;
constexpr int32_t noReader = -2;
constexpr int32_t tooClose = -7;  // origin and destination, under 2 metres
constexpr int32_t noOrigin = -8;
constexpr int32_t noDestination = -9;
constexpr int32_t noRoute = -11;  // also when aborted, and without a cost model
constexpr int32_t waypointsTooClose = -12;
constexpr int32_t onlyAlternatives = -205;  // there are routes, but the best one lacks map files
constexpr int32_t missingFiles = -301;

}  // namespace micro::RouteResult
