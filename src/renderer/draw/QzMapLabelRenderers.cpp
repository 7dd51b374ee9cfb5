/*
 * Draws names, signs, icons and debug boxes from vertex buffers that are already filled. Each
 * instruction owns a buffer and a list of pieces, and a piece names the presentation that gives
 * its matrix and its fading. The renderers choose a program, bind a buffer and a texture, and then
 * draw ranges of that buffer piece by piece. Text passes through twice, first as halo and then as
 * glyphs, each with its own atlas. What has no texture yet is left out, and the rest goes on.
 */
#include "renderer/draw/QzMapLabelRenderers.h"

#include "renderer/packages/QzMapRenderData.h"

using namespace Qz::draw;
using namespace Qz::math;

namespace {

// The default colour, given to pictures so that they are not tinted by a style.
constexpr QzMapColor white;

// The caller has already bound the buffer and the texture; only the matrix, the colour and the
// range change from piece to piece.
void drawFaded(QzMapShdr& program, const QzMapCullObjectPresentation& presentation,
               QzMapColor color, const QzMapVertexRange& range) {
  // A piece may lack a halo or a picture. Leaving early keeps the old matrix and colour in the
  // program, which does no harm, as each later draw sets both.
  if (range.count == 0) return;
  program.SetModelView(presentation.ViewMatrix());
  program.SetColor(faded(color, presentation.Transparency()));
  drawRange(program, triangles, range);
}

// The halo or the glyphs of any text.
struct TextLayer {
  QzMapTexturePtr atlas;
  // Pointers to members, so that one loop can take the matching range and colour out of any
  // piece's text.
  QzMapVertexRange QzMapTextInstruction::*range;
  QzMapColor QzMapTextInstruction::*color;
};

// In the order of drawing.
std::array<TextLayer, 2> textLayersOf(const QzMapGlyphServer& glyphs) {
  using Text = QzMapTextInstruction;
  // The place in this array also counts as depth for the icons: the halo is lifted one step, the
  // glyphs two.
  return {{{glyphs.GetHaloTexture(), &Text::halo, &Text::haloColor},
           {glyphs.GetTexture(), &Text::text, &Text::textColor}}};
}

// Calls back for each piece, with its buffer bound.
template <class Instruction, class Draw>
void forEachPiece(std::span<const Instruction> instructions, QzMapShdr& program, Draw draw) {
  for (const Instruction& instruction : instructions) {
    // An instruction whose buffer can't be bound loses all its pieces, but the next ones are still
    // drawn.
    if (!setBuffer(program, instruction.VBO())) continue;
    for (const auto& piece : instruction.SubInstructions()) draw(piece);
  }
}

}  // namespace

void QzMapFlatLabelRenderer::Render(Instructions instructions, const QzMapCamera& camera) const {
  if (instructions.empty()) return;
  const QzMapGlyphServer& glyphs = *tools_.glyphServer;
  // A full pass for the halos comes first, so that the halo of one name can't cover the letters of
  // a neighbour.
  RenderText(instructions, camera, glyphs.GetHaloTexture(), &QzMapFlatLabelPiece::haloColor);
  RenderText(instructions, camera, glyphs.GetTexture(), &QzMapFlatLabelPiece::textColor);
  if (showBoxes_) RenderBoxes(instructions, camera);
}

void QzMapFlatLabelRenderer::RenderText(Instructions instructions, const QzMapCamera& camera,
                                        const QzMapTexturePtr& atlas,
                                        QzMapColor QzMapFlatLabelPiece::*color) const {
  QzMapShdr& program = tools_.UseClear(eShdrU203, camera);
  // Ends this pass only: without the halo's atlas the glyphs are still drawn.
  if (!setTexture(program, atlas)) return;
  forEachPiece(instructions, program, [&](const QzMapFlatLabelPiece& label) {
    drawFaded(program, *label.presentation, label.*color, label.glyphs);
  });
}

void QzMapFlatLabelRenderer::RenderBoxes(Instructions instructions,
                                         const QzMapCamera& camera) const {
  QzMapShdr& program = tools_.UseClear(eShdr4003, camera);
  for (const QzMapFlatLabelRenderInstruction& instruction : instructions) {
    for (const QzMapFlatLabelPiece& label : instruction.SubInstructions()) {
      // The box is stored in the label's own space, so it takes the same matrix as the glyphs. It
      // has a buffer of its own, which is why forEachPiece isn't used here.
      program.SetModelView(label.presentation->ViewMatrix());
      drawAll(program, triangles, label.presentation->CullObjectModel()->GetStaticBoundingBoxVBO());
    }
  }
}

// The kind completes the keys: "icon" reads "renderers.alpha_test_billboard_icon" for the picture
// and "renderers.alpha_test_billboard_icon_text" for the text.
QzMapBillboardSettings::QzMapBillboardSettings(const QzMapConf& conf, const std::string& kind)
    : pictureAlphaTest(conf.GetParam<double>("renderers.alpha_test_billboard_" + kind)),
      textAlphaTest(conf.GetParam<double>("renderers.alpha_test_billboard_" + kind + "_text")),
      usePolygonOffset(conf.GetParam<bool>("use_polygon_offset")),
      polygonOffsetDepth(conf.GetParam<double>("polygon_offset_depth")) {}

void QzMapBillboardSettings::Lift(Qz::Graphics::RenderInterface& device, int steps) const {
  if (!*usePolygonOffset) return;
  // The offset grows with the steps: with a configured depth of -1, step 1 passes -1 and step 2
  // passes -2. Step 0 switches it off. The value stays on the device until the next call.
  device.SetPolygonOffsetParam(steps > 0, 0, float(steps * *polygonOffsetDepth));
}

void QzMapBillboardIconRenderer::Render(
    std::span<const QzMapBillboardIconRenderInstruction> instructions, const QzMapCamera& camera,
    bool flatMode) const {
  if (instructions.empty() || !isLoaded(tools.glyphServer->GetTexture())) return;
  // On the flat map depth is tested but not written.
  const QzMapDepthTest depth(tools, flatMode ? QzMapDepthTest::Read : QzMapDepthTest::ReadAndWrite);
  const auto layers = textLayersOf(*tools.glyphServer);

  // If both test the alpha they share a program, which then holds the text's value.
  QzMapShdr& pictures = tools.UseClear(eShdrU203, camera, *settings.pictureAlphaTest);
  QzMapShdr& texts = tools.UseClear(eShdrU203, camera, *settings.textAlphaTest);
  const auto switchTo = [&](QzMapShdr& program) {
    if (&pictures != &texts) program.StartUsing();
  };
  forEachPiece(instructions, texts, [&](const QzMapBillboardIconPiece& icon) {
    // An icon with no image, or whose texture isn't found, still gets its text.
    if (const QzMapTexture* texture = icon.image ? tools.icons.Find(icon.image->name) : nullptr) {
      switchTo(pictures);
      // The glyphs of the icon before may have left the offset at two steps, so the picture has to
      // go back to none.
      settings.Lift(*tools.device, 0);
      setIcon(pictures, *texture, *icon.image);
      drawFaded(pictures, *icon.presentation, white, icon.icon);
    }
    // Leaves this piece only. The glyphs' range decides for both layers, so a text without glyphs
    // gets no halo either.
    if (icon.text.text.count == 0) return;
    switchTo(texts);
    for (int steps = 0; const TextLayer& layer : layers) {
      // Counted before the atlas is checked, so the glyphs keep step 2 even when the halo is
      // skipped.
      settings.Lift(*tools.device, ++steps);
      if (!setTexture(texts, layer.atlas)) continue;
      drawFaded(texts, *icon.presentation, icon.text.*layer.color, icon.text.*layer.range);
    }
  });
}

void QzMapBillboardLabelRenderer::Render(
    std::span<const QzMapBillboardLabelRenderInstruction> instructions,
    const QzMapCamera& camera) const {
  if (instructions.empty()) return;
  const QzMapDepthTest depth(tools, QzMapDepthTest::ReadAndWrite);

  QzMapShdr& signs = tools.UseClear(eShdrU203, camera, *settings.pictureAlphaTest);
  forEachPiece(instructions, signs, [&](const QzMapBillboardLabelPiece& label) {
    const QzMapTexture* texture = tools.icons.Find(label.signName);
    if (!texture) return;
    signs.SetTexture(*texture, texture->GetMatrix());
    drawFaded(signs, *label.presentation, white, label.sign);
  });

  // The signs are drawn by now, so unlike the icons they don't wait for the glyphs' atlas.
  if (!isLoaded(tools.glyphServer->GetTexture())) return;
  // Halo and glyphs share this one step, since all halos are drawn before the first glyph.
  settings.Lift(*tools.device, 1);
  QzMapShdr& texts = tools.UseClear(eShdrU203, camera, *settings.textAlphaTest);
  for (const TextLayer& layer : textLayersOf(*tools.glyphServer)) {
    if (!setTexture(texts, layer.atlas)) continue;
    forEachPiece(instructions, texts, [&](const QzMapBillboardLabelPiece& label) {
      // The same lookup as in the pass for signs, so a sign and its text appear in the same frame.
      // A label that names no sign is drawn as text alone.
      if (!label.signName.empty() && !tools.icons.Find(label.signName)) return;
      QzMapColor color = label.text.*layer.color;
      // The style's own alpha is dropped; only the presentation fades the text.
      color.alpha = white.alpha;
      drawFaded(texts, *label.presentation, color, label.text.*layer.range);
    });
  }
}

void QzMapGroupIconRenderer::Render(const QzMapCullSystem& cull, const QzMapCamera& camera) const {
  for (const QzMapCullSystem::GroupIconRenderData& data : cull.GetGroupIconRenderData()) {
    const QzMapDepthTest depth(tools, QzMapDepthTest::ReadAndWrite);
    QzMapShdr& program = tools.UseClear(eShdrU203, camera, *alphaTest);
    if (!setBuffer(program, data->GetVBO())) continue;

    const auto& [icons, groups] = data->GetSegments();
    for (const QzMapGroupIconTextSegment& group : groups) {
      // The cast lets one comparison catch both ends: an index of -1 would become the largest
      // size_t and fail too.
      if (!group.presentation->IsVisible() || size_t(group.icon) >= icons.size()) continue;
      const QzMapTexture* texture = tools.icons.Find(icons[group.icon].iconName);
      if (!texture) continue;
      program.SetTexture(*texture, texture->GetMatrix());
      // The icon is itself a vertex range. Several groups may point to the same one, each placing
      // it with its own matrix.
      drawFaded(program, *group.presentation, white, icons[group.icon]);
    }
    for (const TextLayer& layer : textLayersOf(*tools.glyphServer)) {
      if (!setTexture(program, layer.atlas)) continue;
      for (const QzMapGroupIconTextSegment& group : groups) {
        if (!group.presentation->IsVisible()) continue;
        drawFaded(program, *group.presentation, group.text.*layer.color, group.text.*layer.range);
      }
    }
  }
}

void QzMapBoundingBoxRenderer::Render(const QzMapCullSystem& cull) const {
  if (color.alpha == 0) return;
  // All boxes are gathered into one new buffer in each call, so that a single draw is enough.
  const auto vertices = std::make_shared<std::vector<VertexCP3>>();
  cull.ForEachPresentation([&](const QzMapPresentationPtr& presentation) {
    if (!presentation->IsVisible()) return;
    for (const auto& bounds : presentation->TetragonBounds()) {
      // Two triangles, 0-2-1 and 0-3-2, share the diagonal from corner 0 to corner 2 and fill the
      // four-cornered shape.
      for (const int corner : {0, 2, 1, 0, 3, 2}) {
        addVertex(*vertices, bounds.corners[corner], color.Packed());
      }
    }
  });
  // The boxes must show whichever way their corners wind. SetBaseline below ends this exception
  // for what is drawn next.
  tools.device->SetCullFaceParam(Qz::Graphics::eCullFaceOption_None);
  drawAll(tools.UseOnScreen(eShdr4003), triangles,
          std::make_shared<QzMapVBO<VertexCP3>>(tools.device, vertices));
  tools.SetBaseline();
}
