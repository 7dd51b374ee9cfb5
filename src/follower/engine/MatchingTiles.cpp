#include "follower/engine/MatchingTiles.h"

#include <algorithm>
#include <atomic>

#include "follower/location/NavDataUtil.h"
#include "foundation/util/Util.h"
#include "messages/MapTiles.h"
#include "messages/map/map.vector.pb.h"

namespace Qz::Navigation {

namespace {

namespace proto = com::quilfex::proto;

constexpr int32_t zoom = 1;

int16_t roadClassOf(proto::RoadType type) {
  constexpr std::array<int16_t, 8> classes = {-1, 0, 1, 2, 2, 3, 1, 7};
  const auto index = static_cast<size_t>(type);
  return index < classes.size() ? classes[index] : int16_t{-1};
}

// No two edges in the engine's tiles have the same.
int32_t nextEdgeId() {
  static std::atomic<uint32_t> count = 0;
  return static_cast<int32_t>(count++ & 0x0FFFFFFF);
}

std::vector<CPNL::TxPoint> pointsOf(const proto::Polyline& line, bool hasPositions) {
  const auto onGlobe = [](int64_t units) {
    return static_cast<int32_t>(std::clamp<int64_t>(units, -18000000, 18000000));
  };
  std::vector<CPNL::TxPoint> points;
  points.reserve(static_cast<size_t>(line.latlon_size() / 2));
  int64_t latitude = 0, longitude = 0;  // steps are in 1e-6 degree; only their sum may be cut
  for (int i = 0; i + 1 < line.latlon_size(); i += 2) {
    latitude += line.latlon(i);
    longitude += line.latlon(i + 1);
    points.push_back({onGlobe(hasPositions ? line.latlon(i) : latitude / 10),
                      onGlobe(hasPositions ? line.latlon(i + 1) : longitude / 10)});
  }
  return points;
}

}  // namespace

std::array<int64_t, 9> tileBlockAround(const Point& position) {
  using Common::Util;
  const int64_t column = NavDataUtil::calcGlobalXIndex(
      NavDataUtil::earthLonToGlobal(Util::ConvertCoordinate(position.longitude)), zoom);
  const int64_t row = NavDataUtil::calcGlobalYIndex(
      NavDataUtil::earthLatToGlobal(Util::ConvertCoordinate(position.latitude)), zoom);
  std::array<int64_t, 9> keys{};
  auto key = keys.begin();
  for (const int64_t y : {row - 1, row, row + 1})
    for (const int64_t x : {column - 1, column, column + 1})
      *key++ = Events::Internal::tileKey((x << 24) | y, zoom);
  return keys;
}

std::unique_ptr<CPNL::TxTile> makeMatchingTile(int64_t key, const proto::VectorMapTile& source,
                                               bool hasPositions) {
  auto tile = std::make_unique<CPNL::TxTile>();
  tile->m_nTileID = key;
  for (const proto::RoadFeature& road : source.rf()) {
    if (!road.has_roadtype()) continue;
    for (const proto::Polyline& line : road.lines()) {
      if (line.latlon_size() < 2) continue;
      auto edge = std::make_unique<CPNL::TxEdge>();
      edge->m_nEdgeID = nextEdgeId();
      edge->m_nRoadType = roadClassOf(road.roadtype());
      edge->m_vPoints = pointsOf(line, hasPositions);
      edge->Resolve();
      const CPNL::TxIndex index(static_cast<int32_t>(key), static_cast<int32_t>(key >> 32),
                                edge->m_nEdgeID, 0, CPNL::FID::TYPE_TILE_FEATURE);
      edge->m_FeatureID = index;
      tile->AddEdge(index, std::move(edge));
    }
  }
  if (tile->m_mapEdges.empty()) return nullptr;
  NavDataUtil::calcEarthBoundBoxOfTile(key, tile->m_nMinLat, tile->m_nMinLon, tile->m_nMaxLat,
                                       tile->m_nMaxLon);
  tile->ResolveNames();
  return tile;
}

}  // namespace Qz::Navigation
