#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "mapdb/records/Restriction.h"

namespace micro {

// A restriction forbids driving its edges from the first to the last. A search tells the routes on
// an edge apart by a state: one bit for each of the edge's restrictions that has a position, set
// when the route comes along the forbidden way. Going backward it cannot know that yet, and tries
// both.
enum class Step {
  Forward,
  Backward,
  Up,  // backward, from an edge to the shortcut that ends with it
};

// The restrictions of a directed edge, by rising key. Those that only cost forbid nothing.
using Restrictions = std::span<const Qz::MapDb::Restriction>;

// Replaces `states` by those in which the entered edge is reached; by none when the step is
// forbidden.
void GenerateNodes(Step step, uint64_t state, Restrictions left, Restrictions entered,
                   std::vector<uint64_t>& states);

}  // namespace micro
