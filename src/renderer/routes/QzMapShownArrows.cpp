/*
 * Picks out the enabled arrows of the visible routes and gives each a view matrix, then turns
 * their footprints into tetragons on the screen. The arrows go from the first function into the
 * second with the same camera, as their matrices already hold its view.
 */
#include "renderer/routes/QzMapShownArrows.h"

#include <algorithm>

using namespace Qz::math;

namespace {

bool isEnabled(const std::shared_ptr<QzMapArrow>& arrow) { return arrow && arrow->m_enabled; }

}  // namespace

std::vector<QzMapShownArrow> QzMapShownArrowsOf(const QzMapTileRouteProxy::Routes& routes,
                                                const QzMapCamera& camera) {
  const auto level = uint32_t(zoomSpaceToZoomLevel(camera.GetBiasedZoom()));
  std::vector<QzMapShownArrow> shown;
  for (const QzMapRoutePtr& route : routes) {
    if (!*route->IsVisible()) continue;
    for (uint32_t i = 0; i < route->ArrowsCount(); ++i) {
      const std::shared_ptr<QzMapArrow> arrow = route->GetArrow(i);
      if (!isEnabled(arrow)) continue;
      const QzMapArrow::RenderData& data = arrow->GetRenderData(level);
      const DM5Position origin(camera.WrapForCamera(route->GetOrigin().Raw()));
      // The head goes only when the data overlaps the next arrow and that one is enabled too; were
      // it disabled, the line would end without a head.
      shown.push_back({data, camera.GetViewMatrix(origin),
                       !data.overlapsNext || !isEnabled(route->GetArrow(i + 1))});
    }
  }
  return shown;
}

std::vector<OrientedBoundingTetragon2<float>> QzMapFootprintsOf(
    const std::vector<QzMapShownArrow>& arrows, const QzMapCamera& camera) {
  std::vector<OrientedBoundingTetragon2<float>> footprints;
  for (const QzMapShownArrow& arrow : arrows) {
    for (const OrientedBoundingRect<float>& part : arrow.data.footprint) {
      const auto seen = transform(arrow.view, OrientedBoundingTetragon<float>(part));
      // The view looks along negative z. With the near plane at 1, one corner at z = -0.5 drops
      // the whole part; nothing is cut at the plane.
      const bool isAhead = std::ranges::all_of(seen.corners, [&](const Point3f& corner) {
        return corner.z() < -camera.GetNearClipPlane();
      });
      if (isAhead)
        footprints.emplace_back(transform(*camera.GetProjectionMatrixPtr() * arrow.view,
                                          OrientedBoundingTetragon<float>(part)));
    }
  }
  return footprints;
}
