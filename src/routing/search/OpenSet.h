#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace micro {

// The vertices that a search has yet to expand, the one of the smallest key on top. The order among
// equal keys decides between equal routes, so it is fixed here and not left to a library.
class OpenSet {
 public:
  bool empty() const { return heap_.empty(); }
  int32_t top() const { return heap_.front().vertex; }
  bool contains(int32_t vertex) const {
    return static_cast<size_t>(vertex) < places_.size() && places_[vertex] != nowhere;
  }

  void clear();
  // Adds the vertex, or lowers its key.
  void put(int32_t vertex, int32_t key);
  int32_t pop();

 private:
  static constexpr uint32_t nowhere = UINT32_MAX;

  struct Entry {
    int32_t key, vertex;
  };
  void place(size_t hole, Entry entry);
  void raise(size_t hole, Entry entry);

  std::vector<Entry> heap_;
  std::vector<uint32_t> places_;  // in the heap, by vertex
};

}  // namespace micro
