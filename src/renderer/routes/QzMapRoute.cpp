#include "renderer/routes/QzMapRoute.h"

#include <cassert>

#include "renderer/routes/QzMapArrow.h"

using namespace Qz::math;

QzMapRoute::QzMapRoute(const Qz::Graphics::RenderInterfacePtr& renderInterface, std::string name,
                       const QzMapArrowParams& arrowParams, QzMapEdgesPtr edges,
                       const SegmentsPtr& segments, const Point3d& start, const Point3d& finish)
    : name_(std::move(name)), edges_(std::move(edges)), start_(start), finish_(finish) {
  assert(segments);
  if (edges_ && !edges_->empty() && !edges_->front().points->empty()) TracePath();
  BuildArrows(renderInterface, *segments, arrowParams);
}

void QzMapRoute::TracePath() {
  origin_ = DM5Position(edges_->front().points->front());
  for (const QzMapEdge& edge : *edges_) {
    for (const Point3d& point : *edge.points) path_.Add(point);
  }
  path_.CalculateControlPoints();
  const auto [least, greatest] = FindBounds(path_.Edge());
  southWest_ = globalToLatLon(least);
  northEast_ = globalToLatLon(greatest);
}

void QzMapRoute::BuildArrows(const Qz::Graphics::RenderInterfacePtr& renderInterface,
                             const std::vector<Segment>& segments,
                             const QzMapArrowParams& arrowParams) {
  for (size_t i = 0; i < segments.size(); ++i) {
    const Segment& segment = segments[i];
    // The first, after the last: an earlier edge tells an arrow that no maneuver follows.
    const Segment& next = segments[(i + 1) % segments.size()];
    arrows_.push_back(std::make_shared<QzMapArrow>(
        renderInterface, segment.arrowParams ? *segment.arrowParams : arrowParams, edges_,
        origin_.Raw(), segment.firstEdge, next.firstEdge));
  }
}

std::shared_ptr<QzMapArrow> QzMapRoute::GetArrow(uint32_t index) const {
  return index < arrows_.size() ? arrows_[index] : nullptr;
}

void QzMapRoute::SwitchArrow(uint32_t index, bool enabled) {
  if (const auto arrow = GetArrow(index)) arrow->m_enabled = enabled;
}

void QzMapRoute::EnableAllArrows() {
  for (const auto& arrow : arrows_) arrow->m_enabled = true;
}

void QzMapRoute::DisableAllArrows() {
  for (const auto& arrow : arrows_) arrow->m_enabled = false;
}
