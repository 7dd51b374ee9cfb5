#pragma once

#include <memory>
#include <vector>

#include "geometry/Vertex.h"
#include "gl/RenderTypes.h"
#include "renderer/models/Model.h"

class QzMapTexture;

namespace Qz::openGLMap {

// The vertices of a model at one zoom, relative to its origin: areas in one array, and all that has
// a texture in another.
class ModelVBOGeometry {
 public:
  struct Segment {
    int vertexType;  // the Type() of the vertices that it lies in
    uint32_t first;
    uint32_t count;
    Graphics::ePrimitiveTopology topology;
    ShapeAttributes attributes;
    std::shared_ptr<QzMapTexture> texture{};  // set in a deliverable, if the attributes give one
  };

  ModelVBOGeometry(const Model& model, float zoom);

  std::vector<math::VertexP3> m_3dVertices;
  std::vector<math::VertexTP3> m_3dTexturedVertices;
  std::vector<Segment> m_segments;
  math::Point3d m_origin;

 private:
  void GeneratePrettyPolygon(const math::Polyline& points, const ShapeAttributes& attributes);
  void GeneratePolyline(const math::Polyline& points, ShapeAttributes attributes, float zoom);
  void GenerateTexturedQuad(math::Polyline corners, const ShapeAttributes& attributes);
};

}  // namespace Qz::openGLMap
