#pragma once

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

#include "engine/geometry/TileUtil.h"
#include "maptiles/ServiceVectorMap.h"
#include "messages/map/map.vector.pb.h"
#include "region/Region.h"

// Holds all tiles of a level against the region that they were made from.
class TileJudge {
 public:
  using Tile = com::quilfex::proto::VectorMapTile;

  TileJudge(micro::ServiceVectorMap& service, const region::Region& region, int level)
      : region_(region), level_(level) {
    const region::Box box = region.bounds();
    eastward_ = metresPerUnit * std::cos(box.centre().y * M_PI / 180e6);
    const micro::TileID first = tileAt({box.west, box.north}), last = tileAt({box.east, box.south});
    std::vector<micro::TileID> ids;
    for (int x = first.x - 1; x <= last.x + 1; ++x)
      for (int y = first.y - 1; y <= last.y + 1; ++y) ids.emplace_back(x, y, level);
    std::vector<micro::ServiceMapTileResp> responses;
    unanswered = static_cast<int>(ids.size()) - service.GetTiles(ids, responses);
    for (const micro::ServiceMapTileResp& response : responses) tiles[response.id] = response.tile;
  }

  // The most metres by which a road lies beside the lines of its kind and name in the tiles.
  double missed(const region::Road& road) const {
    const std::string name = road.names.empty() ? "" : region_.streets[road.names[0]].name;
    return missed(region_.shape(road), [&](const Tile& tile, const region::Point& at) {
      double nearest = INFINITY;
      for (const auto& drawn : tile.rf())
        if (drawn.roadtype() == kindOf(road) && drawn.roadname() == name)
          for (const auto& line : drawn.lines())
            nearest = std::min(nearest, away(at, points(line)));
      return nearest;
    });
  }
  double missed(const region::Line& line) const {
    return missed(line.points, [&](const Tile& tile, const region::Point& at) {
      double nearest = INFINITY;
      for (const auto& drawn : tile.lf())
        for (const auto& run : drawn.lines()) nearest = std::min(nearest, away(at, points(run)));
      return nearest;
    });
  }

  // Square metres by type, each tile counting without its margin; and the same of the region.
  std::map<int, double> drawnAreas() const {
    const micro::TileUtil& grid = *micro::TileUtil::GetInstance();
    const int side = 256 << level_;
    std::map<int, double> sizes;
    for (const auto& [id, tile] : tiles)
      for (const auto& area : tile->af())
        for (const auto& drawn : area.rings()) {
          Points ring = points(drawn);
          const auto lon = [&](int x) { return std::lround(x * 360e6 / (1 << 25) * side - 180e6); };
          ring = keep(ring, &region::Point::x, lon(id.x), 1);
          ring = keep(ring, &region::Point::x, lon(id.x + 1), -1);
          ring = keep(ring, &region::Point::y, grid.computeLat((id.y + 1) * side) * 10, 1);
          ring = keep(ring, &region::Point::y, grid.computeLat(id.y * side) * 10, -1);
          sizes[area.maintype()] += std::abs(size(ring)) * (drawn.orient() == 1 ? 1 : -1);
        }
    return sizes;
  }
  std::map<int, double> trueAreas() const {
    const std::map<int, int> types = {{7110, 1}, {7120, 2}, {7170, 4}, {4310, 17}, {3110, 18}};
    std::map<int, double> sizes;
    for (const region::Area& area : region_.areas)
      for (const Points& ring : area.rings)
        sizes[types.at(area.featureCode)] +=
            std::abs(size(ring)) * (&ring == &area.rings[0] ? 1 : -1);
    return sizes;
  }

  std::map<micro::TileID, std::shared_ptr<const Tile>> tiles;
  int unanswered = 0;

 private:
  using Points = std::vector<region::Point>;
  static constexpr double metresPerUnit = 0.111319;

  static int kindOf(const region::Road& road) {
    if (road.type > 6 || road.subType == 7) return 4;
    if (road.subType == 5) return road.type <= 1 ? 5 : 6;
    return road.type <= 1 ? 1 : road.functionClass >= 3 ? 2 : 3;
  }

  micro::TileID tileAt(const region::Point& at) const {
    return {micro::BaseIntLatLon{at.y / 10, at.x / 10}, level_};
  }

  template <typename Message>
  static Points points(const Message& message) {
    Points result;
    for (int i = 0; i + 1 < message.latlon_size(); i += 2)
      result.push_back({message.latlon(i + 1) * 10, message.latlon(i) * 10});
    return result;
  }

  // Looks every ten metres along a line, each time into the tile of that place.
  template <typename Nearest>
  double missed(const Points& line, Nearest nearest) const {
    double most = 0;
    for (size_t i = 1; i < line.size(); ++i) {
      const region::Point &a = line[i - 1], &b = line[i];
      const int steps = 1 + static_cast<int>(region::distance(a, b) / 10);
      for (int step = 0; step <= steps; ++step) {
        const region::Point at{a.x + (b.x - a.x) * step / steps, a.y + (b.y - a.y) * step / steps};
        most = std::max(most, nearest(*tiles.at(tileAt(at)), at));
      }
    }
    return most;
  }

  double away(const region::Point& at, const Points& line) const {
    double nearest = INFINITY;
    for (size_t i = 1; i < line.size(); ++i) {
      const double x = (line[i - 1].x - at.x) * eastward_,
                   y = (line[i - 1].y - at.y) * metresPerUnit;
      const double dx = (line[i].x - at.x) * eastward_ - x,
                   dy = (line[i].y - at.y) * metresPerUnit - y;
      const double share = std::clamp(-(x * dx + y * dy) / (dx * dx + dy * dy + 1e-9), 0.0, 1.0);
      nearest = std::min(nearest, std::hypot(x + share * dx, y + share * dy));
    }
    return nearest;
  }

  // What of a ring lies on one side of a meridian or a parallel.
  static Points keep(const Points& ring, int32_t region::Point::*axis, long edge, int side) {
    Points kept;
    for (size_t i = 0; i < ring.size(); ++i) {
      const region::Point &a = ring[i], &b = ring[(i + 1) % ring.size()];
      const double from = side * (a.*axis - edge), to = side * (b.*axis - edge);
      if (from >= 0) kept.push_back(a);
      if ((from >= 0) == (to >= 0)) continue;
      const auto cut = [&](int32_t p, int32_t q) {
        return p + static_cast<int32_t>(std::lround((q - p) * from / (from - to)));
      };
      kept.push_back({cut(a.x, b.x), cut(a.y, b.y)});
    }
    return kept;
  }

  double size(const Points& ring) const {
    double twice = 0;
    for (size_t i = 0; i < ring.size(); ++i) {
      const region::Point &a = ring[i], &b = ring[(i + 1) % ring.size()];
      twice += (b.x - a.x) * (1.0 * a.y + b.y - 2.0 * ring[0].y);
    }
    return twice / 2 * eastward_ * metresPerUnit;
  }

  const region::Region& region_;
  const int level_;
  double eastward_ = 0;  // metres of a unit of longitude
};
