#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "region/Network.h"

namespace region {

// A chain of edges of the level below that no other edge of the level joins, as one edge.
struct Shortcut : Edge {
  struct Part {
    uint32_t edge;  // of the level below
    bool isForward;
  };
  std::vector<Part> parts;
  std::vector<Part> roads;  // the same down to roads

  uint8_t functionClass = 1;
  bool forward = true, backward = true;
  bool through = true, hov = false;
  bool toll = false, unpaved = false;
  uint8_t driveSide = 0;
  uint32_t length = 0, highwayLength = 0, bridgeLength = 0, tunnelLength = 0;
  double seconds = 0;
};

// The level above an edge: the shortcut that ends with it, by the way it is driven.
struct UpLinks {
  struct Link {
    bool exists = false;
    bool isForward = false;  // how the shortcut is then driven
  };
  uint32_t shortcut = 0;
  std::array<Link, 2> links;  // of an edge driven backward, forward

  uint8_t status() const;  // as records store it; 0 for none
};

// The shortcuts of levels 2 to 5; each level leads over all roads of at least this class.
class Shortcuts {
 public:
  static constexpr uint32_t lowestLevel = 2, highestLevel = 5;

  explicit Shortcuts(const Region& region);

  const std::vector<Shortcut>& level(uint32_t level) const { return levels_[level - lowestLevel]; }
  // By edge of a level, which is 1 for the roads. The highest level has none.
  const std::vector<UpLinks>& upLinks(uint32_t level) const { return upLinks_[level - 1]; }

 private:
  std::vector<Shortcut> levels_[highestLevel - lowestLevel + 1];
  std::vector<UpLinks> upLinks_[highestLevel];
};

}  // namespace region
