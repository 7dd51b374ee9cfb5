#pragma once

#include <cstdint>

// The servers and the positioning engine measure routes in units of 1e-5 degree of latitude, each
// taken to be 1.11316 m. For any thread.
namespace Qz::Foundation {

// By agreement with the servers 3 m less than Earth::metresPerDegree.
inline constexpr double routeMetresPerDegree = 111316;

// Both round, in whole numbers, so that all who convert a length agree.
constexpr std::int64_t metresOfRouteUnits(std::int64_t length) {
  return (length * 9119 + 4096) >> 13;  // 9119/8192 is 1.11316
}
constexpr std::int32_t routeUnitsOfMetres(std::int64_t metres) {
  return static_cast<std::int32_t>((metres * 7359 + 4096) >> 13);  // 8192/7359 is 1.1132
}

}  // namespace Qz::Foundation
