/*
 * Draws the scale, the screen text and the statistics with programs for the screen, not the map.
 * Scale and text are drawn twice from the same vertices, the halo first and the foreground over
 * it. A part whose texture can't be set is skipped without stopping the others.
 */
#include "renderer/draw/QzMapOverlayRenderers.h"

#include "renderer/scene/QzMapScale.h"
#include "renderer/scene/QzMapScreenText.h"
#include "renderer/scene/QzMapStatisticsGraphs.h"

using namespace Qz::draw;
using namespace Qz::math;

namespace {

// In the device's coordinates; panels and the gaps between them are equally wide.
constexpr float panelStart = -0.777f, panelEnd = -0.555f;
// The step is 0.444, so the four panels start at -0.777, -0.333, 0.111 and 0.555. The last ends at
// 0.777, which centres the row.
constexpr float panelStep = 2 * (panelEnd - panelStart);

// A graph's rows become its panel's columns.
QzMapVBOPtr<VertexTP3> makePanel(const Qz::Graphics::RenderInterfacePtr& device) {
  auto panel = makeQuad(device, {panelStart, panelStart}, {panelEnd, panelEnd});
  // Swapping the two coordinates transposes the picture: the corner that read the texture at (1,
  // 0) now reads it at (0, 1).
  for (VertexTP3& vertex : *panel->GetVertices())
    std::swap(vertex.tex_coord[0], vertex.tex_coord[1]);
  return panel;
}

}  // namespace

void QzMapScaleRenderer::Render(const QzMapScale& scale, const QzMapCamera& camera) const {
  // Taken once, so that halo and foreground share the same vertices and matrices.
  const QzMapScale::Drawing drawing = scale.GetDrawing(camera);
  QzMapShdr& program = tools.UseOnScreen(eShdrU203);
  const auto draw = [&](QzMapColor color, const QzMapTexturePtr& text, const QzMapTexturePtr& bar) {
    program.SetColor(color);
    program.SetModelView(drawing.textViewMatrix);
    if (setTexture(program, text)) drawAll(program, triangles, drawing.text);
    program.SetModelView(drawing.barViewMatrix);
    // The bar's vertices form a strip, while the text's are separate triangles.
    if (setTexture(program, bar)) drawAll(program, strip, drawing.bar);
  };
  draw(scale.GetHaloColor(), scale.GetTextHaloTexture(), scale.GetBarHaloTexture());
  draw(scale.GetForegroundColor(), scale.GetTextTexture(), scale.GetBarTexture());
}

void QzMapScreenTextRenderer::Render(const QzMapScreenText& text, const QzMapCamera& camera) const {
  const auto vbo = text.GetTextVBO();
  // There may be no text to show, and then no program is set up.
  if (!vbo) return;
  QzMapShdr& program = tools.UseOnScreen(eShdrU203);
  program.SetModelView(text.GetTextViewMatrix(camera));
  program.SetColor(text.GetHaloColor());
  if (setTexture(program, text.GetTextHaloTexture())) drawAll(program, triangles, vbo);
  program.SetColor(text.GetForegroundColor());
  if (setTexture(program, text.GetTextTexture())) drawAll(program, triangles, vbo);
}

QzMapStatisticsRenderer::QzMapStatisticsRenderer(const QzMapDrawTools& tools)
    : tools_(tools), panel_(makePanel(tools.device)) {}

void QzMapStatisticsRenderer::Render(const QzMapStatisticsGraphs& graphs) const {
  QzMapShdr& program = tools_.UseOnScreen(eShdr0203);
  float x = 0;
  for (const QzMapTexturePtr& graph :
       {graphs.GraphMemoryTexture(), graphs.GraphDataRequestsTexture(),
        graphs.GraphTrafficRequestsTexture(), graphs.GraphResourceRequestsTexture()}) {
    // One panel serves all graphs; the matrix moves it to the right.
    program.SetModelView(Matrixf(Vec3f(x, 0, 0)));
    if (setTexture(program, graph)) drawAll(program, triangles, panel_);
    // Moves on even when a graph's texture is missing, so the others keep their places.
    x += panelStep;
  }
}
