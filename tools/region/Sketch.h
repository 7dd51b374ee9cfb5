#pragma once

#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "region/Region.h"

namespace region {

// The drawn part of a region: finds its nodes and follows the lines between them.
class Sketch {
 public:
  // How large a character is and where the first one lies.
  struct Frame {
    double metres = 50;
    double latitude = 37.4, longitude = -122.0;
  };

  // Adds nodes and roads to the region; what is wrong with the drawing, or an empty text.
  static std::string read(const std::vector<std::string>& rows, const Frame& frame, Region& region);

 private:
  struct Cell {
    int row = 0, column = 0;

    auto operator<=>(const Cell&) const = default;  // NOLINT(modernize-use-nullptr)
  };
  struct Direction {
    int down, right;
    char line;
  };
  static const Direction Directions[8];

  Sketch(const std::vector<std::string>& rows, const Frame& frame, Region& region)
      : rows_(rows), frame_(frame), region_(region) {}

  char at(const Cell& cell) const;
  bool isLine(const Cell& cell, int direction) const;
  Point place(const Cell& cell) const;
  std::optional<int> turn(const Cell& cell, int arrived) const;
  std::string follow(const Cell& start, int direction);

  const std::vector<std::string>& rows_;
  const Frame& frame_;
  Region& region_;
  std::set<std::pair<Cell, int>> followed_;  // where roads leave their nodes
};

}  // namespace region
