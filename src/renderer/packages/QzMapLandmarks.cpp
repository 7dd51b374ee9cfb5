/*
 * Joins the vertices of the added models into one array and notes a range, position and texture
 * for each, until the render data takes them over.
 */
#include "renderer/packages/QzMapLandmarks.h"

#include "renderer/models/QzMapModel.h"

void QzMapLandmarks::AssimilateModels() {
  if (m_models.empty()) return;
  for (const auto& model : std::exchange(m_models, {})) {
    const uint32_t first = m_geometry.Count();
    model->MoveToBuffer(m_geometry.vertices);
    m_geometry.segments.push_back(
        {m_geometry.Since(first), model->GetPosition(), model->GetTexture()});
  }
  // Kept apart from the geometry, which Release empties, so that VertexCount still answers
  // afterwards.
  m_vertexCount = m_geometry.Count();
}

const QzMapLandmarks::RenderData& QzMapLandmarks::CreateRenderData(
    Qz::Graphics::RenderInterfacePtr renderInterface) {
  if (!m_renderData) m_renderData = m_geometry.Release(std::move(renderInterface));
  return m_renderData;
}
