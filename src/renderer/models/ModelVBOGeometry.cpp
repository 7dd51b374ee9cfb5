/*
 * Converts each shape of a model into vertices and one segment that says where they lie and how to
 * draw them. Polygons are tessellated into the plain array; lines and quads go into the textured
 * one. A line is widened for the zoom level and becomes a single strip, or separate triangles if
 * it has a pattern. A shape that cannot be built leaves no segment, and the others are unaffected.
 */
#include "renderer/models/ModelVBOGeometry.h"

#include <cmath>

#include "geometry/Strips.h"
#include "geometry/Tessellator.h"

namespace Qz::openGLMap {

using namespace math;
using namespace Graphics;

namespace {

constexpr double maxTurnDegrees = 45;
// A pattern that would repeat more often along one line is stretched.
constexpr double mostRepeats = 10000;

// The width doubles with each level: zoom 14.6 rounds to level 15 and gives 32768. Outside levels
// 0 to 31, and for a zoom that is no number, the factor is 0.
float zoomFactor(float zoom) {
  const double level = std::trunc(zoom + 0.5);
  return level >= 0 && level <= 31 ? float(std::exp2(level)) : 0;
}

// A cut across a patterned strip, so many copies of the pattern from its start.
struct Section {
  Point3d right, left;
  double repeats;
};

// Neighbouring points of the strip form a cut when the second coordinate rises from one to the
// next; the other pairs are skipped. The first coordinate counts the repeats. At 25000 repeats the
// stretch is 2.5, which brings the line down to 10000 and bounds the number of vertices.
std::vector<Section> sectionsOf(const std::deque<TexturedPoint>& strip) {
  std::vector<Section> sections;
  if (strip.empty()) return sections;
  const double total = std::abs(strip.back().second.x());
  // An infinite or undefined count would leave the loop in addPattern without a usable end.
  if (!std::isfinite(total)) return sections;
  const double stretch = std::max(1.0, total / mostRepeats);
  for (size_t i = 1; i < strip.size(); ++i) {
    const auto& [right, left] = std::tie(strip[i - 1], strip[i]);
    if (right.second.y() < left.second.y())
      sections.push_back({right.first, left.first, std::abs(left.second.x()) / stretch});
  }
  return sections;
}

// These vertices hold no texture coordinate above 1, so the strip is cut into separate triangles
// wherever the pattern starts again.
void addPattern(std::vector<VertexTP3>& vertices, const Section& from, const Section& to) {
  // Runs once for each copy that the piece touches. From 1.5 to 3.2 the steps are 1.5 to 2, 2 to 3
  // and 3 to 3.2, or 18 vertices. Sections with equal repeats add nothing, so the division below
  // never has a zero divisor.
  for (double start = from.repeats; start < to.repeats;) {
    const double copy = std::floor(start), end = std::min(copy + 1, to.repeats);
    const auto add = [&](double at, Point3d Section::*side) {
      const double share = (at - from.repeats) / (to.repeats - from.repeats);
      // Subtracting the copy's number keeps the coordinate within 0 and 1. The end of the step
      // from 1.5 to 2 gets 1, while the next step starts at the same place with 0.
      addVertex(vertices, from.*side + (to.*side - from.*side) * share,
                Point2d(at - copy, side == &Section::left));
    };
    add(start, &Section::left);
    add(start, &Section::right);
    add(end, &Section::right);
    add(start, &Section::left);
    add(end, &Section::right);
    add(end, &Section::left);
    start = end;
  }
}

void addPatternedLine(std::vector<VertexTP3>& vertices, const Polyline& points, float width,
                      const ShapeAttributes& attributes) {
  const bool named = !attributes.textureName.empty();
  const std::vector<Section> sections = sectionsOf(*edgeToTriStripWithTexture(
      points, width, maxTurnDegrees, named ? attributes.textureWidth : attributes.imageWidth,
      named ? attributes.textureHeight : attributes.imageHeight, attributes.textureStretchFactor));
  // Each piece spans two neighbouring sections, so fewer than two sections give no vertices.
  for (size_t i = 1; i < sections.size(); ++i) addPattern(vertices, sections[i - 1], sections[i]);
}

// The caller notes the array's size before adding vertices. With 12 before and 30 now, the segment
// starts at 12 and counts 18.
template <class Vertex>
ModelVBOGeometry::Segment segmentSince(size_t first, const std::vector<Vertex>& vertices,
                                       ePrimitiveTopology topology, ShapeAttributes attributes) {
  return {Vertex::Type(), uint32_t(first), uint32_t(vertices.size() - first), topology,
          std::move(attributes)};
}

}  // namespace

ModelVBOGeometry::ModelVBOGeometry(const Model& model, float zoom) : m_origin(model.GetOrigin()) {
  for (const auto& [global, type, attributes] : model.GetShapes()) {
    Polyline points;
    // Vertices are relative to the model's origin, so drawing has to add it back.
    for (const Point3d& point : global) points.push_back(toPoint(point - m_origin));
    if (type == eShapeType_Polyline) GeneratePolyline(points, attributes, zoom);
    if (type == eShapeType_Polygon) GeneratePrettyPolygon(points, attributes);
    if (type == eShapeType_TexturedQuad) GenerateTexturedQuad(points, attributes);
  }
}

void ModelVBOGeometry::GeneratePrettyPolygon(const Polyline& points,
                                             const ShapeAttributes& attributes) {
  const auto triangles = polygonToTriangles({points});
  if (!triangles) return;
  const size_t first = m_3dVertices.size();
  for (const Point3d& point : *triangles) addVertex(m_3dVertices, point);
  m_segments.push_back(segmentSince(first, m_3dVertices, ePrimitiveTopology_Triangles, attributes));
}

void ModelVBOGeometry::GeneratePolyline(const Polyline& points, ShapeAttributes attributes,
                                        float zoom) {
  const float width = attributes.width * zoomFactor(zoom);
  // An overflowing or undefined width drops the line before any vertex is added.
  if (!std::isfinite(width)) return;
  const size_t first = m_3dTexturedVertices.size();
  const bool patterned = attributes.IsPatterned();
  if (patterned) {
    addPatternedLine(m_3dTexturedVertices, points, width, attributes);
  } else {
    const auto strip = edgeToTriStrip(points, width, maxTurnDegrees);
    // Each line has a segment of its own, since one strip running over two lines would join them
    // with stray triangles.
    for (const TexturedPoint& point : *strip) addVertex(m_3dTexturedVertices, point);
  }
  // Only this copy of the attributes gets the default texture; the model's shape keeps its empty
  // name.
  if (attributes.textureName.empty() && !attributes.imageData)
    attributes.textureName = "RoadTexture.png";
  m_segments.push_back(
      segmentSince(first, m_3dTexturedVertices,
                   patterned ? ePrimitiveTopology_Triangles : ePrimitiveTopology_TriangleStrip,
                   std::move(attributes)));
}

void ModelVBOGeometry::GenerateTexturedQuad(Polyline corners, const ShapeAttributes& attributes) {
  // In the order in which the tessellator returns the corners of a rectangle.
  constexpr Point2f texCoords[] = {{1, 0}, {0, 1}, {0, 0}, {0, 1}, {1, 0}, {1, 1}};
  // Two corners are taken as a diagonal: (0, 0) and (4, 2) become (0, 0), (0, 2), (4, 2), (4, 0).
  // The added corners take their height from the given corner whose y they share.
  if (corners.size() == 2) {
    const Point3d a = corners[0], b = corners[1];
    corners = {a, {a.x(), b.y(), b.z()}, b, {b.x(), a.y(), a.z()}};
  }
  // Any other number of corners gives nothing, even an outline closed by repeating its first point
  // as a fifth.
  const auto triangles = corners.size() == 4 ? polygonToTriangles({corners}) : nullptr;
  if (!triangles) return;
  const size_t first = m_3dTexturedVertices.size();
  // The smaller of the two sizes bounds the loop, so neither array is read past its end if the
  // tessellator returns another number of points.
  for (size_t i = 0; i < std::min(triangles->size(), std::size(texCoords)); ++i)
    addVertex(m_3dTexturedVertices, (*triangles)[i], texCoords[i]);
  m_segments.push_back(
      segmentSince(first, m_3dTexturedVertices, ePrimitiveTopology_Triangles, attributes));
}

}  // namespace Qz::openGLMap
