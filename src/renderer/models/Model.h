#pragma once

#include <memory>
#include <vector>

#include "geometry/Polyline.h"
#include "renderer/models/Shape.h"

namespace Qz::openGLMap {

// Lines, areas and pictures on the map. The client adds all shapes before it hands the model to the
// engine, and does not touch it afterwards.
class Model {
 public:
  struct ProjectedShape {
    math::Polyline projectedPoints;  // global
    eShapeType type;
    ShapeAttributes attributes;
  };

  // The first shape fixes the kind of the model's points. One of another kind is refused, as is
  // one with a point that is no number.
  bool Add(const Shape<LatLonAlt>& shape);
  // These have no place on the map: they are never stored, and the answer is false.
  bool Add(const Shape<LatLonDelta>& shape);
  bool Add(const Shape<XYZMetered>& shape);
  void SetAlphaValue(uint8_t alpha);

  const std::vector<ProjectedShape>& GetShapes() const { return m_shapes; }
  // The first point of the first shape that has one.
  const math::Point3d& GetOrigin() const { return m_origin; }
  bool HasPolyline() const { return m_hasPolyline; }

 private:
  bool CheckForIncorrectVertexAssignment(eCoordType type);

  std::vector<ProjectedShape> m_shapes;
  eCoordType m_coordType = eCoordType_None;
  math::Point3d m_origin;
  bool m_hasPolyline = false;
};

using ModelPtr = std::shared_ptr<Model>;

}  // namespace Qz::openGLMap
