#pragma once

#include <cstdint>
#include <vector>

#include "routing/search/RouteVertexEx.h"

namespace micro {

// Finds vertices by their node. It holds only their indexes, in an open hash table that grows with
// the search, and compares the nodes in the caller's table.
class NodeMapEx {
 public:
  explicit NodeMapEx(const std::vector<RouteVertexEx>& vertices) : vertices_(vertices) { Clear(); }

  void Clear() { slots_.assign(size_t{1} << (bits_ = fewestBits), noVertex); }
  int32_t Find(const NodeId& node) const { return slots_[SlotOf(node)]; }  // or noVertex

  // Enters the table's last vertex, which must be the only one of its node.
  void InsertLast() {
    size_t first = vertices_.size() - 1;
    if (2 * vertices_.size() > slots_.size()) {
      slots_.assign(size_t{1} << ++bits_, noVertex);
      first = 0;
    }
    for (size_t i = first; i < vertices_.size(); ++i)
      slots_[SlotOf(vertices_[i].nodeId)] = static_cast<int32_t>(i);
  }

 private:
  static constexpr uint32_t fewestBits = 12;

  // The node's slot, or the empty one where it belongs.
  size_t SlotOf(const NodeId& node) const {
    const auto sum = static_cast<uint32_t>(DirectedEdgeHash{}(node.edge) + node.state);
    size_t slot = sum * 0x9E3779B1u >> (32 - bits_);
    while (slots_[slot] != noVertex && vertices_[slots_[slot]].nodeId != node)
      slot = (slot + 1) & (slots_.size() - 1);
    return slot;
  }

  const std::vector<RouteVertexEx>& vertices_;
  uint32_t bits_ = fewestBits;
  std::vector<int32_t> slots_;
};

}  // namespace micro
