#include "renderer/routes/QzMapArrow.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "foundation/log/TopicLog.h"
#include "geometry/Angle.h"
#include "geometry/Strips.h"
#include "renderer/buffers/QzMapDrawable.h"

using namespace Qz::math;

namespace {

using Vertices = std::vector<VertexTP3>;

const Qz::Foundation::Topic topic("QzMapArrow");

constexpr double maxJointDegrees = 45;
constexpr double uTurnDegrees = 160;
// In the arrow's half-widths.
constexpr double uTurnShift = 0.7;
constexpr double headHalfSide = 1.7;

// The start of a line, without repeated points, as far as the remaining length reaches, which it
// uses up. Empty rather than one point.
template <class Iterator>
Polyline takeLength(Iterator global, Iterator end, const Point3d& origin, double& remaining) {
  Polyline part;
  for (; global != end && remaining > 0; ++global) {
    if (!QzMapIsDrawable(*global)) continue;
    Point3d point = toPoint(*global - origin);
    if (!part.empty()) {
      const double step = magnitude(point - part.back());
      if (remaining < step) point = part.back() + (point - part.back()) * (remaining / step);
      remaining -= step;
    }
    if (part.empty() || point != part.back()) part.push_back(point);
  }
  if (part.size() < 2) part.clear();
  return part;
}

struct UTurn {
  const Point3d* point;
  Vec3d back;  // of length 1, the way in which the line leaves
};

// The last one.
std::optional<UTurn> findUTurn(const Graph<double>& graph) {
  std::optional<UTurn> turn;
  Vec3d in;
  for (const Polyline& line : graph.Edges()) {
    for (size_t i = 1; i < line.size(); ++i) {
      const Vec3d out = line[i] - line[i - 1];
      if (dot(normalize(in), normalize(out)) < std::cos(toRadians(uTurnDegrees)))
        turn = {&line[i - 1], normalize(out - in)};
      in = out;
    }
  }
  return turn;
}

QzMapVertexRange BuildShaftGeom(Vertices& vertices, const Graph<double>& graph, float halfWidth) {
  const auto first = uint32_t(vertices.size());
  for (const Polyline& line : graph.Edges()) {
    const auto strip = edgeToTriStrip(line, halfWidth, maxJointDegrees);
    for (const TexturedPoint& point : *strip) addVertex(vertices, point);
  }
  return {first, uint32_t(vertices.size()) - first};
}

// A square around the end, for the picture of the head.
QzMapVertexRange BuildHeadGeom(Vertices& vertices, const Graph<double>& graph, float halfWidth,
                               float lead) {
  if (graph.Edges().empty()) return {};
  const Polyline& line = graph.Edges().back();
  const Vec3d direction = normalize(line.back() - line[line.size() - 2]);
  const Vec3d ahead = direction * (halfWidth * headHalfSide),
              right(ahead.y(), -ahead.x(), ahead.z());
  const Point3d centre = line.back() + direction * lead;
  const auto first = uint32_t(vertices.size());
  for (const auto& [s, t] : {std::pair(0, 0), {0, 0}, {1, 0}, {0, 1}, {1, 1}, {1, 1}})
    addVertex(vertices, centre + right * (1 - 2 * s) + ahead * (2 * t - 1), Point2f(s, t));
  return {first, uint32_t(vertices.size()) - first};
}

// A piece for each stretch of the shaft, the last of which reaches over the head too.
std::vector<OrientedBoundingRect<float>> findFootprint(const Graph<double>& graph,
                                                       double halfWidth) {
  std::vector<OrientedBoundingRect<float>> pieces;
  for (const Polyline& line : graph.Edges()) {
    for (size_t i = 1; i < line.size(); ++i) {
      const bool isLast = &line == &graph.Edges().back() && i + 1 == line.size();
      const double reach = isLast ? halfWidth * headHalfSide : 0;
      const double side = std::max(halfWidth, reach);
      const Vec3d ahead = normalize(line[i] - line[i - 1]);
      const Point3d end = line[i] + ahead * reach;
      pieces.emplace_back(Point3f(midpoint(line[i - 1], end)), Vec3f((end - line[i - 1]) / 2),
                          Vec3f(-ahead.y() * side, ahead.x() * side, 0));
    }
  }
  return pieces;
}

}  // namespace

QzMapArrow::QzMapArrow(Qz::Graphics::RenderInterfacePtr renderInterface, QzMapArrowParams params,
                       QzMapEdgesPtr edges, const Point3d& origin, uint32_t startEdge,
                       uint32_t nextStartEdge)
    : m_renderInterface(std::move(renderInterface)),
      m_params(std::move(params)),
      m_edges(std::move(edges)),
      m_origin(origin),
      m_startEdge(startEdge),
      m_nextStartEdge(nextStartEdge) {}

const QzMapArrow::RenderData& QzMapArrow::GetRenderData(uint32_t zoom) {
  const auto [entry, isNew] = m_renderData.try_emplace(zoom);
  if (isNew) entry->second = BuildArrow(zoom);
  return entry->second;
}

QzMapArrow::RenderData QzMapArrow::BuildArrow(uint32_t zoom) const {
  RenderData data;
  if (zoom >= m_params.OuterWidths().size() || zoom >= m_params.InnerWidths().size()) {
    QZ_LOG(topic, Error) << "QzMapArrow::BuildArrow(" << zoom << "): invalid parameters";
    return data;
  }
  const float outer = std::ldexp(float(m_params.OuterWidths()[zoom]), int(zoom));
  const float inner = std::ldexp(float(m_params.InnerWidths()[zoom]), int(zoom));
  const float before = float(m_params.LengthBackward()) * outer;
  const float after = float(m_params.LengthForward()) * outer;
  const Graph graph = handleUTurns(buildSegmentEdges(before, after), outer);

  auto vertices = std::make_shared<Vertices>();
  data.outerShaft = BuildShaftGeom(*vertices, graph, outer);
  data.innerShaft = BuildShaftGeom(*vertices, graph, inner);
  data.outerHead = m_params.DetachedHead()
                       ? BuildHeadGeom(*vertices, graph, outer, 0)
                       : BuildHeadGeom(*vertices, graph, inner, (outer - inner) / 2);
  data.innerHead = BuildHeadGeom(*vertices, graph, inner, 0);
  if (!vertices->empty())
    data.vbo = std::make_shared<QzMapVBO<VertexTP3>>(m_renderInterface, std::move(vertices));
  data.outerColor = m_params.GetOuterColor();
  data.innerColor = m_params.GetInnerColor();
  data.footprint = findFootprint(graph, outer);
  data.overlapsNext = OverlapsNext(before + after);
  return data;
}

bool QzMapArrow::OverlapsNext(float arrowLength) const {
  if (m_nextStartEdge <= m_startEdge || m_nextStartEdge >= m_edges->size()) return false;
  double way = 0;
  for (uint32_t i = m_startEdge; i < m_nextStartEdge && way <= arrowLength; ++i)
    way += length(*(*m_edges)[i].points);
  return way <= arrowLength;
}

// A line for each edge, in the route's order.
QzMapArrow::Graph QzMapArrow::buildSegmentEdges(double lengthBefore, double lengthAfter) const {
  const QzMapEdges& edges = *m_edges;
  std::deque<Polyline> lines;
  for (size_t i = m_startEdge < edges.size() ? m_startEdge : 0; i > 0 && lengthBefore > 0; --i) {
    const Polyline& points = *edges[i - 1].points;
    lines.push_front(takeLength(points.rbegin(), points.rend(), m_origin, lengthBefore));
    std::ranges::reverse(lines.front());
  }
  for (size_t i = m_startEdge; i < edges.size() && lengthAfter > 0; ++i) {
    const Polyline& points = *edges[i].points;
    lines.push_back(takeLength(points.begin(), points.end(), m_origin, lengthAfter));
  }

  Graph graph;
  for (Polyline& line : lines) {
    if (!line.empty()) graph.NewEdge() = std::move(line);
  }
  if (graph.Edges().empty()) {
    QZ_LOG(topic, Error) << "QzMapArrow::BuildArrow: "
                         << "empty geometry (did you forget to call QzMapRouteData::NewEdge?)";
  }
  return graph;
}

// Moves the two legs of a U-turn apart, and joins them by a cross piece.
QzMapArrow::Graph QzMapArrow::handleUTurns(const Graph& graph, double width) const {
  const std::optional<UTurn> turn = findUTurn(graph);
  if (!turn) return graph;
  QZ_LOG(topic, Info) << "Arrow turns back on itself.\n";
  Vec3d shift = Vec3d(-turn->back.y(), turn->back.x(), 0) * (uTurnShift * width);
  if (m_params.StretchRight()) shift = -shift;

  Graph moved;
  for (const Polyline& line : graph.Edges()) {
    Polyline& leg = moved.NewEdge();
    for (const Point3d& point : line) {
      leg.push_back(point + shift);
      if (&point != turn->point) continue;
      shift = -shift;
      leg.push_back(point + shift);
    }
  }
  return moved;
}
