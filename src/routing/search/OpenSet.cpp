/*
 * Keeps a binary min-heap together with each vertex's position in it, so that a key can be lowered
 * in place. Entries move only through place, which updates both arrays.
 */
#include "routing/search/OpenSet.h"

namespace micro {

void OpenSet::clear() {
  heap_.clear();
  places_.clear();
}

void OpenSet::put(int32_t vertex, int32_t key) {
  // The new key must not exceed the old one, as raise moves an entry only towards the top.
  if (contains(vertex)) return raise(places_[vertex], {key, vertex});
  while (places_.size() <= static_cast<size_t>(vertex)) places_.push_back(nowhere);
  heap_.emplace_back();
  raise(heap_.size() - 1, {key, vertex});
}

// The hole sinks to the bottom, where the last entry most likely belongs.
int32_t OpenSet::pop() {
  const int32_t vertex = top();
  const Entry last = heap_.back();
  heap_.pop_back();
  if (!heap_.empty()) {
    size_t hole = 0;
    for (size_t child = 1; child < heap_.size(); hole = child, child = 2 * hole + 1) {
      // Of two equal children the right one moves up; this is part of the fixed order among equal
      // keys.
      if (child + 1 < heap_.size() && heap_[child + 1].key <= heap_[child].key) ++child;
      place(hole, heap_[child]);
    }
    raise(hole, last);
  }
  places_[vertex] = nowhere;
  return vertex;
}

void OpenSet::place(size_t hole, Entry entry) {
  heap_[hole] = entry;
  places_[entry.vertex] = static_cast<uint32_t>(hole);
}

void OpenSet::raise(size_t hole, Entry entry) {
  for (; hole > 0 && heap_[(hole - 1) / 2].key > entry.key; hole = (hole - 1) / 2)
    place(hole, heap_[(hole - 1) / 2]);
  place(hole, entry);
}

}  // namespace micro
