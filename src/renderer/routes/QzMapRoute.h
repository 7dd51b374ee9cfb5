#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "geometry/DM5Position.h"
#include "gl/RenderInterface.h"
#include "renderer/camera/QzMapPath.h"
#include "renderer/features/QzMapEdge.h"

class QzMapArrow;
class QzMapArrowParams;

// A route that a view shows, with a turn arrow for each of its segments. Its geometry never
// changes, so any thread may read it; the switches are for the drawing thread.
class QzMapRoute {
 public:
  using Point3d = Qz::math::Point3d;

  struct Segment {
    uint32_t firstEdge = 0;
    std::shared_ptr<QzMapArrowParams> arrowParams;  // null for those of the route
  };
  using SegmentsPtr = std::shared_ptr<std::vector<Segment>>;

  // Points are global. It starts visible, with its arrows disabled.
  QzMapRoute(const Qz::Graphics::RenderInterfacePtr& renderInterface, std::string name,
             const QzMapArrowParams& arrowParams, QzMapEdgesPtr edges, const SegmentsPtr& segments,
             const Point3d& start, const Point3d& finish);

  const std::string& GetName() const { return name_; }
  const QzMapEdgesPtr& GetEdges() const { return edges_; }
  // Empty when its first edge has no point; the bounds are then all 0.
  const QzMapPath& GetPath() const { return path_; }
  // Its first point, to which the arrows are relative.
  const Qz::math::DM5Position& GetOrigin() const { return origin_; }
  void SetOrigin(const Qz::math::DM5Position& origin) { origin_ = origin; }
  const Point3d& GetStartPoint() const { return start_; }
  const Point3d& GetFinishPoint() const { return finish_; }
  // In degrees.
  double GetNorthBound() const { return northEast_.y(); }
  double GetWestBound() const { return southWest_.x(); }
  double GetSouthBound() const { return southWest_.y(); }
  double GetEastBound() const { return northEast_.x(); }

  // Its holder sees later changes.
  std::shared_ptr<const bool> IsVisible() const { return visible_; }
  void SetVisibility(bool visible) { *visible_ = visible; }

  uint32_t ArrowsCount() const { return uint32_t(arrows_.size()); }
  // An index beyond the count gives null, and switches nothing.
  std::shared_ptr<QzMapArrow> GetArrow(uint32_t index) const;
  void EnableArrow(uint32_t index) { SwitchArrow(index, true); }
  void DisableArrow(uint32_t index) { SwitchArrow(index, false); }
  void EnableAllArrows();
  void DisableAllArrows();

 private:
  void TracePath();
  void BuildArrows(const Qz::Graphics::RenderInterfacePtr& renderInterface,
                   const std::vector<Segment>& segments, const QzMapArrowParams& arrowParams);
  void SwitchArrow(uint32_t index, bool enabled);

  const std::string name_;
  const QzMapEdgesPtr edges_;
  const Point3d start_;
  const Point3d finish_;
  const std::shared_ptr<bool> visible_ = std::make_shared<bool>(true);
  Qz::math::DM5Position origin_;
  Point3d southWest_;  // longitude and latitude
  Point3d northEast_;
  QzMapPath path_;
  std::vector<std::shared_ptr<QzMapArrow>> arrows_;
};

using QzMapRoutePtr = std::shared_ptr<QzMapRoute>;
