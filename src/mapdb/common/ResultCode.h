#pragma once

#include <cstdint>

// The result codes of the map database. Below 0x10000000 means success, 0x1000xxxx is an error of
// the call or of an opening, 0x2000xxxx one of the data.
namespace Qz::MapDb::ResultCode {

inline constexpr uint32_t Success = 0;
inline constexpr uint32_t NothingToOpen = 0x10;
inline constexpr uint32_t FirstFailure = 0x10000000;
inline constexpr uint32_t BadArgument = 0x10000100;  // or no such file id, feature set or tag
inline constexpr uint32_t NotSupported = 0x10000101;
inline constexpr uint32_t NoSuchFile = 0x10000110;
inline constexpr uint32_t CannotOpen = 0x10000111;  // or it failed its digest or slot checks
inline constexpr uint32_t AlreadyOpen = 0x10000112;
inline constexpr uint32_t BadGroupFile = 0x10000121;
inline constexpr uint32_t NoSuchFeature = 0x10000122;
inline constexpr uint32_t NoPlugin = 0x10000123;
inline constexpr uint32_t RegionNotActive = 0x10000125;
inline constexpr uint32_t Unreadable = 0x20000010;  // or no stream, environment or dataset
inline constexpr uint32_t TooShort = 0x20000011;
inline constexpr uint32_t BadData = 0x20000012;  // a wrong magic, digest or count
inline constexpr uint32_t NoEnvironment = 0x20000014;

inline constexpr bool failed(uint32_t code) { return code >= FirstFailure; }

}  // namespace Qz::MapDb::ResultCode
