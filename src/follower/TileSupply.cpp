#include "follower/TileSupply.h"

#include "follower/engine/MatchingTiles.h"
#include "follower/route/Shapes.h"

namespace Qz::Navigation {

namespace {

constexpr int callsPerPrefetch = 6;
constexpr double prefetchDegrees = 450e-5;

// The first shape point beyond that distance, or the last one that is known.
const Point* prefetchPoint(const RoutePosition& position) {
  const Point* reached = nullptr;
  double degrees = 0;
  position.ForEachEdgeAhead([&](int32_t, const Edge& edge, std::span<const Point> shape) {
    for (size_t i = 0; i < shape.size() && degrees < prefetchDegrees; ++i) {
      if (i > 0) degrees += flatDegreesBetween(shape[i - 1], shape[i]);
      reached = &shape[i];
    }
    return degrees < prefetchDegrees && !edge.points.empty();
  });
  return reached;
}

}  // namespace

void TileSupply::GetMapTileSync(const NavLocation& fix) {
  RequestAround(pointOf(fix), "GetMapTileSync() ");
}

void TileSupply::PrefetchMapTile() {
  if (++callsSincePrefetch_ < callsPerPrefetch) return;
  callsSincePrefetch_ = 0;
  const Point* ahead = prefetchPoint(state_.position);
  if (!ahead || *ahead == lastPrefetched_) return;
  lastPrefetched_ = *ahead;
  RequestAround(*ahead, "PrefetchMapTile() ");
}

void TileSupply::RequestAround(const Point& position, const char* logText) {
  auto keys = tileBlockAround(position);
  const int missing = state_.engine->CheckTileCatched(keys.data(), keys.size());
  if (missing < 1 || !state_.service->GetTiles(keys.data(), missing)) return;
  std::string list;
  for (const int64_t key : std::span(keys).first(static_cast<size_t>(missing)))
    list += std::to_string(key) + ',';
  agentLog(logText, list);
}

}  // namespace Qz::Navigation
