/*
 * Gathers what one frame draws of labels, icons and models. The segments of each tile or
 * annotation are looked up in the cull system, and those it finds become pieces of an instruction
 * for their shared buffer. Generate takes the tiles first, then the models and the label
 * annotations, which need no scene. Nothing is kept from one frame to the next.
 */
#include "renderer/canvas/QzMapFrameInstructions.h"

#include <algorithm>

#include "renderer/annotations/QzMapAnnotationModel.h"
#include "renderer/builders/QzMapBillboardLabelBuilder.h"
#include "renderer/config/ViewShowConfig.h"
#include "renderer/culling/QzMapCullSystem.h"
#include "renderer/tiles/QzMapTile.h"

namespace {

using Sources = QzMapFrameInstructions::Sources;

// An instruction with a piece for each segment that is shown, unless none is.
template <class Piece, class Segments, class MakePiece>
void addShown(std::vector<QzMapCullBasedRenderInstruction<Piece>>& list,
              const QzMapCullSystem& cull, const std::shared_ptr<QzMapLabelVBO>& vbo,
              const Segments& segments, MakePiece makePiece) {
  // The buffer itself must not be null. Without vertices there is nothing to draw, so the segments
  // are not even looked up.
  if (vbo->Count() == 0) return;
  QzMapCullBasedRenderInstruction<Piece> instruction(vbo);
  for (const auto& segment : segments)
    if (QzMapPresentationPtr shown = cull.FindVisible(segment.cullObject))
      instruction.AddTo(makePiece(segment, std::move(shown)));
  if (!instruction.SubInstructions().empty()) list.push_back(std::move(instruction));
}

void addFlatLabels(std::vector<QzMapFlatLabelRenderInstruction>& list, const QzMapCullSystem& cull,
                   const QzMapTile::FlatLabelData& data) {
  if (!data) return;
  addShown(
      list, cull, data->GetVBO(), data->GetSegments(),
      [](const QzMapFlatLabelSegment& label, QzMapPresentationPtr shown) {
        return QzMapFlatLabelPiece{std::move(shown), label.textColor, label.outlineColor, label};
      });
}

void addBillboardLabels(std::vector<QzMapBillboardLabelRenderInstruction>& list,
                        const QzMapCullSystem& cull, const QzMapTile::BillboardLabelData& data) {
  if (!data) return;
  const auto& signs = data->GetSegments().icons;
  addShown(list, cull, data->GetVBO(), data->GetSegments().texts,
           [&](const QzMapTextSegment& label, QzMapPresentationPtr shown) {
             // A negative index means a label without a sign; others point into the icons of the
             // same data. As one of the two choices is a temporary, the result is a copy, which
             // the reference keeps alive until the piece is made.
             const auto& sign = label.icon < 0 ? QzMapNamedImageSegment() : signs[label.icon];
             return QzMapBillboardLabelPiece{std::move(shown), sign.iconName, sign, label.text};
           });
}

void addIcons(std::vector<QzMapBillboardIconRenderInstruction>& list, const QzMapCullSystem& cull,
              const QzMapTile::IconData& data) {
  // The data is not null here, since iconsOf leaves out layers without any.
  const auto& quads = data->GetSegments().icons;
  addShown(list, cull, data->GetVBO(), data->GetSegments().texts,
           [&](const QzMapIconTextSegment& icon, QzMapPresentationPtr shown) {
             // An icon without a named image still gets its piece, with a default range for the
             // quad, so that its text is drawn. The index is tested as well, because a negative
             // one must not reach the quads.
             const bool hasImage = icon.icon >= 0 && icon.image && !icon.image->name.empty();
             return QzMapBillboardIconPiece{std::move(shown), icon.image,
                                            hasImage ? quads[icon.icon] : QzMapVertexRange(),
                                            icon.text};
           });
}

// Layer by layer, so that the higher ones lie on top whatever their tiles.
std::vector<QzMapBillboardIconRenderInstruction> iconsOf(
    const std::vector<const QzMapTile*>& tiles,
    const QzMapTile::IconLayers& (QzMapTile::*layersOf)() const, const QzMapCullSystem& cull) {
  // These point at the entries inside the tiles, so the tiles must stay alive and unchanged until
  // the list is built.
  std::vector<const QzMapTile::IconLayers::value_type*> layers;
  for (const QzMapTile* tile : tiles)
    for (const auto& layer : (tile->*layersOf)())
      if (layer.second) layers.push_back(&layer);
  // The sort is stable, so tiles keep their order within a layer. If tile A has layers 1 and 3 and
  // tile B has 1 and 2, the order is A1, B1, B2, A3.
  std::ranges::stable_sort(layers, {}, [](const auto* layer) { return layer->first; });

  std::vector<QzMapBillboardIconRenderInstruction> list;
  for (const auto* layer : layers) addIcons(list, cull, layer->second);
  return list;
}

std::vector<const QzMapTile*> tilesOf(const QzMapRenderSet& set) {
  std::vector<const QzMapTile*> tiles;
  for (const auto& [coord, entry] : set) tiles.push_back(entry.first.get());
  return tiles;
}

// Each once.
std::vector<const QzMapTile*> tilesWithText(const Sources& sources) {
  // The text set goes first and wins where both sets hold a coordinate: with A and B in it and B
  // and C in the scene, A and B come from the text set and only C from the scene. The scene must
  // not be null, which Generate checks.
  std::vector<const QzMapTile*> tiles;
  if (sources.text) tiles = tilesOf(*sources.text);
  for (const auto& [coord, entry] : *sources.scene)
    if (!sources.text || !sources.text->contains(coord)) tiles.push_back(entry.first.get());
  return tiles;
}

void addOfTiles(QzMapFrameInstructions& out, const Sources& sources) {
  // These names bind by position, so they must follow the order of the members in Sources.
  const auto& [show, cull, annotations, scene, text, incidents] = sources;
  const std::vector<const QzMapTile*> tiles = tilesWithText(sources);
  for (const QzMapTile* tile : tiles) {
    if (*show.m_show2dText) addFlatLabels(out.flatLabels, cull, tile->GetFlatLabelRenderData());
    if (*show.m_show3dText)
      addBillboardLabels(out.billboardLabels, cull, tile->GetBillboardLabelRenderData());
  }
  // Icons are gathered from all tiles in one call, not in the loop above, because their layers
  // must be in order across tiles.
  if (*show.m_show3dText) out.textIcons = iconsOf(tiles, &QzMapTile::GetTextIconRenderData, cull);
  if (*show.m_showTrafficIncidents && incidents)
    out.incidentIcons = iconsOf(tilesOf(*incidents), &QzMapTile::GetAnnotationIconRenderData, cull);
}

void addModels(std::vector<QzMapModelRenderInstruction>& list, const Sources& sources) {
  for (const auto& [layer, models] : sources.annotations.models) {
    if (layer == eAnnotationLayer_Vehicle && !*sources.show.m_showCar) continue;
    for (const auto& model : models) {
      const auto& data = model->GetRenderData();
      const auto& texture = model->GetTexture();
      // A model whose texture is still loading is passed over, and can appear in a later frame.
      if (!data || data->VertexCount() == 0 || !texture || !texture->IsLoaded()) continue;
      if (auto shown = sources.cull.FindVisible(model->GetCullObject()))
        list.push_back({data->GetVBO(), std::move(shown), texture});
    }
  }
}

}  // namespace

QzMapFrameInstructions QzMapFrameInstructions::Generate(const Sources& sources) {
  QzMapFrameInstructions out;
  // Without a scene there are no incident icons either, even if their own set is there.
  if (sources.scene) addOfTiles(out, sources);
  addModels(out.models, sources);
  if (*sources.show.m_showBillboardLabelAnnotations)
    for (const auto& [layer, labels] : sources.annotations.labels)
      for (const auto& label : labels)
        addBillboardLabels(out.labelAnnotations, sources.cull, label->GetRenderData());
  return out;
}
