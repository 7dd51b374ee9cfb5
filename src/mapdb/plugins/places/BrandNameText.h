#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// How names of places are compared with what people type. Byte by byte; any thread.
namespace Qz::MapDb {

// Without delimiters and outer white space, with one blank between words and none between numbers.
std::string NormaliseBrandName(std::string_view name, bool toUpper);

// The parts of a text that begin at its words, the shortest first, without their white space:
// "CD" and "ABCD" for "AB CD". They lie in the compact text.
void SplitIntoSuffix(std::string_view text, std::string& compact,
                     std::vector<std::string_view>& suffixes);

// The bytes to change, remove or add, and one more for each run of them.
uint32_t EditDistance(std::string_view a, std::string_view b);

// How near a query comes to a name: 100 when they are equal, less for each edit, but not for what
// the name has more. -1 for an empty query.
int32_t RelevanceUseEditDist(std::string_view query, std::string_view name);
int32_t RelevanceUseTrimmedEditDist(std::string_view query, std::string_view name);  // as written

}  // namespace Qz::MapDb
