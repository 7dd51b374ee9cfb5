#pragma once

#include <cstdint>
#include <string>

// "to", "at" and "on": the recorded words that lead to a street's name.
namespace Qz::Guidance {

// The clip of the word behind a turn of this RouteTurnType; -1 when there is none.
std::int32_t GetPrepId(std::int32_t turnType);
// -1 for any other word.
std::int32_t TextToResourceId(const std::string& word);
// Empty for any other clip.
std::string ResourceIdToText(std::int32_t audioId);

}  // namespace Qz::Guidance
