#pragma once

#include <cstddef>
#include <deque>
#include <utility>

#include "geometry/Vec.h"

namespace Qz::math {

template <class T>
using Edge = std::deque<Point<3, T>>;

// A set of polylines. Iterating it yields the segments of all of them, in order.
template <class T>
class Graph {
 public:
  class iterator {
   public:
    iterator(const Graph& graph, size_t edge) : edges_(&graph.edges_), edge_(edge) { settle(); }

    std::pair<Point<3, T>, Point<3, T>> operator*() const {
      return {(*edges_)[edge_][point_], (*edges_)[edge_][point_ + 1]};
    }
    iterator& operator++() {
      ++point_;
      settle();
      return *this;
    }
    bool operator==(const iterator&) const = default;

   private:
    void settle() {
      for (; edge_ < edges_->size() && point_ + 1 >= (*edges_)[edge_].size(); ++edge_) point_ = 0;
    }

    const std::deque<Edge<T>>* edges_;
    size_t edge_;
    size_t point_ = 0;
  };

  // Stays valid when further edges are added.
  Edge<T>& NewEdge() { return edges_.emplace_back(); }
  const std::deque<Edge<T>>& Edges() const { return edges_; }

  iterator begin() const { return {*this, 0}; }
  iterator end() const { return {*this, edges_.size()}; }

 private:
  std::deque<Edge<T>> edges_;
};

}  // namespace Qz::math
