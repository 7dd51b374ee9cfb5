/*
 * Draws the host's pictures, labels and models, one renderer for each kind. Each picks a program,
 * sets the matrix of an item, binds its texture and buffer and draws, passing over items that lack
 * one of these. State that differs from the baseline is set for the length of a call and put back
 * at its end, by the depth scope's destructor or by an explicit SetBaseline. The order of drawing
 * matters where pictures blend, and depth settles it for the models from files.
 */
#include "renderer/draw/QzMapAnnotationRenderers.h"

#include <algorithm>

#include "renderer/annotations/QzMapAnnotation2D.h"
#include "renderer/annotations/QzMapAnnotation3D.h"
#include "renderer/annotations/QzMapAnnotationScreen.h"
#include "renderer/models/ModelVBODeliverable.h"

using namespace Qz::draw;
using namespace Qz::math;

namespace {

// False while it has no picture.
bool setPicture(QzMapShdr& program, const QzMapAnnotationIcon& icon) {
  // The texture's pointer is dereferenced below, so this test has to come first.
  if (!isLoaded(icon.texture)) return false;
  setIcon(program, *icon.texture, icon);
  return true;
}

// Of its anchor, along the line of sight.
float depthOf(const QzMapAnnotation3D* annotation) {
  // This is the z translation of the view matrix with its sign turned, as the camera looks along
  // negative z. An anchor at z -50 has depth 50, and a greater value is farther away.
  return -annotation->CullPresentation()->ViewMatrix()(2, 3);
}

}  // namespace

void QzMapAnnotation2DRenderer::Render(const QzMapAnnotationLayers::Of<QzMapAnnotation2D>& layers,
                                       const QzMapCamera& camera) const {
  if (layers.empty()) return;
  QzMapShdr& program = tools.UseOnScreen(eShdr0203);
  // This replaces the identity that UseOnScreen has set; the projection remains the identity.
  program.SetModelView(camera.GetAnnotation2DMatrix());
  for (const auto& [layer, annotations] : layers) {
    for (const auto& annotation : annotations) {
      if (annotation->IsVisible() && setPicture(program, annotation->GetIconTextureInfo())) {
        drawAll(program, strip, annotation->GetVBO());
      }
    }
  }
}

void QzMapAnnotation3DRenderer::Render(const QzMapAnnotationLayers::Of<QzMapAnnotation3D>& layers,
                                       const QzMapCamera& camera, bool showVehicle,
                                       bool flatMode) const {
  // The visible ones are collected first, so that a view without any returns before depth state or
  // program is touched.
  std::vector<QzMapAnnotation3D*> shown;
  for (const auto& [layer, annotations] : layers) {
    if (layer == eAnnotationLayer_Vehicle && !showVehicle) continue;
    for (const auto& annotation : annotations) {
      if (annotation->CullPresentation()->IsVisible()) shown.push_back(annotation.get());
    }
  }
  if (shown.empty()) return;
  // The farthest must be drawn first for nearer pictures to blend over it. The sort is stable, so
  // those at equal depth keep their layer order; the flat map keeps that order throughout.
  if (!flatMode) std::ranges::stable_sort(shown, std::greater(), depthOf);

  // Depth is tested but not written: what already stands in the depth buffer can hide a picture,
  // but pictures can't cut holes into one another with their transparent parts.
  const QzMapDepthTest depth(tools, QzMapDepthTest::Read);
  QzMapShdr& program = tools.UseFogged(eShdrU203, camera, *alphaTest);
  for (QzMapAnnotation3D* annotation : shown) {
    if (!setPicture(program, annotation->GetIconTextureInfo())) continue;
    const QzMapCullObjectPresentation& presentation = *annotation->CullPresentation();
    program.SetModelView(presentation.ViewMatrix());
    // Transparency serves as a factor on the alpha, so 1 leaves the picture as it is and 0 makes
    // it vanish.
    program.SetColor(faded(QzMapColor(), presentation.Transparency()));
    drawAll(program, strip, annotation->GetVBO());
  }
}

void QzMapAnnotationModelRenderer::Render(std::span<const QzMapModelRenderInstruction> models,
                                          const QzMapCamera& camera) const {
  if (models.empty()) return;
  // Models write depth as well, so they hide one another correctly in whatever order they come.
  const QzMapDepthTest depth(tools, QzMapDepthTest::ReadAndWrite);
  QzMapShdr& program = tools.UseFogged(eShdr0203, camera, *alphaTest);
  for (const QzMapModelRenderInstruction& model : models) {
    if (!setTexture(program, model.texture)) continue;
    program.SetModelView(model.presentation->ViewMatrix());
    drawAll(program, triangles, model.vbo);
  }
}

void QzMapAnnotationScreenRenderer::Render(
    const QzMapAnnotationLayers::Of<QzMapAnnotationScreen>& layers,
    const QzMapCamera& camera) const {
  if (layers.empty()) return;
  const QzMapTexturePtr glyphs = tools.glyphServer->GetTexture();
  const QzMapTexturePtr halos = tools.glyphServer->GetHaloTexture();
  // Culling is off for the whole loop. The one early return stands before this line, so
  // SetBaseline at the end is always reached.
  tools.device->SetCullFaceParam(Qz::Graphics::eCullFaceOption_None);
  QzMapShdr& program = tools.UseOnScreen(eShdr4203);
  for (const auto& [layer, annotations] : layers) {
    for (const auto& annotation : annotations) {
      if (!annotation->IsVisible() || !setBuffer(program, annotation->GetVBO())) continue;
      // The matrix is optional: without a place for this position the annotation is left out.
      const auto place = camera.GetAnnotationScreenMatrix(annotation->GetWorldPos().Raw());
      if (!place) continue;
      program.SetModelView(*place);
      // One buffer holds three ranges, drawn from back to front: the halo has to precede the text
      // or it would cover the letters. A missing texture drops its own range and not the others.
      const auto& [icon, halo, text] = annotation->GetSegment();
      if (setPicture(program, annotation->GetIconTextureInfo())) drawRange(program, strip, icon);
      if (setTexture(program, halos)) drawRange(program, triangles, halo);
      if (setTexture(program, glyphs)) drawRange(program, triangles, text);
    }
  }
  tools.SetBaseline();
}

void QzMapModelRenderer::Render(const Qz::openGLMap::ModelVBODeliverable& model,
                                const QzMapCamera& camera) const {
  const Matrixf view = camera.GetViewMatrix(DM5Position(model.GetOrigin()));
  for (const auto& segment : model.GetSegments()) {
    // The vertex type decides program and buffer together, since a layout without texture
    // coordinates can't feed the textured program.
    const bool textured = segment.vertexType == VertexTP3::Type();
    // A segment without texture has nothing but its colour to show, so that is used whatever
    // useColor says.
    const bool tinted = !textured || segment.attributes.useColor;
    QzMapShdr& program = tools.UseClear(textured ? eShdrU203 : eShdrU003, camera);
    if (textured
            ? !setTexture(program, segment.texture) || !setBuffer(program, model.VBO<VertexTP3>())
            : !setBuffer(program, model.VBO<VertexP3>())) {
      continue;
    }
    // The program may change from one segment to the next, so matrix and colour are set for each.
    program.SetModelView(view);
    program.SetColor(tinted ? segment.attributes.color : QzMapColor());
    drawRange(program, segment.topology, {segment.first, segment.count});
  }
}
