#pragma once

#include <cstdint>

#include "geometry/BoundingBox.h"
#include "renderer/tiles/QzMapTileQuadNode.h"

class QzMapCamera;
class QzMapTileCache;

// Marks in a tile tree what one camera sees, growing the tree as needed. Lives for one frame.
class QzMapTileMarker {
 public:
  using Node = QzMapTileQuadNode;

  // With a cache, a tile's box reaches over the heights that its tile there knows.
  QzMapTileMarker(const QzMapCamera& camera, Node::eCameraVisibility visibility, uint32_t tileSize,
                  const QzMapTileCache* terrain);

  // The level at which a tile's pixel is a point of the screen; each unit of bias is one finer.
  uint32_t IdealLevel(double lodBias = 0) const;
  // The level that is nearest to a zoom.
  static uint32_t RawLevel(uint32_t maxZoom, float zoom);

  // Down to the target level near the eye, and less deep far from it. Gives the number of nodes.
  uint32_t MarkByDistance(Node& root, uint32_t target, bool skipEvenLevels) const;
  // The target level alone, and nothing where it is more than so many levels too fine.
  bool MarkOneLevel(Node& node, uint32_t target, uint32_t levelsPastIdeal) const;

 private:
  using Box = Qz::math::BoundingBox<double>;

  // Whether it is in view.
  bool MarkByDistance(Node& node, uint32_t target, bool skipEvenLevels, uint32_t& count) const;
  Box BoxOf(const Node& node) const;
  bool IsTooFar(const Node& node, const Box& box) const;
  // Whether the budget allows one more node to branch; it is then charged.
  bool MayBranch() const;

  const QzMapCamera& camera_;
  const Node::eCameraVisibility visibility_;
  const uint32_t tileSize_;
  const QzMapTileCache* const terrain_;
  const double idealDistance_;
  const Qz::math::FrustumVisibilityTest<double> isInView_;
  const Qz::math::Point3d eye_;
  const Qz::math::Vec3d direction_;
  // Far more than a screen needs. A view of absurd size or density would ask for the whole world.
  mutable uint32_t branchingsLeft_ = 1024;
};
