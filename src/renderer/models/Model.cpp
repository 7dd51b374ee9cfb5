/*
 * Projects a client's shapes to global coordinates and stores them for the geometry builder,
 * letting in only points given by latitude, longitude and altitude.
 */
#include "renderer/models/Model.h"

#include "geometry/GlobalCoordinates.h"
#include "renderer/buffers/QzMapDrawable.h"

namespace Qz::openGLMap {

bool Model::Add(const Shape<LatLonAlt>& shape) {
  math::Polyline points;
  for (const LatLonAlt& point : shape.points)
    points.push_back(math::latLonToGlobal(point.latitude, point.longitude, point.altitude));
  // Drawability is tested first, so a refused shape with bad points does not fix the model's kind.
  if (!QzMapIsDrawable(points) || !CheckForIncorrectVertexAssignment(eCoordType_LatLonAlt))
    return false;
  // An empty shape counts as added but is not stored, which keeps front() below valid.
  if (points.empty()) return true;
  if (m_shapes.empty()) m_origin = points.front();
  m_hasPolyline |= shape.type == eShapeType_Polyline;
  m_shapes.push_back({std::move(points), shape.type, shape.attributes});
  return true;
}

// As a first shape this still fixes the kind, and later shapes in latitude and longitude are then
// refused.
bool Model::Add(const Shape<LatLonDelta>&) {
  CheckForIncorrectVertexAssignment(eCoordType_LatLonDelta);
  return false;
}

bool Model::Add(const Shape<XYZMetered>&) {
  CheckForIncorrectVertexAssignment(eCoordType_XYZMetered);
  return false;
}

void Model::SetAlphaValue(uint8_t alpha) {
  for (ProjectedShape& shape : m_shapes) shape.attributes.SetAlpha(alpha);
}

bool Model::CheckForIncorrectVertexAssignment(eCoordType type) {
  if (m_coordType == eCoordType_None) m_coordType = type;
  return m_coordType == type;
}

}  // namespace Qz::openGLMap
