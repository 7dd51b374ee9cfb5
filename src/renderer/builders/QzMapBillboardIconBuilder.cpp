/*
 * Turns icons into quads, texts and cull objects, grouped by annotation layer. The constructor
 * only registers the glyph strings to wait for. Build does the work once, on the first call from
 * Count or DeliverTo after the wait is over. DeliverTo then releases the geometry of each layer to
 * the tile and registers the cull objects and images that belong to it.
 */
#include "renderer/builders/QzMapBillboardIconBuilder.h"

#include "foundation/log/TopicLog.h"
#include "renderer/annotations/QzMapAnnotationIcon.h"
#include "renderer/builders/QzMapBillboardQuads.h"
#include "renderer/culling/QzMapCullObjectKinds.h"
#include "renderer/tiles/QzMapTile.h"

namespace {

const Qz::Foundation::Topic topic("QzMapBillboardIconBuilder");

void registerIcon(QzMapTile& tile, const QzMapIconTextSegment& icon) {
  tile.AddBillboardIconCullObject(icon.cullObject);
  const QzMapPickablePtr& pickable = icon.cullObject->GetPickable();
  // The image is filed under the pickable's id, so an icon without a pickable, or with id 0,
  // registers only its cull object.
  if (pickable && pickable->Id() != 0) tile.AddDynamicTexture(pickable->Id(), icon.image);
}

}  // namespace

QzMapBillboardIconBuilder::QzMapBillboardIconBuilder(WeakDevice renderInterface,
                                                     const TilePtr& tile, eDestination destination,
                                                     QzMapBillboardIconsPtr icons,
                                                     const QzMapLayersPtr& clearedLayers,
                                                     bool iconsAsLabels)
    : QzMapTilePackage(std::move(renderInterface), tile),
      m_destination(destination),
      m_tileCoord(tile->GetTileId().GetQuadCoord()),
      m_iconsAsLabels(iconsAsLabels),
      m_icons(std::move(icons)) {
  if (clearedLayers) {
    // An empty entry is enough: DeliverTo walks over all entries, and so also clears a layer that
    // gets no icons.
    for (const eQzMapLayer layer : *clearedLayers) m_layers.try_emplace(layer);
  }
  if (m_icons) {
    for (const QzMapBillboardIcon& icon : *m_icons) m_glyphWait.Add(icon.glyphString);
  }
}

uint32_t QzMapBillboardIconBuilder::Count() {
  // Until the glyphs are there the count is 0, not an estimate.
  if (!Build()) return 0;
  uint32_t count = 0;
  for (const auto& [id, layer] : m_layers) count += layer.Count();
  return count;
}

bool QzMapBillboardIconBuilder::DeliverTo(QzMapTile& tile, const Device& device) {
  // Returns before anything on the tile is touched, so the old icons stay until the new ones are
  // ready.
  if (!Build()) return false;
  for (auto& [id, layer] : m_layers) {
    // Comes before the new cull objects are added, so it can only take away what was there
    // earlier.
    tile.ClearAnnotationLayer(id);
    const QzMapTile::IconData data = layer.Release(device);
    if (m_destination == eDestinationTextIcons) {
      tile.SetTextIconRenderData(id, data);
    } else if (m_destination == eDestinationAnnotationIcons) {
      tile.SetAnnotationIconRenderData(id, data);
    } else {
      QZ_LOG(topic, Error) << "Unexpected QzMapBillboardIconBuilder::eDestination "
                           << m_destination;
      continue;
    }
    // The layer has given its geometry away, so the texts are read from the released data.
    for (const QzMapIconTextSegment& icon : data->GetSegments().texts) registerIcon(tile, icon);
  }
  return true;
}

bool QzMapBillboardIconBuilder::Build() {
  if (!m_glyphWait.IsOver()) return false;
  // Taking the list out makes later calls skip the loop and still return true. It also drops this
  // builder's share of the list once the icons are built.
  if (const QzMapBillboardIconsPtr icons = std::exchange(m_icons, nullptr)) {
    for (const QzMapBillboardIcon& icon : *icons) BuildIcon(icon);
  }
  return true;
}

void QzMapBillboardIconBuilder::BuildIcon(const QzMapBillboardIcon& icon) {
  const QzMapAnnotationParams& params = icon.params;
  if (!params.Valid()) {
    QZ_LOG(topic, Warning)
        << "Invalid annotationParams as part of icon in QzMapBillboardIconBuilder::Build()";
    return;
  }
  // Creates the layer at its first icon; an icon with invalid params has returned by now and
  // creates none.
  Layer& layer = m_layers[params.GetAnnotationLayer()];
  const QzMapCullObjectPtr object = MakeCullObject(icon);
  // The value -1 stands for an icon without an image, which then adds no quad and no rectangle.
  const int32_t quad = params.GetIconName().empty() ? -1 : FindQuad(layer, params);
  if (quad >= 0) object->AddRect(QzMapFindBoundingRect(layer.vertices, layer.segments.icons[quad]));
  const QzMapTextInstruction text =
      QzMapAddHaloedText(layer.vertices, icon.glyphString, params.GetTextLayout(),
                         params.GetTextColor(), params.GetOutlineColor());
  // Quad and text each add a rectangle of their own, and an empty text adds none.
  if (text.text.count != 0) object->AddRect(QzMapFindBoundingRect(layer.vertices, text.text));
  // Added even without quad or text, so that DeliverTo still registers the cull object.
  layer.segments.texts.push_back(
      {{icon.glyphString, text, quad, object},
       std::make_shared<QzMapAnnotationIcon>(params, nullptr, params.GetIconName())});
}

QzMapCullObjectPtr QzMapBillboardIconBuilder::MakeCullObject(const QzMapBillboardIcon& icon) const {
  const QzMapAnnotationParams& params = icon.params;
  const auto priority = float(params.GetPriority());
  QzMapCullObjectPtr object = m_iconsAsLabels
                                  ? std::make_shared<QzMapBillboardLabelCullObject>(
                                        icon.position, priority, params.GetCullImmunityGroupName())
                                  : QzMapMakeIconCullObject(params, icon.position, priority);
  object->ApplyStyle(params);
  object->SetSuperGroupParams(params.SuperGroupPtr());
  object->SetTileSpecific(m_tileCoord);
  object->SetPriorityBias(float(params.GetPriorityBias()));
  object->SetProjectionStyle(params.ShowInMapProjection());
  object->SetPickable(icon.pickable);
  // Taken over the text alone, so icons with equal texts have equal sums whatever their images.
  object->SetCheckSum(QzMapCRC(params.GetText()));
  return object;
}

int32_t QzMapBillboardIconBuilder::FindQuad(Layer& layer, const QzMapAnnotationParams& params) {
  // The index is that of the quad about to be added: with two quads in the layer, a new placement
  // gets 2 and its quad is pushed there below. A known placement keeps its first index and adds no
  // vertices.
  const auto [entry, isNew] = layer.quadsByPlacement.try_emplace(
      {params.GetIconX(), params.GetIconY(), params.GetIconWidth(), params.GetIconHeight()},
      int32_t(layer.segments.icons.size()));
  if (isNew) {
    const QzMapIconQuad quad = QzMapIconQuad::Anchored(params);
    layer.segments.icons.push_back(QzMapAddImageQuad(
        layer.vertices, {noZ(quad.lowerLeft), noZ(quad.upperRight)}, {{0, 0}, {1, 1}}));
  }
  return entry->second;
}
