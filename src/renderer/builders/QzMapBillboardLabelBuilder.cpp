/*
 * Builds labels as centred text with an optional sign, for a tile or for a single annotation. For
 * a tile, Build makes all labels in one go when their glyphs are loaded, tried first in the
 * constructor and then at each delivery. For an annotation, the cull object exists at once, and
 * GetRenderData is called until it returns data, which it then keeps. Both ways meet in
 * BuildLabel, which appends to m_geometry and gives the cull object its bounds.
 */
#include "renderer/builders/QzMapBillboardLabelBuilder.h"

#include <algorithm>

#include "renderer/builders/QzMapBillboardQuads.h"
#include "renderer/culling/QzMapCullObjectKinds.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"
#include "renderer/tiles/QzMapTile.h"

namespace {

// Serves both ways; Build adds the tile's coordinate afterwards, which an annotation's object does
// not get.
QzMapCullObjectPtr makeCullObject(const QzMapLabel& label,
                                  const QzMapBillboardLabelParams& params) {
  auto object = std::make_shared<QzMapBillboardLabelCullObject>(
      label.Position(), float(params.GetPriority()), params.GetCullImmunityGroupName());
  object->ApplyStyle(params);
  object->SetProjectionStyle(label.ProjectionStyle());
  object->SetCheckSum(QzMapCRC(label.UnicodeString()));
  object->SetAlpha(float(params.GetAlphaEffectValue()));
  return object;
}

// Five columns: the caps and the pointer in the middle keep their shape, and the two between them
// take up the text's width.
void addSign(QzMapQuadVertices& vertices, const QzMapBillboardLabelParams& params,
             float textWidth) {
  const auto height = float(params.GetIconHeight()), border = float(params.GetIconBorderWidth());
  // The text is never taken as narrower than the pointer, or the columns between would turn inside
  // out. With a cap of 8 and a text 10 wide, half is 8 instead of 5 and those columns have no
  // width.
  const float cap = height * border, half = std::max(textWidth / 2, cap);
  // For height 40, border 0.2 and text width 100, x is -58, -50, -8, 8, 50, 58 and s is 0, 0.2,
  // 0.3, 0.7, 0.8, 1. Caps and pointer both get 40 pixels per unit of s; only the columns between
  // them stretch.
  const float x[] = {-half - cap, -half, -cap, cap, half, half + cap};
  const float s[] = {0, border, 0.5f - border, 0.5f + border, 1 - border, 1};
  for (size_t i = 1; i < std::size(x); ++i)
    QzMapAddImageQuad(vertices, {{x[i - 1], 0}, {x[i], height}}, {{s[i - 1], 0}, {s[i], 1}});
}

}  // namespace

QzMapBillboardLabelBuilder::QzMapBillboardLabelBuilder(
    WeakDevice renderInterface, const TilePtr& tile, const QzMapGlyphServerPtr& glyphServer,
    QzMapLabelsPtr labels, const std::shared_ptr<QzMapStyleParamsFactory>& styleFactory)
    : QzMapTilePackage(std::move(renderInterface), tile),
      m_tileCoord(tile->GetTileId().GetQuadCoord()),
      m_texts(std::move(labels), glyphServer, [&](const std::string& key) {
        return styleFactory->GetBillboardLabelParams(key, 0);
      }) {
  // The result may be ignored, as DeliverTo tries again if glyphs are still missing.
  Build();
}

// The params are moved into m_annotation and read back from there for the cull object, so
// m_annotation has to be initialized first. The label must not be null.
QzMapBillboardLabelBuilder::QzMapBillboardLabelBuilder(WeakDevice renderInterface,
                                                       const QzMapGlyphServerPtr& glyphServer,
                                                       const QzMapLabelPtr& label,
                                                       QzMapBillboardLabelParams params)
    : QzMapTilePackage(std::move(renderInterface), nullptr),
      m_annotation(Annotation{label, std::move(params), glyphServer}),
      m_cullObjectPresentation(std::make_shared<QzMapCullObjectPresentation>(
          makeCullObject(*label, m_annotation->params))) {
  // A first try, which succeeds only if the glyphs are loaded already; otherwise it has at least
  // requested them when server and device are alive.
  GetRenderData();
}

const QzMapBillboardLabelBuilder::RenderData& QzMapBillboardLabelBuilder::GetRenderData() {
  // These are references into m_annotation, so the glyphs and the data assigned below last until
  // the next call.
  auto& [label, params, glyphServer, glyphs, renderData] = m_annotation.value();
  // Once built, the data is returned even if the glyph server or the device has gone.
  if (renderData) return renderData;
  const QzMapGlyphServerPtr server = glyphServer.lock();
  Device device = LockDevice();
  if (!server || !device) return renderData;
  // Requested once and then kept, so later calls only check whether loading has finished.
  if (!glyphs) glyphs = QzMapRequestGlyphs(*server, *label, params);
  if (glyphs && QzMapGlyphStringIsLoaded(glyphs)) {
    BuildLabel({*label, params, glyphs}, GetCullObject());
    renderData = m_geometry.Release(std::move(device));
  }
  return renderData;
}

void QzMapBillboardLabelBuilder::AttachPickable(QzMapPickablePtr pickable) {
  // Works before the glyphs are loaded too, since the constructor has already made the cull
  // object.
  GetCullObject()->SetPickable(std::move(pickable));
}

QzMapCullObjectPtr QzMapBillboardLabelBuilder::GetCullObject() const {
  assert(m_cullObjectPresentation);
  return m_cullObjectPresentation->CullObjectModel();
}

bool QzMapBillboardLabelBuilder::DeliverTo(QzMapTile& tile, const Device& device) {
  // Returns before the tile is changed, so its old labels stay while glyphs are loading.
  if (!Build()) return false;
  const RenderData data = m_geometry.Release(device);
  tile.SetBillboardLabelRenderData(data, m_texts.Labels());
  // The old cull objects go before the new ones are added, or the new ones would go with them.
  tile.ClearBillboardLabelCullObjects();
  for (const QzMapTextSegment& text : data->GetSegments().texts)
    tile.AddBillboardLabelCullObject(text.cullObject);
  return true;
}

bool QzMapBillboardLabelBuilder::Build() {
  // Tested before the flag is set, so that an attempt made too early does not count as built.
  if (!m_texts.AreLoaded()) return false;
  // The exchange returns the old value: false lets the first call through, and true keeps later
  // ones from appending the labels twice.
  if (std::exchange(m_built, true)) return true;
  for (const Text& text : m_texts.Texts()) {
    const QzMapCullObjectPtr object = makeCullObject(text.label, text.params);
    object->SetTileSpecific(m_tileCoord);
    BuildLabel(text, object);
  }
  return true;
}

// A sign is drawn only with its text, so one without is not built.
void QzMapBillboardLabelBuilder::BuildLabel(const Text& text,
                                            const QzMapCullObjectPtr& cullObject) {
  const auto& [label, params, glyphs] = text;
  // Such a label gets no segment either, so DeliverTo adds no cull object for it.
  if (!glyphs || glyphs->empty()) return;
  auto& [segments, vertices] = m_geometry;
  // A copy, so that the alignment can be forced: the sign lies evenly around x = 0 and the text
  // has to be centred on it.
  QzMapTextLayout layout = params.GetTextLayout();
  layout.alignment = QzMapTextLayout::Center;

  int32_t sign = -1;
  if (!params.GetIconName().empty()) {
    const uint32_t first = m_geometry.Count();
    addSign(vertices, params, float(QzMapGlyphStringGetWidth(glyphs, layout.size, layout.spacing)));
    sign = int32_t(segments.icons.size());
    segments.icons.push_back({m_geometry.Since(first), params.GetIconName()});
  }
  const QzMapTextInstruction line =
      QzMapAddHaloedText(vertices, glyphs, layout, params.GetTextColor(), params.GetOutlineColor());
  // The sign, if there is one, stands for the whole label; otherwise the text does. The reference
  // stays good because no icon is added after it is taken.
  const QzMapVertexRange& footprint = sign >= 0 ? segments.icons.back() : line.text;
  const auto scale = float(params.GetCullBoundsScale());
  cullObject->AddRect(QzMapFindBoundingRect(vertices, footprint) * scale);
  // The room factor does not fall below 1: a scale of 2 doubles the rectangle and gives 2, while
  // 0.5 halves the rectangle and gives 1.
  cullObject->SetRoomFactor(std::max(scale, 1.f));
  segments.texts.push_back({glyphs, line, sign, cullObject});
}
