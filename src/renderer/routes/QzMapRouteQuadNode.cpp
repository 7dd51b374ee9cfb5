#include "renderer/routes/QzMapRouteQuadNode.h"

#include <cmath>
#include <iterator>

#include "foundation/log/TopicLog.h"
#include "geometry/GlobalCoordinates.h"
#include "renderer/tiles/QzMapQuadrants.h"

using namespace Qz::math;
using namespace Qz::math::edge_cutter;

namespace {

const Qz::Foundation::Topic topic("QzMapRouteQuadTree");

constexpr double world = MaxGlobalCoordinate();

// What a line has in one of the worlds that lie side by side, moved into the first.
Edge cutToWorld(const Edge& line, double copy) {
  const Segment& run = line.segments->front();
  for (auto point = run.first; point != std::next(run.last); ++point) point->x() -= copy * world;
  return cutEdge<0>(cutEdge<0>(line, 0).second, world).first;
}

}  // namespace

void QzMapRouteSegmentData::BuildSmoothEdges(const Vec3d& origin, double tolerance,
                                             double threshold) {
  if (smoothed_) {
    QZ_LOG(topic, Info) << "already dealt with";
    return;
  }
  auto& lines = smoothed_.emplace();
  size_t before = 0, after = 0;
  for (const Segment& run : *runs_.segments) {
    before += size(run);
    after += lines.emplace_back(simplify(run, origin, tolerance))->size();
  }
  const float ratio = float(after) / float(before);
  const bool worthIt = ratio < threshold;
  QZ_LOG(topic, Info) << "smoothing before: " << before << ", \t after: " << after
                      << ", \t ratio: " << ratio;
  QZ_LOG(topic, Info) << (worthIt ? "smoothing kept" : "smoothing not worth it");
  if (!worthIt) lines.clear();
}

void QzMapRouteSegmentData::HarvestPoints(QzMapEdges& edges, const Vec3d& origin, double tolerance,
                                          double threshold) {
  BuildSmoothEdges(origin, tolerance, threshold);
  if (smoothed_ && !smoothed_->empty()) {
    for (const Point3dDeqPtr& line : *smoothed_) edges.emplace_back(styleKey_, line);
    return;
  }
  for (const Segment& run : *runs_.segments) {
    Polyline& line = *edges.emplace_back(styleKey_).points;
    for (auto point = run.first; point != std::next(run.last); ++point)
      line.push_back(*point - origin);
  }
}

QzMapRouteQuadNode::QzMapRouteQuadNode(const QzMapEdges& edges, Smoothing smoothing,
                                       uint32_t baseTileSize)
    : QzMapRouteQuadNode(QzMapTileId(QuadCoord(), baseTileSize), smoothing) {
  const auto points = std::make_shared<std::list<Point3d>>();
  for (const QzMapEdge& edge : edges) {
    if (!edge.points || edge.points->size() < 2) continue;
    const auto [least, greatest] = FindBounds(*edge.points);
    const double last = std::floor(greatest.x() / world);
    for (double copy = std::floor(least.x() / world); copy <= last; ++copy) {
      const auto first = points->insert(points->end(), edge.points->begin(), edge.points->end());
      const Segment run{first, std::prev(points->end())};
      Edge line{points, std::make_shared<std::deque<Segment>>(1, run)};
      if (copy != 0 || last != 0) line = cutToWorld(line, copy);
      if (line.segments) pieces_.emplace_back(edge.styleKey, std::move(line));
    }
  }
}

QzMapRouteQuadNode* QzMapRouteQuadNode::GetBranch(eQuadrant quadrant) {
  if (!std::exchange(split_, true)) BuildChildren();
  return children_.at(quadrant - 1).get();
}

QzMapRouteQuadNode* QzMapRouteQuadNode::FindNode(const QuadCoord& coord) {
  QzMapRouteQuadNode* node = this;
  for (uint32_t level = id_.GetLevel(); node && level < coord.level; ++level)
    node = node->GetBranch(towards(coord, level));
  return node;
}

void QzMapRouteQuadNode::BuildChildren() {
  const Point3d center = id_.GetBounds().center;
  for (const QzMapRouteSegmentData& piece : pieces_) {
    const auto [west, east] = cutEdge<0>(piece.GetRuns(), center.x());
    auto [southWest, northWest] = cutEdge<1>(west, center.y());
    auto [southEast, northEast] = cutEdge<1>(east, center.y());
    AddToChild(eQuadrantMinXMinY, piece.GetStylePath(), std::move(southWest));
    AddToChild(eQuadrantMinXMaxY, piece.GetStylePath(), std::move(northWest));
    AddToChild(eQuadrantMaxXMinY, piece.GetStylePath(), std::move(southEast));
    AddToChild(eQuadrantMaxXMaxY, piece.GetStylePath(), std::move(northEast));
  }
}

void QzMapRouteQuadNode::AddToChild(eQuadrant quadrant, const std::string& styleKey, Edge runs) {
  if (!runs.segments) return;
  auto& child = children_.at(quadrant - 1);
  if (!child) {
    const QzMapTileId id(QuadCoord(id_.GetQuadCoord(), quadrant), id_.BaseTileSize());
    child = std::make_unique<QzMapRouteQuadNode>(id, smoothing_);
  }
  child->pieces_.emplace_back(styleKey, std::move(runs));
}

QzMapEdgesPtr QzMapRouteQuadNode::GetEdges() {
  const Vec3d origin(id_.GlobalX(), id_.GlobalY(), 0);
  const double tolerance = smoothing_.tolerance * id_.TileSize() / id_.BaseTileSize();
  auto edges = std::make_shared<QzMapEdges>();
  for (QzMapRouteSegmentData& piece : pieces_)
    piece.HarvestPoints(*edges, origin, tolerance, smoothing_.threshold);
  return edges;
}
