#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "mapdb/geometry/BinRectangle.h"
#include "routing/model/RouteTypes.h"

namespace micro {

// Boxes around parts of the map that no road leaves.
class Islands {
 public:
  // Latitude and longitude of the south-west corner, then of the north-east one, in degrees.
  void LoadOrigDestIsland(const std::array<std::string_view, 4>& texts) {
    boxes_.emplace_back(BinPoint::FromLatLon(texts[0], texts[1]),
                        BinPoint::FromLatLon(texts[2], texts[3]));
  }

  // The first that holds the location, in the order of loading; -1 for none.
  int32_t FindOrigDestIsland(const Location& location) const {
    for (size_t i = 0; i < boxes_.size(); ++i)
      if (boxes_[i].Contains(toBinPoint(location))) return static_cast<int32_t>(i);
    return -1;
  }

  bool IsOrigDestOnSameIsland(const Location& origin, const Location& destination) const {
    const int32_t island = FindOrigDestIsland(origin);
    return island >= 0 && island == FindOrigDestIsland(destination);
  }

 private:
  std::vector<Qz::MapDb::BinRectangle> boxes_;
};

}  // namespace micro
