#pragma once

#include "renderer/buffers/QzMapVBO.h"
#include "renderer/models/ModelVBOGeometry.h"

class QzMapTextureLoader;

namespace Qz::openGLMap {

// A model as the renderer draws it. For the drawing thread.
class ModelVBODeliverable {
 public:
  using Segment = ModelVBOGeometry::Segment;

  // Asks for the segments' textures, which load some frames later.
  ModelVBODeliverable(const Graphics::RenderInterfacePtr& renderInterface,
                      ModelVBOGeometry geometry,
                      const std::shared_ptr<QzMapTextureLoader>& textureLoader);

  void ModifyAlphaValue(uint8_t alpha);

  // Of VertexP3 or VertexTP3; never null.
  template <class Vertex>
  const QzMapVBOPtr<Vertex>& VBO() const {
    return std::get<QzMapVBOPtr<Vertex>>(m_buffers);
  }
  const std::vector<Segment>& GetSegments() const { return m_segments; }
  const math::Point3d& GetOrigin() const { return m_origin; }

 private:
  std::tuple<QzMapVBOPtr<math::VertexP3>, QzMapVBOPtr<math::VertexTP3>> m_buffers;
  std::vector<Segment> m_segments;
  math::Point3d m_origin;
};

}  // namespace Qz::openGLMap
