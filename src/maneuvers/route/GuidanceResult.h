#pragma once

// What generating guidance answers. The division may also pass on a RouteResult.
namespace micro::GuidanceResult {

inline constexpr int success = 0;
inline constexpr int nothingToDivide = -1;
inline constexpr int noReader = -2;
inline constexpr int noGuidance = -3;  // also when aborted, and behind the route's end
inline constexpr int missingInput = -8;

}  // namespace micro::GuidanceResult
