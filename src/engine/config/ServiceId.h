#pragma once

// By these a service finds its configuration and borrows readers.
namespace micro::ServiceId {

inline constexpr int routing = 1;
inline constexpr int contents = 2;
inline constexpr int vectorMap = 4;
inline constexpr int reverseGeocoding = 8;
inline constexpr int poiQuery = 16;
inline constexpr int traffic = 32;
inline constexpr int geocoding = 64;
inline constexpr int guidance = 128;
inline constexpr int last = 512;  // two are spare

}  // namespace micro::ServiceId
