/*
 * Walks a quad tree from a node downwards and marks what one camera sees. Each step takes the
 * node's box from BoxOf, with heights if terrain is given, and leaves out nodes outside the view.
 * MarkByDistance refines until tiles are far enough away, while MarkOneLevel aims for leaves just
 * below one target level. Both draw on the same budget of branchings through MayBranch.
 */
#include "renderer/loading/QzMapTileMarker.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "foundation/log/TopicLog.h"
#include "geometry/GlobalCoordinates.h"
#include "renderer/camera/QzMapCamera.h"
#include "renderer/loading/QzMapTileCache.h"
#include "renderer/tiles/QzMapTile.h"

using namespace Qz::math;

namespace {

const Qz::Foundation::Topic topic("QzMapViewingAlgorithm");

Matrix<double> globalToDevice(const QzMapCamera& camera) {
  return Matrix<double>(*camera.GetProjectionMatrixPtr()) *
         Matrix<double>(camera.GetCameraMatrix()) *
         Matrix<double>(Point3d() - camera.GetOrigin().Raw());
}

Matrix<double> eyeToGlobal(const QzMapCamera& camera) {
  return Matrix<double>(toVec(camera.GetOrigin().Raw())) *
         Matrix<double>(camera.GetInverseCameraMatrix());
}

}  // namespace

QzMapTileMarker::QzMapTileMarker(const QzMapCamera& camera, Node::eCameraVisibility visibility,
                                 uint32_t tileSize, const QzMapTileCache* terrain)
    : camera_(camera),
      visibility_(visibility),
      tileSize_(tileSize),
      terrain_(terrain),
      idealDistance_(camera.GetIdealDistance(tileSize)),
      isInView_(globalToDevice(camera)),
      eye_(transform(eyeToGlobal(camera), Point3d())),
      direction_(normalize(transform(eyeToGlobal(camera), Vec3d(0, 0, -1)))) {}

// Each whole step of lodBias halves the distance that is converted. The resulting zoom counts down
// from the finest level: with a maxZoom of 20, a zoom of 4.7 gives level 16, and 25 is held at
// level 0.
uint32_t QzMapTileMarker::IdealLevel(double lodBias) const {
  const uint32_t maxZoom = QzMapTileId::GetMaxZoom(tileSize_);
  const double distance = idealDistance_ / std::exp2(lodBias + maxZoom - camera_.GetBiasedZoom());
  const float zoom = realToZoomSpace(float(distance), camera_.GetDistance(), tileSize_);
  return maxZoom - std::min(maxZoom, QzMapTruncate<uint32_t>(zoom));
}

// Rounds to the nearest level, but halves go down: with a maxZoom of 20, a zoom of 4.4 gives 16
// and 4.5 gives 15.
uint32_t QzMapTileMarker::RawLevel(uint32_t maxZoom, float zoom) {
  constexpr double almostHalf = 0.4999;
  return QzMapTruncate<uint32_t>((float(maxZoom) - zoom) + almostHalf);
}

QzMapTileMarker::Box QzMapTileMarker::BoxOf(const Node& node) const {
  const QzMapTileId id(node.Coord(), tileSize_);
  // The ground that the camera looks at always counts: it is the best guess for a tile without
  // heights, and the camera rises only to the heights of a tile that is drawn.
  float lowest = terrain_ ? float(camera_.GetOrigin().Raw().z()) : 0, highest = lowest;
  if (QzMapTile* tile = terrain_ ? terrain_->Get(node.Coord()).get() : nullptr) {
    tile->CalculateMinAndMaxElevation();
    if (float valley = 0, peak = 0; tile->GetMinAndMaxElevation(valley, peak)) {
      // The length of a metre in global units changes with latitude, so the heights are converted
      // at the tile's centre.
      const double latitude = globalToLat(id.GetBounds().center);
      lowest = std::min(lowest, metersToGlobalAtLat(valley, latitude));
      highest = std::max(highest, metersToGlobalAtLat(peak, latitude));
    }
  }
  const Box box = id.GetVolumetricBounds(lowest, highest);
  QZ_LOG(topic, Verbose) << std::string(id.GetLevel(), ' ') << node.Coord() << " at "
                         << id.GlobalX() << ", " << id.GlobalY() << ", side " << box.size.x()
                         << ", heights " << lowest << " to " << highest << "\n";
  return box;
}

// Measures depth along the viewing direction, not the straight distance. With an ideal distance of
// 8, a span of 4 and a box diagonal of 1, a node is too far from depth 3 onwards.
bool QzMapTileMarker::IsTooFar(const Node& node, const Box& box) const {
  const double depth = std::abs(dot(eye_ - box.center, direction_));
  return depth >= std::sqrt(dot(box.size, box.size)) + idealDistance_ / node.Coord().span;
}

bool QzMapTileMarker::MayBranch() const {
  if (branchingsLeft_ == 0) return false;
  --branchingsLeft_;
  return true;
}

uint32_t QzMapTileMarker::MarkByDistance(Node& root, uint32_t target, bool skipEvenLevels) const {
  uint32_t count = 0;
  MarkByDistance(root, target, skipEvenLevels, count);
  return count;
}

bool QzMapTileMarker::MarkByDistance(Node& node, uint32_t target, bool skipEvenLevels,
                                     uint32_t& count) const {
  const Box box = BoxOf(node);
  if (!isInView_(box)) return false;
  const uint32_t level = node.Coord().level;
  // With target 5, nodes of level 5 may still branch and those of level 6 end the walk. MayBranch
  // stands last so that only a node that would really branch uses up the budget; once that is
  // spent, nodes become leaves here.
  if (level > target || IsTooFar(node, box) || !MayBranch()) {
    node.MarkVisibleButTooFar(visibility_);
    return true;
  }
  node.MarkVisible(skipEvenLevels && level % 2 == 0, visibility_);
  bool seen = false;
  // The |= visits every branch, even after one has been seen; a short-circuiting || would leave
  // the others unmarked.
  for (const QzMapTileQuadTree& branch : node.CreateBranches())
    seen |= MarkByDistance(*branch, target, skipEvenLevels, count);
  count += seen;
  return seen;
}

bool QzMapTileMarker::MarkOneLevel(Node& node, uint32_t target, uint32_t levelsPastIdeal) const {
  const Box box = BoxOf(node);
  if (!isInView_(box)) return false;
  if (node.Coord().level > target) {
    node.MarkVisibleButTooFar(visibility_);
    return true;
  }
  // Unlike in MarkByDistance, a spent budget leaves the node unmarked.
  if (levelsPastIdeal == 0 || !MayBranch()) return false;
  // Each path has its own copy of the allowance. With 2, it may branch at two nodes that are too
  // far; the next one below is given up unless it already lies past the target.
  if (IsTooFar(node, box)) --levelsPastIdeal;
  bool seen = false;
  for (const QzMapTileQuadTree& branch : node.CreateBranches())
    seen |= MarkOneLevel(*branch, target, levelsPastIdeal);
  // Marked only after its branches, so a path that reaches no visible leaf stays unmarked.
  if (seen) node.MarkVisible(false, visibility_);
  return seen;
}
