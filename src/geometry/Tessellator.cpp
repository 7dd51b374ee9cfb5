#include "geometry/Tessellator.h"

#include <GL/glu.h>

#include <forward_list>

#include "foundation/log/TopicLog.h"

namespace Qz::math {
namespace {

const Foundation::Topic topic("QzMapTriangulater");

struct TessellationContext {
  std::shared_ptr<Polyline> triangles;
  std::forward_list<Point3d> combinedVertices;  // where rings cross
};

TessellationContext& contextAt(void* data) { return *static_cast<TessellationContext*>(data); }

void tessBeginCallback(GLenum, void* data) {
  contextAt(data).triangles = std::make_shared<Polyline>();
}

void tessVertexCallback(void* vertex, void* data) {
  contextAt(data).triangles->push_back(*static_cast<const Point3d*>(vertex));
}

void tessCombineCallback(GLdouble location[3], void* [4], GLfloat[4], void** vertex, void* data) {
  *vertex = &contextAt(data).combinedVertices.emplace_front(location[0], location[1], location[2]);
}

void tessErrorCallback(GLenum code, void*) {
  QZ_LOG(topic, Error) << "Polygon Tesselation error: " << gluErrorString(code);
}

// Whoever asks for edge flags gets separate triangles, no fans or strips.
void tessEdgeFlagCallback(GLboolean) {}

template <class Function>
void setCallback(GLUtesselator* tessellator, GLenum which, Function* function) {
  gluTessCallback(tessellator, which, reinterpret_cast<void (*)()>(function));
}

void addRing(GLUtesselator* tessellator, const Polyline& ring) {
  gluTessBeginContour(tessellator);
  for (const Point3d& point : ring) {
    // The tessellator's sweep relies on an order of all points.
    if (!std::isfinite(point.x() + point.y() + point.z())) continue;
    Point3d* vertex = const_cast<Point3d*>(&point);  // only read
    gluTessVertex(tessellator, vertex->data(), vertex);
  }
  gluTessEndContour(tessellator);
}

}  // namespace

std::shared_ptr<Polyline> polygonToTriangles(const std::deque<Polyline>& rings) {
  const std::unique_ptr<GLUtesselator, void (*)(GLUtesselator*)> owner(gluNewTess(), gluDeleteTess);
  GLUtesselator* tessellator = owner.get();
  if (!tessellator) return nullptr;
  setCallback(tessellator, GLU_TESS_BEGIN_DATA, tessBeginCallback);
  setCallback(tessellator, GLU_TESS_VERTEX_DATA, tessVertexCallback);
  setCallback(tessellator, GLU_TESS_ERROR_DATA, tessErrorCallback);
  setCallback(tessellator, GLU_TESS_COMBINE_DATA, tessCombineCallback);
  setCallback(tessellator, GLU_TESS_EDGE_FLAG, tessEdgeFlagCallback);
  gluTessProperty(tessellator, GLU_TESS_WINDING_RULE, GLU_TESS_WINDING_NONZERO);
  gluTessNormal(tessellator, 0, 0, 1);

  TessellationContext context;
  gluTessBeginPolygon(tessellator, &context);
  for (const Polyline& ring : rings) addRing(tessellator, ring);
  gluTessEndPolygon(tessellator);
  return context.triangles;
}

}  // namespace Qz::math
