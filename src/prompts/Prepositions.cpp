#include "prompts/Prepositions.h"

#include <algorithm>
#include <initializer_list>

namespace Qz::Guidance {
namespace {

struct Preposition {
  std::int32_t audioId;
  const char* word;
  std::initializer_list<std::int32_t> turnTypes;
};

const Preposition prepositions[] = {
    {30, "to", {0, 1, 2, 3, 5, 6, 7, 12, 13, 20, 21, 101, 102}},
    {31, "at", {4}},
    {32, "on", {26, 27}},
};

}  // namespace

std::int32_t GetPrepId(std::int32_t turnType) {
  for (const Preposition& one : prepositions)
    if (std::ranges::count(one.turnTypes, turnType) > 0) return one.audioId;
  return -1;
}

std::int32_t TextToResourceId(const std::string& word) {
  for (const Preposition& one : prepositions)
    if (word == one.word) return one.audioId;
  return -1;
}

std::string ResourceIdToText(std::int32_t audioId) {
  for (const Preposition& one : prepositions)
    if (audioId == one.audioId) return one.word;
  return {};
}

}  // namespace Qz::Guidance
