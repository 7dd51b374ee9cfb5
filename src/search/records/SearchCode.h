#pragma once

// What the searches answer.
namespace micro::SearchCode {

inline constexpr int success = 0;  // also when nothing was found
inline constexpr int aborted = 1;
inline constexpr int queryFailed = -1;
inline constexpr int noReader = -2;
inline constexpr int emptyText = -4;
inline constexpr int notFound = -5;
inline constexpr int missingAttribute = -7;
inline constexpr int badArgument = -8;
inline constexpr int badData = -9;
inline constexpr int notInitialised = -10;

}  // namespace micro::SearchCode

// What the validation of a house number answers, beside the above.
namespace micro::Validation {

inline constexpr int refused = 0;  // by the database
inline constexpr int noStreet = 100;
inline constexpr int streetOnly = 101;  // the position is the middle of one of its roads
inline constexpr int located = 102;

}  // namespace micro::Validation
