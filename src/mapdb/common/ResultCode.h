#pragma once

#include <cstdint>

// The result codes of the map database. Below 0x10000000 means success, 0x1000xxxx is an error of
// the call or of an opening, 0x2000xxxx one of the data.
namespace Qz::MapDb::ResultCode {

inline constexpr uint32_t success = 0;
inline constexpr uint32_t nothingToOpen = 0x10;
inline constexpr uint32_t firstFailure = 0x10000000;
inline constexpr uint32_t badArgument = 0x10000100;  // or no such file id, feature set or tag
inline constexpr uint32_t notSupported = 0x10000101;
inline constexpr uint32_t noSuchFile = 0x10000110;
inline constexpr uint32_t cannotOpen = 0x10000111;  // or it failed its digest or slot checks
inline constexpr uint32_t alreadyOpen = 0x10000112;
inline constexpr uint32_t badGroupFile = 0x10000121;
inline constexpr uint32_t noSuchFeature = 0x10000122;
inline constexpr uint32_t noPlugin = 0x10000123;
inline constexpr uint32_t regionNotActive = 0x10000125;
inline constexpr uint32_t unreadable = 0x20000010;  // or no stream, environment or dataset
inline constexpr uint32_t tooShort = 0x20000011;
inline constexpr uint32_t badData = 0x20000012;  // a wrong magic, digest or count
inline constexpr uint32_t noEnvironment = 0x20000014;

inline constexpr bool failed(uint32_t code) { return code >= firstFailure; }

}  // namespace Qz::MapDb::ResultCode
