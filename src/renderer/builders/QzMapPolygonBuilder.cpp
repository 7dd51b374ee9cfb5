/*
 * Triangulates the polygons during construction and appends the results to one shared vertex
 * array. Neighbours of the same style fall into one group, which holds a vertex range for each
 * polygon; delivery hands everything to the tile.
 */
#include "renderer/builders/QzMapPolygonBuilder.h"

#include "foundation/log/TopicLog.h"
#include "geometry/Tessellator.h"
#include "renderer/buffers/QzMapDrawable.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"
#include "renderer/tiles/QzMapTile.h"

using namespace Qz::math;

namespace {
const Qz::Foundation::Topic topic("QzMapPolygonBuilder");
}

QzMapPolygonBuilder::QzMapPolygonBuilder(
    WeakDevice renderInterface, const TilePtr& tile, const QzMapPolygonsPtr& polygons,
    const std::shared_ptr<QzMapStyleParamsFactory>& styleFactory)
    : QzMapTilePackage(std::move(renderInterface), tile) {
  if (!polygons) return;
  for (const QzMapPolygon& polygon : *polygons) BuildPolygon(polygon, *styleFactory);
}

bool QzMapPolygonBuilder::DeliverTo(QzMapTile& tile, const Device& device) {
  tile.SetPolygonRenderData(m_geometry.Release(device));
  return true;
}

void QzMapPolygonBuilder::BuildPolygon(const QzMapPolygon& polygon,
                                       const QzMapStyleParamsFactory& styleFactory) {
  const auto isDrawable = [](const Polyline& ring) { return QzMapIsDrawable(ring); };
  // One ring that cannot be drawn drops the whole polygon. The test for empty is needed, as all_of
  // is true when there are no rings.
  if (polygon.contours.empty() || !std::ranges::all_of(polygon.contours, isDrawable)) return;
  const QzMapPolygonParams params = styleFactory.GetPolygonParams(polygon.styleKey, 0);
  if (!params.Valid()) {
    QZ_LOG(topic, Warning) << "Invalid polygonParams in QzMapPlainPolygonBuilder::BuildPolygons\n";
  }
  const auto triangles = polygonToTriangles(polygon.contours);
  // Leaves before any vertex or group is added.
  if (!triangles) return;
  const std::string& styleKey = params.GetStyleKey();
  QZ_LOG(topic, Info) << "Tesselated for polygon style:" << styleKey;

  const uint32_t first = m_geometry.Count();
  for (const Point3d& point : *triangles) addVertex(m_geometry.vertices, point);
  std::vector<QzMapPolygonGroup>& groups = m_geometry.segments;
  // Looks at the last group only, which keeps the polygons in their order: styles A, A, B, A make
  // three groups.
  if (groups.empty() || groups.back().styleKey != styleKey) groups.push_back({styleKey, {}});
  groups.back().polygons.push_back(m_geometry.Since(first));
}
