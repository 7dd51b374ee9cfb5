/*
 * Sets the device state that renderers start from, and starts the programs they draw with. The Use
 * methods all pass through one helper that starts a program and gives it a projection; the model
 * view is left to the caller, except in UseOnScreen.
 */
#include "renderer/draw/QzMapDrawTools.h"

using namespace Qz::Graphics;
using namespace Qz::math;

namespace {

QzMapShdr& start(const QzMapShdrPtr& program, const Matrixf& projection) {
  program->StartUsing();
  program->SetProjection(projection);
  return *program;
}

}  // namespace

void QzMapDrawTools::SetBaseline() const {
  // Depth writing stays enabled though the test is off. In OpenGL drawing then writes no depth,
  // but a clear still needs the write mask.
  device->SetDepthBufferParam(false, true, eCompareFunction_LessEqual);
  device->SetPolygonOffsetParam(false, 0, 0);
  device->SetCullFaceParam(*cullFace ? eCullFaceOption_Back : eCullFaceOption_None);
  device->SetBlendParam(true, eBlendFactor_SrcAlpha, eBlendFactor_OneMinusSrcAlpha);
}

void QzMapDrawTools::SetViewport(int32_t x, int32_t y, uint32_t width, uint32_t height) const {
  // The scissor repeats the viewport's rectangle because in OpenGL a clear ignores the viewport.
  device->SetScissorTest(true, x, y, int32_t(width), int32_t(height));
  device->SetViewPort(x, y, int32_t(width), int32_t(height));
}

// An engine with fog has no alpha test without.
QzMapShdr& QzMapDrawTools::UseClear(eShdrFamily family, const QzMapCamera& camera,
                                    double alphaValue) const {
  // With an alphaValue of 0 the program without fog is taken whatever the mode.
  if (alphaValue > 0 && shaders->Mode() & eShdrVariant_AlphaTest) {
    return UseFogged(family, camera, alphaValue);
  }
  return start(shaders->Get(family), *camera.GetProjectionMatrixPtr());
}

QzMapShdr& QzMapDrawTools::UseFogged(eShdrFamily family, const QzMapCamera& camera,
                                     double alphaValue) const {
  return start(shaders->Select(family, float(alphaValue)), *camera.GetProjectionMatrixPtr());
}

QzMapShdr& QzMapDrawTools::UseOnScreen(eShdrFamily family) const {
  QzMapShdr& program = start(shaders->Get(family), Matrixf());
  program.SetModelView(Matrixf());
  return program;
}

QzMapVBOPtr<VertexTP3> Qz::draw::makeQuad(const RenderInterfacePtr& device, const Point2f& low,
                                          const Point2f& high) {
  const auto vertices = std::make_shared<std::vector<VertexTP3>>();
  // From (0,0) to (2,1) this gives (2,0), (2,1), (0,0) and then (2,1), (0,1), (0,0). Both
  // triangles run counterclockwise, so face culling treats them alike.
  for (const Point2f uv : {Point2f(1, 0), {1, 1}, {0, 0}, {1, 1}, {0, 1}, {0, 0}}) {
    addVertex(*vertices, Point2f((uv.x() ? high : low).x(), (uv.y() ? high : low).y()), uv);
  }
  return std::make_shared<QzMapVBO<VertexTP3>>(device, vertices);
}
