/*
 * Builds road strips, their outlines and traffic bands into three geometries: plain, traffic and
 * patterned. ProcessEdges feeds the overrides BuildEdge, which only queues visible strips, and
 * BuildTraffic, which writes its vertices at once; BuildGeometry then sorts the queue and fills
 * the other two. Each stretch of vertices is recorded as a segment of a draw group. A route gives
 * the tile its plain strips under a key, roads give all three geometries.
 */
#include "renderer/builders/QzMapOffsetEdgeBuilder.h"

#include <algorithm>
#include <cmath>

#include "geometry/Strips.h"
#include "renderer/tiles/QzMapTile.h"

using namespace Qz::math;

namespace {

// A fill may serve as outline too, see AddStrip, so either colour and either width will do. A dash
// background depends on the second pair alone, the other types on the first.
bool isVisible(eEdgeType type, const QzMapEdgeParams& style) {
  const bool first = style.Color1().alpha != 0, second = style.Color2().alpha != 0;
  if (type == eEdgeFill) return (first || second) && (style.Width1() > 0 || style.Width2() > 0);
  return type == eEdgeDashBackground ? second && style.Width2() > 0 : first && style.Width1() > 0;
}

// The offsets have length 1; only dashes and patterns are measured in the width at the tile's zoom.
StripPtr<VertexWithOffsetDatum> makeStrip(eEdgeType type, const QzMapEdgeParams& style,
                                          const Polyline& points, double maxAngle) {
  if (type == eEdgeFill) return edgeToTriStripWithVectorOffset(points, 1, maxAngle);
  // The width times two to the power of the zoom: 0.5 at zoom 4 is 8, and an OnLengthFactor of 3
  // then makes dashes of 24. Width1 comes first for the dash background too, so that it is divided
  // like the dashes.
  const double width =
      std::ldexp(style.Width1() > 0 ? style.Width1() : style.Width2(), int(style.GetZoomLevel()));
  if (type == eEdgeTextured) {
    return edgeToTriStripWithTextureAndVectorOffset(points, width, maxAngle, style.TextureWidth(),
                                                    style.TextureHeight(),
                                                    style.TextureStretchFactor());
  }
  const double on = style.OnLengthFactor() * width, off = style.OffLengthFactor() * width;
  return type == eEdgeDash ? edgeToDashedWithVectorOffset(points, 1, maxAngle, on, off)
                           : edgeToUnDashedWithVectorOffset(points, 1, 1, maxAngle, on, off);
}

// Null when there is nothing to draw.
template <class Builder>
QzMapRenderDataPtr<Builder> releaseIfAny(QzMapGeometry<Builder>& geometry,
                                         const Qz::Graphics::RenderInterfacePtr& device) {
  return geometry.segments.empty() ? nullptr : geometry.Release(device);
}

}  // namespace

QzMapOffsetEdgeBuilder::QzMapOffsetEdgeBuilder(
    WeakDevice renderInterface, const TilePtr& tile, eDestination destination,
    const std::shared_ptr<QzMapStyleParamsFactory>& styleFactory, std::string routeKey,
    const QzMapEdgesPtr& edges, double maxSegmentAngle)
    : QzMapBaseEdgeBuilder(std::move(renderInterface), tile),
      m_destination(destination),
      m_routeKey(std::move(routeKey)),
      m_maxSegmentAngle(maxSegmentAngle) {
  if (!edges) return;
  // Has to run in this constructor, as virtual calls from the base constructor would not reach the
  // overrides here. The local keeps the styles alive while BuildGeometry reads the params that the
  // queued strips point to.
  const Styles styles = ProcessEdges(*edges, *styleFactory, tile->GetZoomLevel());
  BuildGeometry();
}

bool QzMapOffsetEdgeBuilder::DeliverTo(QzMapTile& tile, const Device& device) {
  if (m_destination == eDestinationRoute) {
    tile.SetOffsetRouteRenderData(QzMapCRC(m_routeKey), m_plain.Release(device));
    return true;
  }
  tile.SetOffsetEdgeRenderData(m_plain.Release(device));
  tile.SetOffsetTrafficRenderData(releaseIfAny(m_traffic, device));
  tile.SetOffsetPatternedEdgeRenderData(releaseIfAny(m_patterned, device));
  return true;
}

void QzMapOffsetEdgeBuilder::BuildEdge(const Strip& strip) {
  if (isVisible(strip.type, *strip.params)) m_edgeData.push_back(strip);
}

void QzMapOffsetEdgeBuilder::BuildTraffic(const QzMapEdgeParams& params, const QzMapEdge& edge) {
  if (!(params.TrafficShift() > 0 && params.TrafficWidth() > 0)) return;
  TrafficToEdgeSegments(edge.leftTraffic, *edge.points, params.GetStyleKey(), TRAFFIC_SIDE_LEFT);
  TrafficToEdgeSegments(edge.rightTraffic, *edge.points, params.GetStyleKey(), TRAFFIC_SIDE_RIGHT);
}

void QzMapOffsetEdgeBuilder::TrafficToEdgeSegments(const std::vector<TrafficSegment>& runs,
                                                   const Polyline& points,
                                                   const std::string& styleKey, TRAFFIC_SIDE side) {
  static const QzMapCRC drawGroup("traffic");
  for (const TrafficSegment& run : runs) {
    // A line has one step fewer than points, so with 5 points a run that starts at 4 or later is
    // skipped. Needs at least one point, since size() - 1 is unsigned.
    if (run.m_count == 0 || run.m_first >= points.size() - 1) continue;
    const auto start = points.begin() + ptrdiff_t(run.m_first);
    // Cuts a run that goes past the end: with 5 points, first 2 and count 10 give 2 steps, which
    // take the three points 2 to 4.
    const auto steps = ptrdiff_t(std::min<size_t>(run.m_count, points.size() - 1 - run.m_first));
    const auto strip =
        edgeToTriStripWithVectorOffsetAndShift({start, start + steps + 1}, 1, m_maxSegmentAngle);
    const uint32_t first = m_traffic.Count();
    for (VertexWithOffsetAndShiftDatum& vertex : *strip) {
      // The left side is the mirror image of the right one, which takes the shift as it comes.
      if (side == TRAFFIC_SIDE_LEFT) vertex.shift = -vertex.shift;
      addVertex(m_traffic.vertices, vertex);
    }
    // One segment for each run, since each has its own flow.
    m_traffic.segments[drawGroup].push_back({run.m_flow, first, uint32_t(strip->size()), styleKey});
  }
}

// By draw group, so that the strips of one style touch and are drawn at once.
void QzMapOffsetEdgeBuilder::BuildGeometry() {
  std::vector<Strip> strips = std::exchange(m_edgeData, {});
  // Stable, so that strips of one group stay in the order in which they were queued.
  std::ranges::stable_sort(strips, {}, [](const Strip& strip) { return strip.drawGroup->Value(); });
  for (const Strip& strip : strips)
    strip.type == eEdgeTextured ? AddStrip(m_patterned, strip) : AddStrip(m_plain, strip);
}

template <class Builder>
void QzMapOffsetEdgeBuilder::AddStrip(QzMapGeometry<Builder>& geometry, const Strip& strip) const {
  const auto vertices = makeStrip(strip.type, *strip.params, *strip.points, m_maxSegmentAngle);
  if (vertices->empty()) return;
  const uint32_t first = geometry.Count();
  for (const VertexWithOffsetDatum& vertex : *vertices) addVertex(geometry.vertices, vertex);
  const QzMapVertexRange range = geometry.Since(first);
  const std::string& styleKey = strip.params->GetStyleKey();
  AddSegment(geometry.segments[*strip.drawGroup], range, styleKey, strip.type);
  // The outline uses the same vertices again under its own group; none are added.
  if (strip.outlineGroup)
    AddSegment(geometry.segments[*strip.outlineGroup], range, styleKey, eEdgeOutline);
}

void QzMapOffsetEdgeBuilder::AddSegment(std::vector<QzMapEdgeSegment>& group,
                                        QzMapVertexRange range, const std::string& styleKey,
                                        eEdgeType type) const {
  // Merges only a range that starts where the last one ends: vertices 0 to 11 and then 12 to 17
  // become one segment of 18. The strips of a route stay separate.
  if (m_destination != eDestinationRoute && !group.empty()) {
    QzMapEdgeSegment& last = group.back();
    if (last.first + last.count == range.first && last.type == type && last.styleKey == styleKey) {
      last.count += range.count;
      return;
    }
  }
  group.push_back({range, styleKey, type});
}
