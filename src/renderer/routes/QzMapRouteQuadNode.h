#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "geometry/EdgeCutter.h"
#include "renderer/camera/QzMapTileId.h"
#include "renderer/features/QzMapEdge.h"

// The runs of one edge of a route that lie in one tile.
class QzMapRouteSegmentData {
 public:
  QzMapRouteSegmentData(std::string styleKey, Qz::math::edge_cutter::Edge runs)
      : styleKey_(std::move(styleKey)), runs_(std::move(runs)) {}

  const std::string& GetStylePath() const { return styleKey_; }
  const Qz::math::edge_cutter::Edge& GetRuns() const { return runs_; }

  // Appends an edge for each run, relative to the origin. They are thinned out to the tolerance if
  // less than the threshold's share of the points is left then; the first call decides for all.
  void HarvestPoints(QzMapEdges& edges, const Qz::math::Vec3d& origin, double tolerance,
                     double threshold);

 private:
  void BuildSmoothEdges(const Qz::math::Vec3d& origin, double tolerance, double threshold);

  std::string styleKey_;
  Qz::math::edge_cutter::Edge runs_;
  // Missing until it is decided, and empty where smoothing is not worth it.
  std::optional<std::vector<Qz::math::edge_cutter::Point3dDeqPtr>> smoothed_;
};

// The part of a route that lies in one tile. It is cut into its quadrants when one is first asked
// for. The nodes of a tree share one list of points, so a tree is for one thread at a time.
class QzMapRouteQuadNode {
 public:
  struct Smoothing {
    double tolerance = 0;  // in pixels of a base tile
    double threshold = 0;
  };

  // The root, over global points.
  QzMapRouteQuadNode(const QzMapEdges& edges, Smoothing smoothing, uint32_t baseTileSize);
  // One without any piece yet.
  QzMapRouteQuadNode(const QzMapTileId& id, Smoothing smoothing) : id_(id), smoothing_(smoothing) {}

  // These give null where the route does not reach.
  QzMapRouteQuadNode* GetBranch(Qz::math::eQuadrant quadrant);
  QzMapRouteQuadNode* FindNode(const Qz::math::QuadCoord& coord);

  // Relative to the tile's origin.
  QzMapEdgesPtr GetEdges();

 private:
  void BuildChildren();
  void AddToChild(Qz::math::eQuadrant quadrant, const std::string& styleKey,
                  Qz::math::edge_cutter::Edge runs);

  const QzMapTileId id_;
  const Smoothing smoothing_;
  std::vector<QzMapRouteSegmentData> pieces_;
  bool split_ = false;
  std::array<std::unique_ptr<QzMapRouteQuadNode>, 4> children_;
};
