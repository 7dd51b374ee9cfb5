/*
 * Turns the flat labels of a tile into glyph quads and pairs each variant of a label with a cull
 * object that limits the camera range in which it shows. Build does its work once, when the glyphs
 * are loaded, and picks the spline or the point way by style. A point label is broken into lines,
 * each set on a short straight path, so both ways meet in BuildSplineLabelGeometry. Vertices and
 * segments gather in m_geometry until DeliverTo releases them to the tile.
 */
#include "renderer/builders/QzMapFlatLabelBuilder.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "foundation/log/TopicLog.h"
#include "renderer/buffers/QzMapDrawable.h"
#include "renderer/builders/QzMapBillboardQuads.h"
#include "renderer/builders/QzMapLabelFootprint.h"
#include "renderer/culling/QzMapCullObjectKinds.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"
#include "renderer/tiles/QzMapTile.h"

using namespace Qz::math;

namespace {

const Qz::Foundation::Topic topic("QzMapFlatLabelBuildData");

constexpr size_t longestPointLine = 14;
constexpr double lineSpacing = 1.3;  // in the text's size
constexpr Vec3f skywards(0, 0, 1);

// A tile's text zoom is the largest float until it is asked for.
float usable(float zoom) { return zoom > -30 ? std::min(zoom, 30.0f) : -30; }

// Between whole levels it grows evenly.
float pointScaleAt(float zoom) {
  // At 3.5 this gives 8 * 1.5 = 12, halfway between the 8 of level 3 and the 16 of level 4, and it
  // meets the next level without a jump.
  const float level = std::floor(zoom);
  return std::exp2(level) * (1 + zoom - level);
}

// Stacked glyphs share one column, so the path runs through the mean of their centres.
float columnCentre(const GlyphPlacements& placements, uint32_t size) {
  float sum = 0;
  for (const GlyphPlacement& placement : placements) sum += placement.glyph->GetCenter(size).x();
  return sum / float(placements.size());
}

void addQuads(QzMapQuadVertices& vertices, const GlyphPlacements& placements,
              const GlyphSetting& setting, bool upright) {
  const bool horizontal = Horizontal(setting.direction);
  const float column = horizontal ? 0 : columnCentre(placements, setting.size);
  for (const auto& [glyph, anchor, direction] : placements) {
    // The cross product points to the left of reading. Flat text along +x gets +y, the top of its
    // letters; a flat stack that reads towards -y gets +x, the right of its letters, and their top
    // points back along the path.
    const Vec3f ahead(direction), side = upright ? skywards : normalize(cross(skywards, ahead));
    const Vec3f right = (horizontal ? ahead : side) * setting.scale;
    const Vec3f up = (horizontal ? side : -ahead) * setting.scale;
    Point2f pen = glyph->GetOrigin(setting.size);
    if (!horizontal) pen.x() = column;
    if (horizontal && !upright) pen.y() = glyph->GetCenter(setting.size).y();

    const float adjust = glyph->GetScaleAdjust(setting.size);
    const Vec3f width = right * (float(glyph->GetWidth()) * adjust);
    const Vec3f height = up * (float(glyph->GetHeight()) * adjust);
    const Point3f corner = Point3f(anchor) - right * pen.x() - up * pen.y();
    QzMapAddGlyphQuad(vertices,
                      {glyph, corner, corner + width, corner + width + height, corner + height});
  }
}

// Across the chord that the whole text spans, or back along it for a stack.
Vec3f CalculateLabelUp(const QzMapGlyphStringPtr& glyphs, const Polyline& points,
                       const GlyphSetting& setting) {
  const bool horizontal = Horizontal(setting.direction);
  const double extent = (horizontal ? QzMapGlyphStringGetWidth : QzMapGlyphStringGetHeight)(
      glyphs, setting.size, setting.spacing);
  const double middle = length(points) / 2;
  // The sign turns the chord round for text that runs against the path: on a path of 100 with a
  // text of 40, right reads from 30 to 70 and left from 70 to 30.
  const double half = setting.scale * extent * AlongAgainst(setting.direction) / 2;
  const Vec3f reading(findPointAlongLinearSpline(middle + half, points) -
                      findPointAlongLinearSpline(middle - half, points));
  return horizontal ? cross(skywards, reading) : -reading;
}

}  // namespace

QzMapFlatLabelBuilder::QzMapFlatLabelBuilder(
    WeakDevice renderInterface, const TilePtr& tile, const QzMapGlyphServerPtr& glyphServer,
    std::shared_ptr<QzMapFlatLabelBuildData> buildData,
    const BoundingBoxDisplayConfig& boundingBoxDisplay,
    const std::shared_ptr<QzMapStyleParamsFactory>& styleFactory)
    : QzMapTilePackage(std::move(renderInterface), tile),
      m_buildData(std::move(buildData)),
      m_boundingBoxDisplay(boundingBoxDisplay),
      m_textZoomLevel(tile->GetRequestedTextZoomLevel()),
      m_tileCoord(tile->GetTileId().GetQuadCoord()),
      m_tileOrigin(tile->GetOrigin()),
      m_texts(m_buildData->labels, glyphServer, [&](const std::string& key) {
        // The lambda reads m_textZoomLevel, and m_texts takes its labels from m_buildData because
        // the parameter has been moved from, so both members must stay declared before m_texts.
        return styleFactory->GetFlatLabelParams(key,
                                                QzMapTruncate<uint32_t>(usable(m_textZoomLevel)));
      }) {
  Build();
}

bool QzMapFlatLabelBuilder::DeliverTo(QzMapTile& tile, const Device& device) {
  if (IsOvertaken(tile)) return true;
  if (!Build()) return false;
  const QzMapTile::FlatLabelData data = m_geometry.Release(device);
  tile.SetFlatLabelRenderData(data, m_buildData, m_textZoomLevel);
  // The new cull objects replace the tile's earlier ones. They are read from the released data,
  // which holds the segments by now.
  tile.ClearFlatLabelCullObjects();
  for (const QzMapFlatLabelSegment& segment : data->GetSegments())
    tile.AddFlatLabelCullObject(segment.cullObject);
  return true;
}

// A package that waits goes to the back of the queue, where a later one may pass it.
bool QzMapFlatLabelBuilder::IsOvertaken(const QzMapTile& tile) const {
  if (const auto source = tile.GetFlatLabelBuildData(); source && source != m_buildData)
    return true;
  // Being out of date is not enough to give up: built for 15 while the tile wants 16, this package
  // is still delivered unless the tile already has 16.
  const float wanted = tile.GetRequestedTextZoomLevel();
  return wanted != m_textZoomLevel && wanted == tile.GetTextZoomLevel();
}

bool QzMapFlatLabelBuilder::Build() {
  // Tested before m_built is set, so that a try without glyphs can be repeated.
  if (!m_texts.AreLoaded()) return false;
  if (std::exchange(m_built, true)) return true;
  size_t glyphs = 0;
  for (const Text& text : m_texts.Texts()) glyphs += text.label.UnicodeString().size();
  m_geometry.vertices.reserve(2 * 6 * glyphs);
  for (const Text& text : m_texts.Texts()) BuildLabel(text);
  return true;
}

void QzMapFlatLabelBuilder::BuildLabel(const Text& text) {
  const std::string& style = text.params.GetStyle();
  const Polyline& points = text.label.Points();
  if (!QzMapIsDrawable(points)) return;
  if (style == "flat_feature") {
    BuildSplineLabel(text);
  } else if (style != "flat_point") {
    QZ_LOG(topic, Warning) << "QzMapFlatLabelBuilder(\"" << text.glyphs
                           << "\"): invalid style: " << style
                           << "\nExpected one of:\n\tflat_point\n\tflat_feature\n";
  } else if (points.empty()) {
    QZ_LOG(topic, Warning) << "QzMapFlatLabelBuilder(\"" << text.glyphs
                           << "\"): invalid spline specified for point label. Point count: 0";
  } else if (text.glyphs) {
    const auto [low, high] = FindBounds(points);
    for (const bool flipped : {true, false}) BuildPointLabel(text, midpoint(low, high), flipped);
  }
}

// The variants share the camera's full turn among them.
void QzMapFlatLabelBuilder::BuildSplineLabel(const Text& text) {
  const bool fourWays = text.params.LabelFourWays();
  for (const auto direction :
       {eSplineLabelUp, eSplineLabelRight, eSplineLabelDown, eSplineLabelLeft}) {
    // Two variants of 180 degrees or four of 90 add up to 360. When one could not be placed, no
    // other widens to fill its share.
    if (!fourWays && !Horizontal(direction)) continue;
    const Span span =
        BuildSplineLabelGeometry(text.params, text.glyphs, text.label.Points(), direction);
    if (span.count != 0) AddToCullSystem(text, span, fourWays ? 90 : 180);
  }
}

// Around the origin: its cull object carries the anchor.
void QzMapFlatLabelBuilder::BuildPointLabel(const Text& text, const Point3d& centre, bool flipped) {
  const auto& [label, params, glyphs] = text;
  const QzMapTextLayout layout = params.GetTextLayout();
  const double scale = pointScaleAt(usable(m_textZoomLevel));
  // Points to the top of the letters, so the flipped variant, which reads towards -x, puts its
  // first line at the lowest y.
  const Vec3d lineStep(0, (flipped ? -1 : 1) * scale * layout.size * lineSpacing, 0);
  const Vec3d halfSpan(scale * QzMapGlyphStringGetWidth(glyphs, layout.size, layout.spacing), 0, 0);

  const uint32_t first = m_geometry.Count();
  const auto lines = LineBreak(label.UnicodeString(), longestPointLine);
  // Three lines stand at +1, 0 and -1 steps, the first on top.
  Point3d middle = toPoint(lineStep * (double(lines.size() - 1) / 2));
  for (const std::u32string_view line : lines) {
    // The lines are views into the label's own string, so their offset serves as an index into the
    // glyphs. This needs one glyph entry for each character, even where the glyph itself is null.
    const auto start = glyphs->begin() + (line.data() - label.UnicodeString().data());
    const auto lineGlyphs = std::make_shared<QzMapGlyphString>(start, start + std::ssize(line));
    BuildSplineLabelGeometry(params, lineGlyphs, {middle - halfSpan, middle + halfSpan},
                             flipped ? eSplineLabelLeft : eSplineLabelRight);
    QZ_LOG(topic, Info) << "converted point to spline: " << lineGlyphs;
    middle = middle - lineStep;
  }
  const QzMapVertexRange quads = m_geometry.Since(first);
  if (quads.count == 0) return;

  const auto object = std::make_shared<QzMapFlatPointCullObject>(
      m_tileOrigin + toVec(centre), float(params.GetPriority()), params.GetCullImmunityGroupName());
  object->AddRect(QzMapFindBoundingRect(m_geometry.vertices, quads));
  object->SetCullRange(180);
  object->SetUpVector(Vec3f(lineStep));
  AddSegment(text, quads, object);
}

QzMapFlatLabelBuilder::Span QzMapFlatLabelBuilder::BuildSplineLabelGeometry(
    const QzMapFlatLabelParams& params, const QzMapGlyphStringPtr& glyphs, const Polyline& points,
    eSplineLabelDirection direction) {
  if (!glyphs || glyphs->empty()) return {};
  if (points.empty()) {
    QZ_LOG(topic, Warning) << "BuildSplineLabel: culling: \"" << glyphs << "\": no spline provided";
    return {};
  }
  const GlyphSetting setting{QzMapTruncate<uint32_t>(params.GetRenderSize()),
                             std::exp2(usable(m_textZoomLevel)), direction,
                             params.GetTextOverallSpace()};
  GlyphPlacements placements = PlaceGlyphs(glyphs, points, setting);
  if (placements.empty()) return {};
  // Comes before the curve test, which then judges the directions that are really drawn.
  if (params.ReshapeContextual()) ReshapingForContextualGlyphs(placements, setting);
  const auto [kinky, windy] =
      TooKinkyOrWindy(placements, m_buildData->maxCurveAngle, m_buildData->maxCurveAngleRange);
  if ((kinky || windy) && !m_buildData->showCulledLabels) return {};

  const uint32_t first = m_geometry.Count();
  addQuads(m_geometry.vertices, placements, setting, params.Upright());
  // The second colour component marks a kinky label and the third a windy one. AddToCullSystem
  // uses the colour only when culled labels are shown.
  return {m_geometry.Since(first), QzMapColor(0, kinky ? 255 : 0, windy ? 255 : 0, 255),
          CalculateLabelUp(glyphs, points, setting)};
}

void QzMapFlatLabelBuilder::AddToCullSystem(const Text& text, const Span& span, double cullRange) {
  const QzMapFlatLabelParams& params = text.params;
  // Spline quads already have the tile's coordinates, so the object is anchored at the tile's
  // origin, unlike that of a point label.
  const auto object = std::make_shared<QzMapTileCullObject>(
      m_tileOrigin, float(params.GetPriority()), params.GetCullImmunityGroupName());
  object->SetCullRange(cullRange);
  object->SetUpVector(span.up);

  // Looks into m_geometry.vertices, so no quads may be added while the footprint is in use.
  const QzMapLabelFootprint footprint(
      std::span(m_geometry.vertices).subspan(span.first, span.count),
      float(params.GetCullBoundsScale()));
  if (params.Upright()) {
    object->AddBox(footprint.Box());
  } else {
    object->AddRect(footprint.SmallerRect());
    if (m_boundingBoxDisplay.show)
      object->SetStaticBoundingBoxVBO(footprint.MakeVBO(LockDevice(), m_boundingBoxDisplay));
  }

  // Must come before the colour is changed, as that goes to the last segment, the one pushed here.
  // The object is shared with the segment, so the flag set afterwards still reaches it.
  AddSegment(text, span, object);
  if (m_buildData->showCulledLabels) {
    m_geometry.segments.back().textColor = span.debugColor;
    object->SetAlwaysShow(true);
  }
}

// Called by both kinds of label once the object has its shape. The segment keeps the object, and
// DeliverTo takes it from there to the tile. The checksum depends on the text alone, so all
// variants of a label share it.
void QzMapFlatLabelBuilder::AddSegment(const Text& text, QzMapVertexRange quads,
                                       QzMapCullObjectPtr object) {
  const auto& [label, params, glyphs] = text;
  object->ApplyStyle(params);
  object->SetTileSpecific(m_tileCoord);
  object->SetProjectionStyle(label.ProjectionStyle());
  object->SetCheckSum(QzMapCRC(label.UnicodeString()));
  m_geometry.segments.push_back(
      {quads, glyphs, params.GetTextColor(), params.GetOutlineColor(), std::move(object)});
}
