// The camera manager's ways to place the camera by a region or a path.

#include <algorithm>
#include <cmath>

#include "geometry/Angle.h"
#include "renderer/camera/QzMapCameraManager.h"
#include "renderer/camera/QzMapPath.h"

using namespace Qz::math;

namespace {

bool isLandscape(eOrientation orientation) { return orientation > eOrientation_PortraitTop; }

// How far the screen's centre lies from that of a rectangle, in shares of the screen's sides. All
// is as the user sees it, x to the right and y up.
Vec2d offCentre(const Vec2d& screen, double x, double y, double width, double height) {
  return {0.5 - (x + width / 2) / screen.x(), 0.5 - (y + height / 2) / screen.y()};
}

}  // namespace

QzMapCameraManager::RegionFit QzMapCameraManager::CalcLookAtDiagonal(const Point3d& p0,
                                                                     const Point3d& p1, double x,
                                                                     double y, double width,
                                                                     double height,
                                                                     bool fitAxes) const {
  const QzMapCamera camera = PublishedCamera();
  const Vec2d screen(camera.GetScreenSize());
  const Vec2d halfAngle(std::atan(camera.GetProjSize().x()), std::atan(camera.GetProjSize().y()));
  const bool landscape = isLandscape(orientation_);
  const auto turned = [&](const Vec2d& v) { return landscape ? Vec2d(v.y(), v.x()) : v; };
  width = std::max(width, 1.0);
  height = std::max(height, 1.0);

  const Vec2d window = turned({width, height});
  const double diagonal = magnitude(p1 - p0);
  const Vec2d extent = fitAxes ? Vec2d(std::abs(p1.x() - p0.x()), std::abs(p1.y() - p0.y()))
                               : Vec2d(diagonal, diagonal);
  const int axis = window.x() * extent.y() < extent.x() * window.y() ? 0 : 1;
  const double reach = extent[axis] / 2 * screen[axis] / window[axis] / halfAngle[axis];

  const Vec2d share = offCentre(turned(screen), x, y, width, height);
  const Vec2d seen = turned(halfAngle) * (2 * reach);
  const Vec3d offset = transform(buildRotateZDeg<double>(-camera.GetHeading()),
                                 Vec3d(share.x() * seen.x(), share.y() * seen.y(), 0));
  const float zoom =
      reach > 0 ? realToZoomSpace(float(reach), camera.GetDistance(), camera.GetBaseTileSize())
                : float(*settings_.zoomLowerBound);
  return {zoom, midpoint(p0, p1) + offset};
}

void QzMapCameraManager::SetLookAtDiagonal(const Point3d& p0, const Point3d& p1, double x, double y,
                                           double width, double height) {
  if (!(width > 0 && height > 0)) return;
  const Vec2d screen(GetScreenWidth(), GetScreenHeight());
  Vec2d extent(std::abs(p1.x() - p0.x()), std::abs(p1.y() - p0.y()));
  if (isLandscape(orientation_)) extent = {extent.y(), extent.x()};
  const Vec2d seen(extent.x() * screen.x() / width, extent.y() * screen.y() / height);
  const Vec2d share = offCentre(screen, x, y, width, height);
  SetLookAtPoint(midpoint(p0, p1) + Vec3d(share.x() * seen.x(), share.y() * seen.y(), 0));

  const Vec2f half = master_.GetProjSize();
  const double reach = std::max(seen.x() / std::tan(half.x()), seen.y() / std::tan(half.y())) / 2;
  SetZoom(reach > 0 ? realToZoomSpace(float(reach), master_.GetDistance(), target_.baseTileSize)
                    : float(*settings_.zoomLowerBound));
}

void QzMapCameraManager::PanAlongPath(const QzMapPath& path) {
  const Polyline& points = path.Edge();
  if (points.empty()) return;
  if (points.size() == 1) return SetPosition(DM5Position(points[0]));

  ClearAnimations("PanALongPath(QzMapPath const & path)");
  const auto at = [this](const Point3d& point) {
    QzMapCameraAttributes record = target_;
    record.SetOrigin(DM5Position(point));
    return record;
  };
  for (size_t i = 0; i + 1 < points.size(); ++i) {
    std::vector<QzMapCameraAttributes> controls;
    if (i < path.ControlPoints().size())
      for (const Point3d& control : path.ControlPoints()[i]) controls.push_back(at(control));
    const auto seconds = float(*settings_.blendTime * path.Lengths()[i] / path.TotalLength());
    blends_.emplace_back(at(points[i]), at(points[i + 1]), controls, seconds, false);
  }
  target_ = at(points.back());
}
